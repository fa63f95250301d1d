/*
 * Builds the show that the 3D view is measured with, from fixed tables and formulas without
 * chance. Lamps are first listed as a type and a place, then patched one after another into
 * universes of 512 channels, and their places go into the first visualiser layout under the same
 * fixture ids. The heads have to come first in the list, since the circle effect takes its
 * fixtures by position. At the end the show and the types in use go through `normaliseShow`.
 */
import { createRecord } from '../domain/core/maps';
import { normaliseEffectInstance } from '../domain/effects/instance';
import { createAttributeDefinition } from '../domain/fixtures/attributes';
import type { Attribute, Personality } from '../domain/records/fixture-types';
import type { Show } from '../domain/records/show';
import { createDefaultShow } from '../domain/show-file/defaults';
import { normaliseShow } from '../domain/show-file/normalise';

// The rig of a concert: 200 moving heads on four trusses and the floor, 40 bars of 12 cells and 10 profiles. Nothing has
// to be played: all but six profiles are lit at home, and a circle runs over the heads.

const trusses = [
  { z: -6, height: 6.8, colour: [0, 0, 100], tilt: 55 },
  { z: -3.4, height: 6.6, colour: [100, 0, 60], tilt: 58 },
  { z: -0.8, height: 6.4, colour: [0, 0, 100], tilt: 60 },
  { z: 1.8, height: 6.2, colour: [0, 80, 100], tilt: 62 },
  { z: -6.7, height: 0.28, colour: [100, 100, 100], tilt: 58 },
] as const;

/**
 * Five rows of 40 make the 200 heads. `createStageShow` uses the same number to find where the
 * heads end.
 */
const headsOnTruss = 40;

interface Lamp {
  type: Personality;
  x: number;
  y: number;
  z: number;
  /**
   * Decides between the floor and the hanging location in the patch; the height comes from `y`
   * alone.
   */
  stands?: boolean;
}

/** An attribute that has this value at home, in percent. */
const at = (key: string, group: Attribute['group'], channel: number, value: number) =>
  createAttributeDefinition(key, key, group, channel, value);

/**
 * The id is made from the model, "Head 1.2" becoming `type-head-1.2`, so two types must not share
 * a model. The footprint takes one channel for each attribute.
 */
const typeOf = (model: string, icon: string, attributes: Attribute[]): Personality => ({
  ...{ id: `type-${model.toLowerCase().replace(/ /g, '-')}`, manufacturer: 'Stage', model, mode: 'Standard' },
  ...{ footprint: attributes.length, icon, colour: '#7aa2ff', attributes },
});

/** Every second one is a dim wash; of the spots, every second one has a gobo. */
function headType(truss: number, kind: number): Personality {
  const { colour, tilt } = trusses[truss] ?? trusses[0];
  const isWash = kind % 2 === 1;
  // Channels run from 1 to 8 without a gap, as the footprint is the number of attributes. The
  // heads on the floor, truss 4, get no gobo.
  return typeOf(`Head ${truss + 1}.${kind + 1}`, 'moving-head', [
    at('dimmer', 'intensity', 1, isWash ? 30 : 100),
    at('pan', 'position', 2, 50),
    at('tilt', 'position', 3, tilt),
    at('red', 'colour', 4, colour[0]),
    at('green', 'colour', 5, colour[1]),
    at('blue', 'colour', 6, colour[2]),
    at('zoom', 'beam', 7, isWash ? 35 : 8),
    at('gobo', 'gobo', 8, kind === 0 && truss < 4 ? 50 : 0),
  ]);
}

/**
 * Its attributes sit in the segments, so `typeOf` would give a footprint of 0; 12 cells of 4
 * channels make 48.
 */
const bar: Personality = {
  ...typeOf('Bar', 'batten', []),
  footprint: 48,
  metadata: { physicalDimensions: { width: 1.05, height: 0.18, depth: 0.2 } },
  segments: Array.from({ length: 12 }, (_, cell) => ({
    id: `cell-${cell + 1}`,
    name: `Cell ${cell + 1}`,
    attributes: [
      at('dimmer', 'intensity', cell * 4 + 1, 100),
      ...['red', 'green', 'blue'].map((key, channel) => {
        // The third cell, `cell` 2, has its dimmer on channel 9 and its colours on 10 to 12. The
        // sine stays within 0 to 100 percent, and the shift for each channel makes the colours
        // differ along the bar.
        return at(key, 'colour', cell * 4 + channel + 2, 50 + 50 * Math.sin(cell / 2 + channel * 2));
      }),
    ],
  })),
};

