/*
 * Checks pixel painting from the single point up to the whole look. Generators are first asked for
 * one colour at a place and time, then for whole frames. Blending, blurring, reading the colours
 * under cells and parsing colours are each checked on small inputs that can be worked out by hand.
 * The test on live layers joins updatePixelLayer with the painter: it paints the same moment
 * before and after a change and compares the two.
 */
import { expect, test } from 'vitest';
import type {
  PixelBlendMode,
  PixelColour,
  PixelGenerator,
  PixelMapperLayer,
  PixelMapperLayout,
} from '../records/pixel-mapper';
import type { Show } from '../records/show';
import { blendPixelColour, parseHexColour } from './colours';
import { pixelLayerPainter } from './generators';
import { updatePixelLayer } from './layer-phase';
import { createDefaultPixelLayers, normalisePixelLayers, pixelGeneratorControls, pixelGenerators } from './layers';
import { blurPixels, renderPixelMapperFrame, renderPixelMapperLayout } from './render';

/** Red on blue, at speed 1. */
function makeLayer(generator: PixelGenerator, fields: Partial<PixelMapperLayer> = {}): PixelMapperLayer {
  // The default layer fills in what a test doesn't name. The given fields come last, so they also
  // win over the generator, speed and colours set here.
  const [layer] = createDefaultPixelLayers() as [PixelMapperLayer];
  return { ...layer, generator, speed: 1, colourA: '#ff0000', colourB: '#0000ff', ...fields };
}

const red = [1, 0, 0];
const blue = [0, 0, 1];
const half = [0.5, 0, 0.5];

// Each row holds the generator, the fields that differ, the place as 0..1 on both axes with the
// time, and the expected red, green and blue. Pairs of rows such as solid at 0.75 and 0.76 pin
// down where an edge lies.
test.each<[PixelGenerator, Partial<PixelMapperLayer>, [x: number, y: number, time: number], number[]]>([
  ['solid', {}, [0.5, 0.75, 0], red],
  ['solid', {}, [0.5, 0.76, 0], blue],
  ['solid', { positionX: 0.5, scale: 0.1 }, [1, 0.5, 0], red],
  ['gradient', {}, [0.5, 0, 0], half],
  ['gradient', { rotation: 90 }, [0.5, 1, 0], blue],
  ['rainbow-scroll', {}, [0.25, 0, 0.75], red],
  ['rainbow', { reverse: true }, [0.5, 0, 0.5], red],
  ['bars', {}, [0.3, 0, 0.3], red],
  ['bars', {}, [0.8, 0, 0.3], blue],
  ['horizontal-wipe', {}, [0.5, 0, 0], half],
  ['vertical-wipe', {}, [0, 0.9, 0], red],
  ['chase', { bpmSync: true }, [0, 0, 0.5], red],
  ['pulse', { speed: 0.25 }, [0, 0, 1], red],
  ['strobe', { speed: 0.1 }, [0, 0, 0.4], red],
  ['strobe', { speed: 0.1 }, [0, 0, 0.6], blue],
  ['ripple', { speed: 3 }, [0.5, 0.5, 1], red],
  ['pixel-bounce', {}, [0, 0, 0.5], red],
  ['snake', { speed: 0 }, [1, 0.125, 0], [0.9999, 0, 0.0001]],
  ['audio-reactive', {}, [0, 0.6, 0], red],
  ['audio-reactive', {}, [0, 0.3, 0], blue],
])('%s with %o at %o', (generator, fields, [x, y, time], colour) => {
  // Tempo 120 and audio level 0.5 hold for the whole table, so the rows with bpmSync and
  // audio-reactive count on them.
  const { red: r, green, blue: b, alpha } = pixelLayerPainter(makeLayer(generator, fields), 120, time, 0.5)(x, y);
  // One digit allows a difference below 0.05, enough for curves that only come near the pure
  // colour.
  for (const [index, channel] of [r, green, b].entries()) expect(channel).toBeCloseTo(colour[index] as number, 1);
  expect(alpha).toBe(1);
});

test('every generator paints a moving or still picture within range, also after years', () => {
  const canvas = { width: 12, height: 8 };
  for (const { id } of pixelGenerators) {
    const at = (time: number) => renderPixelMapperFrame(canvas, [makeLayer(id)], 120, time, 0.4).pixels;
    // The second time is as large as a clock in seconds since 1970, where rounding in a phase is
    // coarsest.
    const channels = [...at(0.3), ...at(1.75e9)].flatMap((pixel) => [pixel.red, pixel.green, pixel.blue]);
    expect(Math.min(...channels), id).toBeGreaterThanOrEqual(0);
    expect(Math.max(...channels), id).toBeLessThanOrEqual(1);
    // The times are 2.55 apart, not a whole number, so a picture that repeats once per unit of
    // time can't look still by chance. The generators named below must give the same picture at
    // both.
    const moves = JSON.stringify(at(0.3)) !== JSON.stringify(at(2.85));
    expect(moves, id).toBe(!['solid', 'gradient', 'audio-reactive'].includes(id));
    expect(pixelGeneratorControls(id).has('blur'), id).toBe(true);
  }
});

// The mode's result counts half and the 0.4 below counts half. Add reaches 1.2, held at 1, so (1 +
// 0.4) / 2 = 0.7. Multiply gives 0.32 and so 0.36; overlay gives 2 × 0.4 × 0.8 = 0.64 and so 0.52.
test.each<[PixelBlendMode, number]>([
  ['replace', 0.6],
  ['add', 0.7],
  ['multiply', 0.36],
  ['screen', 0.64],
  ['overlay', 0.52],
  ['max', 0.6],
  ['min', 0.4],
])('0.8 over 0.4 at half strength, by %s', (mode, expected) => {
  const grey = (level: number, alpha: number) => ({ red: level, green: level, blue: level, alpha });
  const { green, alpha } = blendPixelColour(grey(0.4, 1), grey(0.8, 0.5), mode);
  expect(green).toBeCloseTo(expected, 10);
  expect(alpha).toBe(1);
});

