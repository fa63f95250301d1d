// What crosses between a page and its output worker.

import type { Label } from '../engine/fast/labels';
import type { ResultSizes } from '../engine/fast/result-memory';
import type { MacroChannel } from '../engine/fixture-macros';
import type { ProgrammerColumns } from '../engine/programmer-columns';
import type { OutputEngineOptions } from '../engine/runtime';
import type { SendFramesMessage } from '../output/sender-messages';
import type { RuntimeLevels } from '../records/playback';
import type { FixtureMacroOutput } from '../records/programmer';
import type { MappedFader } from './faders-ahead';
import type { ShowChange } from './show-sender';

/** Asks for a picture. Whatever the worker has already is left out. */
export interface OutputEngineRequest {
  type: 'calculate';
  sequence: number;
  /** The revision of the show to calculate with, and what leads to it from the one before. */
  showRevision: number;
  show?: ShowChange;
  controlRevision: number;
  programmer?: ProgrammerMessage;
  /** Null when Highlight goes off. */
  highlight?: ProgrammerMessage | null;
  runtimeLevels?: RuntimeLevels;
  options?: OutputEngineOptions;
  effectTime: number;
  /** Blocks of results that nobody reads any more, to be filled again. */
  blocks: ArrayBuffer[];
}

/**
 * Faders that have moved while a picture was under way, sent before the page draws: the lamps follow them meanwhile, and
 * the page asks for its next picture afterwards. Nothing else has changed since its last request.
 */
export interface LevelsMessage {
  type: 'levels';
  runtimeLevels: RuntimeLevels;
  effectTime: number;
}

/** Records of the show that the next request will name. */
export interface RecordsMessage {
  type: 'records';
  fresh: ShowChange['fresh'];
}

/** The faders that the worker may move by itself when it hears a controller. */
interface FadersMessage {
  type: 'faders';
  faders: readonly MappedFader[];
}

/**
 * Comes with a port on which controllers can be heard: the host answers this request with what has come, MIDI tells by
 * itself and has no `channel`.
 */
export interface HearMessage {
  type: 'hear';
  channel?: string;
}

/** The answer to an `AheadReply`: the levels of the page hold again. */
export interface CaughtUpMessage {
  type: 'caught-up';
  heard: number;
}

/** The lamps follow this page from now on. Until then they keep the light of the one before. */
interface LitMessage {
  type: 'lit';
  effectTime: number;
}

/** The page is about to go. Another one may go on with the light. */
interface LeavingMessage {
  type: 'leaving';
}

export type OutputEngineMessage =
  | OutputEngineRequest
  | LevelsMessage
  | RecordsMessage
  | SendFramesMessage
  | FadersMessage
  | CaughtUpMessage
  | HearMessage
  | LitMessage
  | LeavingMessage;

/** The undo history stays on the page. */
export interface ProgrammerMessage {
  blind: boolean;
  values: ProgrammerColumns;
  fixtureMacroDmx?: Record<string, FixtureMacroOutput>;
  /** Only once. */
  released?: ProgrammerColumns;
}

export interface OutputResultReply {
  type: 'result';
  sequence: number;
  showRevision: number;
  controlRevision: number;
  /** Milliseconds. */
  calculationMs: number;
  /** Absent while the last one still holds. */
  engine?: ResultMessage;
  /** The blind preview; null while the programmer is not blind, absent while the last one still holds. */
  visualiserEngine?: ResultMessage | null;
  /** What leaves on the wire while Highlight is on; null while it is off. */
  highlighted?: ResultMessage | null;
  /** New rows of the label table; a table that starts over comes whole, from row 0. */
  labels?: { first: number; rows: Label[] };
}

export interface ResultMessage {
  block: ArrayBuffer;
  sizes: ResultSizes;
  macros: readonly MacroChannel[];
  phaseSets: readonly PhaseSetMessage[];
}

/** The names of the targets come once; later the place of the set in the stream's last result is enough. */
interface PhaseSetMessage {
  key: string;
  targets: readonly string[] | number;
}

interface OutputErrorReply {
  type: 'error';
  sequence: number;
  showRevision: number;
  controlRevision: number;
  message: string;
}

/** The worker has heard so many messages of controllers: the page answers once it has dealt with them too. */
export interface AheadReply {
  type: 'ahead';
  heard: number;
}

export type OutputEngineReply = OutputResultReply | OutputErrorReply;
