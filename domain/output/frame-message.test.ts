import { expect, it } from 'vitest';
import { decodeFrameMessage, FrameMessageWriter } from './frame-message';
import { createDefaultUniverses } from './universes';

const frames = [
  { universe: 1, channels: Uint8Array.from({ length: 512 }, (_, index) => index) },
  { universe: 63999, channels: new Uint8Array(512).fill(255) },
];
const routes = { 1: createDefaultUniverses()[0]?.outputRoutes ?? [], 63999: [] };

it('brings the routes along only when the host can not have them', () => {
  const writer = new FrameMessageWriter();
  const first = decodeFrameMessage(writer.write(frames, routes));
  const second = decodeFrameMessage(writer.write(frames, routes));
  expect(first).toMatchObject({ routes, frames });
  expect(second).toEqual({ routesKey: first.routesKey, routes: undefined, frames });

  const changed = decodeFrameMessage(writer.write([], { ...routes }));
  expect(changed).toMatchObject({ routes, frames: [] });
  expect(changed.routesKey).not.toBe(first.routesKey);

  const same = { ...routes };
  writer.write(frames, same);
  writer.repeatRoutes();
  expect(decodeFrameMessage(writer.write(frames, same)).routes).toEqual(routes);
});

it('refuses bytes that are no message', () => {
  const message = new FrameMessageWriter().write(frames, routes);
  for (const bytes of [new Uint8Array(), message.subarray(0, 600), new Uint8Array(520).fill(255)]) {
    expect(() => decodeFrameMessage(bytes)).toThrow('These are no DMX frames');
  }
});
