import type { ControllerMessage } from '../domain/engine-worker/faders-ahead';
import type { HearMessage } from '../domain/engine-worker/messages';

/** So many questions are open, because their way to the host and back takes longer than the next message. */
const QUESTIONS = 8;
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
    if (result?.ok) ask();
    else setTimeout(ask, AGAIN_MS);
  };
  for (let open = 0; open < QUESTIONS; open += 1) ask();
}
