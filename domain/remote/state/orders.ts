import type { Label } from '../../engine/fast/labels';
import type { ResultSizes } from '../../engine/fast/result-memory';
import type { MacroChannel } from '../../engine/fixture-macros';
import type { ProgrammerMessage } from '../../engine-worker/messages';
import type { ShowChange } from '../../engine-worker/show-sender';
import type { RuntimeLevels } from '../../records/playback';
import type { DeskState } from './inputs';

export interface SentResult {
  block: ArrayBuffer;
  sizes: ResultSizes;
  macros: readonly MacroChannel[];
  labels: readonly Label[];
}

/** What the worker needs for the next picture of the show. Whatever it has already is left out. */
export interface RemoteStateOrder {
  type: 'state';
  desk: DeskState;
  show?: ShowChange;
  programmer?: ProgrammerMessage;
  levels?: RuntimeLevels;
  pictures?: Readonly<Record<string, string>>;
  output?: SentResult;
  /** Only where it is not the output itself. */
  light?: SentResult;
}
