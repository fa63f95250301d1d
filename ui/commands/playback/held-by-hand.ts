import { isSameData } from '../../../domain/core/identity';
import { isEffectOn } from '../../../domain/effects/run';
import { resolveEffectTargets } from '../../../domain/effects/targets';
import { isDimming } from '../../../domain/engine/effect-outputs';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Cue, CueValue } from '../../../domain/records/cues';
import { baseFixtureId, targetAttribute } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { isLitIn } from './lit-in-look';

/**
 * A look that was corrected and recorded stays in the hand, and hides what the next cues do with its lamps. So do its effects
 * and its pixel map, unless the cue has the very same.
 */
export function describeHeldByHand(
  app: App,
  { values, effects, pixelMapper }: Pick<Cue, 'values' | 'effects' | 'pixelMapper'>,
): string | undefined {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  const output = latestOutput(app);
  const own = new Set(effects.map(({ id }) => id));
  const others = show.effects.filter((effect) => isEffectOn(effect) && !own.has(effect.id));
  const dimmed = new Set(
    others
      .filter(isDimming)
      .flatMap((each) => resolveEffectTargets(show, each))
      .map(baseFixtureId),
  );
  const isOtherMap = !isSameData(pixelMapper?.layers, show.pixelMapper.layers);

  /** Who dims a lamp by its colours alone stands on none of its channels. */
  const isDimmedByColours = (id: string, key: string) =>
    key === 'dimmer' && id === baseFixtureId(id) && targetAttribute(show, id, key)?.channel === 0;
  const isMoved = (id: string, key: string, generator?: string) => {
    if (isDimmedByColours(id, key)) return dimmed.has(id);
    return generator === 'Effect' ? others.length > 0 : generator === 'Pixel Mapper' && isOtherMap;
  };
  const hides = (id: string, key: string, stored: CueValue) => {
    const source = drivingSource(show, output, id, key);
    const isByHand = isDimmedByColours(id, key) ? !live.blind : source?.valueSource === 'Programmer';
    if (!isByHand) return false;
    // Lamps of a chase are dark in their turn.
    if (isMoved(id, key, source?.valueGenerator)) return key === 'dimmer' || isLitIn(app, values, id);
    const held = live.values[id]?.[key]?.value;
    if (held === undefined) return false;
    const wanted = resolvePaletteValue(show, id, key, stored);
    // Of two dimmers the higher one wins, also when its fade has only begun.
    return key === 'dimmer' ? held > wanted + 1 : Math.abs(held - wanted) > 1 && isLitIn(app, values, id);
  };
  const hidden = new Set(
    Object.entries(values)
      .filter(([id, inner]) => Object.entries(inner).some(([key, stored]) => hides(id, key, stored)))
      .map(([id]) => baseFixtureId(id)),
  );
  const [first, ...more] = show.fixtures.filter(({ id }) => hidden.has(id));
  if (!first) return undefined;
  const [stay, them] = more.length > 0 ? [`and ${more.length} more stay`, 'them'] : ['stays', 'it'];
  return `${fixtureDisplayLabel(first)} ${stay} as you set ${them}: Clear lets go of ${them}`;
}

/** The same where these looks have gone out, and their lamps have not. */
export function describeLitByHand(app: App, cues: readonly Cue[]): string | undefined {
  const lamps = cues.flatMap(({ values }) => Object.keys(values).map(baseFixtureId));
  const values = Object.fromEntries(lamps.map((id) => [id, { dimmer: { value: 0 } }]));
  return describeHeldByHand(app, { values, effects: [] });
}
