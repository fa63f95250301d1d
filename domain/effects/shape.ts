import { effectColourToHex } from '../core/colour';
import type { EffectDefinition, EffectInstance } from '../records/effects';
import { normaliseEffectInstance } from './instance';
import { describeTargets, previewAttributes, previewWaves } from './preview';
import { renderEffectInstance } from './render';

/** What tells an effect from the others in a small picture. All places are 0..1, from the left and from the top. */
export type EffectShape =
  { kind: 'path' | 'curve' | 'rays'; points: [x: number, y: number][] } | { kind: 'lamps'; colours: string[] };

/** One lamp alone would say little about them. */
const acrossLamps = new Set(['dimmer-chase', 'bounce', 'knight-rider', 'random-strobe']);

/** Drawn with the effect's own calculation. */
export function effectShape(definition: EffectDefinition): EffectShape {
  const { id, category, controls, defaultParameters } = definition;
  const isPosition = category === 'position';
  const effect = normaliseEffectInstance({
    id: 'shape',
    definitionId: id,
    startedAt: 0,
    // A figure is small and slow: it is drawn large, and all of it at once. Anything else is drawn as it starts.
    parameters: { ...defaultParameters, speed: 1, ...(isPosition && { size: 0.9, spread: 3 * 360 }) },
  }) as EffectInstance;
  const attributes = previewAttributes(effect, definition);

  if (isPosition && attributes.includes('pan') && (attributes.includes('tilt') || !controls.includes('speed'))) {
    const isFan = !attributes.includes('tilt');
    const heads = sampleTargets(effect, attributes, isFan ? 7 : 145);
    const place = (value: number | undefined) => ((value ?? -1) + 1) / 2;
    return { kind: isFan ? 'rays' : 'path', points: heads.map(({ pan, tilt }) => [place(pan), 1 - place(tilt)]) };
  }
  if (category === 'colour' || category === 'pixel' || acrossLamps.has(id)) {
    const lamps = sampleTargets(effect, attributes, 12);
    const brightest = Math.max(...lamps.map(({ dimmer = 1 }) => dimmer));
    const lit = ({ dimmer = 0 }) => effectColourToHex({ red: dimmer, green: dimmer, blue: dimmer });
    return {
      kind: 'lamps',
      colours: lamps.map((lamp) =>
        'red' in lamp ? effectColourToHex(lamp) : lit({ dimmer: (lamp.dimmer ?? 0) / brightest }),
      ),
    };
  }
  const [wave = []] = previewWaves(effect, attributes.slice(0, 1), defaultParameters.speed > 1 ? 5 : 1);
  const [lowest, highest] = [Math.min(...wave), Math.max(...wave)];
  return {
    kind: 'curve',
    points: wave.map((level, step) => [step / (wave.length - 1), (highest - level) / (highest - lowest || 1)]),
  };
}

/** So many targets at one moment. */
function sampleTargets(effect: EffectInstance, attributes: string[], count: number): Record<string, number>[] {
  const ids = Array.from({ length: count }, (_, index) => `lamp-${index}`);
  const output = renderEffectInstance(effect, describeTargets(ids, effect, attributes), 5.3);
  return ids.map((id) => output.get(id) ?? {});
}
