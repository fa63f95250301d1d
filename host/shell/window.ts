import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser } from './browser';
import type { AttachedTarget, Session } from './cdp';
import type { Connection } from './connection';
import { Deaths } from './deaths';
import { boundsToReturnTo, readDisplays } from './displays';
import { Events, type WindowEvents } from './events';
import { PAGE_ORIGIN } from './page-server';
import type { Rect, ShellWindow, WindowOptions, WindowState } from './types';

interface BrowserBounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: WindowState;
}

/** A page of the browser in a window of its own, from the moment it exists until the browser lets go of it. */
interface Target {
  browser: Browser;
  session: Session;
  targetId: string;
  windowId: number;
}

const PING_EVERY = 5000;
const PING_LIMIT = 10_000;

export class BrowserWindow implements ShellWindow {
  readonly id: string;
  /** Whoever brings it is this window's page. It reaches the page through the pipe alone. */
  readonly token = randomBytes(32).toString('hex');
  readonly events = new Events<WindowEvents>();
  readonly on = this.events.on.bind(this.events) as ShellWindow['on'];
  connection: Connection | null = null;
  closed = false;
  ready = false;
  private target: Target | null = null;
  private address = '';
  /** What a new browser gives the window back. */
  private lastBounds: Rect;
  private lastState: WindowState;
  private reloading = false;
  private readonly crashes = new Deaths();
  private revival: NodeJS.Timeout | undefined;

  constructor(
    readonly options: WindowOptions,
    private readonly page: string,
    private readonly listensToConsole: boolean,
    private readonly release: () => void,
  ) {
    this.id = options.id;
    this.lastBounds = options.bounds;
    this.lastState = options.state ?? 'normal';
  }

  get isAttached() {
    return this.target !== null;
  }

  is(targetId: string) {
    return this.target?.targetId === targetId;
  }

  /** Takes a new, still empty page of the browser for this window. */
  async attach(browser: Browser, { sessionId, targetInfo: { targetId } }: AttachedTarget, script: string) {
    const session = browser.cdp.session(sessionId);
    this.listen(session);
    const [{ windowId }] = await Promise.all([
      browser.session.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId }),
      session.send('Page.enable'),
      this.listensToConsole && session.send('Runtime.enable'),
      session.send('Inspector.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
      // All but the browser's first page wait for this.
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
    this.target = { browser, session, targetId, windowId };
  }

  /** Loads the page and puts the window on the screen as soon as it has something to show. */
  async show() {
    const { session } = this.live();
    const painted = new Set<string>();
    session.on<{ name: string; loaderId: string }>('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (name === 'firstPaint') painted.add(loaderId);
    });
    const url = `${this.page}?${new URLSearchParams(this.options.query)}`;
    const { loaderId = '', errorText } = await session.send<{ loaderId?: string; errorText?: string }>(
      'Page.navigate',
      { url },
    );
    if (errorText) this.events.emit('load-failed', errorText);
    for (let waited = 0; !painted.has(loaderId) && waited < 3000; waited += 5) await pause(5);
    if (this.lastState === 'normal') await this.setBounds(this.lastBounds);
    else await this.setState(this.lastState);
    await session.send('Page.resetNavigationHistory').catch(() => {}); // the empty page at its start
    await session.send('Page.bringToFront');
    this.ready = true;
    this.events.emit('ready');
    void this.watchForHanging(session);
  }

  /** The browser has let go of the page. */
  detach() {
    this.target = null;
    this.connection = null;
    this.ready = false;
  }

  end() {
    this.detach();
    this.closed = true;
    this.events.emit('closed');
  }

  isPageOurs() {
    return !this.closed && URL.canParse(this.address) && new URL(this.address).origin === PAGE_ORIGIN;
  }

  url() {
    return this.address;
  }

  async bounds(): Promise<Rect> {
    await this.remember();
    return this.lastBounds;
  }

  async state(): Promise<WindowState> {
    await this.remember();
    return this.lastState;
  }

  async setBounds(bounds: Rect) {
    const { x: left, y: top, width, height } = bounds;
    await this.place({ windowState: 'normal' });
    await this.place({ left, top, width, height });
    this.lastBounds = bounds;
    this.lastState = 'normal';
  }

  async setState(state: WindowState) {
    // From full screen to maximised there is no direct way.
    await this.place({ windowState: 'normal' });
    if (state === 'maximized') {
      // Some desktops refuse to maximise what is already as large as the display.
      const { x: left, y: top, ...size } = boundsToReturnTo(this.lastBounds, await readDisplays(this.live().browser));
      await this.place({ left, top, ...size });
    }
    if (state !== 'normal') await this.place({ windowState: state });
    this.lastState = state;
  }

  async setTitle(title: string) {
    await this.evaluate(`document.title = ${JSON.stringify(title)}`);
  }

  async focus() {
    await this.live().session.send('Page.bringToFront');
  }

  async reload() {
    const { session } = this.live();
    this.reloading = true;
    try {
      const loaded = session.once('Page.loadEventFired');
      await session.send('Page.reload');
      await Promise.race([loaded, pause(10_000, undefined, { ref: false })]);
    } finally {
      this.reloading = false;
    }
  }

