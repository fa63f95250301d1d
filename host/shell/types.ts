// What an operating system's desktop gives the host. Everything above this folder sees only these interfaces, so that
// its rules run in tests against `fake-desktop.ts`, and another shell can take the place of the browser one day.

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Display {
  id: number;
  label: string;
  bounds: Rect;
  workArea: Rect;
  scaleFactor: number;
  primary: boolean;
}

export type WindowState = 'normal' | 'maximized' | 'fullscreen' | 'minimized';

export interface WindowOptions {
  id: string;
  title: string;
  /** Query parameters of the page's address. */
  query: Record<string, string>;
  bounds: Rect;
  minimumSize?: { width: number; height: number };
  state?: WindowState;
}

/**
 * What travels between a page and the host: whatever JSON can say, and in it, at any depth, `Uint8Array`s and
 * `JsonBytes` (see `json-bytes.ts`), which travel beside the JSON. A missing argument arrives as null.
 */
export type BridgeValue = unknown;

export interface ConsoleMessage {
  level: string;
  text: string;
  source: string;
  line: number;
}

export interface ShellWindow {
  readonly id: string;
  readonly options: WindowOptions;
  readonly closed: boolean;
  /** True while the window shows a page that the application itself loaded. */
  isPageOurs(): boolean;
  /** The address of the page shown now. */
  url(): string;
  bounds(): Promise<Rect>;
  state(): Promise<WindowState>;
  setBounds(bounds: Rect): Promise<void>;
  setState(state: WindowState): Promise<void>;
  setTitle(title: string): Promise<void>;
  /** Shows, restores and focuses the window. */
  focus(): Promise<void>;
  reload(): Promise<void>;
  /** Closes after asking: the `close` event can refuse it. */
  close(): Promise<void>;
  /** Closes without asking. */
  destroy(): Promise<void>;
  send(channel: string, payload?: BridgeValue): void;
  openDevTools(): Promise<void>;
  /** Shows the element at this point of the page in the developer tools. */
  inspectElement(x: number, y: number): Promise<void>;
  /** Not sent for `destroy` and `Shell.quit`. */
  on(event: 'close', listener: (event: { preventDefault(): void }) => void): () => void;
  on(event: 'console', listener: (message: ConsoleMessage) => void): () => void;
  /** The listener gets a sentence that says what happened. */
  on(event: 'crashed' | 'load-failed', listener: (details: string) => void): () => void;
  /** `ready` comes once, when the window is on the screen with its first picture. */
  on(event: 'ready' | 'closed' | 'unresponsive' | 'focus' | 'blur' | 'moved', listener: () => void): () => void;
}

/** Items that every application has. The shell does their work and knows their labels and keys. */
export type MenuRole =
  | 'cut'
  | 'copy'
  | 'paste'
  | 'select-all'
  | 'reload'
  | 'developer-tools'
  | 'actual-size'
  | 'zoom-in'
  | 'zoom-out'
  | 'full-screen'
  | 'minimise'
  | 'maximise'
  | 'close-window'
  /** Sends the shell's `quit-requested`. */
  | 'quit';

export interface MenuItem {
  id?: string;
  role?: MenuRole;
  label?: string;
  type?: 'normal' | 'separator' | 'checkbox';
  /** For example "CmdOrCtrl+Shift+Z". The page's own handler of the same keys wins. */
  accelerator?: string;
  checked?: boolean;
  enabled?: boolean;
  submenu?: MenuItem[];
  click?: (window: ShellWindow | null) => void;
}

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'warning' | 'error' | 'question';
  /** Address of a picture within the site, shown beside the message. */
  icon?: string;
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
}

export interface FileFilter {
  name: string;
  /** Endings without the leading full stop; "*" stands for every file. */
  extensions: string[];
}

export interface FileDialogOptions {
  title: string;
  buttonLabel?: string;
  /** A folder, a file name or both; a bare name is proposed in the folder used last. */
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface PageOptions {
  pageSize: 'A4' | 'A3' | 'A2' | 'A1' | 'A0' | 'Letter' | 'Legal' | 'Tabloid' | { widthMm: number; heightMm: number };
  landscape: boolean;
}

/** Finds a picture or a model of the fixture library by its address; nothing when it is gone. */
export type ReadMedia = (address: string) => Promise<{ bytes: Uint8Array; type: string } | undefined>;

export interface Shell {
  readonly windows: ReadonlyMap<string, ShellWindow>;
  /**
   * Answers before the page runs its first line, so that the caller can register the window and listen to it; `ready`
   * follows when it is on the screen.
   */
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  focusedWindow(): ShellWindow | null;
  displays(): Promise<Display[]>;
  /** The menu bar of every window. It stands in the uppermost `--shell-menu-height` of the page. */
  setMenu(menu: MenuItem[]): void;
  /** A menu at a point of the page. */
  showContextMenu(owner: ShellWindow, items: MenuItem[], x: number, y: number): void;
  showMessageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number>;
  showOpenDialog(owner: ShellWindow | null, options: FileDialogOptions): Promise<string | null>;
  showSaveDialog(owner: ShellWindow | null, options: FileDialogOptions): Promise<string | null>;
  renderPdf(htmlFile: string, options: PageOptions): Promise<Uint8Array>;
  print(owner: ShellWindow, html: string, options: PageOptions): Promise<void>;
  /** An address at which a page can read this file, once and soon. Nobody else can guess it. */
  offerFile(path: string, type: string): string;
  writeClipboardText(text: string): Promise<void>;
  /** Opens a link or a file with the program that the system has for it. */
  openExternal(target: string): Promise<void>;
  /** For whoever has a secret to keep. At its first use the system may ask the operator to unlock the keyring. */
  secureStorage(): Promise<SecureStorage>;
  /**
   * `browser-died` needs no answer: the shell reopens every window by itself, as the same `ShellWindow` with the same
   * id, bounds and state, and sends no `closed`; `ready` comes again. After `all-windows-closed`, `openWindow` still works.
   */
  on(
    event: 'displays-changed' | 'all-windows-closed' | 'quit-requested' | 'browser-died',
    listener: () => void,
  ): () => void;
  /** Closes every window without asking and ends the browser. */
  quit(): Promise<void>;
}

/** What the shell hands to the preload function of each page. */
export interface PageTransport {
  windowId: string;
  invoke(channel: string, args: BridgeValue[]): Promise<BridgeValue>;
  notify(channel: string, args: BridgeValue[]): void;
  on(channel: string, listener: (payload: BridgeValue) => void): () => void;
  /**
   * Wraps a large record (or its JSON text) for the way to the host. There it arrives as `JsonBytes`, unparsed, so that
   * its size can't hold up the output. The other way round, `JsonBytes` from the host arrive here as the parsed value.
   */
  json(value: unknown): BridgeValue;
  /**
   * Opens a connection of its own to the host, for a worker to which the page transfers the port. The worker posts
   * `{ channel, args, id }` and receives `{ id, result }` or `{ id, error }`; without an `id` there is no answer.
   */
  openPort(): InstanceType<typeof MessagePort>;
  /** What all MIDI inputs say from now on, as `{ inputId, bytes }`, for a worker: a busy page can't hold it up. */
  openMidi?(): InstanceType<typeof MessagePort>;
  /** Where a `WebSocket` reaches the process that drives the lamps: see `host/output/light-worker.ts`. */
  lightAddress?: string;
}

export interface SecureStorage {
  available(): boolean;
  encrypt(text: string): string;
  decrypt(text: string): string;
}
