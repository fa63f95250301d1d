/*
 * Times rendering and cue list work at large sizes and prints the milliseconds to the console.
 * Nothing is asserted, so the test fails only when a call throws or runs out of time; the figures
 * are for reading and depend on the machine. The two renderers are averaged over many frames after
 * an untimed warm-up, while the cue list steps are timed as single calls.
 */
import { test } from 'vitest';
import { createDefaultPixelLayers } from '/work/main/domain/pixel-mapper/layers';
import { renderPixelMapperFrame } from '/work/main/domain/pixel-mapper/render';
import { normaliseEffectInstance } from '/work/main/domain/effects/instance';
import { renderEffectInstance } from '/work/main/domain/effects/render';
import { normaliseCueList } from '/work/main/domain/cues/normalise';
import { cueListReleaseTime } from '/work/main/domain/cues/transport';
test('perf', () => {
  const layers = createDefaultPixelLayers().map((l) => ({ ...l, enabled: true, blur: 100 }));
  for (const [w, h] of [[50, 30], [128, 128]]) for (const blur of [0, 100]) {
    const ls = layers.map((l) => ({ ...l, blur }));
    // The same frames run untimed first, so that start-up work doesn't count in the average.
    for (let i = 0; i < 20; i++) renderPixelMapperFrame({ width: w, height: h }, ls, 120, i);
    const t = performance.now(); for (let i = 0; i < 20; i++) renderPixelMapperFrame({ width: w, height: h }, ls, 120, i);
    console.log(w, h, blur, ((performance.now() - t) / 20).toFixed(2), 'ms');
  }
  for (const id of ['pan-tilt-circle', 'dimmer-chase', 'random-colour', 'custom']) for (const direction of ['normal','random']) {
    const e = normaliseEffectInstance({ id: 'a', definitionId: id, startedAt: 0, parameters: {direction} })!;
    // One emitter for each fixture, so the three indices agree.
    const ts = Array.from({ length: 2000 }, (_, i) => ({ id: 'f' + i, index: i, profile: '', attributes: {}, fixtureIndex: i, fixtureCount: 2000, emitterIndex: i, emitterCount: 2000 }));
    for (let i = 0; i < 20; i++) renderEffectInstance(e, ts, i / 40);
    const t = performance.now(); for (let i = 0; i < 40; i++) renderEffectInstance(e, ts, i / 40);
    console.log(id, direction, ((performance.now() - t) / 40).toFixed(2), 'ms');
  }
  const values = () => Object.fromEntries(Array.from({ length: 1000 }, (_, i) => ['fixture-' + i, Object.fromEntries('dimmer pan tilt red green blue zoom gobo'.split(' ').map((k) => [k, { value: 50 }]))]));
  // Makes 200 x 1000 x 8 = 1.6 million values. The trip through JSON leaves plain parsed data and
  // happens before the clock starts.
  const stored = JSON.parse(JSON.stringify({ steps: Array.from({ length: 200 }, (_, i) => ({ id: 's' + i, cue: { id: 'c' + i, values: values() } })) }));
  let t = performance.now();
  const list = normaliseCueList(stored, 0, { pixelMapperLayouts: [], pixelMapperLayoutId: '', showCues: [] });
  console.log('normalise 200 cues x 1000 x 8', (performance.now() - t).toFixed(0), 'ms');
  t = performance.now(); cueListReleaseTime(list, 199); console.log('release time', (performance.now() - t).toFixed(0));
  // Same list object and index as before, so a shorter time here points to work that was kept.
  t = performance.now(); cueListReleaseTime(list, 199); console.log('again', (performance.now() - t).toFixed(1));
});
