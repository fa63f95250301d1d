import { Events, type ShellEvents, type WindowEvents } from './events';
import { type KeyStore, openSecureStorage } from './secure-storage';
import type { ShellStart } from './start';
import type {
  BridgeValue,
  Display,
  FileDialogOptions,
  MenuItem,
  MessageBoxOptions,
  PageOptions,
  Rect,
  Shell,
  ShellWindow,
  WindowOptions,
  WindowState,
} from './types';

// A desktop in memory. A test starts the host on it, plays the operator (focus, close, choose a menu item, answer a
// dialog) and the pages (`request`), and looks at what became of the windows.

// Taken before a test can put a clock of its own in its place.
const later = setImmediate;

export function fakeDisplay(id: number, bounds: Partial<Rect> = {}): Display {
  const full = { x: 0, y: 0, width: 1920, height: 1080, ...bounds };
  return {
    id,
    label: '',
    bounds: full,
    workArea: { ...full, height: full.height - 40 },
    scaleFactor: 1,
    primary: id === 1,
  };
}

function memoryKeyring(): KeyStore {
  let stored: string | null = null;
  return {
    read: async () => stored,
    write(key) {
      stored = key;
    },
  };
}

export class FakeWindow implements ShellWindow {
  /** Everything that the host sent to the page. */
  readonly sent: { channel: string; payload: BridgeValue }[] = [];
  readonly events = new Events<WindowEvents>();
  readonly on = this.events.on.bind(this.events) as ShellWindow['on'];
  readonly id: string;
  closed = false;
  ready = false;
  ours = true;
  title: string;
  devToolsOpen = false;
  reloads = 0;
  private rect: Rect;
  private shape: WindowState;

  constructor(
    private readonly desktop: FakeDesktop,
    readonly options: WindowOptions,
  ) {
    this.id = options.id;
    this.title = options.title;
    this.rect = options.bounds;
    this.shape = options.state ?? 'normal';
  }

  isPageOurs = () => this.ours && !this.closed;
  url = () => `http://localhost:31880/?${new URLSearchParams(this.options.query)}`;
  bounds = async () => this.rect;
  state = async () => this.shape;

  async setBounds(bounds: Rect) {
    this.rect = bounds;
    this.shape = 'normal';
    this.events.emit('moved');
  }

  async setState(state: WindowState) {
    this.shape = state;
  }

  async setTitle(title: string) {
    this.title = title;
  }

  async focus() {
    if (this.closed) return;
    if (this.shape === 'minimized') this.shape = 'normal';
    this.desktop.focusOn(this);
  }

  async reload() {
    this.reloads += 1;
  }

  async close() {
    let refused = false;
    this.events.emit('close', { preventDefault: () => (refused = true) });
    if (!refused) await this.destroy();
  }

  async destroy() {
    this.desktop.remove(this);
  }

  send(channel: string, payload?: BridgeValue) {
    if (!this.closed) this.sent.push({ channel, payload });
  }

  /** The payloads sent on one channel. */
  received(channel: string): BridgeValue[] {
    return this.sent.filter((message) => message.channel === channel).map((message) => message.payload);
  }

  async openDevTools() {
    this.devToolsOpen = true;
  }

  async inspectElement() {
    this.devToolsOpen = true;
  }
}

export class FakeDesktop implements Shell {
  readonly windows = new Map<string, FakeWindow>();
  readonly events = new Events<ShellEvents>();
  readonly on = this.events.on.bind(this.events) as Shell['on'];
  menu: MenuItem[] = [];
  contextMenus: { owner: ShellWindow; items: MenuItem[]; x: number; y: number }[] = [];
  /** The boxes and dialogs shown, in order. */
  readonly messageBoxes: { owner: ShellWindow | null; options: MessageBoxOptions }[] = [];
  readonly fileDialogs: { kind: 'open' | 'save'; owner: ShellWindow | null; options: FileDialogOptions }[] = [];
  /** What the operator answers next: a button's label or index, a path or null. With none left every box is cancelled. */
  readonly buttons: (string | number | Promise<string | number>)[] = [];
  readonly paths: (string | null | Promise<string | null>)[] = [];
  readonly printed: { owner: ShellWindow; html: string; options: PageOptions }[] = [];
  readonly pdfs: { htmlFile: string; options: PageOptions }[] = [];
  /** A test may put its own in its place, for example one that looks at the file or fails. */
  renderPdfWith: (htmlFile: string, options: PageOptions) => Promise<Uint8Array> = async () =>
    new TextEncoder().encode('%PDF-1.7');
  clipboard = '';
  /** The system's keyring: what is in it outlives the host. */
  keyring: KeyStore = memoryKeyring();
  readonly opened: string[] = [];
  ended = false;
  start: ShellStart | null = null;
  private focused: FakeWindow | null = null;

