import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Cue } from '../../../domain/records/cues';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { isLitIn } from './lit-in-look';

/** A look that was corrected and recorded stays in the hand, and hides what the next cues do with its lamps. */
export function describeHeldByHand(app: App, { values }: Cue): string | undefined {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  const output = latestOutput(app);

  const hides = (id: string, key: string, held: number) => {
    const stored = values[id]?.[key];
    if (!stored || drivingSource(show, output, id, key)?.valueSource !== 'Programmer') return false;
    const wanted = resolvePaletteValue(show, id, key, stored);
    // Of two dimmers the higher one wins, also when its fade has only begun.
    return key === 'dimmer' ? held > wanted + 1 : Math.abs(held - wanted) > 1 && isLitIn(app, values, id);
  };
  const hidden = new Set(
    Object.entries(live.values)
      .filter(([id, inner]) => Object.entries(inner).some(([key, { value }]) => hides(id, key, value)))
      .map(([id]) => baseFixtureId(id)),
  );
  const [first, ...others] = show.fixtures.filter(({ id }) => hidden.has(id));
  if (!first) return undefined;
  const [stay, them] = others.length > 0 ? [`and ${others.length} more stay`, 'them'] : ['stays', 'it'];
  return `${fixtureDisplayLabel(first)} ${stay} as you set ${them}: Clear lets go of ${them}`;
}
