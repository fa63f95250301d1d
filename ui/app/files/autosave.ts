import { messageOf } from '../../../domain/core/text';
import type { Show } from '../../../domain/records/show';
import type { ShowForm } from '../../../domain/show-file/written-show';
import type { App } from '../app';
import { writePageAutosave } from '../storage/page-autosave';
import { watch } from '../store';
import { isPrimary } from '../window-context';
import { storedForm } from './stored-form';

/** An autosave waits until the operator pauses. */
const PAUSE_MS = 300;

/** Music, timecode and chases never pause. They may hold up what the operator changed for so long. */
const LONGEST_WAIT_MS = 10_000;

/** After one that failed, when nothing changes meanwhile. */
const RETRY_MS = 30_000;

interface Version {
  show: Show;
  form: ShowForm;
}

/** Keeps the newest state of the show where the next start finds it. Only the primary window does. */
export function autosave(app: App): () => void {
  let cancelTimer: (() => void) | undefined;
  /** Until then live changes may hold up what is not yet written. */
  let dueAt = Number.POSITIVE_INFINITY;
  let isWriting = false;
  let isFailing = false;
  let next: Version | undefined;

  const schedule = (longestWait?: number) => {
    const { recoveryCheckDone } = app.window.getState();
    // A latched Move can still be taken back as a whole.
    if (!isPrimary(app) || !recoveryCheckDone || app.modes.getState().moveBatch) return;
    const now = app.clock.monotonic();
    if (longestWait !== undefined) dueAt = now + longestWait;
    cancelTimer?.();
    cancelTimer = app.clock.after(Math.max(0, Math.min(PAUSE_MS, dueAt - now)), writePresent);
  };

  const writePresent = () => {
    cancelTimer = undefined;
    dueAt = Number.POSITIVE_INFINITY;
    write({ show: app.show.getState().show, form: storedForm(app) });
  };

  const write = async (version: Version) => {
    if (isWriting) {
      next = version;
      return;
    }
    isWriting = true;
    const problem = await writeAutosave(app, version);
    isWriting = false;
    if (problem !== undefined) {
      if (!isFailing) app.status.say(`Autosave failed: ${problem}`);
      cancelTimer ??= app.clock.after(RETRY_MS, writePresent);
    }
    isFailing = problem !== undefined;
    const waiting = next;
    next = undefined;
    if (waiting) write(waiting);
  };

  const changed = () => schedule(LONGEST_WAIT_MS);
  const stops = [
    watch(
      app.show,
      ({ show }) => show,
      (show, before) => {
        if (!['runtime', 'part'].includes(app.show.getState().lastChange)) changed();
        else schedule(isLedToCue(before, show) ? PAUSE_MS : undefined);
      },
    ),
    watch(app.show, ({ savedLayouts }) => savedLayouts, changed),
    watch(app.show, ({ activeSavedLayoutId }) => activeSavedLayoutId, changed),
    watch(app.layout, ({ windows }) => windows, changed),
    watch(app.layout, ({ controlGrid }) => controlGrid, changed),
    watch(app.window, ({ context }) => context?.windowCount, changed),
    watch(app.window, ({ recoveryCheckDone }) => recoveryCheckDone, changed),
    watch(app.modes, ({ globalMode }) => globalMode, changed),
  ];
  return () => {
    cancelTimer?.();
    for (const stop of stops) stop();
  };
}

/** Whether timecode has taken a list to another cue. That is kept like a GO, however long the timecode runs on. */
function isLedToCue(before: Show, { cueLists }: Show): boolean {
  return cueLists.some(({ timecodeRunning, currentStepIndex, active }, place) => {
    const old = before.cueLists[place];
    return timecodeRunning && old && (old.currentStepIndex !== currentStepIndex || old.active !== active);
  });
}

/** Answers what went wrong, if anything did. */
async function writeAutosave(app: App, { show, form }: Version): Promise<string | undefined> {
  try {
    if (!app.bridge) {
      writePageAutosave(app.storage, await app.showWriter.encode(show, form));
      return undefined;
    }
    const answer = await app.showWriter.save('saveAutosaveShow', show, form);
    if (answer.ok) return undefined;
    throw new Error(answer.error ?? 'The host refused it');
  } catch (error) {
    console.warn('Could not autosave show:', error);
    return messageOf(error);
  }
}
