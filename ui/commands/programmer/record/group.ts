/*
 * Stores the selected lamps, or their cells, as a numbered group. recordGroup may stop at two
 * questions, first whether cells or whole fixtures are meant, then whether to merge with a group
 * or replace it. The first answer comes back through chooseGroupTargets, which calls recordGroup
 * again; the second goes straight to changeGroup. Without a question left, the group is written,
 * the slot pulses and the record mode ends.
 */
import { createId } from '../../../../domain/core/ids';
import { choosableCells } from '../../../../domain/fixtures/lasers';
import { describeFixtureSelection, suggestGroupName } from '../../../../domain/palettes/group-names';
import { nextFreeGroupNumber } from '../../../../domain/palettes/names';
import { groupTargetIds, selectedFixturesInOrder, selectedTargetsOf } from '../../../../domain/programmer/selection';
import type { Show } from '../../../../domain/records/show';
import { fixturePersonality } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { updateShow } from '../../../app/show-changes';
import { endRecordMode } from '../../modes/global-modes';
import { askRecordOver } from '../../modes/record-conflict';
import { pulseRecordedSlot } from '../../modes/recorded-slot';

type GroupTargets = 'fixtures' | 'sub-fixtures';

interface GroupRecording {
  /** The lowest free one, unless it is given. */
  number?: number;
  /** What to do with a group that is there already. Without it the operator is asked. */
  strategy?: 'merge' | 'replace';
  /** Whole fixtures or the selected cells. Without it the operator is asked when there are cells. */
  targets?: GroupTargets;
}

/** Stores the selection as a group. */
export function recordGroup(app: App, { number, strategy, targets }: GroupRecording = {}): void {
  const { show } = app.show.getState();
  const selected = selectedFixturesInOrder(show);
  if (selected.length === 0) {
    app.status.say('Select fixtures before recording a group');
    return;
  }
  // A fixture counts as selected by cells when its type has some to choose and its first selected
  // target isn't the fixture itself.
  const holdsCells = selected.some(
    (fixture) =>
      choosableCells(fixturePersonality(show, fixture)).length > 0 &&
      selectedTargetsOf(show, fixture)[0] !== fixture.id,
  );
  if (!targets && holdsCells) {
    // Number and strategy wait in the dialog state, so that nothing given by the caller is lost
    // until the answer comes.
    app.dialogs.setState({ groupRecordChoice: { number, strategy } });
    return;
  }
  const slot = number ?? nextFreeGroupNumber(show.groups);
  const fixtureIds = groupTargetIds(show, targets ?? 'fixtures');
  const existing = show.groups.find((group) => group.number === slot);
  // Goes by id and not by the group found here, since the answer may come when that group is gone;
  // the targets are those of now.
  const recordOver = (choice: 'merge' | 'replace') =>
    existing !== undefined && changeGroup(app, existing.id, fixtureIds, choice);
  if (existing && !strategy) {
    askRecordOver(app, { kind: 'group', targetId: existing.id, targetName: existing.name, resolve: recordOver });
    return;
  }
  // A group that is recorded over keeps its name, even if its lamps are now quite different.
  const name = existing?.name ?? nameOf(show, fixtureIds, targets);
  if (strategy && existing) recordOver(strategy);
  else
    updateShow(
      app,
      ({ groups }) => groups.push({ id: createId('group'), number: slot, name, fixtureIds }),
      `Record ${name}`,
    );
  app.status.say(`Recorded ${name}`);
  pulseRecordedSlot(app, `group:${slot}`);
  endRecordMode(app);
}

function nameOf(show: Show, fixtureIds: readonly string[], targets: GroupTargets | undefined): string {
  const { fixtures, patchLocations, personalities } = show;
  const selected = selectedFixturesInOrder(show);
  if (targets !== 'sub-fixtures') return suggestGroupName(selected, fixtures, patchLocations);
  return describeFixtureSelection(selected, fixtures, patchLocations, fixtureIds, personalities);
}

/** False when the group is gone. */
function changeGroup(app: App, id: string, recorded: string[], choice: 'merge' | 'replace'): boolean {
  const { name } = app.show.getState().show.groups.find((group) => group.id === id) ?? {};
  if (name === undefined) return false;
  updateShow(
    app,
    ({ groups }) => {
      const group = groups.find((entry) => entry.id === id);
      // Merging keeps the old order and adds only what is new: 1, 2 with 2, 3 gives 1, 2, 3.
      // Replacing takes over the order of the recording.
      if (group) group.fixtureIds = choice === 'merge' ? [...new Set([...group.fixtureIds, ...recorded])] : recorded;
    },
    `Record over ${name}`,
  );
  return true;
}

/** The question for the targets of a group was answered. */
export function chooseGroupTargets(app: App, targets: GroupTargets): void {
  const { groupRecordChoice } = app.dialogs.getState();
  if (!groupRecordChoice) return;
  // Closed before recording goes on. With `targets` set, recordGroup can't open this question
  // again.
  app.dialogs.setState({ groupRecordChoice: null });
  recordGroup(app, { ...groupRecordChoice, targets });
}
