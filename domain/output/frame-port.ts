import type { RoutesByUniverse } from '../records/output';
import { type DmxFrameAnswer, type DmxSendResult, decodeFrameMessage, type SentDmxFrame } from './frame-message';

export type SendRoutedFrames = (frames: readonly SentDmxFrame[], routes: RoutesByUniverse) => Promise<DmxSendResult>;

/** Takes the messages of the primary window's sending worker, and keeps the routes between them. */
export class FramePort {
  private key: number | undefined;
  private routes: RoutesByUniverse = {};

  constructor(private readonly send: SendRoutedFrames) {}

  async receive(message: Uint8Array): Promise<DmxFrameAnswer> {
    const { routesKey, routes, frames } = decodeFrameMessage(message);
    if (routes) {
      this.key = routesKey;
      this.routes = routes;
    }
    if (routesKey === this.key) return this.send(frames, this.routes);
    // The message with these routes was lost with its connection.
    return { ok: true, sent: 0, skipped: 0, enabled: true, errors: [], routesMissing: true };
  }
}
