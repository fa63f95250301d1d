import type { OutputEngineResult } from '../../../domain/engine/runtime';
import { findRouteConflicts } from '../../../domain/output/route-conflicts';
import { planRoutes } from '../../../domain/output/route-plan';
import type { SenderSettings } from '../../../domain/output/sender';
import type { DmxUniverse } from '../../../domain/records/output';
import type { Show } from '../../../domain/records/show';
import type { KestraneBridge } from '../../../host/bridge/channels';
import type { App } from '../app';
import { watch } from '../store';
import type { Workers } from '../workers';
import type { OutputLoop } from './output-loop';

/** What the sending worker needs of the engine's own loop. */
export type Pictures = Pick<OutputLoop, 'afterPicture' | 'tickWithoutDisplay'>;

/** Frames go past the page to the sending worker, and may get there a little later than the page hears of them. */
const framesArrive = 50;

/** Where the lamps give no answer for so long, nobody waits for it any more. */
const longestSilence = 3000;

/** The way of a window's light to the host. Only the primary window has one. */
export class Sending {
  private settings: SenderSettings | undefined;
  private planned: Show | undefined;
  private isReady = false;
  private readonly stops: (() => void)[];

  constructor(
    private readonly app: App,
    private readonly bridge: KestraneBridge,
    private readonly worker: Workers['dmx-sender'],
    private readonly engine: Workers['output-engine'] | undefined,
    pictures: Pictures,
  ) {
    const { port1, port2 } = new MessageChannel();
    const host = bridge.lightAddress ?? bridge.openPort();
    worker.postMessage({ type: 'connect', host, engine: port1 }, typeof host === 'string' ? [port1] : [host, port1]);
    engine?.postMessage({ type: 'send-frames' }, [port2]);
    worker.addEventListener('message', ({ data }) => {
      if (data.type === 'pulse') pictures.tickWithoutDisplay();
      else {
        app.output.setState({ sendStatus: data.status, sendErrors: data.errors });
        this.follow();
      }
    });
    const configure = () => this.configure(app.show.getState().show);
    configure();
    // After a crash the lamps keep their look until the operator's show is back: no demo light meanwhile.
    const open = (isFound: boolean) => {
      if (!isFound || this.isReady) return;
      pictures.afterPicture(() => {
        const begin = () => {
          this.isReady = true;
          configure();
          this.stops.push(app.clock.after(longestSilence, () => this.follow()));
        };
        this.stops.push(app.clock.after(framesArrive, begin));
      });
    };
    const isFound = () => {
      const { sharedStateReady, recoveryCheckDone } = app.window.getState();
      return sharedStateReady && recoveryCheckDone;
    };
    this.stops = [watch(app.show, ({ show }) => show, configure), watch(app.window, isFound, open)];
    open(isFound());
  }

  stop(): void {
    for (const stop of this.stops) stop();
    this.worker.terminate();
  }

  take({ engine }: OutputEngineResult): void {
    const { frames } = engine;
    const channels = new Uint8Array(frames.length * 512);
    frames.forEach((frame, place) => {
      channels.set(frame.channels, place * 512);
    });
    const universes = frames.map(({ universe }) => universe);
    this.worker.postMessage({ type: 'frames', frames: { universes, channels } }, [channels.buffer]);
  }

  /** While pictures follow each other, a window without display frames needs another clock. */
  pulse(running: boolean): void {
    this.worker.postMessage({ type: 'pulse', period: running ? 33 : 0 });
  }

  /** The first frame has left, or can't. Whatever moves has waited for it. */
  private follow(): void {
    if (this.app.output.getState().lampsFollow) return;
    this.app.output.setState({ lampsFollow: true });
    this.engine?.postMessage({ type: 'lit', effectTime: this.app.clock.now() / 1000 });
  }

  private configure(show: Show): void {
    // A frozen output has no first frame.
    if (this.isReady && show.freezeOutput) this.follow();
    const { settings } = this;
    const isSame = this.planned && plannedFields.every((field) => this.planned?.[field] === show[field]);
    const { routes, conflicts } = isSame && settings ? settings : plan(show);
    this.planned = show;
    const universe = firstArtNetUniverse(show);
    const next = { routes, conflicts, period: periodOf(universe), frozen: show.freezeOutput || !this.isReady };
    if (settings?.routes === routes && settings.period === next.period && settings.frozen === next.frozen) return;
    this.settings = next;
    this.worker.postMessage({ type: 'settings', settings: next });
    if (settings?.routes !== routes) this.configureHost(next, universe);
  }

  /** Art-Net routes without a destination of their own go where the first one goes. */
  private configureHost({ routes }: SenderSettings, universe: DmxUniverse | undefined): void {
    const route = Object.values(routes)
      .flat()
      .find(({ protocol }) => protocol === 'artnet');
    this.bridge
      .configureDmx({
        enabled: route !== undefined,
        host: route?.targetHost ?? universe?.targetHost,
        port: 6454,
        broadcast: route?.broadcast ?? universe?.broadcast,
      })
      .catch((error) => console.warn('Could not configure the DMX output:', error));
  }
}

function plan(show: Show): Pick<SenderSettings, 'routes' | 'conflicts'> {
  const routes = planRoutes(show);
  return { routes, conflicts: findRouteConflicts(routes).map(({ message }) => message) };
}

const plannedFields = ['dmxUniverses', 'networkInterfaces', 'outputDevices'] as const;

function firstArtNetUniverse({ dmxUniverses }: Show): DmxUniverse | undefined {
  return dmxUniverses.find(({ protocol }) => protocol === 'artnet') ?? dmxUniverses[0];
}

/** One rate for all universes: 50 frames a second at most. */
function periodOf(universe: DmxUniverse | undefined): number {
  return Math.max(20, Math.round(1000 / (universe?.refreshRate || 40)));
}
