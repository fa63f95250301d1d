import { createId } from '../../../domain/core/ids';
import { isFiniteNumber, isWholeNumber } from '../../../domain/core/numbers';
import { asList, asObject, asText, type Fields, textOr } from '../../../domain/core/read';
import { createCueList, cueListName } from '../../../domain/cues/factories';
import { normaliseCueList } from '../../../domain/cues/normalise';
import { cueNumberKey, firstFreeCueNumber } from '../../../domain/cues/numbers';
import type { CueList } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { targetFixture } from '../../../domain/show/show-index';
import { validateShow } from '../../../domain/show-file/validation';

/** A new cue list from what a program has written. Nothing of it is lost silently: what can't be kept is refused. */
export function writeCueList(show: Show, wanted: unknown): CueList {
  const fields = asObject(wanted);
  const written = asList(fields.steps);
  if (written.length === 0) throw new Error('cueList.create requires at least one cue-list step');
  const numbers = show.cueLists.map(({ number }) => number);
  const free = isWholeNumber(fields.number) && !numbers.includes(fields.number) ? fields.number : undefined;
  const number = free ?? Math.max(0, ...numbers) + 1;
  const taken: number[] = [];
  const steps = written.map((step, index) => writeStep(show, asObject(step), `Cue ${index + 1}`, taken));

  const { pixelMapperLayouts, pixelMapper, showCues } = show;
  const cueList = normaliseCueList(
    {
      ...createCueList(number),
      ...fields,
      id: createId('cue-list'),
      number,
      name: textOr(fields.name, cueListName(number)),
      mode: fields.mode ?? 'timed',
      steps,
      currentStepIndex: 0,
      active: false,
      paused: false,
      completedLoops: 0,
      timecodeRunning: false,
    },
    show.cueLists.length,
    { pixelMapperLayouts, pixelMapperLayoutId: pixelMapper.layoutId, showCues },
  );
  // The others are in order as they are.
  const { valid, errors } = validateShow({ ...show, cues: [], cueLists: [cueList] });
  if (!valid) throw new Error(`Cue-list creation was rejected: ${errors.join(' ')}`);
  const isWhole = steps.every(({ cue }, index) => cue.effects.length === cueList.steps[index]?.cue.effects.length);
  if (!isWhole) throw new Error('Cue-list creation could not preserve every authored cue');
  return cueList;
}

/** `taken` are the numbers of the cues before it. */
function writeStep(show: Show, step: Fields, place: string, taken: number[]) {
  const cue = asObject(step.cue);
  const refuse = (what: string, targetIds: readonly unknown[]) => {
    const missing = targetIds.map(asText).filter((id) => !targetFixture(show, id));
    if (missing.length > 0) throw new Error(`${place} ${what} missing fixture targets: ${missing.join(', ')}`);
  };
  refuse('references', Object.keys(asObject(cue.values)));
  const effects = asList(cue.effects).map((stored) => ({ ...asObject(stored), id: createId('effect'), startedAt: 0 }));
  for (const effect of effects) refuse('effect references', asList(asObject(effect).fixtureIds));

  const isFree = (number: number) => number > 0 && !taken.some((other) => cueNumberKey(other) === cueNumberKey(number));
  const number = isFiniteNumber(cue.number) && isFree(cue.number) ? cue.number : firstFreeCueNumber(taken);
  taken.push(number);
  const name = textOr(cue.name, textOr(step.label, `Cue ${number}`));
  return {
    ...step,
    id: createId('cue-list-step'),
    cue: { values: {}, ...cue, id: createId('cue'), number, name, effects },
  };
}
