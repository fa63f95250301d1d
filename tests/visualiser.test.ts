import { expect, test } from 'vitest';
import type { ControlWindow, PanelKind } from '../domain/records/layout';
import type { Show } from '../domain/records/show';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';

const control = (id: string) => `[data-midi-control="${id}"]`;

/** A new show has one lamp, on a truss in the middle. Here its cue is blue and there at once. */
function createStage(node: string): Show {
  const show = createNewShow({ name: 'Stage' });
  const [lamp] = show.fixtures;
  const [list] = show.cueLists;
  const [step] = list?.steps ?? [];
  const [universe] = show.dmxUniverses;
  const [route] = universe?.outputRoutes ?? [];
  if (!lamp || !list || !step || !universe || !route) throw new Error('A new show has a lamp, a cue and an output');
  const values = { dimmer: { value: 100 }, red: { value: 0 }, green: { value: 0 }, blue: { value: 100 } };
  const cue = { ...step.cue, fadeIn: 0, values: { [lamp.id]: values } };
  const [view] = show.views;
  const panel = (view: PanelKind, x: number, y: number, w: number, h: number): ControlWindow => {
    return { id: `win-${view}`, view, title: view, x, y, w, h };
  };
  const windows = [
    panel('visualiser', 1, 1, 8, 6),
    panel('fixtures', 9, 1, 4, 2),
    panel('palettes', 9, 3, 4, 2),
    panel('programmer', 9, 5, 4, 5),
    panel('playbacks', 1, 7, 8, 3),
  ];
  return {
    ...show,
    views: view ? [{ ...view, windows }] : [],
    cueLists: [{ ...list, steps: [{ ...step, cue }] }],
    dmxUniverses: [{ ...universe, outputRoutes: [{ ...route, targetHost: node, broadcast: false }] }],
  };
}

/** The lit part of the lamp: its middle on the screen, and the most frequent colour. */
const lit = `(() => {
  const canvas = document.querySelector('.plan-view > canvas:last-of-type');
  const { data, width } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height);
  let [x, y, count, colour] = [0, 0, 0, ''];
  for (let at = 0; at < data.length; at += 4) {
    if (data[at + 3] < 255) continue;
    x += (at / 4) % width;
    y += Math.floor(at / 4 / width);
    count++;
    colour = data.slice(at, at + 3).join(' ');
  }
  const { left, top } = canvas.getBoundingClientRect();
  return count === 0 ? null : { x: Math.round(left + x / count), y: Math.round(top + y / count), colour };
})()`;

test('the plan shows a cue, then blind work, and a lamp that is dragged comes back with one undo', async () => {
  const packets = await collectPackets(6454, '127.0.0.53');
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await openShow(page, createStage('127.0.0.53'));
  const look = () => page.evaluate<{ x: number; y: number; colour: string } | null>(lit);
  const shines = (colour: string) => expect.poll(async () => (await look())?.colour).toBe(colour);
  await page.click(control('playback-handle:1:flash'));
  await shines('0 0 255');
  expect(await inspect(page)).toEqual([]);

  const place = await look();
  if (!place) throw new Error('The lamp is lit');
  const { x, y } = place;
  const drag = async (far: number) => {
    for (const [type, way] of Object.entries({ mousePressed: 0, mouseMoved: far, mouseReleased: far })) {
      const at = { x: x + way, y: y + way };
      await page.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', buttons: 1, clickCount: 1 });
    }
  };
  // A hand that slips selects the lamp, and leaves it where it hangs.
  await drag(9);
  await page.until(`document.querySelector('.tile.fixture.selected')`);
  expect(await look()).toEqual(place);
  await drag(60);
  await expect.poll(look).toEqual({ x: x + 60, y: y + 60, colour: '0 0 255' });
  await page.press('Control+z');
  await expect.poll(look).toEqual(place);

  await page.choose('Blind');
  await page.click(control('palette:colour:1:recall'));
  await shines('255 255 255');
  await page.until(`document.querySelector('.blind-mark')`);
  const light = packets.at(-1)?.subarray(18, 40);
  packets.length = 0;
  await expect.poll(() => packets.length).toBeGreaterThan(2);
  expect(packets.at(-1)?.subarray(18, 40)).toEqual(light);
  await page.choose('Blind');
  await page.screenshot('visualiser');
});
