import { prepareColumns } from '../../../domain/engine/cue-columns';
import type { Show } from '../../../domain/records/show';
import { unpackInSteps } from '../../../domain/show-file/storage';
import type { SharedAppState, SharedAppStatePatch } from '../../../host/bridge/channels';
import type { App } from '../app';
import type { Origin } from '../files/open-show';
import { watch } from '../store';
import { openedShow } from '../stores/show';
import { loneWindow, setWindowContext } from '../window-context';
import {
  choiceRow,
  documentRow,
  fadeRow,
  highlightRow,
  levelsRow,
  phoneLightRow,
  programmerRow,
  sceneSelectionRow,
  timingRow,
  viewsRow,
} from './rows';
import { type SharedRow, SharedValue } from './shared-value';

/** What the host did not get is sent again after so long. */
const RETRY_MS = 1000;

/** A host that says nothing for so long must not keep the show from being written. */
const LONGEST_FLUSH_MS = 20_000;

/** A plan with all its models takes a while to arrive. */
const LONGEST_WAY_MS = 120_000;

/** What the host tells about a change. */
interface Heard {
  revision: number;
  /** One of another window. */
  state?: SharedAppState;
  /** It has not taken one of this window, because others came first. */
  isRefusal?: boolean;
  done?: () => void;
}

interface Shared {
  row: SharedRow<unknown>;
  value: SharedValue<unknown>;
  cancelTimer?: (() => void) | undefined;
}

/** What this window has in common with the others. */
export class SharedState {
  readonly document: Shared;
  /** With which the present show began, and the one before it: the host has both. */
  private origins: Origin[] = [];
  private readonly all: Shared[];
  /** Of the last change that this window has heard of; none before it has joined the others. */
  private revision: number | undefined;
  /** True while a whole show is on its way. Nothing may overtake it. */
  private isOpening = false;
  /** So many shows of others are being made ready, which takes long for a large one. */
  private preparing = 0;
  private heard: Heard[] = [];

  constructor(private readonly app: App) {
    // The show comes first: what follows may speak of it.
    const share = (row: SharedRow<unknown>): Shared => ({ row, value: new SharedValue(app, row) });
    this.document = share(documentRow());
    const rows = [
      programmerRow,
      fadeRow,
      highlightRow,
      choiceRow,
      phoneLightRow,
      sceneSelectionRow,
      levelsRow(),
      viewsRow,
      timingRow,
    ];
    this.all = [this.document, ...rows.map(share)];
  }

  /** Answers with the way to stop. */
  start(): () => void {
    const { app } = this;
    const { bridge } = app;
    if (!bridge) return () => {};
    const stops = [
      bridge.onWindowContextChanged((context) => setWindowContext(app, context)),
      bridge.onSharedAppState(({ revision, state }) => {
        if (state.show) this.prepare(state.show);
        this.hear({ revision, state });
      }),
      ...this.all.map((shared) => shared.row.follow(app, () => this.schedule(shared))),
      watch(app.window, mayPublish, () => {
        this.publish(this.document, 'Could not initialise shared Kestrane state:');
        this.scheduleAll();
      }),
      // The first window has closed before it had a show to share: this one begins in its place.
      watch(app.window, isPrimaryIn, () => {
        if (this.revision !== undefined && !app.window.getState().sharedStateReady) this.join();
      }),
    ];
    this.join();
    return () => {
      for (const stop of stops) stop();
      for (const shared of this.all) shared.cancelTimer?.();
    };
  }

  private async join(isRetry = false): Promise<void> {
    const { app } = this;
    const { bridge } = app;
    if (!bridge) return;
    try {
      const [context, { revision, state }] = await Promise.all([bridge.getWindowContext(), bridge.getSharedAppState()]);
      setWindowContext(app, context);
      const take = () => {
        this.revision = revision;
        if (state) this.apply(state);
        else if (context?.isPrimary) app.window.setState({ sharedStateReady: true });
        // What changed here meanwhile had to wait.
        this.scheduleAll();
      };
      // After a reload of the page the show goes on, and there is nothing to recover.
      if (state?.show) app.window.setState({ recoveryCheckDone: true });
      if (state?.show) await this.prepare(state.show, take);
      else take();
    } catch (error) {
      console.warn('Could not initialise multi-window state:', error);
      // Alone it would drive the lamps beside the primary window, and bring its own show to all. So only a host that never
      // answers leaves it alone.
      if (!isRetry || app.window.getState().sharedStateReady) {
        app.clock.after(RETRY_MS, () => this.join(true));
        return;
      }
      this.revision = 0;
      setWindowContext(app, loneWindow('desktop'));
      app.window.setState({ sharedStateReady: true });
    }
  }

  /**
   * Everything is taken in the host's order. A whole show goes over a line of its own, so what is heard meanwhile waits
   * until its place is known.
   */
  private hear(heard: Heard): void {
    this.heard.push(heard);
    this.takeHeard();
  }

  /** A page must not stand still for a show that another window has opened. */
  private async prepare(stored: Show, done = () => {}): Promise<void> {
    const { clock } = this.app;
    this.preparing++;
    try {
      const show = await clock.inSlices(unpackInSteps(stored as unknown as Record<string, unknown>));
      await clock.inSlices(prepareColumns(show as unknown as Show));
    } catch (error) {
      console.warn('Could not prepare the show of another window:', error);
    }
    this.preparing--;
    done();
    this.takeHeard();
  }

