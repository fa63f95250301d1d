import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { constants, setPriority } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { asObject } from '../../domain/core/read';
import { Cdp, type Session } from './cdp';
import { findBrowser, OLDEST_BROWSER } from './find-browser.mjs';

const FLAGS = [
  '--remote-debugging-pipe',
  // New windows are born as one pixel, because they are white until their first picture.
  '--window-size=1,1',
  '--window-position=0,0',
  '--class=Kestrane',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-quic',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-extensions',
  // Covered windows go on computing light.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  // The last one would start a process for a page that may never come.
  '--disable-features=CalculateNativeWinOcclusion,IntensiveWakeUpThrottling,Translate,SpareRendererForSitePerProcess',
  // The music of a cue list plays when its clock runs, and inputs are heard from the start: nobody has pressed anything yet.
  '--autoplay-policy=no-user-gesture-required',
  // 3D without a graphics card, and fingers as fingers.
  '--enable-unsafe-swiftshader',
  // And again after a graphics driver has failed twice.
  '--disable-domain-blocking-for-3d-apis',
  '--touch-events=enabled',
  '--disable-pinch',
  '--overscroll-history-navigation=0',
];

interface BrowserOptions {
  profile: string;
  /** The browser reaches the network only through this port of the host, which lets it see its own pages alone. */
  proxyPort: number;
  headless: boolean;
  /** More flags; the last argument is the page to open. */
  arguments: string[];
  /** Takes what processor time the rest of the computer leaves: for work that nobody plays a show with. */
  inBackground?: boolean;
}

export class Browser {
  readonly session: Session;
  readonly ended: Promise<void>;
  hasEnded = false;

  constructor(
    private readonly child: ChildProcess,
    readonly cdp: Cdp,
  ) {
    this.session = cdp.browser;
    this.ended = once(child, 'exit').then(async () => {
      await pause(20); // its last messages may still be in the pipe
      this.hasEnded = true;
      cdp.end();
    });
  }

  async close() {
    this.session.send('Browser.close').catch(() => {});
    await Promise.race([this.ended, pause(3000, undefined, { ref: false })]);
    this.child.kill('SIGKILL');
    await this.ended;
  }
}

/**
 * The host keeps logins in the keyring. The browser would offer to save them too, over the lamps that somebody plays, and
 * has no safe place for them on every computer. There is no flag for that.
 */
function switchOffPasswordStore(profile: string): void {
  const file = path.join(profile, 'Default', 'Preferences');
  try {
    const preferences = existsSync(file) ? asObject(JSON.parse(readFileSync(file, 'utf8'))) : {};
    if (preferences.credentials_enable_service === false) return;
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify({ ...preferences, credentials_enable_service: false }));
  } catch (error) {
    console.warn('The browser may offer to save passwords:', error);
  }
}

/** `product` is "Chrome/118.0.5993.70", also for its relatives. */
function explainVersion(program: string, product: string): string | undefined {
  const version = Number(/\/(\d+)/.exec(product)?.[1]);
  if (!(version < OLDEST_BROWSER)) return undefined;
  return `Kestrane needs version ${OLDEST_BROWSER} or newer of Chromium, Chrome or Edge, and ${program} is version ${version}. Update it and start again.`;
}

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const program = findBrowser();
  if (!program) throw new Error('Kestrane needs Chromium, Chrome or Edge, and found none on this computer');
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (!options.headless && process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) {
    throw new Error(
      'Kestrane found no display for its windows. It runs without one when it is started with --headless.',
    );
  }
  // Left by a crash, they make the browser wait in a dialog. Nobody else uses this profile: the host holds its own lock.
  for (const file of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(path.join(options.profile, file), { force: true });
  }
  switchOffPasswordStore(options.profile);
  const flags = [
    ...FLAGS,
    `--user-data-dir=${options.profile}`,
    `--proxy-server=127.0.0.1:${options.proxyPort}`,
    '--proxy-bypass-list=<-loopback>',
  ];
  if (options.headless) flags.push('--headless=new', '--screen-info={1920x1080}');
  // The sandbox refuses to work for root.
  if (process.getuid?.() === 0) flags.push('--no-sandbox', '--test-type');
  // Under Wayland no application may place its windows.
  if (WAYLAND_DISPLAY && DISPLAY) flags.push('--ozone-platform=x11');

  const child = spawn(program, [...flags, ...options.arguments], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Until a window has its first picture, Linux shows it in the colour of this theme: it must not flash white.
    env: { ...process.env, GTK_THEME: 'Adwaita:dark' },
    // A group of its own: Ctrl+C reaches the host alone, which then decides.
    detached: process.platform !== 'win32',
  });
  await once(child, 'spawn');
  // What it starts from now on has the same priority.
  if (options.inBackground && child.pid) setPriority(child.pid, constants.priority.PRIORITY_LOW);
  const browser = new Browser(child, new Cdp(child));
  const answered = browser.session.send<{ product: string }>('Browser.getVersion').catch(() => null);
  const answer = await Promise.race([answered, pause(20_000, null, { ref: false })]);
  const problem = answer
    ? explainVersion(program, answer.product)
    : `${program} ended or did not answer. A company policy may forbid other programs to drive it ("RemoteDebuggingAllowed").`;
  if (problem) {
    child.kill('SIGKILL');
    throw new Error(problem);
  }
  return browser;
}
