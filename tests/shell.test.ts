/*
 * Starts the real application and checks what becomes of its windows and processes when windows
 * close, displays come and go, a page crashes or a process is killed. Commands go either to the
 * browser as a whole, through `application.send`, or to one window, through its page, where the
 * `kestrane` object opens windows and reports their context. Windows are addressed by name,
 * window-1 being the first and window-2 the next, so the order in which a test opens them matters.
 * Each test starts an application of its own and ends or outlives it by itself.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { WindowContext } from '../host/bridge/channels';
import { findBrowser } from '../host/shell/find-browser.mjs';
import { type Application, startApplication, temporaryFolder } from './application';
import type { Page } from './page';

/**
 * The id comes from the browser's own list of processes, so it has to be fetched while the browser
 * still answers. The tests below therefore keep it before they end anything.
 */
async function browserProcess(application: Application): Promise<number> {
  const { processInfo } = await application.send<{ processInfo: { type: string; id: number }[] }>(
    'SystemInfo.getProcessInfo',
  );
  return processInfo.find(({ type }) => type === 'browser')?.id ?? 0;
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only asks whether the process exists. A missing process makes
    // `kill` throw, which the catch turns into false.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test('a window keeps the computer awake; the last one asks before it closes, and the application ends with it', async () => {
  const application = await startApplication();
  const first = await application.window();
  // The patch has to be in place before the event is dispatched, because the event makes the page
  // ask for its lock again and the promise settles from that one request. `released` being false
  // means that the lock is held.
  const isReleased = await first.evaluate(`new Promise((resolve, reject) => {
    const { request } = WakeLock.prototype;
    WakeLock.prototype.request = function (type) {
      const lock = request.call(this, type);
      lock.then(({ released }) => resolve(released), reject);
      return lock;
    };
    // As when the window comes back from the taskbar.
    document.dispatchEvent(new Event('visibilitychange'));
  })`);
  expect(isReleased).toBe(false);
  await first.evaluate('kestrane.openWindow()');
  const second = await application.window('window-2');
  // With another window still open this one goes without a question. Only the last window is asked
  // about, further down.
  await second.send('Page.close');
  await application.untilWindows('window-1');

  // What is still being typed is a change too.
  await first.until(`!document.querySelector('#kestrane-startup-splash')`);
  // The text is typed but not confirmed with Enter, so the question that follows shows that an
  // unfinished entry counts as a change.
  await first.click('[data-midi-control="workspace:show"]');
  await first.click('.show-drawer input');
  await first.type('Late');
  await first.press('Control+q');
  await first.choose('Cancel');
  expect(await application.windows()).toEqual(['window-1']);
  // Cancel has left the window as it was, so it can be closed a second time, now by the browser's
  // command instead of the key.
  await first.send('Page.close');
  await first.choose("Don't Save");
  expect(await application.ended).toBe(0);
});

test('windows spread over the displays, and the primary role is handed on', async () => {
  const application = await startApplication();
  const first = await application.window();
  const ask = (page: Page) => page.evaluate<WindowContext>('kestrane.getWindowContext()');

  // The new display begins at 1920, just where the first one ends, which is 1920 wide according to
  // its label below.
  const { screenInfo } = await application.send<{ screenInfo: { id: string } }>('Emulation.addScreen', {
    left: 1920,
    top: 0,
    width: 1280,
    height: 720,
  });
  await first.evaluate('kestrane.openWindow()');
  const second = await application.window('window-2');
  await expect
    .poll(async () => (await ask(first)).windows.map(({ displayLabel }) => displayLabel))
    .toEqual(['Display 1 (1920 x 1080)', 'Display 2 (1280 x 720)']);

  // The menu is walked through afresh on each try. Escape first closes what the try before left
  // open, and a menu opened before the display was known is not read again.
  const listsDisplay = async () => {
    await second.press('Escape');
    await second.choose('Window');
    await second.choose('Move Window to Display');
    return (await second.shellText()).includes('Display 2 (1280 x 720)');
  };
  await expect.poll(listsDisplay).toBe(true);
  await second.press('Escape');

  await first.evaluate(`kestrane.openPanelWindow('tracking-sheet')`);
  const panel = await application.window('window-3');
  expect(await panel.evaluate('[document.title, innerWidth, innerHeight]')).toEqual([
    'Tracking Sheet - Kestrane',
    1440,
    900,
  ]);
  await first.send('Page.close');
  await application.untilWindows('window-2', 'window-3');
  // Two windows are left, but the count is 1: the panel window is not included in it. The role of
  // the closed window has passed to window-2.
  expect(await ask(second)).toMatchObject({ isPrimary: true, windowCount: 1 });
  await application.send('Emulation.removeScreen', { screenId: screenInfo.id });
  await expect.poll(async () => (await ask(second)).displays.length).toBe(1);
});

