// What runs changes the show without being an edit: a GO, a fader, a chase that goes on. Undo leaves it alone, so older
// states of the show have to go along with it. It comes thirty times a second, and therefore is only noted: the newest
// value of each field, to be laid over a state when somebody goes back to it.

import { mapUnchanged, withFields } from '../core/identity';
import { followsAutomatically } from '../cues/step-times';
import { nextCueListStepIndex } from '../cues/transport';
import { standLikeAll } from '../cues/transport-state';
import type { CueList } from '../records/cues';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';

interface Item {
  id: string;
}

/** The fields that were changed; and whether the record came or went with them. */
interface ItemChange {
  fields: Record<string, unknown>;
  isNew?: boolean;
  isGone?: boolean;
}

const lists = [
  'playbacks',
  'effects',
  'showCues',
  'masters',
  'timecodeClocks',
] as const satisfies readonly (keyof Show)[];
type ListName = (typeof lists)[number] | 'layers';

/** What all the light passes through. */
const outputFields = ['blackout', 'freezeOutput', 'grandMaster'] as const satisfies readonly (keyof Show)[];

export interface LiveChanges {
  items: Record<ListName, Map<string, ItemChange>>;
  pixelMapper: Record<string, unknown>;
  output: Partial<Pick<Show, (typeof outputFields)[number]>>;
  /** As they stood last: a list stands on one step, in one way, or in another. */
  cueLists: Map<string, CueList>;
}

export function noLiveChanges(): LiveChanges {
  const items = {
    playbacks: new Map(),
    effects: new Map(),
    showCues: new Map(),
    masters: new Map(),
    timecodeClocks: new Map(),
    layers: new Map(),
  };
  return { items, pixelMapper: {}, output: {}, cueLists: new Map() };
}

/** By this name the pixel mapper itself is among the records that ran on. */
const PIXEL_MAPPER = 'pixel-mapper';

/**
 * Adds what differs between two versions of a show, in the given records or in all, and in what all the light passes
 * through. Changes the notes. Answers with the ids of the records.
 */
export function noteLiveChanges(notes: LiveChanges, before: Show, after: Show, only?: ReadonlySet<string>): string[] {
  const changed: string[] = [];
  const counts = (id: string) => {
    if (only && !only.has(id)) return false;
    changed.push(id);
    return true;
  };
  for (const field of outputFields) {
    if (before[field] !== after[field]) Object.assign(notes.output, { [field]: after[field] });
  }
  for (const list of lists) noteItems(notes.items[list], before[list] ?? [], after[list] ?? [], counts);
  eachPair<CueList>(before.cueLists, after.cueLists, (old, cueList) => {
    if (!cueList || !counts(cueList.id)) return;
    notes.cueLists.set(cueList.id, cueList);
    if (old && !old.active && cueList.active) noteHandles(notes, after, cueList);
  });
  if (before.pixelMapper === after.pixelMapper) return changed;
  const { layers: layersBefore, ...mapperBefore } = before.pixelMapper;
  const { layers, ...mapper } = after.pixelMapper;
  noteItems(notes.items.layers, layersBefore, layers, counts);
  const fields = changedFields(mapperBefore, mapper);
  if (Object.keys(fields).length > 0 && counts(PIXEL_MAPPER)) Object.assign(notes.pixelMapper, fields);
  return changed;
}

/**
 * A level that was set to what it was already. A state from before it was taken down would otherwise bring it up again,
 * against the hand. Changes the notes.
 */
export function noteLevel(notes: LiveChanges, playbackId: string, fields: Partial<Playback>) {
  const { playbacks } = notes.items;
  const earlier = playbacks.get(playbackId);
  playbacks.set(playbackId, { ...earlier, fields: { ...earlier?.fields, ...fields } });
}

/** A list that plays again has its handles as they are now: no older state raises those that a release has taken down. */
function noteHandles(notes: LiveChanges, { playbacks }: Show, { id }: CueList): void {
  for (const playback of playbacks) {
    if (playback.assignedType !== 'cue-list' || playback.assignedId !== id) continue;
    const { level, flashLevel, active, faderExecutorId, flashExecutorId } = playback;
    noteLevel(notes, playback.id, { level, flashLevel, active, faderExecutorId, flashExecutorId });
  }
}

/**
 * Whether somebody has played on between two versions of a show, on the given records or on any. A chase or a song that
 * goes on by itself is none of that.
 */
