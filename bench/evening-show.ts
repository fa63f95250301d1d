import { createRecord } from '../domain/core/maps';
import { createCueFromProgrammer, createCueList, createCueListStep } from '../domain/cues/factories';
import { builtInPersonalities, findPersonality } from '../domain/fixtures/built-in-types';
import { createMaster } from '../domain/playback/masters';
import type { Cue, CueValues, FollowMode } from '../domain/records/cues';
import type { ControlWindow } from '../domain/records/layout';
import type { Fixture } from '../domain/records/patch';
import type { Playback } from '../domain/records/playback';
import type { Show } from '../domain/records/show';
import { createDefaultShow } from '../domain/show-file/defaults';
import { normaliseShow } from '../domain/show-file/normalise';

// A small theatre on an evening in the middle of its fourth cue: what somebody who opens the README sees of the desk.

const types = {
  dimmer: 'generic-dimmer-1ch',
  par: 'generic-rgbw-5ch',
  wash: 'generic-moving-wash-14ch',
  spot: 'martin-mac-viper-profile-16ch',
};

/** All of them listen in one universe. */
const rig: readonly (readonly [name: string, type: keyof typeof types, count: number])[] = [
  ['Front', 'dimmer', 8],
  ['Spot', 'spot', 8],
  ['Wash', 'wash', 8],
  ['Cyc', 'par', 8],
  ['Bar', 'par', 8],
  ['Blind', 'dimmer', 4],
  ['Haze', 'dimmer', 2],
];

const colours = {
  ...{ White: '#ffffff', Straw: '#ffd060', Amber: '#ff9a1f', Orange: '#ff5a10', Red: '#ff1020', Rose: '#ff5a80' },
  ...{ Magenta: '#ff20b0', Lavender: '#b49aff', Congo: '#4010ff', Blue: '#1040ff', Steel: '#80b0ff', Cyan: '#10c8ff' },
  ...{ Sea: '#10d0a0', Green: '#20d050', Lime: '#a0e020', UV: '#5a10ff' },
};
type Colour = keyof typeof colours;

/** Which lamps, how bright, and in which colours from one side to the other. */
type Look = Record<string, readonly [level: number, ...colours: Colour[]]>;

const looks: readonly [number: number, name: string, fadeIn: number, fadeOut: number, FollowMode, Look][] = [
  [1, 'Preset', 3, 3, 'wait-for-go', { Front: [30], Cyc: [20, 'Blue'] }],
  [2, 'House out', 5, 5, 'auto-follow', { Cyc: [35, 'Congo', 'Blue'] }],
  [3, 'First snow', 8, 6, 'wait-for-go', { Wash: [60, 'Steel'], Cyc: [60, 'Blue', 'Steel'], Haze: [45] }],
  [
    ...([4, 'Mara crosses the ice', 4, 4, 'wait-for-go'] as const),
    {
      ...{ Front: [45], Spot: [85, 'Steel'], Wash: [90, 'Blue', 'Congo', 'Lavender'], Haze: [40] },
      ...{ Cyc: [88, 'Orange', 'Red', 'Magenta', 'Congo'], Bar: [70, 'Cyan'] },
    },
  ],
  [4.5, 'Breath', 2.5, 4, 'with-previous', { Wash: [30, 'Steel'], Cyc: [40, 'Congo'] }],
  [5, 'The bridge gives way', 0.5, 1.2, 'wait-for-go', { Blind: [100], Spot: [100, 'White'] }],
  [6, 'Under water', 12, 12, 'auto-follow', { Wash: [70, 'Sea', 'Cyan'], Cyc: [80, 'Sea', 'Blue'] }],
  [7, 'Dawn', 30, 20, 'wait-for-go', { Front: [60], Wash: [80, 'Rose', 'Amber'], Cyc: [90, 'Rose', 'Straw'] }],
  [8, 'Bows', 1.5, 3, 'wait-for-go', { Front: [100], Wash: [100, 'White'], Cyc: [100, 'Steel'] }],
];

