// The process that drives the lamps, which also notes when each frame leaves it.

import { Socket } from 'node:dgram';
import { existsSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { now, placeOf } from './output-frames';

const { KESTRANE_BENCH_NOTES = '', KESTRANE_BENCH_FRAMES } = process.env;
const left = new Float64Array(Number(KESTRANE_BENCH_FRAMES));
process.on('exit', () => {
  // A measurement that was broken off has taken its folder away.
  if (existsSync(dirname(KESTRANE_BENCH_NOTES))) writeFileSync(KESTRANE_BENCH_NOTES, left);
});

const send = Socket.prototype.send as (this: Socket, packet: Buffer, ...rest: unknown[]) => void;
Socket.prototype.send = function (this: Socket, packet: Buffer, ...rest: unknown[]) {
  send.call(this, packet, ...rest);
  const place = placeOf(packet);
  // One that is repeated left when it was new.
  if (place >= 0) left[place] ||= now();
} as Socket['send'];

await import('../host/output/light-worker');
