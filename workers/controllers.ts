import type { ControllerMessage } from '../domain/control/faders-ahead';
import type { HearMessage } from '../domain/engine/wire/messages';

/** So long the host collects messages: there can be a thousand in a second. */
const COLLECT_MS = 3;
const AGAIN_MS = 1000;

interface HostReply {
  result?: { ok: boolean; messages?: readonly ControllerMessage[] };
}

/** Hears controllers past the page: MIDI tells by itself, the host is asked for what has come. */
export function hearControllers(
  { channel }: HearMessage,
  port: MessagePort,
  hear: (message: ControllerMessage) => void,
) {
  if (channel === undefined) {
    port.onmessage = ({ data }: MessageEvent<ControllerMessage>) => hear(data);
    return;
  }
  const ask = () => port.postMessage({ id: 1, channel, args: [] });
  port.onmessage = ({ data: { result } }: MessageEvent<HostReply>) => {
    for (const message of result?.messages ?? []) hear(message);
    // Refused, or interrupted: another window may be the primary one.
    setTimeout(ask, result?.ok ? COLLECT_MS : AGAIN_MS);
  };
  ask();
}
