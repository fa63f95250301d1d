import { cueListStepLabel } from '../../../domain/cues/transport';
import type { CueListStep } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { resetGlobalMode, toggleGlobalMode } from '../../commands/modes/global-modes';
import { pressItem } from '../../commands/modes/items';
import { setCueListNextCue } from '../../commands/playback/cue-lists';
import { moveCueListStep, recordIntoCueListStep } from '../../commands/playback/cue-steps';

/** How modes name a step. */
export const stepItemId = (cueListId: string, stepId: string) => `${cueListId}:${stepId}`;

/** A press on the row of a cue: it becomes the next one, unless a mode has another use for it. */
export function pressCueListStep(app: App, cueListId: string, step: CueListStep): void {
  if (app.modes.getState().globalMode === 'move') {
    pressToMove(app, cueListId, step);
    return;
  }
  const id = stepItemId(cueListId, step.id);
  const record = () => recordIntoCueListStep(app, cueListId, step.id);
  const edit = () => editCueListStep(app, cueListId, step.id);
  const isTaken = pressItem(app, { kind: 'cue-list-step', id, label: cueListStepLabel(step), slot: 0, record, edit });
  if (!isTaken) setCueListNextCue(app, cueListId, step.id);
}

/** Opens the editor of a cue, and ends the mode that is on. */
export function editCueListStep(app: App, cueListId: string, stepId: string): void {
  if (app.modes.getState().globalMode !== 'none') resetGlobalMode(app);
  app.dialogs.setState({ cueStepEditor: { cueListId, stepId } });
}

/** Takes a cue up without the key in the top bar. */
export function beginMoveOfStep(app: App, cueListId: string, step: CueListStep): void {
  toggleGlobalMode(app, 'move');
  pressToMove(app, cueListId, step);
  app.status.say(`Move cue ${step.cue.number}: select its destination row, or cancel Move`);
}

/** The first press tells which cue, the second one where it goes. */
function pressToMove(app: App, cueListId: string, step: CueListStep): void {
  const id = stepItemId(cueListId, step.id);
  const { moveSource } = app.modes.getState();
  if (moveSource?.kind !== 'cue-list-step') {
    app.modes.setState({ moveSource: { kind: 'cue-list-step', id, label: cueListStepLabel(step) } });
    app.status.say('Move mode: tap the destination row for the selected cue');
    return;
  }
  app.modes.setState({ moveSource: null });
  moveCueListStep(app, cueListId, moveSource.id.slice(cueListId.length + 1), step.id);
}