test('neither other pages nor a second start take its place, a page that crashes comes back, and Ctrl+C ends everything', async () => {
  const userData = temporaryFolder();
  const application = await startApplication({ userData });
  const page = await application.window();
  const form = `Object.assign(document.createElement('form'), { action: 'http://other.example/', method: 'post' })`;
  const link = `Object.assign(document.createElement('a'), { href: 'http://other.example/', target: '_blank' })`;
  // The second address only looks like the application's own: what stands before the @ is a user
  // name and password, and the host is other.example. The form and the link are source text that
  // is pasted into the page's code.
  for (const attempt of [
    `location.href = 'http://other.example/'`,
    `location.href = 'http://localhost:x@other.example/'`,
    `location.href = 'file:///etc/hostname'`,
    `{ const form = ${form}; document.body.append(form); form.submit(); }`,
    `{ const link = ${link}; document.body.append(link); link.click(); }`,
    `void window.open('http://other.example/')`,
  ]) {
    await page.evaluate(attempt);
  }
  // A browser opens a file dropped on a page that does not handle the drop, which would replace
  // the application.
  const file = { items: [], files: ['/etc/hostname'], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop']) {
    await page.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data: file });
  }
  // Success means that nothing happens, so there is nothing to wait for. The pause gives a wrong
  // navigation time to show itself.
  await pause(500);
  expect(await page.evaluate('location.origin + typeof kestrane')).toBe('http://localhost:31880object');
  const countPages = async () => {
    const { targetInfos } = await application.send<{ targetInfos: { type: string }[] }>('Target.getTargets');
    return targetInfos.filter(({ type }) => type === 'page').length;
  };
  await expect.poll(countPages).toBe(1);

  // Both starts share the user data folder. The second one ends by itself with code 0, and the
  // first keeps its single window.
  const second = await startApplication({ userData });
  expect(await second.ended).toBe(0);
  expect(await application.windows()).toEqual(['window-1']);

  const browser = await browserProcess(application);
  // The mark lives in the old document only. Its absence, together with `kestrane` being there,
  // tells a freshly loaded page from the one that crashed.
  await page.evaluate('window.before = true');
  await page.send('Page.crash').catch(() => {});
  await page.until(`!window.before && typeof kestrane === 'object'`);
  expect(await application.end('SIGINT')).toBe(0);
  expect(isRunning(browser)).toBe(false);
});

test('when the browser dies, its windows come back; when the host dies, the browser ends', async () => {
  // It fails three times when it is started again.
  const program = path.join(temporaryFolder(), 'browser');
  // Each start adds a line to a file beside the script, and the number of lines decides: starts
  // two to four exit with 1, the first and the fifth run the browser. `exec` replaces the shell,
  // so that the process started is the browser itself.
  const script = `#!/bin/sh
    echo >> "$0.starts"
    case $(wc -l < "$0.starts") in 2|3|4) exit 1;; esac
    exec "${findBrowser()}" "$@"`;
  writeFileSync(program, script, { mode: 0o755 });
  const application = await startApplication({ environment: { KESTRANE_BROWSER: program } });
  // Nor does anybody read the log any more.
  for (const output of [application.process.stdout, application.process.stderr]) output?.destroy();
  const page = await application.window();
  await page.evaluate('kestrane.openWindow()');
  await application.window('window-2');
  process.kill(await browserProcess(application), 'SIGKILL');
  // The empty list has to be seen first. Otherwise the next wait could be met by the windows from
  // before the kill.
  await expect.poll(() => application.windows()).toEqual([]);
  await application.untilWindows('window-1', 'window-2');
  expect(await page.evaluate('kestrane.getWindowContext()')).toMatchObject({ isPrimary: true, windowCount: 2 });

  // The browser was started anew, so the earlier process id is of no use here.
  const browser = await browserProcess(application);
  await application.end('SIGKILL');
  // SIGKILL leaves the host no chance to clean up, so the browser has to notice by itself, which
  // takes a moment.
  await expect.poll(() => isRunning(browser)).toBe(false);
});
