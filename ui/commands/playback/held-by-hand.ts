import { isSameData } from '../../../domain/core/identity';
import { isEffectOn } from '../../../domain/effects/run';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Cue, CueValue } from '../../../domain/records/cues';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { isLitIn } from './lit-in-look';

/**
 * A look that was corrected and recorded stays in the hand, and hides what the next cues do with its lamps. So do its effects
 * and its pixel map, unless the cue has the very same.
 */
export function describeHeldByHand(app: App, { values, effects, pixelMapper }: Cue): string | undefined {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  const output = latestOutput(app);
  const ownEffects = new Set(effects.map(({ id }) => id));
  const hasOthers = show.effects.some((effect) => isEffectOn(effect) && !ownEffects.has(effect.id));
  const isOtherMap = !isSameData(pixelMapper?.layers, show.pixelMapper.layers);

  const hides = (id: string, key: string, stored: CueValue) => {
    const source = drivingSource(show, output, id, key);
    if (source?.valueSource !== 'Programmer') return false;
    const isMoving =
      source.valueGenerator === 'Effect' ? hasOthers : source.valueGenerator === 'Pixel Mapper' && isOtherMap;
    // Lamps of a chase are dark in their turn.
    if (isMoving) return key === 'dimmer' || isLitIn(app, values, id);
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
  const [first, ...others] = show.fixtures.filter(({ id }) => hidden.has(id));
  if (!first) return undefined;
  const [stay, them] = others.length > 0 ? [`and ${others.length} more stay`, 'them'] : ['stays', 'it'];
  return `${fixtureDisplayLabel(first)} ${stay} as you set ${them}: Clear lets go of ${them}`;
}
