import type { LiveValues } from '../../programmer/live-values';
import type { EngineResult } from '../../records/light';
import type { RuntimeLevels } from '../../records/playback';
import type { Programmer } from '../../records/programmer';
import type { Show } from '../../records/show';
import type { TouchedLight } from '../phone-light';

/** What the window knows beside the show. */
export interface DeskState {
  interfaceLocked: boolean;
  outputStatus: string;
  unsentUniverses: readonly number[];
  activePageId: string;
  highlightedFixtureId: string | null;
  choosingPhone: string | null;
  clearedLight: TouchedLight;
  changedLight: TouchedLight;
  heldLevels?: string;
  /** Milliseconds since 1970, by which everything moves. */
  now: number;
}

/** Everything that the picture of the show is made from. */
export interface StateInputs {
  /** Of `slimShowForRemote`. */
  show: Show;
  programmer: Pick<Programmer, 'blind' | 'values' | 'fixtureMacroDmx'>;
  levels: RuntimeLevels;
  /** The addresses of the button drawings by their ids. */
  pictures: Readonly<Record<string, string>>;
  /** Absent before the first result. */
  output?: Pick<EngineResult, 'frames' | 'activeSources'>;
  /** What a hand starts from: the same without Highlight, or the preview of a blind programmer. */
  light?: LiveValues;
  desk: DeskState;
}
