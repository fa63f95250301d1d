import { letOthersIn } from '../../../domain/core/steps';
import { changeSettling, findMovement, levelSettling, longestGap } from '../../../domain/engine/movement';
import type { OutputEngineResult } from '../../../domain/engine/runtime';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import { darkOutput, OutputEngineClient, type OutputWorker } from '../../../domain/engine-worker/client';
import type { Show } from '../../../domain/records/show';
import { readShowSetting } from '../../../domain/show/settings';
import type { App } from '../app';
import { pixelMapperAudio } from '../pixel-audio';
import { preparations } from '../preparations';
import { keepLastLight } from '../storage/last-light';
import { watch } from '../store';
import { isPrimary } from '../window-context';
import { EngineInputs, showForEngine } from './engine-input';

const framePeriod = 1000 / 30;
const musicFramePeriod = 1000 / 60;
const levelsPeriod = musicFramePeriod;
const clockPeriod = 200;
const interfacePeriod = 100;
/** While palettes fade, one of which may follow the other for minutes. */
const fadingPeriod = 1000;

interface OutputLoopOptions {
  createWorker?: () => OutputWorker | undefined;
  /** Gets every result that the page calculated by itself, because the worker is not there to send it on. */
  onPageResult?: (result: OutputEngineResult) => void;
  /** Hears whether pictures follow each other by themselves. */
  onRunning?: (running: boolean) => void;
}

/**
 * Keeps the light in step with the desk: asks the engine for a picture when a control has changed, and for one picture
 * after the other while something moves. The stage views get every result, the interface one in ten of a second.
 */
export class OutputLoop {
  private readonly inputs: EngineInputs;
  private readonly client: OutputEngineClient;
  private readonly stops: (() => void)[];
  private effectTime = 0;
  private sentRevision = 0;
  private isAsked = false;
  private isUrgent = false;
  private requestedAt = Number.NEGATIVE_INFINITY;
  /** The display frame for which moved levels have asked already. */
  private askedFrame = Number.NEGATIVE_INFINITY;
  private pageCalculates = false;
  private levelsMovedAt = Number.NEGATIVE_INFINITY;
  private changedAt = Number.NEGATIVE_INFINITY;
  private openedAt = Number.NEGATIVE_INFINITY;
  private cancelLevels: (() => void) | undefined;
  private cancelFrame: (() => void) | undefined;
  private lastTick = 0;
  private lastClock = 0;
  private period = framePeriod;
  private pending: OutputEngineResult | undefined;
  private cancelFlush: (() => void) | undefined;
  private flushedAt = Number.NEGATIVE_INFINITY;
  private awaited: (() => void)[] = [];

  constructor(
    private readonly app: App,
    private readonly options: OutputLoopOptions = {},
  ) {
    this.inputs = new EngineInputs(app);
    const first = app.output.getState().displayed;
    sharedOutputSnapshotStore.publish(first);
    options.onPageResult?.(first);
    this.client = new OutputEngineClient((result) => this.receive(result), {
      createWorker: options.createWorker,
      now: () => app.clock.monotonic(),
      hearAll: async () => {
        await app.bridge?.getClock().catch(() => {});
        // Moved levels may still wait for the next display frame.
        this.requestNew();
      },
      onError: (message) => {
        this.pageCalculates = true;
        // From now on nobody keeps it, and the next start must not go back to here.
        if (isPrimary(app)) keepLastLight(undefined);
        console.warn(`Output engine worker fallback: ${message}`);
      },
    });
    this.pageCalculates ||= options.createWorker === undefined;
    const change = () => {
      this.changedAt = app.clock.now();
      this.ask();
    };
    const sendAhead = (show: Show) => this.client.sendAhead(showForEngine(show));
    preparations(app).add(sendAhead);
    this.stops = [
      () => preparations(app).delete(sendAhead),
      watch(
        app.show,
        ({ show }) => show.id,
        () => this.forgetLastShow(),
      ),
      app.show.subscribe(change),
      app.programmer.subscribe((state, before) => {
        // The loop runs as long as a fade does, and takes the newest step of it with each picture.
        const isStep = state.fadeActive && before.fadeActive && state.live !== before.live;
        if (!isStep) change();
        if (before.fadeActive && !state.fadeActive) this.flush();
      }),
      app.playback.subscribe((state, before) => this.ask(state.levels !== before.levels)),
      pixelMapperAudio(app).subscribe(() => this.ask()),
      watch(
        app.playback,
        ({ levels }) => levels,
        () => {
          this.levelsMovedAt = app.clock.now();
          this.askBeforeDrawing();
        },
      ),
    ];
    this.request();
  }

  stop(): void {
    for (const stop of this.stops) stop();
    this.cancelFrame?.();
    this.cancelLevels?.();
    this.cancelFlush?.();
    this.pending = undefined;
    this.client.dispose();
  }

  /** Calls back once the light has been calculated from the desk as it stands now. */
  afterPicture(run: () => void): void {
    this.awaited.push(run);
    this.request();
  }

