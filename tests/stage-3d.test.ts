/*
 * Shows models and lamps in the 3D view and judges the result by the colour of a screenshot: a
 * square with a green texture has to look green while the lamp lights it. Two glTF models are put
 * together here, one with its data inside and one that names a file on a local server, which notes
 * each request it gets. The same check for green is then repeated after the lamp is moved, after
 * an undo and after the graphics context is lost, so each step starts from the state the one
 * before has left.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { bytesToDataUrl } from '../domain/core/bytes';
import { encodeJson } from '../domain/core/json';
import { identityMatrix } from '../domain/core/matrix';
import { createAttributeDefinition } from '../domain/fixtures/attributes';
import type { SceneObject } from '../domain/records/scene';
import type { Show } from '../domain/records/show';
import { createNewShow } from '../domain/show-file/new-show';
import { startApplication } from './application';
import { openShow } from './open-show';
import type { Page } from './page';

/** A green pixel. */
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGMQeSYCAAIgAQ9kvQo5AAAAAElFTkSuQmCC',
  'base64',
);

/**
 * Two triangles of three points each, as x, y and z, four units wide and deep at height 0. The
 * points run counter-clockwise seen from above, which in glTF makes the upper side the front;
 * another order would turn the square away from the lamp.
 */
const corners = Float32Array.of(-2, 0, -2, -2, 0, 2, 2, 0, 2, -2, 0, -2, 2, 0, 2, 2, 0, -2);

/** A square on the floor that shows the picture. */
function describeSquare(buffers: object[]): object {
  // The points take 18 numbers of 4 bytes, 72 in all, so the first view starts at byte 0 and the
  // picture at 72. The offset formula holds for these two parts only.
  const parts = [corners.byteLength, picture.length];
  return {
    asset: { version: '2.0' },
    buffers,
    bufferViews: parts.map((byteLength, part) => ({ buffer: 0, byteLength, byteOffset: part * corners.byteLength })),
    accessors: [{ bufferView: 0, componentType: 5126, count: 6, type: 'VEC3', min: [-2, 0, -2], max: [2, 0, 2] }],
    images: [{ bufferView: 1, mimeType: 'image/png' }],
    textures: [{ source: 0 }],
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    nodes: [{ mesh: 0 }],
    scenes: [{ nodes: [0] }],
    scene: 0,
  };
}

/** One file with everything in it. */
function packSquare(): Uint8Array {
  // Both parts of the file have to end on a multiple of four bytes: 10 bytes get 2 more, 12 get
  // none.
  const padded = (bytes: Uint8Array, filler: number) =>
    Buffer.concat([bytes, Buffer.alloc((4 - (bytes.length % 4)) % 4, filler)]);
  // The binary part comes first because the JSON has to state its padded length. The JSON is
  // padded with spaces, which keep it valid, and not with zeros.
  const binary = padded(Buffer.concat([Buffer.from(corners.buffer), picture]), 0);
  const json = padded(encodeJson(describeSquare([{ byteLength: binary.length }])), 0x20);
  // The format wants little-endian numbers, and these are written in the byte order of the
  // machine.
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  // 28 is the file header of 12 bytes and a header of 8 for each of the two parts.
  const length = 28 + json.length + binary.length;
  const [glb, jsonPart, binaryPart] = [0x46546c67, 0x4e4f534a, 0x004e4942];
  return Buffer.concat([
    numbers(glb, 2, length, json.length, jsonPart),
    json,
    numbers(binary.length, binaryPart),
    binary,
  ]);
}

function thing(id: string, format: 'glb' | 'gltf', model: Uint8Array, x = 0): SceneObject {
  const matrix = identityMatrix();
  // Elements 12 and 13 of the matrix are the shift along x and y.
  matrix[12] = x;
  matrix[13] = 0.02;
  const assetDataUrl = bytesToDataUrl(model, 'model/gltf-binary');
  const looks = { visible: true, locked: false, drawingVisible: true, transparency: 0, wireframe: false };
  return { id, name: id, kind: 'scenery', source: format, matrix, assetFormat: format, assetDataUrl, ...looks };
}

/** A lamp that is always lit hangs over the square. */
function createStage(outside: Uint8Array): Show {
  const show = createNewShow({ name: 'Stage' });
  const dimmer = createAttributeDefinition('dimmer', 'Dimmer', 'intensity', 1, 100);
  const type = { id: 'lamp', manufacturer: 'Stage', model: 'Lamp', mode: 'Standard', footprint: 1, colour: '#7aa2ff' };
  show.personalities = [{ ...type, icon: 'profile', attributes: [dimmer] }];
  // `type` brings an id of its own, so the fixture's id has to be set after it. Otherwise all
  // fixtures would share the id of the type.
  show.fixtures = show.fixtures.map((fixture) => ({ ...fixture, ...type, id: fixture.id, personalityId: 'lamp' }));
  // The second model stands 5 units to the side, clear of the square, which reaches from -2 to 2.
  show.sceneObjects = [thing('square', 'glb', packSquare()), thing('outside', 'gltf', outside, 5)];
  show.userSettings.push(
    { key: 'visualiserMode', value: '3d' },
    { key: 'visualiser3dGrid', value: false },
    { key: 'visualiser3dQuality', value: 'low' },
  );
  return show;
}

