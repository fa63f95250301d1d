/*
 * Checks that the colours a pixel layer shows in its preview canvas are those that leave the
 * application as network packets. A show with a wall of LED bars is built and opened, and both
 * sides are read at the cell positions that the domain code computes for it. Those positions are
 * shared state: the preview reader looks at them anew on each call, so a drag or an undo in the
 * page has to be repeated on the array before the next comparison.
 */
import { expect, test } from 'vitest';
import { createAttributeDefinition } from '../domain/fixtures/attributes';
import { createDefaultPixelLayers } from '../domain/pixel-mapper/layers';
import { createPixelCellsForFixtures } from '../domain/pixel-mapper/mapping';
import type { Personality } from '../domain/records/fixture-types';
import type { Fixture } from '../domain/records/patch';
import type { Show } from '../domain/records/show';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const cellsPerBar = 8;
const colours = ['Red', 'Green', 'Blue'];

/**
 * All channels sit in the segments, none in the personality itself. They are numbered through from
 * 1: blue of the eighth cell is 7 * 3 + 2 + 1 = 24, which matches the footprint.
 */
const ledBar: Personality = {
  id: 'led-bar',
  manufacturer: 'Kestrane',
  model: 'LED Bar',
  mode: '24 channels',
  footprint: 24,
  icon: 'bar',
  colour: '#b996ff',
  attributes: [],
  segments: Array.from({ length: cellsPerBar }, (_, cell) => ({
    id: `cell-${cell + 1}`,
    name: `Cell ${cell + 1}`,
    attributes: colours.map((name, place) =>
      createAttributeDefinition(name.toLowerCase(), name, 'colour', cell * 3 + place + 1, 0, 100),
    ),
  })),
};

/** Eight upright bars side by side in universe 2, which goes to one node, and a picture that stands still. */
function createWall(node: string): Show {
  const show = createNewShow({ name: 'Wall' });
  // The bars follow each other without a gap: the first starts at 1, the eighth at 1 + 7 * 24 =
  // 169, and it ends at 192.
  const fixtures = Array.from({ length: 8 }, (_, place): Fixture => {
    const { manufacturer, model, mode, colour, icon } = ledBar;
    return {
      ...{ manufacturer, model, mode, personalityId: ledBar.id, typeColour: colour, typeIcon: icon, selected: false },
      ...{ id: `bar-${place + 1}`, fixtureNumber: place + 1, name: `Bar ${place + 1}` },
      ...{ universe: 2, address: 1 + place * ledBar.footprint },
    };
  });
  // Every layout gets the same places, so it doesn't matter which one is active when the pixel
  // layout is made from it.
  for (const layout of show.visualiserLayouts) {
    layout.fixtures = Object.fromEntries(
      fixtures.map(({ id }, place) => [id, { x: 10 + place * 11, y: 50, rotation: 90 }]),
    );
  }
  const [universe] = show.dmxUniverses;
  const [route] = universe?.outputRoutes ?? [];
  if (!universe || !route) throw new Error('A new show has no output.');
  // A copy of the route a new show has, aimed at the one node. Its universe 7 is separate from
  // universe 2, in which the bars are patched.
  const outputRoutes = [{ ...route, id: 'node', name: 'Node', targetHost: node, broadcast: false, universe: 7 }];
  const dmxUniverses = [{ ...universe, id: 'universe-2', universe: 2, name: 'Universe 2', outputRoutes }];
  const layers = createDefaultPixelLayers();
  // With speed 0 a packet and a preview taken at different moments can still be compared.
  Object.assign(layers[0] as object, { generator: 'plasma', speed: 0, colourB: '#40ff00' });
  const pixelMapper = { ...show.pixelMapper, layers, previewMode: 'full' as const };
  return { ...show, fixtures, personalities: [...show.personalities, ledBar], dmxUniverses, pixelMapper };
}

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

