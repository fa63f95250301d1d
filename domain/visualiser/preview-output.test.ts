/*
 * Checks the preview of a lamp type that is not patched: the bytes made from its values, the look
 * after a series of changes, and the value shown for an attribute. Most cases go through `after`,
 * which sets one attribute at a time and feeds each look into the next.
 */
import { expect, it } from 'vitest';
import { testAttribute } from '../patch/test-records';
import type { Attribute, PersonalityMetadata } from '../records/fixture-types';
import { attributeValuesToDmx, previewOutputAfter, previewStart, previewValue } from './preview-output';

const pan16 = testAttribute('pan', 1, { fineChannel: 2, resolution: 16 });

it('writes the bytes of a type that stands alone', () => {
  const attributes = [pan16, testAttribute('fixed', 4, { min: 20, max: 20 }), testAttribute('virtual', 0)];
  // Half of 65535 rounds to 32768, so the bytes are 128 and 0. No attribute covers channel 3, a
  // range without width gives 0, and channel 0 writes nothing.
  expect(attributeValuesToDmx(attributes, { pan: 50, fixed: 20 })).toEqual([128, 0, undefined, 0]);
  expect(attributeValuesToDmx(attributes, { pan: 100 }).slice(0, 2)).toEqual([255, 255]);
});

/** The look after these values have been set, one after the other. */
function after(attributes: Attribute[], set: Record<string, number>, metadata: PersonalityMetadata = {}) {
  let output = previewStart;
  const values: Record<string, number> = {};
  for (const [key, value] of Object.entries(set)) {
    // Values pile up, so each step also sees what was set before it, while `changed` names only
    // the newest one.
    values[key] = value;
    const changed = attributes.find((attribute) => attribute.key === key) as Attribute;
    output = previewOutputAfter(output, {
      personality: { metadata },
      attributes,
      values,
      setKeys: new Set(Object.keys(values)),
      changed,
    });
  }
  return output;
}

const list = (...keys: string[]) => keys.map((key, index) => testAttribute(key, index + 1));

// Pan at 75 % of -270 to 270 degrees is 135. The speed row matters because its key contains "pan"
// as well: were it not set aside, its 0 would swing pan to -270. The curve must leave the
// intensity alone in the same way.
it.each([
  [list('dimmer', 'dimmerCurve'), { dimmer: 100, dimmerCurve: 10 }, { intensity: 1, colour: '#ffffff' }],
  [[pan16, testAttribute('panTiltSpeed', 3)], { pan: 75, panTiltSpeed: 0 }, { pan: 135, tilt: 0 }],
  [list('zoom', 'iris', 'frost'), { zoom: 100, iris: 100, frost: 40 }, { zoom: 120, iris: 0.15, frost: 0.4 }],
  [list('red', 'green', 'blue', 'pan'), { red: 100, pan: 50 }, { colour: '#ff0000', pan: 0 }],
  [list('cyan', 'magenta', 'yellow'), { cyan: 100 }, { colour: '#00ffff' }],
  [
    list('prism', 'strobe', 'focus'),
    { prism: 100, strobe: 100, focus: 20 },
    { prism: true, prismFacets: 3, strobeHz: 20, focus: 0.2 },
  ],
])('follows a lamp whose channels are set', (attributes, set, expected) => {
  expect(after(attributes, set)).toMatchObject(expected);
});

it('says what is seen: a lamp that nobody has touched is lit', () => {
  const [dimmer, curve] = list('dimmer', 'dimmerCurve') as [Attribute, Attribute];
  const lit = { ...previewStart, intensity: 1 };
  // Without a set value the dimmer follows the look's intensity of 1, while the curve is no dimmer
  // and stays at home.
  expect([dimmer, curve].map((attribute) => previewValue(attribute, {}, lit))).toEqual([100, 0]);
  // A set 0 counts as a value and wins over the lit look.
  expect(previewValue(dimmer, { dimmer: 0 }, lit)).toBe(0);
});

it('keeps the channels of several DMX breaks apart', () => {
  // Both attributes lie on channel 1. In a shared block the gobo's 0 would overwrite the prism's
  // 255.
  const inBreak = (key: string, dmxBreak: number) => testAttribute(key, 1, { gdtf: { dmxBreak } });
  expect(after([inBreak('prism', 1), inBreak('gobo', 2)], { prism: 100, gobo: 0 })).toMatchObject({
    prism: true,
    gobo: false,
  });
});

it('never takes the picture of an animation wheel for a gobo', () => {
  const channelSets = [{ label: 'Fire', dmxFrom: 1, dmxTo: 255, value: 0, imageUrl: 'fire' }];
  const gobo = testAttribute('gobo', 1, { gdtf: { attributeName: 'Gobo1', channelSets } });
  const animationSystem = {
    p1: [0, 0] as [number, number],
    p2: [0, 0] as [number, number],
    p3: [0, 0] as [number, number],
    radius: 1,
  };
  // The slot has the gobo's image and an `animationSystem`, which marks that picture as moving.
  // The lamp still counts as having a gobo, but the picture is dropped.
  const moving = { wheels: [{ name: 'Disc', slots: [{ name: 'Fire', imageUrl: 'fire', animationSystem }] }] };
  expect(after([gobo], { gobo: 50 })).toMatchObject({ gobo: true, goboUrl: 'fire' });
  expect(after([gobo], { gobo: 50 }, moving)).toMatchObject({ gobo: true, goboUrl: undefined });
});
