import type { Show } from '../../domain/records/show';
import {
  isPlayedOn,
  type LiveChanges,
  noLiveChanges,
  noteLevel,
  noteLiveChanges,
  withLiveChanges,
} from '../../domain/show-file/live-changes';
import type { App } from './app';
import { perApp } from './per-app';

// What ran on while the undo history waited. Each of its states knows the moment from which it was left behind, and each
// moment the one after it; what no state needs any more goes by itself.

export interface Moment {
  number: number;
  /** Of which show the notes speak. */
  showId: string;
  notes: LiveChanges;
  /** What went on with something that an undo entry has begun at an earlier moment: older states know nothing of it. */
  begun: { at: Moment; notes: LiveChanges }[];
  /** Somebody has played on. */
  isPlayedOn?: boolean;
  /** And with nothing in the hand: what it held before is over, and no undo puts it onto lit lamps. */
  endsHands?: boolean;
  /** Blind as the operator has switched it with an empty hand: undo leaves that alone. */
  blindChoice?: boolean;
  next?: Moment;
}

interface Latest {
  moment: Moment;
  /** See `asPartOf`. */
  begunAt?: Moment | undefined;
}

const latest = perApp((app): Latest => ({ moment: createMoment(0, app.show.getState().show.id) }));

function createMoment(number: number, showId: string): Moment {
  return { number, showId, notes: noLiveChanges(), begun: [] };
}

export const presentMoment = (app: App): Moment => latest(app).moment;

/** To be called for each state that is kept. */
export function beginMoment(app: App): Moment {
  const { moment } = latest(app);
  const next = createMoment(moment.number + 1, app.show.getState().show.id);
  moment.next = next;
  latest(app).moment = next;
  return next;
}

/**
 * What `run` does to the running show belongs to the undo entry that was made at that moment, and is taken back with it. A
 * fade says so again for each of its steps.
 */
export function asPartOf(app: App, begunAt: Moment, run: () => void): void {
  const state = latest(app);
  const outer = state.begunAt;
  state.begunAt = begunAt;
  try {
    run();
  } finally {
    state.begunAt = outer;
  }
}

export const isPartOfEntry = (app: App): boolean => latest(app).begunAt !== undefined;

/** Only the given records, or all. */
export function noteRunOn(app: App, before: Show, after: Show, only?: ReadonlySet<string>): void {
  const moment = presentMoment(app).showId === after.id ? presentMoment(app) : beginMoment(app);
  noteLiveChanges(notesOf(app, moment), before, after, only);
  if (isPartOfEntry(app) || !isPlayedOn(before, after, only)) return;
  moment.isPlayedOn = true;
  const { live, fadeActive } = app.programmer.getState();
  if (!fadeActive && Object.keys(live.values).length === 0) moment.endsHands = true;
}

/** Whether that is so for one of the moments since then. */
export function hasSince(since: Moment, event: 'isPlayedOn' | 'endsHands'): boolean {
  for (let moment: Moment | undefined = since; moment; moment = moment.next) if (moment[event]) return true;
  return false;
}

export function noteBlindChoice(app: App, blind: boolean): void {
  presentMoment(app).blindChoice = blind;
}

/** The last one since then. */
export function blindChoiceSince(since: Moment): boolean | undefined {
  let choice: boolean | undefined;
  for (let moment: Moment | undefined = since; moment; moment = moment.next) choice = moment.blindChoice ?? choice;
  return choice;
}

/** See `noteLevel` of the live changes. */
export function noteRunningLevel(app: App, playbackId: string, fields: { level: number } | { flashLevel: number }) {
  noteLevel(notesOf(app, presentMoment(app)), playbackId, fields);
}

/** Where to note what happens now: what an undo entry has begun is kept apart. */
function notesOf(app: App, moment: Moment): LiveChanges {
  const { begunAt } = latest(app);
  if (!begunAt) return moment.notes;
  const known = moment.begun.find(({ at }) => at === begunAt);
  const notes = known?.notes ?? noLiveChanges();
  if (!known) moment.begun.push({ at: begunAt, notes });
  return notes;
}

/** A state of the show from that moment, with what has run on since. */
export function catchUp(show: Show, since: Moment): Show {
  let caughtUp = show;
  for (let moment: Moment | undefined = since; moment; moment = moment.next) {
    if (moment.showId !== show.id) continue;
    caughtUp = withLiveChanges(caughtUp, moment.notes);
    for (const { at, notes } of moment.begun) if (at.number < since.number) caughtUp = withLiveChanges(caughtUp, notes);
  }
  return caughtUp;
}