test('a wall of LED bars shows the picture of the preview, cell for cell', async () => {
  const node = '127.0.0.34';
  // Collecting begins before the application starts, so its first packets are not missed.
  const packets = await collectPackets(6454, node);
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const show = createWall(node);
  await openShow(page, show);
  await page.click('[data-midi-control="workspace:pixel-mapper"]');
  await page.choose('New');
  await said(page, 'Created pixel layout from the active visualiser layout');
  await page.choose('Enable');
  expect(await inspect(page)).toEqual([]);

  // The grid of 50 by 30 returns as the divisor in the preview and in the pixel sizes below, and
  // must be the same in all of them.
  const cells = createPixelCellsForFixtures(show, show.fixtures, 50, 30);
  // Takes the newest packet without its first 18 bytes. Cell n then owns the three values from n *
  // 3, which relies on the cells coming bar by bar in address order.
  const onTheWire = () => {
    const channels = [...(packets.at(-1)?.subarray(18) ?? [])];
    return cells.map((_, place) => channels.slice(place * 3, place * 3 + 3));
  };
  // The added half aims at the middle of a cell: column 10 is read at 10.5 / 50 = 0.21 of the
  // canvas width. The alpha value is cut off.
  const inThePreview = () =>
    page.evaluate<number[][]>(`(() => {
      const canvas = document.querySelector('.pixel-panel canvas.cells');
      const places = ${JSON.stringify(cells.map(({ x, y }) => [(x + 0.5) / 50, (y + 0.5) / 30]))};
      return places.map(([x, y]) =>
        [...canvas.getContext('2d').getImageData(x * canvas.width, y * canvas.height, 1, 1).data].slice(0, 3));
    })()`);
  const expectOnePicture = async () => {
    const differences = async () => {
      const seen = await inThePreview();
      // A difference of 1 passes as rounding. A missing preview value counts as -9, so even a
      // channel at 0 differs from it.
      return onTheWire().filter((colour, place) =>
        colour.some((channel, part) => Math.abs(channel - (seen[place]?.[part] ?? -9)) > 1),
      ).length;
    };
    await expect.poll(differences).toBe(0);
    // Two sides that are equally dark would agree as well, so the 64 cells must also show more
    // than 30 different colours.
    expect(new Set(onTheWire().map(String)).size).toBeGreaterThan(30);
  };
  await expectOnePicture();

  // The first bar is dragged three cells to the right and five up; the lamps follow, and undo takes all of it back.
  await page.click('[title="Edit the layout"]');
  const [left = 0, top = 0, width = 0] = await page.evaluate<number[]>(
    `(({ x, y, width }) => [x, y, width])(document.querySelector('.pixel-panel').getBoundingClientRect())`,
  );
  const size = width / 50;
  // Starts in the middle of the fourth cell of the first bar. One size serves both directions, as
  // the grid cells are square.
  const [x = 0, y = 0] = [cells[3]?.x, cells[3]?.y].map((place = 0) => (place + 0.5) * size);
  const mouse = (type: string, atX: number, atY: number) =>
    page.send('Input.dispatchMouseEvent', { type, x: left + atX, y: top + atY, button: 'left', buttons: 1 });
  await mouse('mousePressed', x, y);
  for (const part of [0.2, 0.7, 1]) await mouse('mouseMoved', x + 3 * size * part, y - 5 * size * part);
  await mouse('mouseReleased', x + 3 * size, y - 5 * size);
  await said(page, 'Updated 8 pixel cell position(s)');
  // Copies of the cells, because the next line changes the objects themselves.
  const before = cells.map((cell) => ({ ...cell }));
  for (const cell of cells.slice(0, cellsPerBar)) Object.assign(cell, { x: cell.x + 3, y: cell.y - 5 });
  const firstRow = () =>
    page.evaluate<string>(
      `[...document.querySelectorAll('.cell-row .cell-columns input')].slice(0, 2).map(({ value }) => value).join(' ')`,
    );
  // Rounds to two decimals as the inputs do: row 7 of 30 gives 23.33.
  const percent = (place: number, of: number) => Math.round((place / of) * 10_000) / 100;
  expect(await firstRow()).toBe(`${percent(cells[0]?.x ?? 0, 50)} ${percent(cells[0]?.y ?? 0, 30)}`);
  expect(await inspect(page)).toEqual([]);
  await page.click('[title="Edit the layout"]');
  await expectOnePicture();
  await page.click('[aria-label="Undo"]');
  // Refilled in place, since the readers above hold on to this array. One undo has to bring back
  // all eight cells.
  cells.splice(0, cells.length, ...before);
  await expectOnePicture();

  // With a speed the picture moves, also on the wire.
  await page.evaluate(`document.querySelector('.layer [title="Speed"], .layer .dial input[step="0.05"]').select()`);
  await page.type('0.5');
  await page.press('Enter');
  // Compared as hex text, because a Set would count two buffers with equal bytes as different.
  await expect.poll(() => new Set(packets.slice(-20).map((packet) => packet.toString('hex'))).size).toBeGreaterThan(10);
});
