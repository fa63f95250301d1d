import path from 'node:path';
import type { WebSocket } from 'ws';
import { serveConnection } from './connection';
import { EmptyPages } from './empty-pages';
import { Events } from './events';
import preloadScript from './page/preload?script';
import type { PageSetup } from './page-messages';
import { PAGE_ORIGIN, type PageServer, servePages } from './page-server';
import type { Display, Shell, ShellStart, WindowOptions } from './types';
import { BrowserWindow } from './window';

export interface ShellEvents {
  'displays-changed': undefined;
  'all-windows-closed': undefined;
  'quit-requested': undefined;
  'browser-died': undefined;
}

interface ScreenInfo {
  id: string;
  label: string;
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  devicePixelRatio: number;
  isPrimary: boolean;
}

const LOOK_FOR_DISPLAYS_EVERY = 1000;
/** A browser that dies more often than this in a minute is not started again. */
const REVIVALS = 3;

/** Starts the browser and answers once it can open windows. */
export async function startShell(start: ShellStart): Promise<Shell> {
  const shell = new BrowserShell(start);
  await shell.begin();
  return shell;
}

class BrowserShell implements Shell {
  readonly windows = new Map<string, BrowserWindow>();
  private readonly events = new Events<ShellEvents>();
  readonly on = this.events.on.bind(this.events) as Shell['on'];
  private server!: PageServer;
  private pages!: EmptyPages;
  private turn: Promise<void> = Promise.resolve();
  private focused: BrowserWindow | null = null;
  private knownDisplays = '';
  private displayWatch: NodeJS.Timeout | undefined;
  private deaths: number[] = [];
  private quitting = false;

  constructor(private readonly start: ShellStart) {}

  async begin() {
    const { site, userData, headless, developerTools = false } = this.start;
    this.server = await servePages(site, (token) => {
      const window = [...this.windows.values()].find((candidate) => candidate.token === token);
      return window ? (socket, query) => this.connect(window, socket, query.has('port')) : null;
    });
    this.pages = new EmptyPages({
      profile: path.join(userData, 'browser'),
      proxyPort: this.server.port,
      headless,
      developerTools,
      onPageGone: (targetId) => {
        const window = [...this.windows.values()].find((candidate) => candidate.is(targetId));
        if (window) this.release(window);
      },
      onBrowserEnded: () => this.browserEnded(),
    });
    await this.pages.running();
    this.displayWatch = setInterval(() => void this.lookForDisplays(), LOOK_FOR_DISPLAYS_EVERY).unref();
  }

  openWindow(options: WindowOptions): Promise<BrowserWindow> {
    const window = new BrowserWindow(options, this.start.developerTools ?? false, () => this.release(window));
    return new Promise((resolve, reject) => {
      this.inTurn(async () => {
        try {
          await this.givePage(window);
          this.windows.set(window.id, window);
          resolve(window);
        } catch (error) {
          return reject(error);
        }
        await window.show();
      });
    });
  }

  focusedWindow() {
    return this.focused;
  }

  async displays(): Promise<Display[]> {
    const { session } = await this.pages.running();
    const { screenInfos } = await session.send<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos');
    return screenInfos.map((screen) => ({
      id: Number(screen.id),
      label: screen.label,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
      scaleFactor: screen.devicePixelRatio,
      primary: screen.isPrimary,
    }));
  }

  async quit() {
    this.quitting = true;
    clearInterval(this.displayWatch);
    await this.pages.browser?.close();
    for (const window of [...this.windows.values()]) this.release(window);
    this.server.close();
  }

  private inTurn(work: () => Promise<void>) {
    this.turn = this.turn.then(work).catch((error) => {
      if (!this.quitting) console.error('A window could not be shown:', error);
    });
  }

  private async givePage(window: BrowserWindow) {
    const { browser, target } = await this.pages.next(this.windows.values());
    const { id: windowId, token, options } = window;
    const setup: PageSetup = { windowId, title: options.title, origin: PAGE_ORIGIN, token };
    const script = `(${preloadScript})(${JSON.stringify(setup)}, ${this.start.preload})`;
    await window.attach(browser, target, script);
  }

  private release(window: BrowserWindow) {
    if (!this.windows.delete(window.id)) return;
    if (this.focused === window) this.focused = null;
    window.end();
    if (this.windows.size === 0 && !this.quitting) this.events.emit('all-windows-closed');
  }

  private browserEnded() {
    if (this.quitting || this.windows.size === 0) return;
    const lost = [...this.windows.values()];
    for (const window of lost) window.detach();
    this.focused = null;
    this.events.emit('browser-died');
    const now = Date.now();
    this.deaths = [...this.deaths.filter((time) => now - time < 60_000), now];
    for (const window of lost) {
      this.inTurn(async () => {
        if (window.closed || this.quitting) return;
        try {
          if (this.deaths.length > REVIVALS) throw new Error('The browser ended again and again');
          await this.givePage(window);
        } catch (error) {
          this.release(window);
          throw error;
        }
        await window.show();
      });
    }
  }

  private connect(window: BrowserWindow, socket: WebSocket, isPort: boolean) {
    const connection = serveConnection(socket, async (channel, args) =>
      channel.startsWith('shell:') ? this.hear(window, channel, args) : this.start.handle(window, channel, args),
    );
    if (!isPort) window.connection = connection;
  }

  /** What the shell's own script in the page has to say. */
  private hear(window: BrowserWindow, channel: string, [value]: unknown[]): unknown {
    switch (channel) {
      case 'shell:focus':
        if (Boolean(value) === (this.focused === window)) return;
        this.focused = value ? window : null;
        return window.events.emit(value ? 'focus' : 'blur');
      case 'shell:moved':
        return window.remember().then(() => window.events.emit('moved'));
      default:
        throw new Error(`Unknown message "${channel}"`);
    }
  }

  private async lookForDisplays() {
    if (!this.pages.browser) return;
    const now = JSON.stringify(await this.displays().catch(() => null));
    if (now === 'null' || now === this.knownDisplays) return;
    const isFirst = this.knownDisplays === '';
    this.knownDisplays = now;
    if (!isFirst) this.events.emit('displays-changed');
  }
}
