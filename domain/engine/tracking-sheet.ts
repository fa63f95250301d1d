/*
 * Lists the values of one step with their origin and timing, for which it tracks the list twice:
 * up to the step before and up to the step itself. What the first has and the second lacks is
 * blocked.
 */
import { ownValue } from '../core/maps';
import { clampCueListStepIndex, effectiveValueTiming, type FullTiming } from '../cues/cue-timing';
import type { CueList, CueValue, ValueTiming } from '../records/cues';
import { trackCueListValues, trackedStepValues } from './tracking';

export type TrackingStatus = 'stored' | 'referenced' | 'tracked' | 'blocked';

/** Where one value of a step comes from. */
export interface TrackingSheetRow {
  fixtureId: string;
  attribute: string;
  status: TrackingStatus;
  value?: number;
  paletteId?: string;
  originStepIndex?: number;
  fixtureTiming?: ValueTiming;
  attributeTiming?: ValueTiming;
  /**
   * Reckoned with the cue and step asked about, even for a value that tracked in from an earlier
   * one.
   */
  effectiveTiming: FullTiming;
}

/** Everything that the step holds, takes over or has just lost. */
export function trackingSheetRows(cueList: CueList, stepIndex: number): TrackingSheetRow[] {
  const index = clampCueListStepIndex(cueList, stepIndex);
  const step = cueList.steps[index];
  if (!step) return [];
  const { cue } = step;
  // For the first step this is index -1 and gives nothing. A cue-only step before counts here as
  // the last one, so its values can turn up as blocked.
  const before = trackedStepValues(cueList, index - 1);
  const { values, origins } = trackCueListValues(cueList, index);
  const rows: TrackingSheetRow[] = [];
  // The cue's own values are added because a release step clears without adding: they appear in
  // neither tracked set and get no origin.
  for (const fixtureId of new Set([before, values, cue.values].flatMap(Object.keys))) {
    const stored = ownValue(cue.values, fixtureId);
    const tracked = values[fixtureId];
    const keys = new Set([before[fixtureId], tracked, stored].flatMap((inner) => Object.keys(inner ?? {})));
    for (const attribute of keys) {
      const own = ownValue<CueValue>(stored, attribute);
      const shown = own ?? tracked?.[attribute];
      rows.push({
        fixtureId,
        attribute,
        status: own ? (own.paletteId ? 'referenced' : 'stored') : shown ? 'tracked' : 'blocked',
        value: shown?.value,
        paletteId: shown?.paletteId,
        originStepIndex: origins[fixtureId]?.[attribute],
        fixtureTiming: ownValue(cue.fixtureTimings, fixtureId),
        attributeTiming: own?.timing,
        effectiveTiming: effectiveValueTiming(cue, step, fixtureId, shown ?? {}),
      });
    }
  }
  return rows.sort((a, b) => a.fixtureId.localeCompare(b.fixtureId) || a.attribute.localeCompare(b.attribute));
}