export function createEveningShow(now: number): Show {
  const show = createDefaultShow('Winter Crossing');
  show.fixtures = hangLamps(show);
  const family = (name: string) => show.fixtures.filter((fixture) => fixture.name.startsWith(`${name} `));
  const ids = (...names: string[]) => names.flatMap(family).map(({ id }) => id);

  const groups = {
    ...{ Front: ids('Front'), Spots: ids('Spot'), 'Spots odd': ids('Spot').filter((_, place) => place % 2 === 0) },
    ...{ Wash: ids('Wash'), Cyc: ids('Cyc'), Bars: ids('Bar'), Blinders: ids('Blind'), Haze: ids('Haze') },
    ...{ Movers: ids('Spot', 'Wash'), 'All colour': ids('Spot', 'Wash', 'Cyc', 'Bar') },
  };
  show.groups = Object.entries(groups).map(([name, fixtureIds], place) => {
    return { id: `group-${place + 1}`, number: place + 1, name, fixtureIds };
  });
  show.palettes = Object.entries(colours).map(([name, hex], place) => ({
    ...{ id: `colour-${name}`, number: place + 1, name, type: 'colour', mode: 'individual' },
    ...{ values: createRecord(groups['All colour'].map((id) => [id, colourValues(hex)])), effects: [], updatedAt: 0 },
  }));

  const cueOf = (number: number, name: string, look: Look): Cue => {
    const values: CueValues = createRecord();
    for (const [lamps, [level, ...row]] of Object.entries(look)) {
      const members = family(lamps);
      for (const [place, { id }] of members.entries()) {
        const colour = row[Math.floor((place / members.length) * row.length)];
        values[id] = { dimmer: { value: level }, ...(colour && colourValues(colours[colour], `colour-${colour}`)) };
      }
    }
    return createCueFromProgrammer({ values: {} }, number, name, [], undefined, 'channel', values);
  };
  const steps = looks.map(([number, name, fadeIn, fadeOut, followMode, look]) => {
    return { ...createCueListStep({ ...cueOf(number, name, look), fadeIn, fadeOut }), followMode };
  });
  const running = { active: true, currentStepIndex: 3, stepStartedAt: now };
  show.cueLists = [{ ...createCueList(1), id: 'evening', name: 'Winter Crossing', steps, ...running }];

  const [page] = show.playbackPages;
  for (const [place, name] of ['Main', 'Storm', 'Specials'].entries()) {
    Object.assign(show.playbackPages[place] ?? {}, { name });
  }
  const handles = show.playbacks.filter(({ pageId }) => pageId === page?.id);
  const put = (place: number, fields: Partial<Playback>) =>
    Object.assign(handles[place] ?? {}, { active: (fields.level ?? 0) > 0 }, fields);
  put(0, { label: 'Winter Crossing', assignedType: 'cue-list', assignedId: 'evening', level: 100 });
  const singles: [name: string, level: number, Look][] = [
    ['Front light', 55, { Front: [100] }],
    ['Wash', 40, { Wash: [100, 'Blue', 'Congo', 'Lavender'] }],
    ['Bars', 30, { Bar: [100, 'Cyan'] }],
    ['Blinders', 0, { Blind: [100] }],
    ['Haze', 35, { Haze: [100] }],
  ];
  show.cues = singles.map(([name, , look], place) => ({ ...cueOf(101 + place, name, look), id: `single-${place}` }));
  for (const [place, [label, level]] of singles.entries()) {
    put(place + 1, { label, level, assignedType: 'cue', assignedId: `single-${place}` });
  }
  show.masters = [createMaster('grand', 1, now), createMaster('speed', 1, now)];
  for (const [place, { id, name, type }] of show.masters.entries()) {
    put(place + 6, { label: name, assignedType: 'master', assignedId: id, level: type === 'speed' ? 50 : 100 });
  }

  const panel = (
    view: ControlWindow['view'],
    title: string,
    [x, y, w, h]: number[],
    more: Partial<ControlWindow> = {},
  ) => ({ id: `panel-${view}`, view, title, x, y, w, h, ...more }) as ControlWindow;
  const [view] = show.views;
  if (view) {
    view.windows = [
      panel('fixtures', 'Fixtures', [1, 1, 5, 5], { gridRows: 6, gridColumns: 8 }),
      panel('groups', 'Groups', [6, 1, 2, 5], { gridRows: 5, gridColumns: 2 }),
      panel('programmer', 'Attribute Editor', [8, 1, 5, 5]),
      panel('palettes', 'Colour Palettes', [1, 6, 3, 4], { paletteType: 'colour', gridRows: 4, gridColumns: 4 }),
      panel('playbacks', 'Playbacks', [4, 6, 5, 4], { playbacksPerPage: 8 }),
      panel('cue-list', 'Cue Lists', [9, 6, 4, 4], { cueListSidebarVisible: false }),
    ];
  }
  return normaliseShow(show);
}

function hangLamps(show: Show): Fixture[] {
  let address = 1;
  const lamps = rig.flatMap(([name, type, count]) =>
    Array.from({ length: count }, (_, place) => ({ name: `${name} ${place + 1}`, type: types[type] })),
  );
  return lamps.map(({ name, type: id }, place) => {
    const { manufacturer, model, mode, footprint, colour, icon } = findPersonality(id, builtInPersonalities);
    const fixture = {
      ...{ id: `lamp-${place + 1}`, fixtureNumber: place + 1, name, manufacturer, model, mode, personalityId: id },
      ...{ universe: 1, address, locationId: show.defaultPatchLocationId, selected: false },
      ...{ typeColour: colour, typeIcon: icon },
    };
    address += footprint;
    return fixture;
  });
}

/** In percent, of a colour as "#rrggbb". */
function colourValues(hex: string, paletteId?: string): CueValues[string] {
  const percent = (place: number) => Math.round(Number.parseInt(hex.slice(place, place + 2), 16) / 2.55);
  const parts = Object.entries({ red: percent(1), green: percent(3), blue: percent(5) });
  return Object.fromEntries(parts.map(([key, value]) => [key, paletteId ? { value, paletteId } : { value }]));
}
