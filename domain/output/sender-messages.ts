import type { DmxSendError } from './frame-message';
import type { SenderSettings, UniverseBytes } from './sender';

/** What the page tells the worker that sends its light. `Port` is an end of a channel between threads. */
export type SenderMessage<Port = unknown> =
  /** The ways to the lamps (a port of the host, or the address of their own process) and from the engine's worker. */
  | { type: 'connect'; host: Port | string; engine: Port }
  | { type: 'settings'; settings: SenderSettings }
  /** Frames that the page had to calculate by itself. */
  | { type: 'frames'; frames: UniverseBytes }
  /** Asks for a pulse, in milliseconds: a minimised window gets no display frames to go by. 0 ends it. */
  | { type: 'pulse'; period: number };

export type SenderReport =
  /** What the operator reads about the output, and which routes don't get their light. */
  { type: 'status'; status: string; errors: readonly DmxSendError[] } | { type: 'pulse' };

/** What the page tells the engine's worker: send the frames of each calculation through the port that comes with this. */
export interface SendFramesMessage {
  type: 'send-frames';
}
