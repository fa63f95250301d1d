import { encodeJson } from '../core/json';
import type { DmxFrame } from '../records/light';
import type { RoutesByUniverse } from '../records/output';

// How light reaches the host: the worker of the primary window that has the sending timer sends one block of bytes at
// each tick. Routes are large beside the frames and seldom change, so they travel only when they do; a key says which
// ones a message belongs to. Numbers are little-endian.
//
//   0   4 bytes         key of the routes
//   4   4 bytes         length of the routes that follow, 0 when the host has them already
//   8   that many       the routes by universe, as JSON in UTF-8
//       516 bytes each  the frames: 4 bytes universe, 512 channels

/** The bridge channel of these messages: the worker posts `{ channel, args: [message], id }` to its port. */
export const FRAME_CHANNEL = 'dmx:send-frames';

/** One universe on its way to the wire: 512 bytes, index 0 is address 1. */
export type SentDmxFrame = Pick<DmxFrame, 'universe' | 'channels'>;

export interface DmxSendError {
  routeId?: string;
  message: string;
  /** The packets don't leave this computer, or not by the network that they are for. */
  noNetwork?: boolean;
  /** Ids of interfaces that the light left by until they were gone. Without `noNetwork` it goes on by others. */
  lostInterfaces?: readonly string[];
}

export function isPartlySent({ lostInterfaces, noNetwork }: DmxSendError): boolean {
  return lostInterfaces !== undefined && !noNetwork;
}

/** What became of frames on their way to their routes. */
export interface DmxSendResult {
  ok: boolean;
  /** Packets sent. */
  sent: number;
  /** Routes passed over. */
  skipped: number;
  /** False when there was nothing to send. */
  enabled: boolean;
  errors: DmxSendError[];
}

export interface DmxFrameAnswer extends DmxSendResult {
  /** Nothing was sent: the next message must bring the routes again. */
  routesMissing?: true;
}

interface FrameMessage {
  routesKey: number;
  routes?: RoutesByUniverse;
  frames: SentDmxFrame[];
}

const HEADER = 8;
const CHANNELS = 512;
const FRAME = 4 + CHANNELS;

/** The sending side. It needs one writer for its whole life. */
export class FrameMessageWriter {
  // A window that was loaded again must not hit the key of routes that the host still has from before.
  private key = Math.floor(Math.random() * 2 ** 32);
  private sent: RoutesByUniverse | null = null;

  /** Routes count as changed when they are another record than the last time. */
  write(frames: readonly SentDmxFrame[], routes: RoutesByUniverse): Uint8Array<ArrayBuffer> {
    if (routes === this.sent) return encodeFrameMessage(this.key, undefined, frames);
    this.key = (this.key + 1) >>> 0;
    this.sent = routes;
    return encodeFrameMessage(this.key, routes, frames);
  }

  /** To be called when a message got no answer, or one with `routesMissing`: the next one brings the routes again. */
  repeatRoutes(): void {
    this.sent = null;
  }
}

function encodeFrameMessage(key: number, routes: RoutesByUniverse | undefined, frames: readonly SentDmxFrame[]) {
  const json = routes ? encodeJson(routes) : new Uint8Array();
  const message = new Uint8Array(HEADER + json.length + frames.length * FRAME);
  const view = new DataView(message.buffer);
  view.setUint32(0, key, true);
  view.setUint32(4, json.length, true);
  message.set(json, HEADER);
  let place = HEADER + json.length;
  for (const { universe, channels } of frames) {
    view.setUint32(place, universe, true);
    message.set(channels.subarray(0, CHANNELS), place + 4);
    place += FRAME;
  }
  return message;
}

/** The channels are parts of the message, not copies. */
export function decodeFrameMessage(message: Uint8Array): FrameMessage {
  const view = new DataView(message.buffer, message.byteOffset, message.byteLength);
  const routesLength = message.length < HEADER ? Number.NaN : view.getUint32(4, true);
  const count = (message.length - HEADER - routesLength) / FRAME;
  if (!Number.isInteger(count) || count < 0) throw new Error('These are no DMX frames');

  let place = HEADER + routesLength;
  const routes = routesLength > 0 ? JSON.parse(new TextDecoder().decode(message.subarray(HEADER, place))) : undefined;
  const frames = Array.from({ length: count }, () => {
    const universe = view.getUint32(place, true);
    const channels = message.subarray(place + 4, place + FRAME);
    place += FRAME;
    return { universe, channels };
  });
  return { routesKey: view.getUint32(0, true), routes, frames };
}
