/*
 * Generates a large show whose random choices are drawn from one seeded generator. Types come
 * first, then the fixtures patched from them, then palettes for all fixtures, then cues that take
 * values from those palettes, and last the cue lists, which hold the cues as steps. Embedded media
 * fill the file to the wanted size before everything goes through `normaliseShow`. Since all draws
 * come from one sequence, adding, removing or moving one changes whatever is drawn after it.
 */
import { createId } from '../domain/core/ids';
import { createRecord } from '../domain/core/maps';
import { seededRandom } from '../domain/core/order';
import { createCueFromProgrammer } from '../domain/cues/factories';
import { createAttributeDefinition } from '../domain/fixtures/attributes';
import type { Cue, CueValue, CueValues } from '../domain/records/cues';
import type { Personality } from '../domain/records/fixture-types';
import type { Palette } from '../domain/records/palettes';
import type { Show } from '../domain/records/show';
import { createDefaultShow } from '../domain/show-file/defaults';
import { normaliseShow } from '../domain/show-file/normalise';

/**
 * What a caller leaves out is taken from `touringSize`.
 */
export interface TouringShowSize {
  fixtures: number;
  types: number;
  cues: number;
  /** A cue holds eight values for each of up to so many fixtures. */
  fixturesPerCue: number;
  /** Embedded models, pictures and sounds. */
  mediaBytes: number;
  seed: string;
}

const touringSize: Readonly<TouringShowSize> = {
  fixtures: 2000,
  types: 30,
  cues: 400,
  fixturesPerCue: 1000,
  mediaBytes: 100_000_000,
  seed: 'tour',
};

/** Half of it, or any other part: fixtures, cues and media grow together. */
export function scaledSize(scale: number): Partial<TouringShowSize> {
  // At 0.5 there are 1000 fixtures, 200 cues and 50 MB, while a cue may still hold 1000 fixtures.
  // Below that the cues get smaller too, since they can't hold more fixtures than there are. Types
  // and seed stay as they are.
  const fixtures = Math.round(touringSize.fixtures * scale);
  return {
    fixtures,
    fixturesPerCue: Math.min(fixtures, touringSize.fixturesPerCue),
    cues: Math.round(touringSize.cues * scale),
    mediaBytes: touringSize.mediaBytes * scale,
  };
}

const cueListCount = 4;
const colourPalettes = 40;
const positionPalettes = 20;
/**
 * The order gives the channel numbers and the length gives the footprint, 11.
 */
const channelsOfType = ['pan', 'tilt', 'dimmer', 'red', 'green', 'blue', 'zoom', 'focus', 'shutter', 'gobo', 'prism'];
/**
 * Keys that are missing here, red, green and blue, belong to `colour`.
 */
const groupsOfKeys = new Map([
  ['pan', 'position'],
  ['tilt', 'position'],
  ['dimmer', 'intensity'],
  ['zoom', 'beam'],
  ['focus', 'focus'],
  ['shutter', 'shutter'],
  ['gobo', 'gobo'],
  ['prism', 'prism'],
] as const);

