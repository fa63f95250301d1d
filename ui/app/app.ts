import type { OutputWorker } from '../../domain/engine/client';
import type { KestraneBridge } from '../../host/bridge/channels';
import type { PageStorage } from '../storage/page-storage';
import type { Clock } from './clock';
import type { ShowWriter, WriterWorker } from './files/show-writer';
import type { FrameSource, SenderWorker } from './output/sending';
import type { Page } from './page';
import type { SharedState } from './shared/shared-state';
import type { Status } from './status';
import type { Store } from './store';
import type { DialogsState } from './stores/dialogs';
import type { HistoryState } from './stores/history';
import type { LayoutState } from './stores/layout';
import type { ModesState } from './stores/modes';
import type { OutputState } from './stores/output';
import type { PlaybackState } from './stores/playback';
import type { Fades, ProgrammerState } from './stores/programmer';
import type { ServicesState } from './stores/services';
import type { ShowState } from './stores/show';
import type { TimingState } from './stores/timing';
import type { WindowState } from './stores/window';

/** What the page's surroundings offer. */
export interface Surroundings {
  /** Absent in a plain browser tab. */
  bridge: KestraneBridge | undefined;
  storage: PageStorage;
  clock: Clock;
  /** The query of the window's address. */
  query: URLSearchParams;
  page: Page;
  /** Starts the worker that makes shows into bytes. Without it the page does that. */
  startShowWriter?: () => WriterWorker | undefined;
  /** Starts the worker that calculates the light. Without it the page does that. */
  startOutputEngine?: () => OutputWorker & FrameSource;
  /** Starts the worker that sends the light. */
  startSender?: () => SenderWorker;
}

/**
 * Everything a window knows, in small stores. What an operator can do is a function whose first argument is the app;
 * it reads the stores at the moment it runs, so several changes in one event build on each other.
 */
export interface App extends Surroundings {
  window: Store<WindowState>;
  show: Store<ShowState>;
  history: Store<HistoryState>;
  programmer: Store<ProgrammerState>;
  playback: Store<PlaybackState>;
  output: Store<OutputState>;
  timing: Store<TimingState>;
  modes: Store<ModesState>;
  layout: Store<LayoutState>;
  dialogs: Store<DialogsState>;
  services: Store<ServicesState>;
  status: Status;
  /** The palette fades under way. */
  fades: Fades;
  shared: SharedState;
  showWriter: ShowWriter;
}