/** Mean red, green and blue of the brightest pixels of the picture. */
async function brightest(page: Page): Promise<number[]> {
  // The screenshot goes back into the page, because a browser can decode a PNG and read its
  // pixels. Of the view only the rows from one half to five sixths of its height are read, 150 to
  // 250 of 300, and the 50 brightest pixels are averaged.
  const { data } = await page.send<{ data: string }>('Page.captureScreenshot', { format: 'png' });
  return page.evaluate(`(async () => {
    const { left, top, width, height } = document.querySelector('.stage-3d-picture').getBoundingClientRect();
    const bytes = await (await fetch('data:image/png;base64,${data}')).blob();
    const context = new OffscreenCanvas(width, height).getContext('2d');
    context.drawImage(await createImageBitmap(bytes), -left, -top);
    const { data } = context.getImageData(0, height / 2, width, height / 3);
    const pixels = [];
    for (let at = 0; at < data.length; at += 4) pixels.push([...data.subarray(at, at + 3)]);
    pixels.sort((a, b) => Math.max(...b) - Math.max(...a));
    return [0, 1, 2].map((part) => pixels.slice(0, 50).reduce((sum, pixel) => sum + pixel[part] / 50, 0));
  })()`);
}

test('lamps light models and are moved in the view, which calls nobody and outlives its graphics device', async () => {
  const calls: string[] = [];
  const server = createServer((request, response) => {
    calls.push(request.url ?? '');
    response.end();
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens. The model
  // can be described only after that.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const outside = describeSquare([{ uri: `http://127.0.0.1:${port}/square.bin`, byteLength: 1000 }]);

  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  // Small, because there may be no graphics card.
  await page.send('Emulation.setDeviceMetricsOverride', {
    width: 820,
    height: 520,
    deviceScaleFactor: 1,
    mobile: false,
  });
  await openShow(page, createStage(encodeJson(outside)));
  // Has to run before the view is opened, or its first context would be missed. The list is needed
  // at the very end.
  await page.evaluate(`window.contexts = [];
    const getContext = HTMLCanvasElement.prototype.getContext;
    HTMLCanvasElement.prototype.getContext = function (kind, ...rest) {
      const context = getContext.call(this, kind, ...rest);
      if (kind === 'webgl2' && context) contexts.push(context);
      return context;
    };`);
  await page.click('[data-midi-control="workspace:visualiser"]');
  const isGreen = async () => {
    // While the view is still being built the answer is no instead of an error, so that the poll
    // goes on.
    if (!(await page.evaluate(`Boolean(document.querySelector('.stage-3d-picture'))`))) return false;
    const [red = 0, green = 0, blue = 0] = await brightest(page);
    // Bright is not enough: 30, 160, 40 passes, but white at 200 each does not, since green has to
    // exceed the others by half.
    return green > 100 && green > red * 1.5 && green > blue * 1.5;
  };
  // Without a graphics card it takes its time.
  const patience = { timeout: 90_000, interval: 500 };
  await expect.poll(isGreen, patience).toBe(true);
  await page.screenshot('stage-3d');
  // Asked only now, when the models have had time to load. Not a single request may have reached
  // the server.
  expect(calls).toEqual([]);
  server.close();

  // The arrow along X takes the lamp away from the square, and one undo brings it back. The show knows how things move.
  await page.click('[title="Snap"]');
  // The same button closes the view and opens it again. In between, the lamp is selected from its
  // tile, and Snap still has to be pressed afterwards.
  await page.click('[data-midi-control="workspace:visualiser"]');
  await page.click('.tile.fixture');
  await page.click('[data-midi-control="workspace:visualiser"]');
  await page.until(`document.querySelector('[title="Snap"][aria-pressed="true"]')`);
  // The view has begun anew.
  const hasHandles = `Boolean(document.querySelector('[data-handle="x"] .line')?.getAttribute('d'))`;
  await expect.poll(() => page.evaluate(hasHandles), patience).toBe(true);
  // Takes hold two thirds of the way along the arrow: from 100 to 160 that is 140. The path's
  // numbers are text, hence the plus before x and y, and they count from the corner of the
  // picture, which is added.
  const [x = 0, y = 0] = await page.evaluate<number[]>(`(() => {
    const [x, y, toX, toY] = document.querySelector('[data-handle="x"] .line').getAttribute('d').match(/[\\d.]+/g);
    const { left, top } = document.querySelector('.stage-3d-picture').getBoundingClientRect();
    return [left + (+x + 2 * toX) / 3, top + (+y + 2 * toY) / 3];
  })()`);
  // Pressed on the arrow, moved 100 pixels to the right and released there.
  for (const [type, way] of [
    ['mousePressed', 0],
    ['mouseMoved', 100],
    ['mouseReleased', 100],
  ] as const) {
    await page.send('Input.dispatchMouseEvent', { type, x: x + way, y, button: 'left', buttons: 1, clickCount: 1 });
  }
  await expect.poll(isGreen, patience).toBe(false);
  await page.press('Control+z');
  await expect.poll(isGreen, patience).toBe(true);

  // The old canvas is kept so that its successor can be told from it. The next wait is also met
  // while there is no canvas at all, so the check for green that follows is the one that counts.
  await page.evaluate(`window.lost = document.querySelector('.stage-3d-picture');
    lost.getContext('webgl2').getExtension('WEBGL_lose_context').loseContext();`);
  await page.until(`document.querySelector('.stage-3d-picture') !== lost`);
  await expect.poll(isGreen, patience).toBe(true);

  await page.click('[data-midi-control="workspace:visualiser"]');
  await page.until(`!document.querySelector('.stage-3d')`);
  // The list holds the contexts of the earlier views as well. Closing a view has to give up its
  // context, since a browser keeps only a limited number alive.
  expect(await page.evaluate(`contexts.every((context) => context.isContextLost())`)).toBe(true);
}, 240_000);
