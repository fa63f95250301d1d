import { memoised } from '../core/identity';
import { isRecord } from '../core/maps';
import type { Cue } from '../records/cues';
import type { Macro } from '../records/macros';
import type { Show } from '../records/show';

/**
 * The cues that something in the show names: a cue's id as a text or a key anywhere, also as a part of a text with
 * colons. A macro that computes values may name any cue, so then all of them stay.
 */
export function filterReferencedCues(show: Partial<Show>): Cue[] {
  const cues = show.cues ?? [];
  const unseen = new Set(cues.map((cue) => cue.id));
  const macroText = textOfMacros(show.macros ?? []);
  if (macroText.includes('"calculated"')) return cues;

  // Nearly every cue stands in a list, which is quick to see. Only what is left is worth a search through everything.
  for (const cueList of show.cueLists ?? []) for (const step of cueList.steps) unseen.delete(step.cue.id);
  for (const playback of show.playbacks ?? []) unseen.delete(playback.assignedId ?? '');
  for (const [field, value] of Object.entries(show)) {
    if (unseen.size === 0) return cues;
    if (field !== 'cues') removeMentioned(value, unseen);
  }
  for (const id of unseen) if (macroText.includes(id)) unseen.delete(id);
  return unseen.size === 0 ? cues : cues.filter((cue) => !unseen.has(cue.id));
}

function removeMentioned(value: unknown, unseen: Set<string>): void {
  if (typeof value === 'string') forEachName(value, (name) => unseen.delete(name));
  else if (Array.isArray(value)) for (const item of value) removeMentioned(item, unseen);
  else if (isRecord(value)) {
    const keys = Object.keys(value);
    if (keys.length > manyKeys) {
      const names = namesWithin(value);
      for (const id of unseen) if (names.has(id)) unseen.delete(id);
      return;
    }
    for (const key of keys) {
      unseen.delete(key);
      removeMentioned(value[key], unseen);
    }
  }
}

/** Maps of many targets make up most of a show and seldom change: what they mention is remembered. */
const manyKeys = 32;

const namesWithin = memoised((map: Record<string, unknown>): ReadonlySet<string> => {
  const names = new Set<string>();
  addNames(map, names);
  return names;
});

function addNames(value: unknown, names: Set<string>): void {
  if (typeof value === 'string') forEachName(value, (name) => names.add(name));
  else if (Array.isArray(value)) for (const item of value) addNames(item, names);
  else if (isRecord(value)) {
    for (const key of Object.keys(value)) {
      names.add(key);
      addNames(value[key], names);
    }
  }
}

function forEachName(text: string, take: (name: string) => void): void {
  take(text);
  // Pictures, models and sounds are texts too, of many megabytes.
  if (!text.includes(':') || text.startsWith('data:')) return;
  for (const part of text.split(':')) take(part);
}

const textOfMacros = memoised((macros: readonly Macro[]) => JSON.stringify(macros));
