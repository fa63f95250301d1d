import { withFields } from '../core/identity';
import { snapshotEffect } from '../effects/snapshots';
import type { Cue } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { PixelMapperSnapshot } from '../records/pixel-mapper';
import { rowsToValues, type ValueRow, valuesToRows } from './value-rows';

/** What a cue brings onto the stage, as its editors have it. */
export interface StoredContents {
  rows: readonly ValueRow[];
  effects: readonly EffectInstance[];
  pixelMapper?: PixelMapperSnapshot;
}

export const noContents: StoredContents = { rows: [], effects: [] };

/** Cues and palettes hold the same. */
type Holder = Pick<Cue, 'values' | 'effects' | 'pixelMapper'>;

export function contentsOfCue({ values, effects, pixelMapper }: Holder): StoredContents {
  return { rows: valuesToRows(values), effects, pixelMapper };
}

export function hasContents({ rows, effects, pixelMapper }: StoredContents): boolean {
  return rows.length > 0 || effects.length > 0 || pixelMapper !== undefined;
}

/** The cue itself when it holds all that already. */
export function withContents<Held extends Holder>(cue: Held, { rows, effects, pixelMapper }: StoredContents): Held {
  return withFields<Holder>(cue, {
    values: rowsToValues(rows, cue.values),
    effects: effects === cue.effects ? cue.effects : effects.map(snapshotEffect),
    pixelMapper,
  }) as Held;
}
