/*
 * Turns a table of hangings into a complete Show: lamp types, scenery, trusses, patch, power and
 * stage positions. Each hanging becomes a patch location, and each lamp listed under it becomes a
 * fixture with its own power source and its own entry in the visualiser layout. Lamp numbers run
 * on from one hanging to the next, and the ids that link these records are made from them, so the
 * order of the table decides every id. The large rig is only a generated table sent through the
 * same function.
 */
import { testFixture, testPersonality } from '../patch/test-records';
import type { Fixture, PatchLocation, TrussChord } from '../records/patch';
import type { PowerSource } from '../records/power';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { normaliseSceneObjects } from '../stage/objects';
import { ensureTrussSceneObject } from '../stage/own-trusses';
import { layoutPositionFrom3D } from '../stage/placement';
import { hangingDepthOffset } from '../stage/trusses';

// For tests and measurements: a rig of forty lamps, as a small tour hangs it, and one of any size.

const typeOf = (id: string, mode: string, fixtureType: string, colour: string, size: [number, number, number]) =>
  testPersonality(id, fixtureType === 'Moving head' ? 'pan tilt dimmer' : 'dimmer', {
    ...{ manufacturer: 'Generic', model: id, mode, colour, icon: '' },
    metadata: { fixtureType, physicalDimensions: { width: size[0], height: size[1], depth: size[2] } },
  });

const types = {
  profile: typeOf('Profile LED', '12 ch', 'Profile', '#f6c35c', [0.32, 0.3, 0.68]),
  spot: typeOf('Spot 800', '36 ch', 'Moving head', '#6bb7ff', [0.38, 0.56, 0.34]),
  wash: typeOf('Wash 19Z', '24 ch', 'Moving head', '#b593ff', [0.4, 0.5, 0.36]),
  cyc: typeOf('Cyc Flood', '10 ch', 'Flood', '#8fd14f', [0.42, 0.3, 0.34]),
  bar: typeOf('Pixel Bar 12', '40 ch', 'Batten', '#55d6e8', [1, 0.18, 0.2]),
};

/**
 * A row of equal lamps on one hanging. `spread` is the distance from the first lamp to the last,
 * centred on x = 0.
 */
interface Hung {
  name: string;
  type: keyof typeof types;
  count: number;
  spread: number;
  /**
   * With a chord the lamp hangs 0.42 below the hanging's height and is shifted in depth; without
   * one it sits exactly at the hanging's own height and z.
   */
  chord?: TrussChord;
  /**
   * The index starts at 0 in each row. What it returns is spread last into the fixture, so it
   * overrides the fields set by `testRig`.
   */
  more?(index: number): Partial<Fixture>;
}

interface Hanging extends Pick<PatchLocation, 'name' | 'layoutType' | 'lengthMeters'> {
  z: number;
  height: number;
  lamps: readonly Hung[];
}

const straw = { name: '103 Straw', colour: '#fff0ad' };

const smallTour: readonly Hanging[] = [
  {
    ...{ name: 'Front truss', layoutType: 'straight-truss', lengthMeters: 12, z: 5.2, height: 7.4 },
    lamps: [
      {
        ...{ name: 'Front', type: 'profile', count: 8, spread: 10, chord: 'front' },
        // Even indexes get the gel, so four of these eight lamps carry it and four have none.
        more: (index) => (index % 2 ? {} : { visualiserSettings: { gel: straw } }),
      },
    ],
  },
  {
    ...{ name: 'Mid truss', layoutType: 'straight-truss', lengthMeters: 12, z: 0.4, height: 6.5 },
    lamps: [
      { name: 'Spot', type: 'spot', count: 8, spread: 10, chord: 'front' },
      {
        ...{ name: 'Wash', type: 'wash', count: 4, spread: 8.4, chord: 'rear' },
        // Of the four lamps, indexes 0 and 3 get the note.
        more: (index) => (index % 3 ? {} : { notes: 'Safety to tower' }),
      },
    ],
  },
  {
    ...{ name: 'Back truss', layoutType: 'straight-truss', lengthMeters: 12, z: -3.2, height: 5.6 },
    lamps: [
      { name: 'Back', type: 'wash', count: 4, spread: 8.4, chord: 'front' },
      { name: 'Cyc', type: 'cyc', count: 8, spread: 10, chord: 'rear' },
    ],
  },
  {
    ...{ name: 'Upstage floor', layoutType: 'upstage-floor', lengthMeters: 10, z: -4.2, height: 0.75 },
    lamps: [{ name: 'Bar', type: 'bar', count: 4, spread: 8.4 }],
  },
  {
    ...{ name: 'Downstage floor', layoutType: 'downstage-floor', lengthMeters: 10, z: 3.9, height: 0.14 },
    lamps: [{ name: 'Foot', type: 'bar', count: 4, spread: 8.4 }],
  },
];

/**
 * The twelve numbers before `at` put the position at entries 12, 13 and 14 of the matrix, so entry
 * 13 is the height.
 */
