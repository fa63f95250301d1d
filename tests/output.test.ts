import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const byText = (selector: string, text: string) =>
  `[...document.querySelectorAll(${JSON.stringify(selector)})].find(({ textContent }) => textContent.trim().startsWith(${JSON.stringify(text)}))`;

const press = (page: Page, selector: string, text: string) =>
  page.until(`((element) => element && (element.click(), true))(${byText(selector, text)})`);

const outputSays = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status .output').textContent.includes(${JSON.stringify(text)})`);

const routesOf = (page: Page, universe: number) =>
  page.evaluate<string[]>(
    `[...document.querySelectorAll('[data-output-universe="${universe}"] .output-route-text')].map(({ innerText }) => innerText.replaceAll('\\n', ' | '))`,
  );

async function addDestination(page: Page, name: string, address: string, universe: number): Promise<void> {
  await press(page, '.output-devices .key', 'Add Destination');
  for (const [label, text] of [
    ['Name', name],
    ['IP', address],
    ['Art-Net Universe', String(universe)],
  ] as const) {
    await page.until(byText('[role="dialog"] .field', label));
    await page.evaluate(`${byText('[role="dialog"] .field', label)}.querySelector('input').select()`);
    await page.type(text);
  }
  await page.press('Enter');
  await page.until(`!document.querySelector('[role="dialog"]')`);
}

/** The id of the process that drives the lamps. */
function lightProcess(host: number | undefined): number {
  const children = readFileSync(`/proc/${host}/task/${host}/children`, 'latin1').trim().split(' ');
  const nameOf = (id: string) => readFileSync(`/proc/${id}/comm`, 'latin1').trim();
  return Number(children.find((id) => nameOf(id) === 'Kestrane light'));
}

test('a show lights its lamps, goes where it is sent, and says where it does not arrive', async () => {
  const packets = await collectPackets(6454, '127.0.0.31');
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await outputSays(page, 'Output sent 1/1 route packet(s)');
  const show = createNewShow();
  await openShow(page, { ...show, pixelMapper: { ...show.pixelMapper, enabled: true } });
  /** The colours of the show go on, and what they do arrives. */
  const expectMovingLight = async () => {
    packets.length = 0;
    const looks = () =>
      packets.filter((packet) => packet.readUInt16LE(14) === 7).map((packet) => packet.toString('hex'));
    await expect.poll(() => new Set(looks()).size, { timeout: 10_000 }).toBeGreaterThan(5);
  };

  await page.click('[data-midi-control="workspace:patch"]');
  await press(page, '[role="tab"]', 'DMX Viewer');
  await page.until(`document.querySelector('.output-diagnostics').textContent.includes('Open DMX USB')`);
  await press(page, '[role="tab"]', 'Universe Routing');
  await addDestination(page, 'Node', '127.0.0.31', 7);
  await outputSays(page, 'Output sent 2/2 route packet(s)');
  await expectMovingLight();

  // It stands still for two seconds: of all the light that has waited only the newest goes out.
  const waiting = lightProcess(application.process.pid);
  process.kill(waiting, 'SIGSTOP');
  await pause(2000);
  packets.length = 0;
  process.kill(waiting, 'SIGCONT');
  await pause(300);
  expect(packets.length).toBeLessThan(50);
  await expectMovingLight();

  // The process that drives the lamps dies, and another takes its place.
  process.kill(lightProcess(application.process.pid), 'SIGKILL');
  await expectMovingLight();

  // A misspelt one is named, and everything else goes on.
  await addDestination(page, 'Balcony', 'node.invalid', 8);
  await outputSays(page, 'Output sent 2/3 route packet(s), 1 error(s)');
  await page.until(`document.querySelector('.output-trouble').textContent.includes('"node.invalid"')`);
  await expectMovingLight();

  // With the keys alone: the route goes to another universe.
  await press(page, '.output-universes .key', 'Add Universe');
  await page.until(`document.querySelector('[data-output-universe="2"]')`);
  await page.evaluate(`document.querySelector('[aria-label="Move Balcony Port 1 / Port 1"]').focus()`);
  await page.press('Enter');
  await page.until(`document.activeElement.matches('.universe-target')`);
  await page.press('ArrowDown', 'Enter');
  await expect.poll(() => routesOf(page, 2)).toEqual([expect.stringContaining('Balcony Port 1 / Port 1 | ARTNET U8')]);
  expect(await inspect(page)).toEqual([]);

  await press(page, '[role="tab"]', 'DMX Viewer');
  await page.evaluate(`document.querySelector('[aria-label="DMX Viewer universe"]').focus()`);
  await page.press('ArrowUp');
  await page.click('.output-channels .channel:nth-child(6)');
  await page.until(`document.querySelector('.output-details').innerText.includes('Dimmer - ')`);
  expect(await inspect(page)).toEqual([]);

  // A minimised window draws nothing, and the lamps go on moving.
  const { windowId } = await page.send<{ windowId: number }>('Browser.getWindowForTarget');
  await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  await page.until(`document.visibilityState === 'hidden'`);
  await expectMovingLight();

  // So they do when another window takes over.
  await page.evaluate('void kestrane.openWindow()');
  const other = await application.window('window-2');
  await outputSays(other, "Output sent 2/3 route packet(s), 1 error(s): Universe 2 isn't sent");
  await page.send('Page.close');
  await application.untilWindows('window-2');
  await expectMovingLight();

  // The process hangs just when the page connects to it.
  process.kill(lightProcess(application.process.pid), 'SIGSTOP');
  await other.evaluate('void location.reload()');
  await expectMovingLight();

  // Universes up to a high number are routed without a wait.
  await openShow(other, { ...createNewShow(), dmxUniverses: [], dmxUniverseCount: 20_000 });

  await other.click('[data-midi-control="workspace:patch"]');
  await press(other, '[role="tab"]', 'Universe Routing');
  await other.until(`document.querySelector('.universe-card')`);
  expect(await other.evaluate<number>(`document.querySelectorAll('.universe-card').length`)).toBeLessThan(200);
  // The rest is there as soon as somebody looks at it.
  await other.evaluate(`document.querySelector('.output-universes').scrollTo(0, 1e9)`);
  await other.until(`document.querySelector('[data-output-universe="20000"]')`);
});
