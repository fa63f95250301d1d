/*
 * Reduces the show to the plain object that macros read as their state. The outer object is new on
 * each call, but the lists come from memoised helpers and are shared between snapshots for as long
 * as their source stays the same, so a reader must not change them. The programmer values and
 * runtime levels are passed through as they are.
 */
import { memoised } from '../core/identity';
import type { CueList } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Group, Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Playback, RuntimeLevels } from '../records/playback';
import type { ProgrammerValues } from '../records/programmer';
import type { Show } from '../records/show';

// What expressions and scripts see of the desk. They ask before every step, so each list is made only when its source has
// changed.

export function buildMacroStateSnapshot(
  show: Show,
  programmer: ProgrammerValues,
  activePageId: string,
  runtimeLevels: RuntimeLevels,
) {
  const { id, name, blackout, freezeOutput, grandMaster } = show;
  return {
    show: { id, name, blackout, freezeOutput, grandMaster },
    ...fixturesOf(show.fixtures),
    groups: groupsOf(show.groups),
    palettes: palettesOf(show.palettes),
    cueLists: cueListsOf(show.cueLists),
    playbacks: playbacksOf(show.playbacks),
    effects: effectsOf(show.effects),
    programmer,
    activePageId,
    runtimeLevels,
  };
}

/**
 * Taken from the function, so a field added there is in the type as well.
 */
export type MacroStateSnapshot = ReturnType<typeof buildMacroStateSnapshot>;

/**
 * Both results come from the same source and so share one memory. The selected ids follow the
 * order of the fixtures, not that of selecting.
 */
const fixturesOf = memoised((fixtures: Fixture[]) => ({
  selectedFixtureIds: fixtures.filter(({ selected }) => selected).map(({ id }) => id),
  fixtures: fixtures.map(({ id, fixtureNumber, name, selected }) => ({ id, number: fixtureNumber, name, selected })),
}));

/**
 * `fixtureIds` is the group's own array, not a copy.
 */
const groupsOf = memoised((groups: Group[]) =>
  groups.map(({ id, number, name, fixtureIds }) => ({ id, number, name, fixtureIds })),
);

const palettesOf = memoised((palettes: Palette[]) =>
  palettes.map(({ id, number, name, type }) => ({ id, number, name, type })),
);

const cueListsOf = memoised((cueLists: CueList[]) =>
  cueLists.map(({ id, number, name, active, paused, currentStepIndex }) => ({
    id,
    number,
    name,
    active,
    paused,
    currentStepIndex,
  })),
);

/**
 * Expressions find the number under `handle`; a stored macro that reads it depends on that name.
 */
const playbacksOf = memoised((playbacks: Playback[]) =>
  playbacks.map(({ id, handleNumber, pageId, level, active, assignedType, assignedId }) => ({
    id,
    handle: handleNumber,
    pageId,
    level,
    active,
    assignedType,
    assignedId,
  })),
);

const effectsOf = memoised((effects: EffectInstance[]) =>
  effects.map(({ id, name, definitionId, enabled }) => ({ id, name, definitionId, enabled })),
);
