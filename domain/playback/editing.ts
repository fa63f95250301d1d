// What the editor of a playback handle changes: how the handle behaves, and what it holds.

import { storeButtonImage, waitForImage } from '../button-drawings/drawings';
import { createId } from '../core/ids';
import { isFiniteNumber } from '../core/numbers';
import { snapshot } from '../core/snapshot';
import { createCueFromProgrammer } from '../cues/factories';
import { firstFreeCueNumber } from '../cues/numbers';
import { storeCue } from '../cues/steps';
import { contentsOfCue, hasContents, noContents, type StoredContents, withContents } from '../cues/stored-contents';
import { createEmptyProgrammer } from '../programmer/empty';
import type { ButtonImage } from '../records/button-drawings';
import type { Cue } from '../records/cues';
import type { Master, MasterType, Playback } from '../records/playback';
import type { Show } from '../records/show';
import { stopAbandonedCueLists } from './abandoned-lists';
import { dark } from './handles';
import { masterHandles, masterLevelToFader } from './master-levels';
import { createMaster, masterDisplayName, masterMaximumLevel, masterTypeColours, masterTypeNames } from './masters';

const playbackTimings = [
  'faderFadeIn',
  'faderFadeOut',
  'flashFadeIn',
  'flashFadeOut',
  'timedFlashFadeIn',
  'timedFlashDuration',
  'timedFlashFadeOut',
] as const;

export type PlaybackTiming = (typeof playbackTimings)[number];

const memberships = ['fixtureIds', 'groupIds', 'pixelLayerIds', 'excludedFixtureIds', 'excludedGroupIds'] as const;

export type MasterMembership = (typeof memberships)[number];

/** A master as the editor has it. Without an id it is a new one. */
export interface MasterDraft extends Pick<Master, MasterMembership | 'type' | 'number' | 'name'> {
  id?: string;
}

export type PlaybackContents = 'empty' | 'cue' | 'cue-list' | 'macro' | 'master';

/** A handle while it is edited. Nothing of it is in the show yet. */
export interface PlaybackDraft
  extends ButtonImage,
    Pick<
      Playback,
      | PlaybackTiming
      | 'handleNumber'
      | 'priority'
      | 'faderMode'
      | 'colourMode'
      | 'locked'
      | 'releaseCueListOnFaderZero'
      | 'assignedId'
    > {
  name: string;
  /** The key at the foot shows the picture alone. */
  hideButtonText: boolean;
  contents: PlaybackContents;
  master: MasterDraft;
  /** What the cue of the handle will hold. Without it the cue keeps what it has. */
  stored?: StoredContents;
  /** The part of the master's scale that the fader covers. */
  masterMin: number;
  masterMax: number;
}

export function createMasterDraft({ masters }: Pick<Show, 'masters'>, type: MasterType): MasterDraft {
  const number = Math.max(0, ...masters.filter((master) => master.type === type).map((master) => master.number)) + 1;
  const none = Object.fromEntries(memberships.map((field) => [field, []])) as unknown as Pick<Master, MasterMembership>;
  return { type, number, name: masterDisplayName(type, number), ...none };
}

export function draftPlayback(show: Show, playback: Playback): PlaybackDraft {
  const { label, assignedType, pixelMapperPaletteId, masterMin, masterMax } = playback;
  const master =
    assignedType === 'master' ? show.masters.find((candidate) => candidate.id === playback.assignedId) : undefined;
  const holdsCue = assignedType === 'cue' || Boolean(pixelMapperPaletteId);
  const contents = holdsCue ? 'cue' : assignedType === 'chase' ? 'empty' : assignedType;
  return {
    ...playback,
    colourMode: playback.colourMode ?? 'add',
    name: label,
    hideButtonText: playback.hideButtonText ?? playback.buttonDrawingId !== undefined,
    contents,
    stored: contents === 'cue' ? contentsOfHandle(show, playback) : undefined,
    master: master ?? createMasterDraft(show, 'intensity'),
    masterMin: masterMin ?? 0,
    masterMax: masterMax ?? masterMaximumLevel(master?.type ?? 'intensity'),
  };
}