  /** For a window that gets no display frames, because it is minimised. */
  tickWithoutDisplay(): void {
    const now = this.app.clock.monotonic();
    if (!this.cancelFrame || now - this.lastTick < 50 || this.tick(now)) return;
    this.cancelFrame();
    this.cancelFrame = undefined;
  }

  /**
   * Several changes in one event make one picture. Faders say more than the engine should calculate: after a picture their
   * levels wait for the next display frame, which lies no further away than `levelsPeriod`.
   */
  private ask(isLevels = false): void {
    this.isUrgent ||= !isLevels;
    if (this.isAsked) return;
    this.isAsked = true;
    queueMicrotask(() => {
      const isDue = this.isUrgent || this.app.clock.monotonic() - this.requestedAt >= levelsPeriod;
      this.isAsked = this.isUrgent = false;
      if (isDue) this.requestNew();
      this.run();
    });
  }

  /** Drawing takes longer than a hand on a fader should have to wait. Whoever draws asks for the same frame later. */
  private askBeforeDrawing(): void {
    this.cancelLevels ??= this.app.clock.frame((timestamp) => {
      this.cancelLevels = undefined;
      if (this.requestNew()) this.askedFrame = timestamp;
      this.client.sendLevels();
    });
  }

  private requestNew(): boolean {
    const isNew = this.inputs.at(this.effectTime).controlRevision !== this.sentRevision;
    if (isNew) this.request();
    return isNew;
  }

  private request(): void {
    this.requestedAt = this.app.clock.monotonic();
    this.effectTime = Math.max(this.effectTime, this.app.clock.now() / 1000);
    const input = this.inputs.at(this.effectTime);
    this.sentRevision = input.controlRevision;
    this.client.request(input);
  }

  /** Starts the pictures that follow by themselves, if anything moves. */
  private run(): void {
    if (this.cancelFrame || !this.isMoving()) return;
    this.options.onRunning?.(true);
    this.lastTick = 0;
    this.lastClock = 0;
    this.nextFrame();
  }

  private nextFrame(): void {
    this.cancelFrame = this.app.clock.frame((timestamp) => this.frame(timestamp));
  }

  private frame(timestamp: number): void {
    this.cancelFrame = undefined;
    if (timestamp - this.lastTick >= this.period && !this.tick(timestamp)) return;
    this.nextFrame();
  }

  /** False when this was the last one: everything has come to rest, and the rest has been calculated. */
  private tick(timestamp: number): boolean {
    this.lastTick = timestamp - ((timestamp - this.lastTick) % this.period);
    const moves = this.isMoving();
    if (timestamp !== this.askedFrame) this.request();
    if (!moves || timestamp - this.lastClock >= clockPeriod) {
      this.lastClock = timestamp;
      this.app.output.setState({ clockNow: this.app.clock.now() / 1000 });
    }
    if (!moves) this.options.onRunning?.(false);
    return moves;
  }

  private isMoving(): boolean {
    const { show } = this.app.show.getState();
    const now = this.app.clock.now();
    const { moves, effectsRun } = findMovement(show, this.app.playback.getState().levels, now);
    const followsMusic = readShowSetting(show.userSettings, 'automaticTempoDetectionEnabled');
    this.period = followsMusic && effectsRun ? musicFramePeriod : framePeriod;
    return (
      moves ||
      this.app.programmer.getState().fadeActive ||
      now - this.levelsMovedAt < levelSettling(show) * 1000 ||
      now - this.changedAt < changeSettling * 1000 ||
      now - this.openedAt < longestGap * 1000
    );
  }

  private receive(result: OutputEngineResult): void {
    sharedOutputSnapshotStore.publish(result);
    if (this.pageCalculates) this.options.onPageResult?.(result);
    for (const run of this.awaited.splice(0)) run();
    this.pending = result;
    const { fadeActive } = this.app.programmer.getState();
    const wait = fadeActive ? fadingPeriod : interfacePeriod - (this.app.clock.monotonic() - this.flushedAt);
    if (wait <= 0) this.flush();
    else this.cancelFlush ??= this.app.clock.after(wait, () => this.flush());
  }

  /** Its light says nothing about the lamps that now have its addresses. The first picture of the new one comes at once. */
  private forgetLastShow(): void {
    this.openedAt = this.app.clock.now();
    // The clock may have been turned back for it.
    this.effectTime = 0;
    this.pending = darkOutput(this.app.show.getState().show);
    sharedOutputSnapshotStore.publish(this.pending);
    this.flush();
    this.flushedAt = Number.NEGATIVE_INFINITY;
  }

  private flush(): void {
    this.cancelFlush?.();
    this.cancelFlush = undefined;
    const { pending } = this;
    if (!pending) return;
    this.pending = undefined;
    this.flushedAt = this.app.clock.monotonic();
    this.app.output.setState({ displayed: pending });
    void letOthersIn().then(() => this.app.page.layOut());
  }
}
