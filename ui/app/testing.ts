import { finish } from '../../domain/core/steps';
import { sharedOutputSnapshotStore } from '../../domain/engine/snapshot-store';
import type { Show } from '../../domain/records/show';
import { applyChange } from '../../domain/show/changes';
import type { KestraneBridge, SharedAppState, SharedAppStatePatch } from '../../host/bridge/channels';
import type { App, Page, Surroundings } from './app';
import type { Clock } from './clock';
import { createApp } from './create-app';
import { type ProgrammerRecipe, updateProgrammer } from './programmer-changes';
import { type ShowRecipe, updateShow } from './show-changes';
import type { PageStorage } from './storage/page-storage';

// For tests: an app in one line, and time that moves only when it is told to.
//
//   const app = createTestApp();                                        a window without a host, ready at once
//   const app = createTestApp({ bridge: fakeBridge({ saveShow }) });     a window whose host answers what you say

export interface TestClock extends Clock {
  /** Lets time pass, and everything that was waiting for it. */
  advance(milliseconds: number): void;
}

export type TestApp = App & { clock: TestClock };

export function createTestApp(surroundings: Partial<Surroundings> = {}): TestApp {
  const app = createApp({
    bridge: undefined,
    storage: createTestStorage(),
    clock: createTestClock(),
    query: new URLSearchParams(),
    page: createTestPage(),
    ...surroundings,
  }) as TestApp;
  // The light of a test before this one is not for its lamps.
  sharedOutputSnapshotStore.publish(app.output.getState().displayed);
  return app;
}

export function createTestClock(start = Date.UTC(2024, 0, 1, 20)): TestClock {
  let time = 0;
  let turnedBack = 0;
  let standing: number | undefined;
  const now = () => standing ?? start + time - turnedBack;
  let nextId = 1;
  const waiting = new Map<number, { at: number; run: () => void }>();
  const after = (milliseconds: number, run: () => void) => {
    const id = nextId++;
    waiting.set(id, { at: time + milliseconds, run });
    return () => void waiting.delete(id);
  };
  const every = (milliseconds: number, run: () => void) => {
    let cancel = after(milliseconds, function tick() {
      cancel = after(milliseconds, tick);
      run();
    });
    return () => cancel();
  };
  return {
    now,
    turnBack(milliseconds) {
      turnedBack += milliseconds;
    },
    stand() {
      const stood = now();
      standing = stood;
      return () => {
        standing = undefined;
        return now() - stood;
      };
    },
    date: () => start + time,
    monotonic: () => time,
    after,
    every,
    frame: (run) => after(16, () => run(time)),
    inSlices: async (steps) => finish(steps),
    advance(milliseconds) {
      const end = time + milliseconds;
      for (;;) {
        const due = [...waiting].filter(([, { at }]) => at <= end).sort(([a, x], [b, y]) => x.at - y.at || a - b)[0];
        if (!due) break;
        waiting.delete(due[0]);
        time = Math.max(time, due[1].at);
        due[1].run();
      }
      time = end;
    },
  };
}

/** A page without a picture. What was done with it can be read from `title`, `theme` and `downloads`. */
export function createTestPage(page: Partial<Page> = {}) {
  const done = { title: '', theme: '', downloads: [] as { name: string; show: unknown }[] };
  return {
    ...done,
    hasTouchScreen: false,
    isTablet: false,
    width: 1600,
    showTitle(title: string) {
      this.title = title;
    },
    showTheme(theme: string) {
      this.theme = theme;
    },
    commitTyping() {},
    afterTyping: (done: () => void) => done(),
    layOut: () => {},
    download(name: string, content: Uint8Array | string, type?: string) {
      this.downloads.push({ name, show: type ? content : readDocument(content) });
    },
    openDocument: () => true,
    findControl: () => undefined,
    readControls: () => () => undefined,
    requestMidi: () => undefined,
    hasSpeech: false,
    hasDesktopSpeech: false,
    createRecogniser: () => undefined,
    askForMicrophone: async () => {},
    audioInputs: { list: async () => [], open: () => new Promise<never>(() => {}), onChange: () => () => {} },
    onStored: () => () => {},
    onLeaving: () => () => {},
    ...page,
  };
}

export function createTestStorage(stored: Record<string, string> = {}): PageStorage & { texts: Map<string, string> } {
  const texts = new Map(Object.entries(stored));
  return {
    texts,
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, text) => void texts.set(key, text),
    removeItem: (key) => void texts.delete(key),
  };
}

/** Edits the show as a command does, whatever it is called in the undo history. */
export const editShow = (app: App, recipe: ShowRecipe): void => updateShow(app, recipe, 'Edit');
export const editProgrammer = (app: App, recipe: ProgrammerRecipe): void => updateProgrammer(app, recipe, 'Edit');