const scenery = [
  { id: 'stage', name: 'Stage', kind: 'stage', at: [0, -0.6, 0], size: [12, 0.6, 8], colour: '#64717a' },
  { id: 'cyc', name: 'Cyclorama', kind: 'cyc', at: [0, 0, -5], size: [11, 4.4, 0.04] },
  { id: 'riser', name: 'Riser', kind: 'platform', at: [0, 0, -2], size: [3, 0.4, 2], colour: '#64717a' },
  { id: 'bridge', name: 'Ice bridge', kind: 'scenery', at: [-3.6, 0, 0.2], size: [3.4, 1.1, 1.2], colour: '#64717a' },
].map(({ at, size: [width, height, depth], ...object }) => ({
  ...{ ...object, source: 'proxy', dimensions: { width, height, depth } },
  matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, ...at, 1],
}));

export function testRig(hangings: readonly Hanging[] = smallTour): Show {
  const show = createNewShow();
  // The show receives this very array while it is still empty and the loop fills it later, so push
  // to it and don't reassign it.
  const sources: PowerSource[] = [];
  // An object without a prototype, so that looking up an id finds no inherited names. All layouts
  // and `visualiserLayout` share this one object, and one write per lamp reaches them all.
  const placements = Object.setPrototypeOf({}, null);
  Object.assign(show, {
    ...{ name: 'Winter Crossing', fixtures: [], patchLocations: [], groups: [], powerSources: sources },
    personalities: Object.values(types),
    sceneObjects: normaliseSceneObjects(scenery),
    visualiserLayouts: show.visualiserLayouts.map((layout) => ({ ...layout, fixtures: placements })),
    visualiserLayout: placements,
  });
  Object.assign(show.rigDrawings, { sheets: [] });
  Object.assign(show.rigDrawings.settings, {
    ...{ venue: 'Harbour Hall', company: 'Northlight Touring', designer: 'Lighting desk', revision: 'C' },
  });
  for (const [index, { z, height, lamps, ...own }] of hangings.entries()) {
    const plan = layoutPositionFrom3D({ x: 0, z });
    const location: PatchLocation = {
      ...{ ...own, id: `position-${index + 1}`, order: index + 1 },
      ...{ visualiserX: plan.x, visualiserY: plan.y, visualiserRotation: 0 },
    };
    show.patchLocations.push(location);
    const truss = ensureTrussSceneObject(show, location, () => `truss-${index + 1}`);
    // `with` returns a new array, hence the assignment. Only the height changes; the rest of the
    // matrix stays as it was made.
    if (truss) truss.matrix = truss.matrix.with(13, height);
    for (const { name, type, count, spread, chord, more } of lamps) {
      for (let lamp = 0; lamp < count; lamp += 1) {
        // Counts the fixtures so far, so it must be read before the push below.
        const number = show.fixtures.length + 1;
        // Six circuits to a trunk: lamp 8 gives 7 % 6 = 1 and floor(7 / 6) = 1, which is trunk 2,
        // circuit 2.
        const circuit = (number - 1) % 6;
        const trunk = Math.floor((number - 1) / 6) + 1;
        const source = `Socapex ${trunk} Circuit ${circuit + 1}`;
        const connector = 'CEE 16A';
        sources.push({ id: `power-${number}`, name: source, connector, voltage: 230, ratingAmps: 16 });
        const { manufacturer, model, mode, colour, id: personalityId } = types[type];
        // Lamps are 40 addresses apart: lamp 11 is at 441 in universe 1, and lamp 12 begins
        // universe 2 at address 1. The widest type has 40 channels, so none overlap.
        show.fixtures.push(
          testFixture(`lamp-${number}`, {
            ...{ fixtureNumber: number, name: `${name} ${lamp + 1}`, manufacturer, model, mode, personalityId },
            ...{ universe: Math.floor(number / 12) + 1, address: (number % 12) * 40 + 1, typeColour: colour },
            ...{ locationId: location.id, trussChord: chord, powerSourceId: `power-${number}`, typeIcon: '' },
            ...more?.(lamp),
          }),
        );
        // Eight lamps over 10 run from -5 to 5, the second at (1/7 - 0.5) * 10, about -3.57. A
        // single lamp goes to the middle, which also avoids dividing by zero.
        const point = {
          x: count > 1 ? (lamp / (count - 1) - 0.5) * spread : 0,
          y: chord ? height - 0.42 : height,
          z: z + (chord ? hangingDepthOffset(chord) : 0),
        };
        const rotation = type === 'spot' || type === 'wash' ? 180 : 0;
        placements[`lamp-${number}`] = { ...layoutPositionFrom3D(point), rotation, position3D: point };
      }
    }
  }
  return show;
}

/** So many trusses, one behind the other, with so many lamps on them altogether. */
export const largeTestRig = (lamps: number, positions: number): Show =>
  testRig(
    Array.from({ length: positions }, (_, index) => {
      // Subtracting running totals shares out the remainder without losing a lamp: 10 lamps on 3
      // trusses give 3, 3 and 4. Half of each, rounded up, are spots and the rest washes.
      const count = Math.floor(((index + 1) * lamps) / positions) - Math.floor((index * lamps) / positions);
      return {
        ...{ name: `Truss ${index + 1}`, layoutType: 'straight-truss', lengthMeters: 20, z: index - positions / 2 },
        ...{ height: 6 + (index % 3) },
        lamps: [
          { name: 'Spot', type: 'spot', count: Math.ceil(count / 2), spread: 19, chord: 'front' },
          { name: 'Wash', type: 'wash', count: Math.floor(count / 2), spread: 18, chord: 'rear' },
        ],
      };
    }),
  );