export function isPlayedOn(before: Show, after: Show, only?: ReadonlySet<string>): boolean {
  let isPlayed = false;
  const compare = <T extends Item>(from: readonly T[], to: readonly T[], differ: (old: T, item: T) => boolean) =>
    eachPair(from, to, (old, item) => {
      if (old && item && (only?.has(item.id) ?? true)) isPlayed ||= differ(old, item);
    });
  compare(
    before.playbacks,
    after.playbacks,
    (old, { level, flashLevel, active }) =>
      old.level !== level || (old.flashLevel ?? 0) !== (flashLevel ?? 0) || old.active !== active,
  );
  compare(before.cueLists, after.cueLists, (old, cueList) => {
    if (old.active !== cueList.active) return true;
    const left = old.steps[old.currentStepIndex];
    if (!left || cueList.timecodeRunning || old.currentStepIndex === cueList.currentStepIndex) return false;
    return !followsAutomatically(left) || nextCueListStepIndex(old) !== cueList.currentStepIndex;
  });
  return isPlayed;
}

function noteItems(
  notes: Map<string, ItemChange>,
  before: readonly Item[],
  after: readonly Item[],
  counts: (id: string) => boolean,
): void {
  eachPair(before, after, (old, item) => {
    const id = (item ?? old)?.id ?? '';
    if (!counts(id)) return;
    const earlier = notes.get(id);
    if (!item) notes.set(id, { fields: {}, isGone: true });
    else if (!old) notes.set(id, { fields: { ...item }, isNew: true });
    else notes.set(id, { ...earlier, fields: { ...earlier?.fields, ...changedFields(old, item) } });
  });
}

/** Calls back for each record that is not the same in both lists. */
function eachPair<T extends Item>(
  before: readonly T[],
  after: readonly T[],
  differ: (old: T | undefined, item: T | undefined) => void,
): void {
  if (before === after) return;
  if (before.length === after.length && before.every((old, place) => old.id === after[place]?.id)) {
    for (const [place, old] of before.entries()) if (old !== after[place]) differ(old, after[place]);
    return;
  }
  const left = new Map(before.map((old) => [old.id, old]));
  for (const item of after) {
    const old = left.get(item.id);
    left.delete(item.id);
    if (old !== item) differ(old, item);
  }
  for (const old of left.values()) differ(old, undefined);
}

function changedFields(before: object, after: object): Record<string, unknown> {
  const old = before as Record<string, unknown>;
  const now = after as Record<string, unknown>;
  const fields: Record<string, unknown> = {};
  for (const key in now) if (!Object.is(now[key], old[key])) fields[key] = now[key];
  for (const key in old) if (!(key in now)) fields[key] = undefined;
  return fields;
}

/** An older state of the show, with what has run on since. */
export function withLiveChanges(show: Show, notes: LiveChanges): Show {
  const next = { ...show, ...notes.output, cueLists: standLikeAll(show.cueLists, notes.cueLists) };
  for (const list of lists) {
    const items = show[list];
    if (items) Object.assign(next, { [list]: withItems<Item>(items, notes.items[list]) });
  }
  // One of its levels may be as it was, the other as it is.
  next.playbacks = mapUnchanged(next.playbacks, (playback) => {
    if (!notes.items.playbacks.has(playback.id)) return playback;
    return withFields(playback, { active: playback.level > 0 || (playback.flashLevel ?? 0) > 0 });
  });
  const layers = withItems(show.pixelMapper.layers, notes.items.layers);
  if (layers !== show.pixelMapper.layers || Object.keys(notes.pixelMapper).length > 0) {
    next.pixelMapper = { ...show.pixelMapper, ...notes.pixelMapper, layers };
  }
  return next;
}

function withItems<T extends Item>(items: T[], notes: ReadonlyMap<string, ItemChange>): T[] {
  if (notes.size === 0) return items;
  const known = new Set(items.map(({ id }) => id));
  const changed = mapUnchanged(items, (item) => {
    const note = notes.get(item.id);
    return note && !note.isGone ? { ...item, ...note.fields } : item;
  });
  const gone = changed.some(({ id }) => notes.get(id)?.isGone);
  const kept = gone ? changed.filter(({ id }) => !notes.get(id)?.isGone) : changed;
  const added = [...notes]
    .filter(([id, { isNew }]) => isNew && !known.has(id))
    .map(([, { fields }]) => fields as never);
  return added.length > 0 ? [...kept, ...added] : kept;
}