  async close() {
    await this.target?.session.send('Page.close');
  }

  async destroy() {
    const { target } = this;
    if (target) await target.browser.session.send('Target.closeTarget', { targetId: target.targetId }).catch(() => {});
    this.release();
  }

  send(channel: string, payload?: unknown) {
    this.connection?.send(channel, payload);
  }

  async openDevTools() {
    const { browser, targetId } = this.live();
    await browser.session.send('Target.openDevTools', { targetId });
  }

  async inspectElement() {
    await this.openDevTools();
  }

  /** Runs in a script world of the shell's own, where nothing that the page redefined is in the way. */
  async evaluate<Result>(expression: string, options: object = {}): Promise<Result> {
    const { session } = this.live();
    const { frameTree } = await session.send<{ frameTree: { frame: { id: string } } }>('Page.getFrameTree');
    const { executionContextId } = await session.send<{ executionContextId: number }>('Page.createIsolatedWorld', {
      frameId: frameTree.frame.id,
      worldName: 'kestrane-shell',
    });
    const { result, exceptionDetails } = await session.send<{
      result: { value: Result };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>('Runtime.evaluate', {
      expression,
      contextId: executionContextId,
      awaitPromise: true,
      returnByValue: true,
      ...options,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** For what only the shell itself does in a page. */
  get session(): Session {
    return this.live().session;
  }

  /** The operator has moved the window, or is still at it. */
  async moved() {
    await this.remember();
    this.events.emit('moved');
    const { lastBounds: before } = this;
    await pause(700, undefined, { ref: false });
    await this.remember();
    const { minimumSize } = this.options;
    const { lastBounds: now, lastState } = this;
    const isAtRest = JSON.stringify(now) === JSON.stringify(before);
    if (!minimumSize || !isAtRest || lastState !== 'normal') return;
    if (now.width >= minimumSize.width && now.height >= minimumSize.height) return;
    await this.setBounds({
      ...now,
      width: Math.max(now.width, minimumSize.width),
      height: Math.max(now.height, minimumSize.height),
    });
  }

  private async remember() {
    // Before it is on the screen, a window is a pixel that knows where it is to go.
    if (!this.ready) return;
    const { browser, windowId } = this.live();
    const answer = await browser.session
      .send<{ bounds: Required<BrowserBounds> }>('Browser.getWindowBounds', { windowId })
      .catch(() => null); // closed meanwhile
    if (!answer) return;
    const { left, top, width, height, windowState } = answer.bounds;
    this.lastState = windowState;
    if (windowState !== 'minimized') this.lastBounds = { x: left, y: top, width, height };
  }

  private live(): Target {
    if (!this.target) throw new Error(`Window "${this.id}" has no page`);
    return this.target;
  }

  private async place(bounds: BrowserBounds) {
    const { browser, windowId } = this.live();
    await browser.session.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private listen(session: Session) {
    // A page that nobody has touched yet could not refuse to be closed.
    session.on('Page.domContentEventFired', () => {
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    });
    session.on<{ frame: { parentId?: string; url: string } }>('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      this.address = frame.url;
      // Somebody was quicker.
      clearTimeout(this.revival);
    });
    session.on<{ type: string }>('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      let accept = true;
      if (!this.reloading) this.events.emit('close', { preventDefault: () => (accept = false) });
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
    session.on('Inspector.targetCrashed', () => {
      this.events.emit('crashed', 'The page process ended unexpectedly');
      const reload = () => session.send('Page.reload').catch(() => {});
      this.revival = setTimeout(reload, this.crashes.restAfterOneMore()).unref();
    });
    session.on<{
      type: string;
      args: { value?: unknown; description?: string }[];
      stackTrace?: { callFrames: { url: string; lineNumber: number }[] };
    }>('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
      const text = args.map((arg) => arg.description ?? String(arg.value)).join(' ');
      const caller = stackTrace?.callFrames[0];
      this.events.emit('console', {
        level: type,
        text,
        source: caller?.url ?? '',
        line: (caller?.lineNumber ?? -1) + 1,
      });
    });
    session.on<{
      exceptionDetails: { text: string; url?: string; lineNumber: number; exception?: { description?: string } };
    }>('Runtime.exceptionThrown', ({ exceptionDetails: { text, url, lineNumber, exception } }) => {
      this.events.emit('console', {
        level: 'error',
        text: exception?.description ?? text,
        source: url ?? '',
        line: lineNumber + 1,
      });
    });
  }

  private async watchForHanging(session: Session) {
    while (this.target?.session === session) {
      await pause(PING_EVERY, undefined, { ref: false });
      const answer = session.send('Runtime.evaluate', { expression: '1' }).catch(() => {});
      const late = pause(PING_LIMIT, 'late', { ref: false });
      if ((await Promise.race([answer, late])) !== 'late') continue;
      if (this.target?.session === session) this.events.emit('unresponsive');
      await answer;
    }
  }
}
