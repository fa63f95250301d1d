import { messageOf } from '../core/text';
import type { RoutesByUniverse } from '../records/output';
import {
  type DmxFrameAnswer,
  type DmxSendError,
  type DmxSendResult,
  FrameMessageWriter,
  type SentDmxFrame,
} from './frame-message';
import { explainDarkUniverses, explainSendError } from './send-errors';

/** All universes of one calculation: 512 bytes each, one after the other. */
export interface UniverseBytes {
  universes: readonly number[];
  channels: Uint8Array<ArrayBuffer>;
}

export interface SenderSettings {
  routes: RoutesByUniverse;
  /** Milliseconds from one frame to the next. */
  period: number;
  /** The wire keeps what it got last. */
  frozen: boolean;
  /** What is wrong with the routes themselves, whatever becomes of their packets. */
  conflicts: readonly string[];
}

interface SenderClock {
  /** Milliseconds that never go back. */
  now(): number;
  /** Answers with the way to cancel it. */
  after(milliseconds: number, run: () => void): () => void;
}

const statusLength = 180;

/**
 * Sends the newest frames at a steady rate, whatever else the console is doing. It does not wait for replies: a host that
 * is late with one frame still gets the next.
 */
export class DmxSender {
  private readonly writer = new FrameMessageWriter();
  /** None before the first calculation has come. */
  private frames?: SentDmxFrame[];
  private settings?: SenderSettings;
  private last?: Parameters<DmxSender['sendNow']>;
  private nextAt = 0;
  private cancelTimer?: () => void;
  private reported = '';

  constructor(
    private readonly send: (message: Uint8Array<ArrayBuffer>) => Promise<DmxFrameAnswer>,
    private readonly clock: SenderClock,
    /** Called whenever there is something new to say. */
    private readonly report: (status: string, errors: readonly DmxSendError[]) => void,
  ) {}

  take({ universes, channels }: UniverseBytes): void {
    this.frames = universes.map((universe, place) => ({
      universe,
      channels: channels.subarray(place * 512, (place + 1) * 512),
    }));
  }

  configure(settings: SenderSettings): void {
    const before = this.settings;
    this.settings = settings;
    if (before?.period === settings.period) return;
    this.cancelTimer?.();
    this.nextAt = this.clock.now();
    this.tick();
  }

  private tick(): void {
    const { settings, clock } = this;
    if (!settings) return;
    // On the grid of the period, so that the rate does not drift; after a pause it goes on from now.
    this.nextAt = Math.max(this.nextAt + settings.period, clock.now());
    this.cancelTimer = clock.after(this.nextAt - clock.now(), () => this.tick());
    if (!this.frames || settings.frozen) return;
    this.last = [this.frames, settings];
    void this.sendNow(...this.last);
  }

  /** To be called when the lamps have another driver: it has nothing yet to repeat while the output is frozen. */
  startAgain(): void {
    this.writer.repeatRoutes();
    if (this.settings?.frozen && this.last) void this.sendNow(...this.last);
  }

  private async sendNow(frames: readonly SentDmxFrame[], { routes, conflicts }: SenderSettings): Promise<void> {
    const routed = frames.filter(({ universe }) => routes[String(universe)]?.length);
    let status: string;
    let errors: readonly DmxSendError[] = [];
    try {
      const answer = await this.send(this.writer.write(routed, routes));
      if (answer.routesMissing) {
        this.writer.repeatRoutes();
        return;
      }
      errors = answer.errors.map((error) => ({ ...error, message: explainSendError(error.message) }));
      status = sendStatus({ ...answer, errors: [...errors, ...conflicts.map((message) => ({ message }))] }, routes);
    } catch (error) {
      this.writer.repeatRoutes();
      status = messageOf(error);
    }
    const report = JSON.stringify([status, errors]);
    if (report === this.reported) return;
    this.reported = report;
    this.report(status, errors);
  }
}

/** What the operator reads about the output. */
export function sendStatus({ enabled, sent, errors }: DmxSendResult, routes: RoutesByUniverse): string {
  if (!enabled) return 'DMX output disabled';
  const wanted = Object.values(routes)
    .flat()
    .filter((route) => route.enabled).length;
  const failed = errors.length > 0 ? `, ${errors.length} error(s)` : '';
  const reason = explainDarkUniverses(errors, routes) || errors[0]?.message;
  const words = reason?.replace(/\s+/g, ' ').trim().slice(0, statusLength);
  return `Output sent ${sent}/${wanted} route packet(s)${failed}${words ? `: ${words}` : ''}`;
}