/** The show of a big tour, the same one for the same size and seed. Smaller sizes serve tests. */
export function createTouringShow(size: Partial<TouringShowSize> = {}): Show {
  const { fixtures, types, cues, fixturesPerCue, mediaBytes, seed } = { ...touringSize, ...size };
  const random = seededRandom(seed);
  // From 0 to 100 with one decimal: 0.4567 becomes 45.7.
  const percent = () => Math.round(random() * 1000) / 10;
  const personalities = Array.from({ length: types }, (_, index) => createType(index));
  const show = createDefaultShow('Touring show');
  const location = show.patchLocations[0];

  // 46 fixtures of 11 channels take 506; the remaining 6 stay empty, so that no fixture crosses
  // into the next universe.
  const perUniverse = Math.floor(512 / channelsOfType.length);
  show.fixtures = Array.from({ length: fixtures }, (_, index) => {
    // Types come in blocks of neighbours: of 2000 fixtures and 30 types, the first 67 are of type
    // 1. With fewer fixtures than types some types have none, and their groups are empty.
    const type = personalities[Math.floor((index / fixtures) * types)] as Personality;
    return {
      id: `fixture-tour-${String(index + 1).padStart(6, '0')}`,
      fixtureNumber: index + 1,
      name: `${type.model} ${index + 1}`,
      manufacturer: type.manufacturer,
      model: type.model,
      mode: type.mode,
      personalityId: type.id,
      universe: Math.floor(index / perUniverse) + 1,
      address: (index % perUniverse) * type.footprint + 1,
      locationId: location?.id,
      typeColour: type.colour,
      typeIcon: type.icon,
      selected: false,
    };
  });
  const [layout] = show.visualiserLayouts;
  if (layout) {
    layout.fixtures = createRecord(show.fixtures.map(({ id }) => [id, { x: percent(), y: percent(), rotation: 0 }]));
  }
  show.groups = personalities.map((type, index) => ({
    id: `group-tour-${index + 1}`,
    number: index + 1,
    name: `Every ${type.model}`,
    fixtureIds: show.fixtures.filter((fixture) => fixture.personalityId === type.id).map((fixture) => fixture.id),
  }));

  const targets = show.fixtures.map((fixture) => fixture.id);
  // Holds values of its own for every fixture, so a cue finds one for whichever fixtures it takes.
  const palette = (type: 'colour' | 'position', number: number, keys: string[]): Palette => ({
    id: `palette-tour-${type}-${number}`,
    number,
    name: `${type} ${number}`,
    type,
    mode: 'programmed',
    values: valuesOf(targets, () => keys.map((key) => [key, { value: percent() }])),
    effects: [],
    updatedAt: 0,
  });
  const colours = countedFrom(colourPalettes, (number) => palette('colour', number, ['red', 'green', 'blue']));
  const positions = countedFrom(positionPalettes, (number) => palette('position', number, ['pan', 'tilt']));
  show.palettes = [...colours, ...positions];

  // Looks as programmers make them: colours from palettes, every second one with positions of its own.
  const createCue = (number: number): Cue => {
    // Between half and all of `fixturesPerCue`, so 500 to 1000 at full size.
    const count = Math.round(fixturesPerCue * (0.5 + random() / 2));
    // The run of neighbouring fixtures has to end within the rig. If a cue takes them all, the
    // maximum of 1 still gives 0 after rounding down.
    const first = Math.floor(random() * Math.max(1, fixtures - count));
    const colour = colours[Math.floor(random() * colours.length)] as Palette;
    const position = positions[Math.floor(random() * positions.length)] as Palette;
    // Level and zoom are drawn once and shared by all fixtures of the cue.
    const level = percent();
    const zoom = percent();
    // The value is stored next to the reference to its palette.
    const from = (source: Palette, target: string, key: string): CueValue => ({
      value: source.values[target]?.[key]?.value ?? 0,
      paletteId: source.id,
    });
    // Odd cues draw a new position for each fixture, even ones refer to the palette.
    const aim = (target: string, key: string) => (number % 2 ? { value: percent() } : from(position, target, key));
    const values = valuesOf(targets.slice(first, first + count), (target) => [
      ['dimmer', { value: level }],
      ['pan', aim(target, 'pan')],
      ['tilt', aim(target, 'tilt')],
      ['red', from(colour, target, 'red')],
      ['green', from(colour, target, 'green')],
      ['blue', from(colour, target, 'blue')],
      ['zoom', { value: zoom }],
      ['focus', { value: 50, timing: { fadeTime: 2 } }],
    ]);
    const cue = createCueFromProgrammer({ values: {} }, number, undefined, [], undefined, 'channel', values);
    // An id made from the number stays the same from run to run.
    return { ...cue, id: `cue-tour-${number}`, fadeIn: 2, fadeOut: 2 };
  };
  show.cues = countedFrom(cues, createCue);
  // Rounded up so that no cue is left over: 10 cues are split into 3, 3, 3 and 1.
  const perList = Math.ceil(cues / cueListCount);
  // The shares add up to the whole: 4 × 0.1 for sounds, 10 × 0.05 for models and 5 × 0.02 for
  // pictures.
  const media = (share: number) => mediaText(mediaBytes * share, random);
  // The steps are given the same cue objects as `show.cues`, not copies.
  const cueLists = countedFrom(cueListCount, (number) => ({
    id: `cue-list-tour-${number}`,
    number,
    name: `Act ${number}`,
    steps: show.cues
      .slice((number - 1) * perList, number * perList)
      .map((cue) => ({ id: `step-${cue.id}`, cue, followMode: 'wait-for-go', trackingMode: 'track' })),
    audioTimeline: {
      asset: { name: `Act ${number}.mp3`, storageMode: 'embedded', dataUrl: `data:audio/mpeg;base64,${media(0.1)}` },
    },
  }));
  const sceneObjects = countedFrom(10, (number) => ({
    id: `scene-object-tour-${number}`,
    name: `Set piece ${number}`,
    kind: 'scenery',
    source: 'glb',
    assetFormat: 'glb',
    assetDataUrl: `data:model/gltf-binary;base64,${media(0.05)}`,
  }));
  const scene = countedFrom(5, (number) => ({
    fileName: `picture-${number}.png`,
    mimeType: 'image/png',
    dataUrl: `data:image/png;base64,${media(0.02)}`,
  }));
  return normaliseShow(
    { ...show, id: createId('show'), version: 5, cueLists, sceneObjects, mvrScene: { version: '1.6', assets: scene } },
    personalities,
  );
}

function createType(index: number): Personality {
  return {
    id: `type-tour-${index + 1}`,
    manufacturer: 'Tour',
    model: `Head ${index + 1}`,
    mode: 'Standard',
    footprint: channelsOfType.length,
    icon: 'moving-head',
    colour: '#7aa2ff',
    attributes: channelsOfType.map((key, channel) =>
      createAttributeDefinition(key, key, groupsOfKeys.get(key as 'pan') ?? 'colour', channel + 1, 0, 100),
    ),
  };
}

/**
 * Numbers start at 1 and `make` is called in ascending order, on which the random draws depend.
 */
function countedFrom<T>(count: number, make: (number: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => make(index + 1));
}

function valuesOf(targets: readonly string[], entriesOf: (target: string) => [string, CueValue][]): CueValues {
  return createRecord(targets.map((target) => [target, createRecord(entriesOf(target))]));
}

/** Base64 text that decodes to so many bytes. */
function mediaText(bytes: number, random: () => number): string {
  // Digits and small letters are all valid in Base64. Drawing 4096 and repeating them keeps the
  // number of draws the same for every size.
  const letters = Array.from({ length: 4096 }, () => Math.floor(random() * 36).toString(36)).join('');
  // Cut to whole groups of four letters, so no padding is needed and up to two bytes may be
  // missing: 10,000,000 bytes give 13,333,332 letters, which decode to 9,999,999.
  return letters.repeat(Math.ceil((bytes * 4) / 3 / letters.length)).slice(0, Math.floor(bytes / 3) * 4);
}
