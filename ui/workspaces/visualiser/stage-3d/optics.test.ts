/*
 * Runs BeamWriter on small made-up lamps and checks its rows against geometry, the total of light
 * and a second writer that starts afresh. Most cases go through two helpers: one fills a row of
 * lamp values, the other hands it to a writer and reads the first beam back. A writer passed from
 * one call to the next keeps its filaments, which the tungsten case needs. The strobe is measured
 * on its own, without a writer.
 */
import { Euler, Matrix4, Quaternion, Vector3 } from 'three/webgpu';
import { describe, expect, it } from 'vitest';
import { lampCellValueCount, lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';
import { beamNumbers } from './beam-rows';
import { frameAt, frameOfMatrix } from './frames';
import { shutterShare } from './light';
import { type BeamSource, BeamWriter } from './optics';

const lamp: BeamSource = {
  row: 0,
  yoke: frameAt(0, 6, 0),
  head: frameAt(0, -0.4, 0),
  lens: frameAt(0, -0.2, 0),
  lensRadius: 0.08,
  flux: 10,
  bell: 0,
  tungsten: false,
  length: 0,
  cells: 0,
};

/**
 * Columns not named here stay 0, and a prism of 0 still gives one beam. The gobos need -1 for
 * none, because 0 is already the number of a picture.
 */
function valuesOf(changes: Partial<Record<keyof typeof V, number>> = {}): Float32Array {
  const all = {
    intensity: 1,
    red: 1,
    green: 1,
    blue: 1,
    zoom: 20,
    iris: 1,
    focus: 0.5,
    gobo: -1,
    gobo2: -1,
    ...changes,
  };
  const values = new Float32Array(lampValueCount);
  for (const [name, value] of Object.entries(all)) values[V[name as keyof typeof V]] = value;
  return values;
}

/**
 * Tip, axis, slope and light come from row 0, so they mean something only when `count` isn't 0.
 * `beams` is the writer's own buffer, not a copy.
 */
function write(source: Partial<BeamSource>, changes?: Parameters<typeof valuesOf>[0], writer = new BeamWriter()) {
  writer.follow([{ ...lamp, ...source }]);
  writer.write(valuesOf(changes), new Float32Array(lampCellValueCount).fill(1), 1, 1 / 60);
  const { beams, count } = writer;
  const place = (texel: number) => new Vector3().fromArray(beams, texel * 4);
  return { beams, count, tip: place(0), axis: place(1), light: beams[12] ?? 0, slope: beams[3] ?? 0, writer };
}

describe('a beam', () => {
  // Aiming at a point of the floor and looking where the beam meets it goes once around through all formulas.
  it.each([
    ['hangs', 0, 0, 0],
    ['stands', Math.PI, 0, 0],
    ['hangs askew', 0.5, 1.1, -0.3],
  ])('goes where pan and tilt say when its lamp %s', (_, x, y, z) => {
    const place = new Vector3(1, 5, -2);
    const turn = new Quaternion().setFromEuler(new Euler(x, y, z));
    // The head tilts about this point and the lens lies straight along -Y from it, so the beam's
    // axis passes through it whatever pan and tilt are.
    const pivot = new Vector3(0, -0.4, 0).applyQuaternion(turn).add(place);
    const target = new Vector3(3, x === Math.PI ? 12 : 0, 1.5);
    const way = target.clone().sub(pivot).normalize().applyQuaternion(turn.clone().invert());
    // Light leaves along -Y at rest, so tilt is the angle away from -Y: a way of (0, 0, -1) gives
    // pan 0 and tilt a quarter turn.
    const pan = Math.atan2(-way.x, -way.z);
    const tilt = Math.atan2(Math.hypot(way.x, way.z), -way.y);
    const yoke = frameOfMatrix(new Matrix4().compose(place, turn, new Vector3(1, 1, 1)).elements);
    const { tip, axis } = write({ yoke }, { pan, tilt });
    // The point of the axis nearest to the target; any error in direction or tip shows as a
    // distance between the two.
    const there = tip.addScaledVector(axis, target.clone().sub(tip).dot(axis));
    expect(there.distanceTo(target)).toBeLessThan(1e-4);
  });

  it('carries the same light at every zoom, and less with a closed iris', () => {
    // Light per area times the area at distance 1. An iris of 0.5 halves the slope but not the
    // light, so 10 becomes 2.5; a prism of 3 gives each of its rows a third.
    const total = ({ light, slope }: ReturnType<typeof write>) => light * Math.PI * slope * slope;
    for (const zoom of [3, 12, 50]) expect(total(write({}, { zoom }))).toBeCloseTo(lamp.flux, 3);
    expect(total(write({}, { iris: 0.5 }))).toBeCloseTo(lamp.flux / 4, 3);
    const prism = write({}, { prism: 3 });
    expect(prism.count).toBe(3);
    expect(total(prism) * 3).toBeCloseTo(lamp.flux, 3);
  });

  it('is none when a number in it is none, and leaves the others alone', () => {
    const writer = new BeamWriter();
    // The first lamp's row is written but not counted, so the second lamp writes over it and row 0
    // ends up finite.
    writer.follow([{ ...lamp, yoke: frameAt(Number.NaN, 6, 0) }, lamp]);
    writer.write(valuesOf(), new Float32Array(lampCellValueCount), 1, 1 / 60);
    expect(writer.count).toBe(1);
    expect(writer.beams.slice(0, beamNumbers).every(Number.isFinite)).toBe(true);
    expect(write({}, { zoom: Number.NaN }).count).toBe(0);
  });

  it('is the same, whatever its lamps did before', () => {
    const sources = [0, 1, 2, 3].map((row) => ({ ...lamp, row, yoke: frameAt(row, 6, row % 2 ? 3 : -3) }));
    const choices: [keyof typeof V, number[]][] = [
      ['intensity', [0, 0.5, 1]],
      ['pan', [0, 1, 2]],
      ['tilt', [0, 0.5, 2]],
      ['zoom', [10, 30]],
      ['gobo', [0, 1]],
      ['goboSpeed', [0, 0, 1]],
      ['prism', [1, 1, 3]],
      ['strobeHz', [0, 0, 7]],
    ];
    const values = Float32Array.from(sources.flatMap(() => [...valuesOf({ gobo: 0 })]));
    const cells = new Float32Array(sources.length * lampCellValueCount);
    const coverage = [0.5, 0];
    const kept = new BeamWriter();
    kept.follow(sources);
    // A fixed seed gives the same run of choices each time, so a failure can be repeated. The
    // products stay far below 2 ** 53 and are exact.
    let random = 1;
    const next = (count: number) => {
      random = (random * 48271) % 2147483647;
      return random % count;
    };
    for (let picture = 1; picture <= 500; picture++) {
      // Now and then nothing changes, and after a while the second gobo is there.
      if (picture === 250) coverage[1] = 0.4;
      for (let change = next(3); change > 0; change--) {
        const [name, all] = choices[next(choices.length)] ?? ['pan', [0]];
        values[next(sources.length) * lampValueCount + V[name]] = all[next(all.length)] ?? 0;
      }
      // It has no earlier rows to keep, so it computes each lit beam in full. The kept writer may
      // skip work, but must arrive at exactly the same numbers.
      const fresh = new BeamWriter();
      fresh.follow(sources);
      for (const writer of [kept, fresh]) {
        writer.coverage = coverage;
        writer.write(values, cells, picture / 60, 1 / 60);
      }
      // Rows from `count` on may hold leftovers of earlier pictures, so they are left out.
      const seen = ({ beams, count, bounce }: BeamWriter) => [beams.slice(0, count * beamNumbers), bounce];
      expect(seen(kept)).toEqual(seen(fresh));
    }
  });

  it.each([
    [12, -21],
    [-30, 40],
  ])('lights the room from where it lands, also on a stage at %i, %i', (x, z) => {
    // Spreading copies `bounce`, which the writer clears and fills again at the next write.
    const landed = (writer: BeamWriter, places: [number, number][]) =>
      places.map(([aside, away]) => [...write({ yoke: frameAt(aside, 6, away) }, {}, writer).writer.bounce]);
    const elsewhere = new BeamWriter();
    elsewhere.middle = { x, z };
    const fields = [-8, -3, 3, 8].flatMap((aside): [number, number][] => [
      [aside, -3],
      [aside, 3],
    ]);
    // The lamps point straight down, so -8, -3, 3 and 8 fall into columns 0 to 3, and -3 and 3
    // into the two halves: eight different fields.
    const here = landed(new BeamWriter(), fields);
    expect(new Set(here.map(String)).size).toBe(8);
    expect(
      landed(
        elsewhere,
        fields.map(([aside, away]) => [aside + x, away + z]),
      ),
    ).toEqual(here);
  });

  it('of a filament comes and goes slowly, and is warmer when it is dim', () => {
    const writer = new BeamWriter();
    const dim = write({ tungsten: true }, { intensity: 0.1 }, writer);
    // Copied before the second write, which puts its light into the same buffer.
    const [red = 0, , blue = 0] = dim.beams.slice(12, 15);
    const after = write({ tungsten: true }, { intensity: 1 }, writer);
    const [brightRed = 0, , brightBlue = 0] = after.beams.slice(12, 15);
    expect(writer.isMoving).toBe(true);
    // The level asked for rises tenfold, but one picture of 1/60 s lets the filament get only part
    // of the way.
    expect(brightRed / red).toBeLessThan(5);
    expect(brightBlue / brightRed).toBeGreaterThan(blue / red);
  });
});

it.each([
  [5, 30, false],
  [17, 44, false],
  [25, 60, false],
  [9, 60, true],
])('a strobe of %i Hz has its mean brightness at %i pictures a second (random: %s)', (hz, rate, isRandom) => {
  let sum = 0;
  // Twenty seconds of pictures: 5 Hz at 30 a second gives 600 pictures over 100 flashes.
  for (let picture = 1; picture <= rate * 20; picture++)
    sum += shutterShare(hz, 0.3, picture / rate, 1 / rate, isRandom);
  expect(sum / (rate * 20)).toBeCloseTo(0.3, 2);
});