/** Lets time pass in small steps, with room for answers in between. */
export async function pass(clock: TestClock, milliseconds: number): Promise<void> {
  for (let step = 0; step < milliseconds; step += 1) {
    await settle();
    clock.advance(1);
  }
  await settle();
}

/** Lets everything run that waits for nothing but its turn. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 30; turn += 1) await null;
}

/**
 * Several windows on one show. The host puts their changes into one order and takes its time, like the real one: what it
 * is told arrives a little later, and so does what it says.
 */
export function createTestHost(clock: TestClock, latency = 3) {
  const windows = new Map<string, (update: { revision: number; state: SharedAppState }) => void>();
  let revision = 0;
  let state: SharedAppState | null = null;
  const arrivals = new Map<string, number>();
  /** Messages between the host and a window arrive one after the other, in the order in which they were sent. */
  const deliver = (line: string, run: () => void) => {
    const at = Math.max(clock.monotonic() + latency, (arrivals.get(line) ?? 0) + 1);
    arrivals.set(line, at);
    clock.after(at - clock.monotonic(), run);
  };
  const published: SharedAppState[] = [];
  const lost = new Set<string>();

  const changedAt = new Map<string, number>();
  let firstRevision = 0;
  const publish = (sender: string, { heard, ...patch }: SharedAppState & { heard?: number }) => {
    const isNewer = (field: string) => Math.max(firstRevision, changedAt.get(field) ?? 0) > (heard ?? revision);
    if (Object.keys(patch).some(isNewer)) return { ok: false as const, overtaken: true as const, revision };
    revision += 1;
    if (patch.show) firstRevision = revision;
    for (const field of Object.keys(patch)) changedAt.set(field, revision);
    published.push(patch);
    const { showChange, ...fields } = patch;
    const show = (fields.show ?? state?.show) as Show;
    const isOfShow = showChange && showChange.id === show?.id;
    if (showChange && !isOfShow) delete fields.currentShowPath;
    state = { ...state, ...fields, show: isOfShow ? (applyChange(show, showChange.change) as Show) : show };
    const update = { revision, state: patch };
    for (const [id, receive] of windows) {
      if (id !== sender && !lost.has(id)) deliver(`to ${id}`, () => receive(structuredClone(update)));
    }
    return { ok: true as const, revision };
  };

  return {
    published,
    /** Windows that miss what the others say. */
    lost,
    get state() {
      return state;
    },
    /** The bridge of one window; the first is the primary one. */
    connect(windowId: string, methods: Partial<KestraneBridge> = {}): KestraneBridge {
      const isPrimary = windows.size === 0;
      windows.set(windowId, () => {});
      const answer = <T>(make: () => T) =>
        new Promise<T>((resolve) => {
          deliver(`from ${windowId}`, () => {
            const result = make();
            deliver(`to ${windowId}`, () => resolve(result));
          });
        });
      const listed = () =>
        [...windows.keys()].map((id) => ({ windowId: id, isPrimary: false, displayId: 1, displayLabel: '' }));
      return fakeBridge({
        getWindowContext: () =>
          answer(() => ({
            windowId,
            isPrimary,
            displayId: 1,
            displays: [],
            windowCount: windows.size,
            windows: listed(),
          })),
        onSharedAppState(listener) {
          windows.set(windowId, listener);
          return () => void windows.set(windowId, () => {});
        },
        getSharedAppState: () => answer(() => structuredClone({ revision, state })),
        publishSharedAppState(patch) {
          const sent = asJson(patch);
          return answer(() => publish(windowId, sent));
        },
        listAutosaveShows: async () => ({ ok: true, candidates: [] }),
        loadFixtureLibrary: async () => ({ ok: true, personalities: [] }),
        saveFixtureLibrary: async () => ({ ok: true }),
        ...methods,
      });
    },
  };
}

function asJson({ show, ...patch }: SharedAppStatePatch): SharedAppState & { heard?: number } {
  const whole = show && 'json' in show ? readDocument<Show>(show.json) : show;
  return JSON.parse(JSON.stringify({ ...patch, show: whole }));
}

/** A host that does what you say. What it was not told about it never answers; events are never sent. */
export function fakeBridge(methods: Partial<KestraneBridge> = {}): KestraneBridge {
  return new Proxy(methods, {
    get: (known, name: string) => {
      if (name in known) return known[name as keyof KestraneBridge];
      if (name.startsWith('on')) return () => () => {};
      if (name === 'hasUnsavedShowChanges') return async () => false;
      if (name === 'setShowDirtyState' || name === 'claimOnScreenKeyboard') return () => {};
      return () => new Promise(() => {});
    },
  }) as KestraneBridge;
}

/** What a host reads of a show that it is handed, in whatever form. */
export function readDocument<T = Record<string, unknown>>(document: unknown): T {
  const text = document instanceof Uint8Array ? new TextDecoder().decode(document) : document;
  return (typeof text === 'string' ? JSON.parse(text) : text) as T;
}