const profile = typeOf('Profile', 'profile', [at('dimmer', 'intensity', 1, 50)]);
const darkProfile = typeOf('Dark Profile', 'profile', [at('dimmer', 'intensity', 1, 0)]);

function createLamps(): Lamp[] {
  const heads = trusses.flatMap(({ z, height }, truss) => {
    const types = [0, 1, 2, 3].map((kind) => headType(truss, kind));
    return Array.from({ length: headsOnTruss }, (_, place): Lamp => {
      // Centred on the stage: 0.46 apart, from -8.97 to 8.97.
      const x = ((place + 0.5) / headsOnTruss - 0.5) * 18.4;
      return { type: types[place % 4] ?? bar, x, y: height, z, stands: truss === 4 };
    });
  });
  const bars = Array.from({ length: 40 }, (_, place): Lamp => {
    if (place < 16) return { type: bar, x: (place - 7.5) * 1.18, y: 0.28, z: -5.9, stands: true };
    // Places 16 to 27 and 28 to 39 each go through all twelve columns, which makes two full rows.
    return { type: bar, x: ((place % 12) - 5.5) * 1.5, y: 5.4, z: place < 28 ? -3.1 : 2.1 };
  });
  const profiles = Array.from({ length: 10 }, (_, place): Lamp => {
    return { type: [2, 3, 6, 7].includes(place) ? profile : darkProfile, x: (place - 4.5) * 1.9, y: 6, z: 6 };
  });
  return [...heads, ...bars, ...profiles];
}

/** With `more` fixtures patched elsewhere that nobody lights. */
export function createStageShow(more = 0): Show {
  const show = createDefaultShow('Stage');
  const lamps = createLamps();
  const [hanging] = show.patchLocations;
  const floor = { id: 'floor', name: 'Floor', layoutType: 'upstage-floor' as const, lengthMeters: 18, order: 9 };
  show.patchLocations.push(floor);
  // Channels used so far, counted from 0 across all universes.
  let next = 0;
  const addressFor = (channels: number) => {
    // A fixture may not cross into the next universe. After the heads and nine bars `next` is
    // 2032, or 496 within its universe; 48 more don't fit, so the tenth bar starts at 2048, which
    // is universe 5, address 1.
    if ((next % 512) + channels > 512) next = Math.ceil(next / 512) * 512;
    const patched = { universe: Math.floor(next / 512) + 1, address: (next % 512) + 1 };
    next += channels;
    return patched;
  };
  const all = [
    ...lamps,
    ...Array.from({ length: more }, () => ({ type: darkProfile, x: 0, y: 4, z: 0, stands: false })),
  ];
  show.fixtures = all.map(({ type, stands }, index) => ({
    ...{ id: `lamp-${index + 1}`, fixtureNumber: index + 1, name: `${type.model} ${index + 1}` },
    ...{ manufacturer: type.manufacturer, model: type.model, mode: type.mode, personalityId: type.id },
    ...addressFor(type.footprint),
    ...{ locationId: stands ? floor.id : hanging?.id, typeColour: type.colour, typeIcon: type.icon, selected: false },
  }));
  const [layout] = show.visualiserLayouts;
  if (layout) {
    layout.fixtures = createRecord(
      all.map(({ x, y, z }, index) => {
        // The plan is in percent of an area of 20 by 15 with the origin in its middle: z = 6 gives
        // y = 90.
        const plan = { x: (x / 20) * 100 + 50, y: (z / 15) * 100 + 50, rotation: 0 };
        return [`lamp-${index + 1}`, { ...plan, elevation: y, position3D: { x, y, z } }];
      }),
    );
  }
  const heads = show.fixtures.slice(0, trusses.length * headsOnTruss).map(({ id }) => id);
  const circle = normaliseEffectInstance({ id: 'circle', definitionId: 'pan-tilt-circle', fixtureIds: heads });
  show.effects = circle ? [circle] : [];
  for (const [key, value] of [
    ['visualiserMode', '3d'],
    ['visualiser3dDebug', true],
  ] as const) {
    show.userSettings.push({ key, value });
  }
  // Lamps of one type share the same object, so the set leaves each type once: 20 heads, the bar
  // and two profiles.
  return normaliseShow(show, [...new Set(all.map(({ type }) => type))]);
}