/** A pixel look of an older show is shown as what its cue will hold. */
function contentsOfHandle(show: Show, playback: Playback): StoredContents {
  const cue = heldCue(show, playback);
  const look = show.pixelMapperPalettes.find(({ id }) => id === playback.pixelMapperPaletteId);
  const contents = cue ? contentsOfCue(cue) : noContents;
  if (contents.pixelMapper || !look) return contents;
  const { layoutId, bpm, layers } = look;
  return { ...contents, pixelMapper: { layoutId, bpm, layers } };
}

function heldCue({ cues }: Show, { assignedType, assignedId }: Playback): Cue | undefined {
  return assignedType === 'cue' ? cues.find(({ id }) => id === assignedId) : undefined;
}

/** A cue that is there already shows what it holds, or saving would write over it. Without one the contents stay. */
export function chooseCue(cue: Cue | undefined): Partial<PlaybackDraft> {
  if (!cue) return { contents: 'cue', assignedId: undefined };
  return { contents: 'cue', assignedId: cue.id, name: cue.name, stored: contentsOfCue(cue) };
}

/** Why the draft can't be saved, in words for the operator. */
export function findPlaybackDraftProblem(show: Show, playback: Playback, draft: PlaybackDraft): string | undefined {
  const { contents, assignedId, master, masterMin, masterMax, handleNumber } = draft;
  if (draft.isImageBusy) return waitForImage;
  if (!(contents === 'master' ? master.name : draft.name).trim()) return 'Name cannot be empty';
  const isTaken = show.playbacks.some(
    (other) => other.id !== playback.id && other.pageId === playback.pageId && other.handleNumber === handleNumber,
  );
  if (isTaken) return `Playback slot ${handleNumber} is already used`;

  const has = (list: readonly { id: string }[]) => list.some(({ id }) => id === assignedId);
  if (contents === 'cue-list' && !has(show.cueLists)) return 'Choose a cue list to assign to this playback';
  if (contents === 'macro' && !has(show.macros)) return 'Choose a macro to assign to this playback';
  const canHaveCue = has(show.cues) || heldCue(show, playback) || hasContents(draft.stored ?? noContents);
  if (contents === 'cue' && !canHaveCue) return 'Choose a cue to assign to this playback';
  if (contents !== 'master') return undefined;
  if (!isFiniteNumber(masterMin) || !isFiniteNumber(masterMax) || masterMax <= masterMin) {
    return 'Master maximum must be greater than its minimum';
  }
  const isTwin = ({ id, type, number }: Master) => id !== master.id && type === master.type && number === master.number;
  return show.masters.some(isTwin) ? `${masterTypeNames[master.type]} ${master.number} already exists` : undefined;
}

/**
 * Changes the show. True when the levels of the handle were set anew. `masterLevel` is where the master of the draft stands,
 * which is at full for a new one.
 */
export function applyPlaybackDraft(
  show: Show,
  playbackId: string,
  draft: PlaybackDraft,
  now: number,
  masterLevel = 100,
): boolean {
  const playback = show.playbacks.find(({ id }) => id === playbackId);
  if (!playback) return false;
  const before = show.playbacks.map((handle) => ({ ...handle }));
  const { handleNumber, priority, faderMode, colourMode, locked, releaseCueListOnFaderZero, contents } = draft;
  // Whoever lets a raised handle replace others means those that came after it, too.
  if (colourMode === 'replace' && playback.colourMode !== 'replace' && playback.active) playback.activatedAt = now;
  Object.assign(playback, { handleNumber, priority, faderMode, colourMode, locked, releaseCueListOnFaderZero });
  for (const timing of playbackTimings) playback[timing] = Math.max(0, draft[timing] || 0);
  playback.label = draft.name.trim();
  playback.hideButtonText = draft.hideButtonText;
  storeButtonImage(show, playback, draft);
  if (contents !== 'master') Object.assign(playback, { masterMin: undefined, masterMax: undefined });
  const takesOver = contents === 'cue-list' && runsFreely(show, draft.assignedId);
  hold[contents](show, playback, draft, now, masterLevel);
  // The list has played at full. On a handle at 0 it would take the light off the stage.
  if (takesOver) Object.assign(playback, { level: 100, active: true, activatedAt: now });
  stopAbandonedCueLists(show, before, now);
  return takesOver || contents === 'empty' || contents === 'macro' || contents === 'master';
}

