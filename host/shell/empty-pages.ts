import { mkdirSync } from 'node:fs';
import { type Browser, startBrowser } from './browser';
import type { AttachedTarget } from './cdp';
import { BLANK_PAGE, PAGE_ORIGIN } from './page-server';
import type { BrowserWindow } from './window';

// What the pages may use without a question. Everything else is refused, also without a question.
const PERMISSIONS = [
  'midi',
  'midiSysex',
  'audioCapture',
  'clipboardSanitizedWrite',
  'windowManagement',
  'wakeLockScreen',
];

interface Options {
  profile: string;
  proxyPort: number;
  headless: boolean;
  developerTools: boolean;
  onPageGone(targetId: string): void;
  onBrowserEnded(): void;
}

/**
 * Keeps the browser running as long as it is needed, and gets a new window with an empty page from it. One at a time:
 * the browser does not say which request a new page answers.
 */
export class EmptyPages {
  browser: Browser | null = null;
  private starting: Promise<Browser> | null = null;
  /** The browser starts with one window; the first that asks gets it. */
  private first: Promise<AttachedTarget | null> | null = null;
  private expecting: ((target: AttachedTarget) => void) | null = null;

  constructor(private readonly options: Options) {}

  async running(): Promise<Browser> {
    if (this.browser && !this.browser.hasEnded) return this.browser;
    this.starting ??= this.launch().finally(() => {
      this.starting = null;
    });
    return this.starting;
  }

  async next(windows: () => BrowserWindow[]): Promise<{ browser: Browser; target: AttachedTarget }> {
    for (let attempt = 1; attempt <= 3; attempt++) {
      const openers = windows().filter((window) => window.isAttached);
      // Without a window the browser is about to end.
      if (this.browser && !this.first && openers.length === 0) await this.browser.close();
      const browser = await this.running();
      if (this.first) {
        const target = await this.first;
        this.first = null;
        if (target) return { browser, target };
        continue;
      }
      for (const opener of openers) {
        const target = await this.openFrom(opener);
        if (target) return { browser, target };
      }
    }
    throw new Error('The browser opened no window');
  }

  /** Null when the page has gone or hangs. */
  private openFrom(opener: BrowserWindow): Promise<AttachedTarget | null> {
    const expression = `void window.open(${JSON.stringify(BLANK_PAGE)}, '_blank', 'popup,noopener')`;
    return new Promise((resolve) => {
      let isOver = false;
      const arrived = (target: AttachedTarget | null) => {
        if (isOver) return;
        isOver = true;
        clearTimeout(limit);
        this.expecting = null; // one that comes later is closed
        resolve(target);
      };
      const limit = setTimeout(() => arrived(null), 10_000);
      void this.expect().then(arrived);
      opener.evaluate(expression, { userGesture: true }).catch(() => arrived(null));
    });
  }

  private expect(): Promise<AttachedTarget> {
    return new Promise((resolve) => {
      this.expecting = resolve;
    });
  }

  private async launch(): Promise<Browser> {
    const { profile, proxyPort, headless, developerTools } = this.options;
    mkdirSync(profile, { recursive: true });
    const browser = await startBrowser({ profile, proxyPort, headless, arguments: [`--app=${BLANK_PAGE}`] });
    const { session } = browser;
    void browser.ended.then(() => {
      if (this.browser === browser) this.browser = null;
      this.first = null;
      this.options.onBrowserEnded();
    });
    session.on<{ targetId: string }>('Target.targetDestroyed', ({ targetId }) => this.options.onPageGone(targetId));
    if (!developerTools) {
      const refuse = ({ targetInfo: { url, targetId } }: AttachedTarget) => {
        if (url.startsWith('devtools:')) session.send('Target.closeTarget', { targetId }).catch(() => {});
      };
      session.on('Target.targetCreated', refuse);
      session.on('Target.targetInfoChanged', refuse);
    }
    session.on<AttachedTarget>('Target.attachedToTarget', (target) => this.arrive(browser, target));
    this.first = Promise.race([this.expect(), browser.ended.then(() => null)]);
    await session.send('Target.setDiscoverTargets', { discover: true, filter: [{}] });
    await session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { exclude: true }],
    });
    await session.send('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions: PERMISSIONS });
    this.browser = browser;
    return browser;
  }

  private arrive(browser: Browser, target: AttachedTarget) {
    const session = browser.cdp.session(target.sessionId);
    const { targetId, url } = target.targetInfo;
    if (url.startsWith('devtools:')) return void session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    const { expecting } = this;
    this.expecting = null;
    if (expecting) return expecting(target);
    // A page opened it by itself. Closed while it waits, it would hang its opener.
    session
      .send('Runtime.runIfWaitingForDebugger')
      .then(() => browser.session.send('Target.closeTarget', { targetId }))
      .catch(() => {});
  }
}
