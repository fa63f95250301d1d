// The frames of the output measurement: the first channels of each say which one it is.

export const period = 25;
export const universes = Array.from({ length: 64 }, (_, index) => index + 1);

/** The same clock in every process. */
export const now = () => Number(process.hrtime.bigint()) / 1e6;

export function mark(channels: Uint8Array, tick: number, universe: number): void {
  const view = new DataView(channels.buffer, channels.byteOffset);
  view.setUint32(0, tick, true);
  view.setUint16(4, universe, true);
}

/** The place of a packet among all that are sent, or -1 for one without light. */
export function placeOf(packet: Buffer): number {
  if (packet.length < 530) return -1;
  const tick = packet.readUInt32LE(packet.length - 512);
  return tick * universes.length + packet.readUInt16LE(packet.length - 508) - 1;
}