test('a blur is the mean of the square around, with the edge going on', () => {
  const [width, height] = [7, 5];
  // Levels jump by 4 modulo 11 from one pixel to the next, so a wrong neighbour changes the sum.
  // Green stays 1 throughout.
  const pixels = Array.from({ length: width * height }, (_, index): PixelColour => {
    const level = (index * 37) % 11;
    return { red: level, green: 1, blue: 0, alpha: 1 };
  });
  const at = (column: number, row: number) =>
    pixels[Math.min(height - 1, Math.max(0, row)) * width + Math.min(width - 1, Math.max(0, column))]?.red ?? 0;
  // Blur is divided by 12.5 and rounded: 6.25 gives 0.5 and so radius 1, 30 gives 2.4 and so 2.
  for (const [blur, radius] of [
    [6.25, 1],
    [30, 2],
  ] as const) {
    const blurred = blurPixels(pixels, width, height, blur);
    for (const [index, pixel] of blurred.entries()) {
      // Adds up the full square, 25 pixels at radius 2, as a check on blurPixels, which takes rows
      // first and then columns.
      let sum = 0;
      for (let dy = -radius; dy <= radius; dy++) {
        for (let dx = -radius; dx <= radius; dx++) sum += at((index % width) + dx, Math.floor(index / width) + dy);
      }
      expect(pixel.red).toBeCloseTo(sum / (2 * radius + 1) ** 2, 10);
    }
  }
  // 6 / 12.5 rounds to 0, and without a radius the very same array comes back.
  expect(blurPixels(pixels, width, height, 6)).toBe(pixels);
});

test('cells take the colour under them, and fixtures the mean of their cells', () => {
  const cell = (id: string, fixtureId: string, x: number) => ({ id, fixtureId, segment: 0, x, y: 40 });
  // On three columns, 0.4 rounds to column 0, 99 is held at 2 and 1.5 rounds up to 2. The y of 40
  // lies outside too and takes the only row.
  const cells = [cell('a', 'f', 0.4), cell('b', 'f', 99), cell('c', 'g', 1.5)];
  const layout: PixelMapperLayout = { id: 'l', name: '', width: 3, height: 1, cells };
  // The solid layer is switched off. Were it painted, it would cover the gradient that the
  // expected colours come from.
  const look = renderPixelMapperLayout(layout, [makeLayer('gradient'), makeLayer('solid', { enabled: false })], 120, 0);
  expect([...look.cells].map(([id, colour]) => [id, colour.red, colour.blue])).toEqual([
    ['a', 1, 0],
    ['b', 0, 1],
    ['c', 0, 1],
  ]);
  expect(look.fixtures.get('f')).toEqual({ red: 0.5, green: 0, blue: 0.5, alpha: 1 });
});

test('changing the speed of a live layer leaves its picture where it stands', () => {
  const layers = normalisePixelLayers([
    makeLayer('rainbow'),
    makeLayer('strobe', { id: 'b' }),
    makeLayer('twinkle', { id: 'c' }),
  ]);
  const show = { pixelMapper: { bpm: 90, layers } } as unknown as Show;
  // At so large a time, a slightly different speed moves the phase by a great many turns unless
  // the offset makes up for it.
  const now = 1_700_000_000;
  const [first, second, third] = layers as [PixelMapperLayer, PixelMapperLayer, PixelMapperLayer];
  const changed = (layer: PixelMapperLayer, changes: Partial<PixelMapperLayer>) =>
    updatePixelLayer(show, layer.id, changes, now).pixelMapper.layers.find(({ id }) => id === layer.id);
  const hueOf = (layer: PixelMapperLayer | undefined) =>
    pixelLayerPainter(layer as PixelMapperLayer, 90, now, 0)(0.3, 0);
  for (const changes of [{ speed: 0.37 }, { bpmSync: true }, { reverse: true }, { reverse: true, speed: -2 }]) {
    for (const [channel, level] of Object.entries(hueOf(changed(first, changes)))) {
      expect(level).toBeCloseTo(hueOf(first)[channel as keyof PixelColour], 4);
    }
  }
  // An offset given in the same change is kept as it is, not worked out anew.
  expect(changed(first, { speed: 2, offset: 0.5 })?.offset).toBe(0.5);
  // For a strobe the spawnRate also shifts the offset, while a twinkle keeps its 0 even when the
  // speed changes.
  expect(changed(second, { spawnRate: 2 })?.offset).not.toBe(0);
  expect(changed(third, { speed: 2 })?.offset).toBe(0);
  // The layer already has speed 1, so nothing changes and the same show comes back, as it does for
  // an unknown id.
  expect(updatePixelLayer(show, first.id, { speed: 1 }, now)).toBe(show);
  expect(updatePixelLayer(show, 'gone', { speed: 2 }, now)).toBe(show);
});

test('colours read with or without #, and short ones filled up', () => {
  // Short text is filled with zeros at the end, not doubled digit by digit: #ff8 reads as ff8000,
  // whose green is 128.
  expect(['#ff8000', 'ff8000', '#ff8', ''].map((text) => parseHexColour(text).green * 255)).toEqual([128, 128, 128, 0]);
});
