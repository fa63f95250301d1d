import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished } from 'vitest';
import { Cdp } from '../host/shell/cdp';
import { findBrowser } from '../host/shell/find-browser.mjs';
import { temporaryFolder } from './application';
import { Page } from './page';

interface Size {
  width: number;
  height: number;
}

export const phoneSize: Size = { width: 390, height: 844 };
export const tabletSize: Size = { width: 820, height: 1180 };

/** A browser of its own in the same network, with fingers. Whoever gives it a folder finds its storage there again. */
export async function takePhone(folder = temporaryFolder()): Promise<Phone> {
  const flags = ['--remote-debugging-pipe', '--headless=new', '--no-first-run', '--touch-events=enabled'];
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  const child = spawn(findBrowser() ?? 'chromium', [...flags, `--user-data-dir=${folder}`, 'about:blank'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // A group of its own, so that all its processes can be stopped at once.
    detached: true,
  });
  const cdp = new Cdp(child);
  const { targetInfos } = await cdp.browser.send<{ targetInfos: { type: string; targetId: string }[] }>(
    'Target.getTargets',
  );
  const targetId = targetInfos.find(({ type }) => type === 'page')?.targetId;
  const { sessionId } = await cdp.browser.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const phone = new Phone(child, cdp, sessionId);
  onTestFinished(() => phone.switchOff());
  await phone.turn(phoneSize);
  await phone.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 5 });
  return phone;
}

export class Phone extends Page {
  constructor(
    private readonly child: ChildProcess,
    private readonly cdp: Cdp,
    sessionId: string,
  ) {
    const session = cdp.session(sessionId);
    super((method, params) => session.send(method, params));
  }

  async open(address: string): Promise<void> {
    await this.send('Page.navigate', { url: address });
  }

  async turn(size: Size): Promise<void> {
    await this.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 1, mobile: true });
  }

  /** What stands on it, in one line. */
  text(selector = 'body'): Promise<string> {
    return this.evaluate(`document.querySelector(${JSON.stringify(selector)})?.innerText.replace(/\\s+/g, ' ') ?? ''`);
  }

  async shows(text: string, selector?: string): Promise<void> {
    await expect.poll(() => this.text(selector)).toContain(text);
  }

  /** A finger goes down on the first of these whose text or name this is, in its middle or nearer to its right end. */
  async hold(selector: string, text?: string, across?: number): Promise<void> {
    await this.touch('touchStart', ...(await this.placeOf(selector, text, across)));
  }

  private async placeOf(selector: string, text = '', across = 0.5): Promise<[x: number, y: number]> {
    const find = `[...document.querySelectorAll(${JSON.stringify(selector)})].find((element) =>
      !${JSON.stringify(text)} || [element.innerText.trim(), element.ariaLabel].includes(${JSON.stringify(text)}))`;
    await this.until(find);
    return this.evaluate(`(() => {
      const element = ${find};
      element.scrollIntoView({ block: 'center' });
      const { x, y, width, height } = element.getBoundingClientRect();
      return [x + width * ${across}, y + height / 2];
    })()`);
  }

  async lift(): Promise<void> {
    await this.touch('touchEnd');
  }

  async tap(selector: string, text?: string, across?: number): Promise<void> {
    await this.hold(selector, text, across);
    await this.lift();
  }

  /** From the middle of a key, this far to the right and down. */
  async swipe(selector: string, text: string, right: number, down: number): Promise<void> {
    const [x, y] = await this.placeOf(selector, text);
    await this.drag([x, y], [x + right, y + down]);
  }

  /** Ends when the page has come to rest. */
  async drag(from: [x: number, y: number], to: [x: number, y: number]): Promise<void> {
    await this.touch('touchStart', ...from);
    for (const part of [0.3, 0.6, 1]) {
      await this.touch('touchMove', from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part);
    }
    await this.lift();
    await this.evaluate(`new Promise((rest) => {
      let pause;
      const wait = () => {
        clearTimeout(pause);
        pause = setTimeout(rest, 150);
      };
      document.addEventListener('scroll', wait, true);
      wait();
    })`);
  }

  private async touch(type: string, x?: number, y?: number): Promise<void> {
    await this.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y }] });
  }

  /** Out of reach: it neither hears nor says anything, and nobody is told. */
  loseNetwork(): void {
    this.signal('SIGSTOP');
  }

  findNetwork(): void {
    this.signal('SIGCONT');
  }

  async switchOff(): Promise<void> {
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    this.findNetwork();
    // Properly, or it forgets what it has just stored.
    const ended = once(this.child, 'exit');
    this.cdp.browser.send('Browser.close').catch(() => {});
    await ended;
  }

  private signal(name: NodeJS.Signals): void {
    if (this.child.pid) process.kill(-this.child.pid, name);
  }
}
