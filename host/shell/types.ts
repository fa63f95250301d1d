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

/** Bytes stay bytes on the way between page and host: they travel beside the JSON, never in it. */
export type BridgeValue = unknown;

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
  on(event: 'close', listener: (event: { preventDefault(): void }) => void): () => void;
  on(event: 'ready' | 'closed' | 'crashed' | 'unresponsive' | 'focus' | 'blur' | 'moved', listener: () => void): () => void;
}

export interface MenuItem {
  id?: string;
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

export interface Shell {
  readonly windows: ReadonlyMap<string, ShellWindow>;
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  focusedWindow(): ShellWindow | null;
  displays(): Promise<Display[]>;
  setMenu(menu: MenuItem[]): void;
  showMessageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number>;
  showOpenDialog(owner: ShellWindow | null, options: FileDialogOptions): Promise<string | null>;
  showSaveDialog(owner: ShellWindow | null, options: FileDialogOptions): Promise<string | null>;
  renderPdf(htmlFile: string, options: PageOptions): Promise<Uint8Array>;
  print(owner: ShellWindow, html: string, options: PageOptions): Promise<void>;
  writeClipboardText(text: string): Promise<void>;
  /** Opens a link or a file with the program that the system has for it. */
  openExternal(target: string): Promise<void>;
  on(event: 'displays-changed' | 'all-windows-closed' | 'quit-requested' | 'browser-died', listener: () => void): () => void;
  quit(): Promise<void>;
}

export interface ShellStart {
  userData: string;
  /** The folder of the built pages. */
  site: string;
  headless: boolean;
  /**
   * Source of a function that each page runs before its own code. It gets the transport and builds the page's
   * `kestrane` object from it.
   */
  preload: string;
  /** Answers a request of a page. Bytes in the arguments arrive as Uint8Array. */
  handle(window: ShellWindow, channel: string, args: BridgeValue[]): Promise<BridgeValue>;
}

/** What the shell hands to the preload function of each page. */
export interface PageTransport {
  windowId: string;
  invoke(channel: string, args: BridgeValue[]): Promise<BridgeValue>;
  notify(channel: string, args: BridgeValue[]): void;
  on(channel: string, listener: (payload: BridgeValue) => void): () => void;
}

export interface SecureStorage {
  available(): boolean;
  encrypt(text: string): string;
  decrypt(text: string): string;
}
