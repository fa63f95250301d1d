// Changes to the order of a cue list's steps. What the list plays stays on the same steps.

import type { Cue, CueList, CueListStep } from '../records/cues';
import type { PixelMapperLayout } from '../records/pixel-mapper';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';

/** Puts a step in at a place, which is limited to the list, and tells the place. */
export function insertCueListStep(cueList: CueList, step: CueListStep, index: number): number {
  const place = Math.min(cueList.steps.length, Math.max(0, Math.trunc(index)));
  replaceCueListSteps(cueList, cueList.steps.toSpliced(place, 0, step));
  return place;
}

/** Gives the list its steps in another order, or with others among them. */
export function replaceCueListSteps(cueList: CueList, steps: CueListStep[]): void {
  const { nextStepIndex, releaseState } = cueList;
  const idAt = (index: number) => cueList.steps[index]?.id;
  const placeOf = (id: string | undefined) => steps.findIndex((step) => step.id === id);
  const current = placeOf(idAt(cueList.currentStepIndex));
  const next = nextStepIndex === undefined ? -1 : placeOf(idAt(nextStepIndex));
  const released = releaseState ? placeOf(idAt(releaseState.stepIndex)) : -1;
  cueList.steps = steps;
  cueList.currentStepIndex = Math.max(0, current);
  cueList.nextStepIndex = next >= 0 ? next : undefined;
  if (releaseState && released >= 0) cueList.releaseState = { ...releaseState, stepIndex: released };
}

/** Puts steps back into an earlier order. Those that came since stay in their places. */
export function restoreCueListOrder(cueList: CueList, earlier: readonly CueListStep[]): void {
  const places = new Map(earlier.map((step, place) => [step.id, place]));
  const placeOf = (step: CueListStep) => places.get(step.id) ?? -1;
  const known = cueList.steps.filter((step) => places.has(step.id));
  const sorted = known.toSorted((a, b) => placeOf(a) - placeOf(b));
  if (sorted.every((step, place) => step === known[place])) return;
  let next = 0;
  const steps = cueList.steps.map((step) => (places.has(step.id) ? (sorted[next++] ?? step) : step));
  replaceCueListSteps(cueList, steps);
}

/** Every fixture that a cue of the list touches, in the order of the steps. */
export function collectCueListFixtureIds(
  { steps }: Pick<CueList, 'steps'>,
  pixelMapperLayouts: readonly PixelMapperLayout[],
): string[] {
  const ids = new Set<string>();
  for (const { cue } of steps) {
    const layout = pixelMapperLayouts.find(({ id }) => id === cue.pixelMapper?.layoutId);
    const targets = [
      ...Object.keys(cue.values),
      ...Object.keys(cue.fixtureTimings),
      ...cue.effects.flatMap((effect) => effect.fixtureIds),
      ...(layout?.cells.map((cell) => cell.fixtureId) ?? []),
    ];
    for (const targetId of targets) ids.add(baseFixtureId(targetId));
  }
  return [...ids];
}

/** The cue of a step stands in the show's list of cues as well. */
export function storeCue({ cues }: Pick<Show, 'cues'>, cue: Cue): void {
  const index = cues.findIndex(({ id }) => id === cue.id);
  if (index < 0) cues.push(cue);
  else cues[index] = cue;
}