function runsFreely({ cueLists, playbacks }: Show, cueListId: string | undefined): boolean {
  const isHeld = playbacks.some((handle) => handle.assignedType === 'cue-list' && handle.assignedId === cueListId);
  return !isHeld && cueLists.some(({ id, active }) => id === cueListId && active);
}

type Hold = (show: Show, playback: Playback, draft: PlaybackDraft, now: number, masterLevel: number) => void;

const hold: Record<PlaybackContents, Hold> = {
  empty(_, playback) {
    const nothing = { assignedType: 'empty', assignedId: undefined, pixelMapperPaletteId: undefined };
    Object.assign(playback, nothing, dark);
  },
  cue: holdCue,
  'cue-list'(_, playback, { assignedId }) {
    const held = { assignedType: 'cue-list', assignedId, pixelMapperPaletteId: undefined, colour: '#f6c85f' };
    Object.assign(playback, held);
  },
  macro(_, playback, { assignedId }) {
    const held = { assignedType: 'macro', assignedId, pixelMapperPaletteId: undefined, colour: '#b996ff' };
    Object.assign(playback, held, dark);
  },
  master: holdMaster,
};

/** The cue takes the name of the handle. Where there is none, the contents become one. */
function holdCue(show: Show, playback: Playback, { assignedId, name, stored }: PlaybackDraft): void {
  const chosen = show.cues.find(({ id }) => id === assignedId) ?? heldCue(show, playback);
  const before = snapshot(chosen) ?? createCue(show, name.trim());
  const named = before.name === name.trim() ? before : { ...before, name: name.trim(), legend: name.trim() };
  const cue = stored ? withContents(named, stored) : named;
  if (cue !== snapshot(chosen)) storeCueEverywhere(show, cue);
  const { id, colour } = cue;
  Object.assign(playback, { assignedType: 'cue', assignedId: id, colour, pixelMapperPaletteId: undefined });
}

/** A cue of a cue list stands there as well. */
function storeCueEverywhere(show: Show, cue: Cue): void {
  storeCue(show, cue);
  for (const { steps } of show.cueLists) for (const step of steps) if (step.cue.id === cue.id) step.cue = cue;
}

function createCue(show: Show, name: string): Cue {
  const cues = [...show.cues, ...show.cueLists.flatMap(({ steps }) => steps.map((step) => step.cue))];
  return createCueFromProgrammer(createEmptyProgrammer(), firstFreeCueNumber(cues.map(({ number }) => number)), name);
}

/**
 * All handles of a master carry its name and its colour. This one now counts for its level, so the fader goes to where the
 * master stands: the stage must not jump.
 */
function holdMaster(show: Show, playback: Playback, draft: PlaybackDraft, now: number, masterLevel: number): void {
  const { masterMin, masterMax } = draft;
  const { id = createId('master'), type } = draft.master;
  const name = draft.master.name.trim();
  const members = Object.fromEntries(memberships.map((field) => [field, [...new Set(draft.master[field])]]));
  const fields = { type, name, number: draft.master.number, ...members, updatedAt: now };
  const existing = show.masters.find((master) => master.id === id);
  if (existing) Object.assign(existing, fields);
  else show.masters.push({ ...createMaster(type, fields.number, now), id, ...fields });

  const held = { assignedType: 'master', assignedId: id, pixelMapperPaletteId: undefined, masterMin, masterMax };
  Object.assign(playback, held, dark, { active: true, activatedAt: now });
  playback.level = masterLevelToFader(playback, type, masterLevel);
  for (const handle of masterHandles(show.playbacks, id)) {
    handle.label = name;
    handle.colour = masterTypeColours[type];
  }
}