  constructor(private displayList: Display[] = [fakeDisplay(1)]) {}

  /** Stands in for `startShell`. */
  readonly startShell = async (start: ShellStart): Promise<Shell> => {
    this.start = start;
    return this;
  };

  /** A request of a page. */
  async request(windowId: string, channel: string, ...args: BridgeValue[]): Promise<BridgeValue> {
    const window = this.windows.get(windowId);
    if (!window || !this.start) throw new Error(`No page of "${windowId}" can ask for "${channel}"`);
    return this.start.handle(window, channel, args);
  }

  async openWindow(options: WindowOptions): Promise<FakeWindow> {
    const window = new FakeWindow(this, options);
    this.windows.set(options.id, window);
    later(() => {
      if (window.closed) return;
      window.ready = true;
      this.focusOn(window);
      window.events.emit('ready');
    });
    return window;
  }

  /** Until new windows are on the screen and what followed from it has run. */
  async settle(): Promise<void> {
    for (let turn = 0; turn < 3; turn++) await new Promise<void>((resolve) => later(resolve));
  }

  focusOn(window: FakeWindow | null) {
    if (this.focused === window) return;
    this.focused?.events.emit('blur');
    this.focused = window;
    window?.events.emit('focus');
  }

  remove(window: FakeWindow) {
    if (window.closed) return;
    window.closed = true;
    this.windows.delete(window.id);
    if (this.focused === window) this.focused = null;
    window.events.emit('closed');
    if (this.windows.size === 0 && !this.ended) this.events.emit('all-windows-closed');
  }

  focusedWindow = () => this.focused;
  displays = async () => this.displayList;

  setDisplays(displays: Display[]) {
    this.displayList = displays;
    this.events.emit('displays-changed');
  }

  setMenu(menu: MenuItem[]) {
    this.menu = menu;
  }

  /** Chooses an item, for example `choose('Window', 'New Window')`. */
  choose(...labels: string[]) {
    let items: MenuItem[] | undefined = this.menu;
    let item: MenuItem | undefined;
    for (const label of labels) {
      item = items?.find((candidate) => candidate.label === label || candidate.role === label);
      items = item?.submenu;
    }
    if (!item) throw new Error(`The menu has no "${labels.join(' > ')}"`);
    if (item.role === 'quit') this.events.emit('quit-requested');
    else item.click?.(this.focused);
  }

  showContextMenu(owner: ShellWindow, items: MenuItem[], x: number, y: number) {
    this.contextMenus.push({ owner, items, x, y });
  }

  async showMessageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number> {
    this.messageBoxes.push({ owner, options });
    const answer = await this.buttons.shift();
    if (answer === undefined) return options.cancelId ?? 0;
    const index = typeof answer === 'number' ? answer : options.buttons.indexOf(answer);
    if (index < 0) throw new Error(`"${options.message}" has no button "${answer}"`);
    return index;
  }

  async showOpenDialog(owner: ShellWindow | null, options: FileDialogOptions) {
    this.fileDialogs.push({ kind: 'open', owner, options });
    return (await this.paths.shift()) ?? null;
  }

  async showSaveDialog(owner: ShellWindow | null, options: FileDialogOptions) {
    this.fileDialogs.push({ kind: 'save', owner, options });
    return (await this.paths.shift()) ?? null;
  }

  async renderPdf(htmlFile: string, options: PageOptions) {
    this.pdfs.push({ htmlFile, options });
    return this.renderPdfWith(htmlFile, options);
  }

  offerFile(path: string, type: string) {
    return `file:${type}:${path}`;
  }

  async print(owner: ShellWindow, html: string, options: PageOptions) {
    this.printed.push({ owner, html, options });
  }

  async writeClipboardText(text: string) {
    this.clipboard = text;
  }

  async openExternal(target: string) {
    this.opened.push(target);
  }

  secureStorage = () => openSecureStorage(this.keyring);

  async quit() {
    this.ended = true;
    for (const window of [...this.windows.values()]) this.remove(window);
  }
}