  private takeHeard(): void {
    if (this.isOpening || this.preparing > 0) return;
    for (const { revision, state, isRefusal, done } of this.heard.splice(0).sort((a, b) => a.revision - b.revision)) {
      // What came before this window joined is in what it joined.
      const isNew = this.revision !== undefined && revision > this.revision;
      const isMissing = isNew && (isRefusal || revision > (this.revision ?? 0) + 1);
      if (isNew) this.revision = revision;
      if (isMissing) {
        // The connection broke for a moment, and a change was lost with it.
        this.revision = undefined;
        this.join();
      } else if (isNew && state) {
        this.apply(state);
      }
      done?.();
    }
  }

  private apply(state: SharedAppState): void {
    const before = openedShow(this.app.show.getState());
    const refused = this.all.filter(({ value }) =>
      value.receive(state, {
        begins: openedShow(this.app.show.getState()) !== before,
        hasLeft: this.document.value.isNew,
      }),
    );
    this.app.window.setState({ sharedStateReady: true });
    // At once: a window that moves something all the time would always come first.
    for (const shared of refused) this.publish(shared);
  }

  /** True when the host has the show as it stood here. False when it can't follow it. */
  async flush(): Promise<boolean> {
    const { app, document } = this;
    const { value } = document;
    const began = app.clock.monotonic();
    // While a chase runs there is always something newer. What was there at the call is enough.
    const enough = value.arrived + (value.isUnderWay ? 2 : 1);
    let latest = began + LONGEST_FLUSH_MS;
    while (mayPublish(app.window.getState()) && app.clock.monotonic() < latest) {
      // What has arrived after a long while was no silence, and what follows it gets its own time.
      if (value.isUnderWay) latest = Math.min(app.clock.monotonic() + LONGEST_FLUSH_MS, began + LONGEST_WAY_MS);
      if (!value.isKnown && !value.isUnderWay && !this.isOpening) await this.publish(document);
      if (value.isKnown || value.arrived >= enough) return true;
      await new Promise<void>((resolve) => app.clock.after(10, resolve));
    }
    return false;
  }

  /** To be called before another show takes the place of the present one. */
  beginWith(origin: Origin | undefined): void {
    const last = this.originOf(this.app.show.getState().origin);
    this.origins = [origin, last].filter((one) => one !== undefined);
  }

  originOf(id: string | undefined): Origin | undefined {
    return this.origins.find((origin) => origin.id === id);
  }

  /** The host doesn't have them any more. */
  forgetOrigins(): void {
    this.origins = [];
  }

  /** Brings the whole show to a host that has lost it. */
  startAgain(): void {
    this.document.value.forget();
    this.schedule(this.document);
  }

  private schedule(shared: Shared, delay = shared.row.delay): void {
    shared.cancelTimer ??= this.app.clock.after(delay, () => {
      shared.cancelTimer = undefined;
      this.publish(shared);
    });
  }

  private scheduleAll(): void {
    for (const shared of this.all) this.schedule(shared);
  }

  private async publish(due: Shared, problem = 'Could not share Kestrane window state:'): Promise<void> {
    const { app } = this;
    if (!app.bridge || !mayPublish(app.window.getState()) || this.isOpening) return;
    // It has missed something, and would take that back.
    if (this.revision === undefined) return;
    // Whoever gets another show gets with it all that belongs to it.
    const isOpening = this.document.value.isNew;
    // Its turn comes when the last change has arrived.
    if (isOpening && this.document.value.isUnderWay) return;
    const sharing = isOpening ? this.all : [due];
    const departures = sharing.flatMap(({ value }) => value.depart(isOpening) ?? []);
    if (departures.length === 0) return;
    const patch: SharedAppStatePatch = Object.assign(
      // Changes of the show add up, whoever made them first.
      due.row.travelsAsChange || isOpening ? {} : { heard: this.revision },
      ...departures.map((departure) => departure.patch),
    );
    const land = (hasArrived: boolean) => {
      for (const departure of departures) departure.land(hasArrived);
    };
    if (isOpening) this.isOpening = true;
    try {
      const answer = await (patch.show ? app.showWriter.share(patch.show as Show, patch) : app.showWriter.tell(patch));
      const { ok, revision = 0, overtaken: isRefusal = false } = answer;
      if (!ok && !isRefusal) throw new Error(answer.error ?? 'The host refused it');
      if (isOpening) this.isOpening = false;
      const done = () => {
        land(ok);
        // What changed meanwhile had to wait.
        for (const shared of sharing) this.schedule(shared);
      };
      this.hear({ revision, isRefusal, done });
    } catch (error) {
      console.warn(problem, error);
      land(false);
      if (isOpening) this.isOpening = false;
      this.takeHeard();
      // The connection broke for a moment.
      for (const shared of sharing) this.schedule(shared, RETRY_MS);
    }
  }
}

const isPrimaryIn = ({ context }: ReturnType<App['window']['getState']>) => context?.isPrimary;

function mayPublish({ context, sharedStateReady, recoveryCheckDone }: ReturnType<App['window']['getState']>): boolean {
  return context !== null && sharedStateReady && recoveryCheckDone;
}
