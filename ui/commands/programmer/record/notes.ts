import { counted } from '../../../../domain/core/text';
import { effectDefinitionById, effectDrivenAttributes } from '../../../../domain/effects/library';
import { resolveEffectTargets } from '../../../../domain/effects/targets';
import { trackedStepValues } from '../../../../domain/engine/tracking';
import type { Cue, CueList, CueValues } from '../../../../domain/records/cues';
import type { EffectInstance } from '../../../../domain/records/effects';
import type { Playback } from '../../../../domain/records/playback';
import type { Show } from '../../../../domain/records/show';
import { baseFixtureId, byId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';

// Some of what is on stage plays otherwise once it is recorded. That is said together with the recording.

/** Of a cue on a handle, to be put after what is said about its recording. */
export function noteCueOnHandle(app: App, playbackId: string): string {
  const { show } = app.show.getState();
  const handle = byId(show.playbacks).get(playbackId);
  const cue = byId(show.cues).get(handle?.assignedId ?? '');
  return cue ? noteDarkLamps(app, cue.values) + noteDimmerEffects(show, cue, cue.values, handle) : '';
}

/** The same of a step. What earlier steps have lit goes on there. */
export function noteStep(app: App, cueList: CueList | undefined, stepId: string): string {
  const { show } = app.show.getState();
  const place = cueList?.steps.findIndex(({ id }) => id === stepId) ?? -1;
  const step = cueList?.steps[place];
  if (!cueList || !step) return '';
  const values = trackedStepValues(cueList, place);
  const handle = show.playbacks.find(
    ({ assignedType: type, assignedId: id }) => type === 'cue-list' && id === cueList.id,
  );
  return noteDarkLamps(app, values) + noteDimmerEffects(show, step.cue, values, handle);
}

const isLit = (values: CueValues, targetId: string) =>
  [targetId, baseFixtureId(targetId)].some((id) => (values[id]?.dimmer?.value ?? 0) > 0);

/** Lamps that only Locate has switched on are not recorded. */
export function noteDarkLamps(app: App, recorded: CueValues): string {
  const located = Object.entries(app.programmer.getState().live.values).filter(
    ([targetId, { dimmer }]) => dimmer?.source === 'locate' && dimmer.value > 0 && !isLit(recorded, targetId),
  );
  const count = new Set(located.map(([targetId]) => baseFixtureId(targetId))).size;
  if (count === 0) return '';
  return ` (without untouched Locate values: ${counted(count, 'lamp')} ${count === 1 ? 'stays' : 'stay'} dark)`;
}

/** Where the highest level wins, an effect can't take a lamp below the level that was recorded with it. */
function noteDimmerEffects(
  show: Show,
  { effects = [] }: Cue,
  recorded: CueValues,
  handle: Playback | undefined,
): string {
  const isCovered = (effect: EffectInstance) =>
    drivesDimmer(effect) && resolveEffectTargets(show, effect).some((targetId) => isLit(recorded, targetId));
  if (!handle || handle.colourMode === 'replace' || !effects.some(isCovered)) return '';
  return '. Its dimmer effect shows only above the recorded level; Replace (LTP) shows all of it';
}

function drivesDimmer({ definitionId, parameters }: EffectInstance): boolean {
  const definition = effectDefinitionById(definitionId);
  return definition !== undefined && effectDrivenAttributes(definition, parameters).includes('dimmer');
}
