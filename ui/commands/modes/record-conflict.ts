import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { playbackLevel } from '../../../domain/engine/playbacks';
import { loweredHandle } from '../../../domain/playback/list-handles';
import type { RuntimeLevels } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import type { RecordConflict } from '../../app/stores/dialogs';
import { resetGlobalMode } from './global-modes';

/** Asks whether a recording joins what is there or takes its place. Nothing is stored before the answer. */
export function askRecordOver(app: App, conflict: RecordConflict): void {
  app.dialogs.setState({ recordConflict: conflict });
}

/** Whether the audience sees the answer at once: a cue on stage takes its new values without a fade. */
export function isCueOnStage(
  { cueLists, playbacks }: Show,
  levels: RuntimeLevels,
  { kind, targetId }: Pick<RecordConflict, 'kind' | 'targetId'>,
): boolean {
  if (kind === 'playback') return playbacks.some((each) => each.id === targetId && playbackLevel(each, levels) > 0);
  return cueLists.some(
    (cueList) =>
      cueList.active &&
      cueList.steps[currentStepIndex(cueList)]?.id === targetId &&
      loweredHandle(playbacks, levels, cueList) === undefined,
  );
}

export function resolveRecordConflict(app: App, choice: 'merge' | 'replace'): void {
  const { recordConflict } = app.dialogs.getState();
  if (!recordConflict) return;
  const { kind, targetName, resolve, note = () => '' } = recordConflict;
  const stored = resolve(choice);
  app.dialogs.setState({ recordConflict: null });
  resetGlobalMode(app);
  if (!stored) app.status.say(kind === 'cue-list-step' ? 'Cue target not found' : `${targetName} was not found`);
  else if (kind === 'layout') app.status.say(`Overrode ${targetName}`);
  else app.status.say((choice === 'merge' ? `Merged into ${targetName}` : `Replaced ${targetName}`) + note());
}

/** A question about a recording was closed without an answer. */
export function cancelRecording(app: App): void {
  app.dialogs.setState({ recordConflict: null, groupRecordChoice: null });
  resetGlobalMode(app);
  app.status.say('Record cancelled');
}
