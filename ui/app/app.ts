import type { KestraneBridge } from '../../host/bridge/channels';
import type { PageRecogniser } from '../shared/page/speech';
import type { Theme } from '../theme/theme';
import type { AudioInputs } from './audio-inputs';
import type { Clock } from './clock';
import type { ShowWriter, WrittenShow } from './files/show-writer';
import type { Status } from './status';
import type { LastLight } from './storage/last-light';
import type { PageStorage } from './storage/page-storage';
import type { Store } from './store';
import type { DialogsState } from './stores/dialogs';
import type { HistoryState } from './stores/history';
import type { LayoutState } from './stores/layout';
import type { MacrosState } from './stores/macros';
import type { ModesState } from './stores/modes';
import type { OutputState } from './stores/output';
import type { PlaybackState } from './stores/playback';
import type { Fades, ProgrammerState } from './stores/programmer';
import type { ServicesState } from './stores/services';
import type { ShowState } from './stores/show';
import type { TimingState } from './stores/timing';
import type { WindowState } from './stores/window';
import type { SharedState } from './sync/shared-state';
import type { StartWorker } from './workers';

/** What the app does with the browser's page itself. Tests pass one without a picture. */
export interface Page {
  /** Can be worked with fingers. */
  hasTouchScreen: boolean;
  /** The page runs inside the native app of a tablet. */
  isTablet: boolean;
  /** Of the window, in pixels; 0 when it is not known. */
  width: number;
  showTitle(title: string): void;
  showTheme(theme: Theme): void;
  /** Takes over what is being typed in a field. */
  commitTyping(): void;
  /** Calls back at once, or when the operator has left the drawer in which a field is being edited. */
  afterTyping(done: () => void): void;
  /**
   * Works out now where everything is, so that the next picture has only to be painted. In between, a controller's message
   * gets its turn.
   */
  layOut(): void;
  /** Offers a file as a download. */
  download(name: string, content: WrittenShow, type?: string): void;
  /** Opens a document in a window of its own. False when the browser has prevented it. */
  openDocument(html: string, options?: { print?: boolean }): boolean;
  /** The control on the screen that stands for a target of controllers. */
  findControl(targetId: string): HTMLElement | undefined;
  /** The same for many look-ups in one go: the page is read once, when the first is asked for. */
  readControls(): (targetId: string) => HTMLElement | undefined;
  /** Asks for the MIDI devices; nothing where the page has no such thing. */
  requestMidi(): Promise<MIDIAccess> | undefined;
  /** The page hears spoken words by itself. */
  hasSpeech: boolean;
  /** The desktop application of this computer does. */
  hasDesktopSpeech: boolean;
  createRecogniser(): PageRecogniser | undefined;
  /** Fails when the operator refuses. */
  askForMicrophone(): Promise<void>;
  audioInputs: AudioInputs;
  /** Tells the key that another window has written. Answers with the way to stop. */
  onStored(listener: (key: string | null) => void): () => void;
  /** Tells that the page is about to go, for good or to load anew. Answers with the way to stop. */
  onLeaving(listener: () => void): () => void;
}

/** What the page's surroundings offer. */
export interface Surroundings {
  /** Absent in a plain browser tab. */
  bridge: KestraneBridge | undefined;
  storage: PageStorage;
  clock: Clock;
  /** The query of the window's address. */
  query: URLSearchParams;
  page: Page;
  /** Absent where there are no background threads. */
  startWorker?: StartWorker;
  /** What the page before this one has left. */
  lastLight?: LastLight | undefined;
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
  macros: Store<MacrosState>;
  layout: Store<LayoutState>;
  dialogs: Store<DialogsState>;
  services: Store<ServicesState>;
  status: Status;
  /** The palette fades under way. */
  fades: Fades;
  sync: SharedState;
  showWriter: ShowWriter;
}
