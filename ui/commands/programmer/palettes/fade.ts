import { clampNumber } from '../../../../domain/core/numbers';
import type { Fade, FadeEntry } from '../../../../domain/programmer/recall';
import { noteReleased } from '../../../../domain/programmer/released';
import { ValueEdit } from '../../../../domain/programmer/values';
import type { Programmer } from '../../../../domain/records/programmer';
import type { App } from '../../../app/app';
import { perApp } from '../../../app/per-app';
import { finishProgrammerFade, updateProgrammerLive } from '../../../app/programmer-changes';
import { presentMoment } from '../../../app/run-on';
import type { ProgrammerFade } from '../../../app/stores/programmer';
import { keepMoving } from './frames';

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

/** A fade as the loop sees it that moves all of them. */
interface Moving {
  startedAt: number;
  /** What it is to the rest of the window. */
  fade: ProgrammerFade;
  /** Puts the next picture into the programmer. Answers with the entries that have arrived. */
  draw(edit: ValueEdit, seconds: number, now: number): readonly FadeEntry[];
}

/** A macro can bring hundreds of palettes, one for each lamp: one timer moves them, and one change for each picture. */
const loops = perApp(() => ({ fades: new Set<Moving>(), stop: () => {} }));

function startMoving(app: App, moving: Moving): void {
  const loop = loops(app);
  loop.fades.add(moving);
  if (loop.fades.size > 1) return;
  loop.stop = keepMoving(app.clock, () => {
    const now = app.clock.monotonic();
    move(app, [...loop.fades], ({ startedAt }) => (now - startedAt) / 1000);
    return false;
  });
}

function stopMoving(app: App, moving: Moving): void {
  const { fades, stop } = loops(app);
  if (fades.delete(moving) && fades.size === 0) stop();
}

/** The next picture of these fades. */
function move(app: App, all: readonly Moving[], secondsOf: (moving: Moving) => number): void {
  const now = app.clock.now();
  const before = app.programmer.getState().live;
  const edit = new ValueEdit(before.values);
  const arrived = all.flatMap((moving) => moving.draw(edit, secondsOf(moving), now));
  // There the lamps stay, and not where the last picture happened to show them.
  const left = arrived.flatMap(({ targetId, key, to }) =>
    before.values[targetId]?.[key] && !edit.values[targetId]?.[key] ? { targetId, key, value: to } : [],
  );
  const released = noteReleased(before.released, left, now);
  const next = updateProgrammerLive(app, (programmer) => {
    programmer.values = edit.values;
    if (released !== before.released) programmer.released = released;
  });
  const over = all.filter(({ fade }) => fade.moving().length === 0);
  if (over.length === 0) return;
  for (const moving of over) stopMoving(app, moving);
  const fades = new Set(over.map(({ fade }) => fade));
  finishProgrammerFade(app, next, fades);
}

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

  const write = createWriter();
  const running: ProgrammerFade = {
    begunAt,
    moving: () => latest.entries,
    leave(isTaken) {
      // Whoever takes back what has stopped them finds them at their end.
      end({ ...latest, entries: latest.entries.filter(isTaken), seconds: Number.MAX_SAFE_INTEGER });
      latest = { ...latest, entries: latest.entries.filter((entry) => !isTaken(entry)) };
      if (latest.entries.length === 0) stopMoving(app, moving);
      return latest.entries.length > 0;
    },
    finish() {
      move(app, [moving], () => Number.MAX_SAFE_INTEGER);
    },
    catchUp(programmer, since) {
      const edit = new ValueEdit(programmer.values);
      const writeAgain = createWriter();
      const missed = ended.filter(({ moment }) => moment >= since.number);
      for (const picture of [...missed, latest]) draw(edit, picture, duration, writeAgain);
      return { ...programmer, values: edit.values };
    },
    arrive(edit) {
      draw(edit, { ...latest, seconds: Number.MAX_SAFE_INTEGER }, duration, createWriter());
    },
  };
  const moving: Moving = {
    startedAt: app.clock.monotonic(),
    fade: running,
    draw(edit, seconds, now) {
      const picture = { entries: latest.entries, seconds, now };
      draw(edit, picture, duration, write);
      const ending = picture.entries.filter((entry) => hasEnded(entry, seconds));
      end({ ...picture, entries: ending });
      latest = { ...picture, entries: picture.entries.filter((entry) => !hasEnded(entry, seconds)) };
      // Without a fade nothing has led anywhere: the lamps stay as they are.
      return duration > 0 ? ending : [];
    },
  };
  move(app, [moving], () => 0);
  if (latest.entries.length === 0) return;
  app.fades.programmer = [...app.fades.programmer, running];
  startMoving(app, moving);
}

function draw(edit: ValueEdit, { entries, seconds, now }: Picture, duration: number, write: WriteValue): void {
  for (const entry of entries) {
    if (entry.delay > seconds) continue;
    const fraction = duration > 0 ? clampNumber((seconds - entry.delay) / duration, 0, 1) : 1;
    const { from, to, waits } = entry;
    write(edit, entry, from + (to - from) * (waits ? Math.floor(fraction) : fraction), fraction, now);
  }
}
