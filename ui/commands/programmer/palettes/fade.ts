import { createRecord } from '../../../../domain/core/maps';
import { clampNumber } from '../../../../domain/core/numbers';
import type { Fade, FadeEntry } from '../../../../domain/programmer/recall';
import { ValueEdit } from '../../../../domain/programmer/values';
import type { Programmer, ProgrammerValues } from '../../../../domain/records/programmer';
import type { App } from '../../../app/app';
import { finishProgrammerFade, updateProgrammerLive } from '../../../app/programmer-changes';
import { presentMoment } from '../../../app/run-on';
import type { ProgrammerFade } from '../../../app/stores/programmer';
import { runFrames } from './frames';

/** One picture of a fade: these entries, so many seconds after its begin. */
interface Picture {
  entries: readonly FadeEntry[];
  seconds: number;
  /** Milliseconds since 1970. */
  now: number;
}

interface LastPicture extends Picture {
  /** The number of its moment: states from later ones know of it. */
  moment: number;
}

/** Puts one value of a fade into the programmer. `fraction` is how far it has come, 1 at its end. */
type WriteValue = (edit: ValueEdit, entry: FadeEntry, value: number, fraction: number, now: number) => void;

/**
 * Moves values of the programmer from a given state on. The stage follows every step, the interface the end. Whatever
 * stops the fade leaves the values where they are.
 */
export function fadeProgrammer(app: App, from: Programmer, fade: Fade, createWriter: () => WriteValue): void {
  const { entries, duration } = fade;
  app.programmer.setState(({ arriving }) => ({
    live: from,
    fadeActive: true,
    arriving: [...arriving, ...entries],
  }));
  const begunAt = presentMoment(app);
  const hasEnded = ({ delay }: FadeEntry, seconds: number) => seconds >= delay + duration;
  /** Of the entries that have ended, and the latest picture of the others. */
  const ended: LastPicture[] = [];
  let latest: Picture = { entries, seconds: 0, now: app.clock.now() };
  const end = (picture: Picture) =>
    picture.entries.length > 0 && ended.push({ ...picture, moment: presentMoment(app).number });

  let running: ProgrammerFade | undefined;
  const write = createWriter();
  const step = (seconds: number) => {
    const picture = { entries: latest.entries, seconds, now: app.clock.now() };
    const before = app.programmer.getState().live;
    const edit = new ValueEdit(before.values);
    draw(edit, picture, duration, write);
    const ending = picture.entries.filter((entry) => hasEnded(entry, seconds));
    end({ ...picture, entries: ending });
    latest = { ...picture, entries: picture.entries.filter((entry) => !hasEnded(entry, seconds)) };
    // Without a fade nothing has led anywhere: the lamps stay as they are.
    const released = duration > 0 ? noteReleased(before, edit.values, ending, picture.now) : before.released;
    const next = updateProgrammerLive(app, (programmer) => {
      programmer.values = edit.values;
      if (released !== before.released) programmer.released = released;
    });
    if (latest.entries.length > 0) return false;
    finishProgrammerFade(app, next, running);
    return true;
  };
  const stop = runFrames(app.clock, step);
  if (latest.entries.length === 0) return;
  running = {
    begunAt,
    moving: () => latest.entries,
    leave(isTaken) {
      // Whoever takes back what has stopped them finds them at their end.
      end({ ...latest, entries: latest.entries.filter(isTaken), seconds: Number.MAX_SAFE_INTEGER });
      latest = { ...latest, entries: latest.entries.filter((entry) => !isTaken(entry)) };
      if (latest.entries.length === 0) stop();
      return latest.entries.length > 0;
    },
    finish() {
      stop();
      step(Number.MAX_SAFE_INTEGER);
    },
    catchUp(programmer, since) {
      const edit = new ValueEdit(programmer.values);
      const writeAgain = createWriter();
      const missed = ended.filter(({ moment }) => moment >= since.number);
      for (const picture of [...missed, latest]) draw(edit, picture, duration, writeAgain);
      return { ...programmer, values: edit.values };
    },
    atEnd(programmer) {
      const edit = new ValueEdit(programmer.values);
      draw(edit, { ...latest, seconds: Number.MAX_SAFE_INTEGER }, duration, createWriter());
      return { ...programmer, values: edit.values };
    },
  };
  app.fades.programmer = [...app.fades.programmer, running];
}

function draw(edit: ValueEdit, { entries, seconds, now }: Picture, duration: number, write: WriteValue): void {
  for (const entry of entries) {
    if (entry.delay > seconds) continue;
    const fraction = duration > 0 ? clampNumber((seconds - entry.delay) / duration, 0, 1) : 1;
    write(edit, entry, entry.from + (entry.to - entry.from) * fraction, fraction, now);
  }
}

/** So many milliseconds later even a busy window has shown it. */
const longestWait = 1000;

/**
 * Where these entries have arrived, as far as they have left the programmer: there the lamps stay, and not where the last
 * picture happened to show them.
 */
function noteReleased(
  { values, released }: Programmer,
  next: ProgrammerValues,
  ending: readonly FadeEntry[],
  now: number,
): ProgrammerValues | undefined {
  const left = ending.filter(({ targetId, key }) => values[targetId]?.[key] && !next[targetId]?.[key]);
  if (left.length === 0) return released;
  const noted = new ValueEdit(createRecord());
  for (const [targetId, entries] of Object.entries(released ?? {})) {
    for (const [key, value] of Object.entries(entries)) {
      if (value.updatedAt > now - longestWait) noted.target(targetId)[key] = value;
    }
  }
  for (const { targetId, key, to } of left) {
    noted.target(targetId)[key] = { value: to, source: 'palette', updatedAt: now };
  }
  return noted.values;
}
