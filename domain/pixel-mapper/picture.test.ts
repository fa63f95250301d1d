import { expect, test } from 'vitest';
import type { PixelMapperLayer } from '../records/pixel-mapper';
import { createDefaultPixelLayers, pixelBlendModes, pixelGenerators } from './layers';
import { PixelPicture } from './picture';
import { renderPixelMapperFrame } from './render';

const canvas = { width: 23, height: 14 };
const [first, second] = createDefaultPixelLayers() as [PixelMapperLayer, PixelMapperLayer];

/** The largest difference of a byte, after a picture of something else. */
function difference(layers: PixelMapperLayer[]): number {
  const picture = new PixelPicture(canvas);
  picture.paint([{ ...first, generator: 'plasma' }], 90, 7);
  picture.paint(layers, 128, 1_800_000_000.3, 0.6);
  const { pixels } = renderPixelMapperFrame(canvas, layers, 128, 1_800_000_000.3, 0.6);
  const bytes = pixels.flatMap(({ red, green, blue }) => [red, green, blue, 1].map((channel) => channel * 255));
  return Math.max(...bytes.map((byte, place) => Math.abs(byte - (picture.bytes[place] ?? 0))));
}

test.each(pixelGenerators.map(({ id }) => id))('%s is painted fast as it is painted for the lamps', (generator) => {
  const layer = { ...first, generator, colourB: '#20e040', width: 0.7, spawnRate: 3, offsetY: 0.2 };
  expect(difference([layer])).toBeLessThan(0.51);
  expect(difference([{ ...layer, rotation: 33, scale: 0.4, blur: 30, bpmSync: true }])).toBeLessThan(0.51);
});

test('so are layers over layers', () => {
  for (const { id: blendMode } of pixelBlendModes) {
    const top = { ...second, enabled: true, blendMode, opacity: 0.7 };
    expect(difference([first, { ...first, enabled: false }, top])).toBeLessThan(0.51);
  }
});
