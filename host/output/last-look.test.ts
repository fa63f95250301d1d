import { expect, test } from 'vitest';
import { FrameMessageWriter } from '../../domain/output/frame-message';
import { createLight } from './light';
import { settle, TestClock, TestNetwork, testFrame, testRoute } from './testing';

test('lamps keep their last look while nothing new comes, until the end', async () => {
  const network = new TestNetwork();
  const clock = new TestClock();
  const serialPorts = { list: async () => [], open: () => Promise.reject(new Error()) };
  const sourceId = Buffer.alloc(16, 7);
  const light = createLight({ openSocket: network.open, serialPorts, clock, sourceId });
  const routes = { 1: [testRoute({ protocol: 'sacn', multicast: true })] };
  const writer = new FrameMessageWriter();
  const levels = () => network.packets.splice(0).map(({ bytes }) => bytes[126]);

  for (const level of [1, 2]) await light.sendFrameMessage(writer.write([testFrame(1, level)], routes));
  expect(network.packets[0]?.bytes.subarray(22, 38)).toEqual(sourceId);
  expect(levels()).toEqual([1, 2]);
  // Receivers go dark after 2500 ms, and some packets are lost.
  await clock.advance(2000);
  expect(levels()).toEqual(Array(40).fill(2));

  // The page is back with another look.
  await light.sendFrameMessage(new FrameMessageWriter().write([testFrame(1, 3)], routes));
  await clock.advance(50);
  expect(levels()).toEqual([3, 3]);
  light.closeArtNet();
  await clock.advance(1000);
  await settle();
  expect(levels()).toEqual([]);
});
