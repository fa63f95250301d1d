import { ownValue } from '../../../domain/core/maps';
import { clampNumber, clampTenths, isFiniteNumber } from '../../../domain/core/numbers';
import { isOverlapDirection } from '../../../domain/core/order';
import { mergeLiveShowState } from '../../../domain/engine/live-show';
import type { FadeEntry } from '../../../domain/programmer/recall';
import type { SavedLayout } from '../../../domain/records/layout';
import type { RuntimeLevels } from '../../../domain/records/playback';
import type { Programmer } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import type { Choice } from '../../../domain/remote/choice';
import type { PhoneLight } from '../../../domain/remote/phone-light';
import { normaliseRigDrawings } from '../../../domain/rig-drawings/drawings';
import { applyChange, findChange } from '../../../domain/show/changes';
import { noLiveChanges, noteLiveChanges } from '../../../domain/show-file/live-changes';
import { unpackShow } from '../../../domain/show-file/storage';
import type { SharedAppState } from '../../../host/bridge/channels';
import type { App } from '../app';
import { lastTaken, settleChannels, type TakenChannel } from '../motion';
import { cancelProgrammerFade, setProgrammer } from '../programmer-changes';
import { noteRunOn } from '../run-on';
import { watch } from '../store';
import { isEdit, type ShowChange } from '../stores/show';
import type { TimingState } from '../stores/timing';
import { markShowDirty } from '../unsaved';
import { receiveViews, takeShow } from '../views';
import type { SharedRow } from './shared-value';

// What the windows of one console have in common.

/** The show and the file that it belongs to. They travel together: a show beside the path of another would overwrite it. */
interface SharedDocument {
  show: Show;
  path: string;
  /** The same show opened again begins anew. */
  origin?: string | undefined;
  opening?: string | undefined;
}

const isOtherDocument = (value: SharedDocument, known: SharedDocument) =>
  value.show.id !== known.show.id || value.origin !== known.origin || value.opening !== known.opening;

export function documentRow(): SharedRow<SharedDocument> {
  // An edit is to be autosaved and saved; by the records alone it can't be told from a GO.
  let edited = false;
  const running = new RunningRecords();
  let received: { edited?: boolean; ran?: ReadonlySet<string>; isWhole?: boolean; views?: SavedLayout[] } = {};
  return {
    delay: 35,
    travelsAsChange: true,
    isOther: isOtherDocument,
    read(app) {
      const { show, path, origin, opening } = app.show.getState();
      return { show, path, origin, opening };
    },
    follow: (app, changed) =>
      app.show.subscribe(({ show, path, lastChange }, before) => {
        if (show === before.show && path === before.path) return;
        if (isEdit(lastChange)) edited = true;
        running.follow(before.show, show, lastChange);
        changed();
      }),
    pack(app, value, known) {
      const { show, path, origin, opening } = value;
      const holdsEdit = edited;
      edited = false;
      const ran = running.take(holdsEdit);
      if (!known || isOtherDocument(value, known)) {
        const first = app.sync.originOf(origin);
        const rest = { currentShowPath: path, ...(opening !== undefined && { showOpening: opening }) };
        if (first?.show.id !== show.id) return { show, ...rest };
        const change = findChange(first?.show, show) ?? { fields: {} };
        return { showOrigin: origin, showChange: { id: show.id, change }, ...rest };
      }
      // Also a path alone names its show: it must never become that of one that another window has opened meanwhile.
      const change = findChange(known.show, show) ?? { fields: {} };
      return {
        showChange: { id: show.id, change, ...(holdsEdit && { edited: true }), ...(ran && { ran }) },
        ...(path !== known.path && { currentShowPath: path }),
      };
    },
    failed(app) {
      edited = true;
      running.takeBack();
      app.sync.forgetOrigins();
    },
    unpack(_, state, known) {
      const { showChange, savedLayouts, currentShowPath } = state;
      const show = readShow(state, known.show);
      const isOfThis = state.show !== undefined || showChange === undefined || showChange.id === known.show.id;
      const path = isOfThis && typeof currentShowPath === 'string' ? currentShowPath : known.path;
      if (show === known.show && path === known.path) return undefined;
      const ran = showChange?.ran && new Set(showChange.ran);
      received = { edited: showChange?.edited, ran, isWhole: state.show !== undefined, views: savedLayouts };
      // It is the same show from now on, however it came here.
      if (state.show) return { show, path, origin: undefined, opening: state.showOpening };
      return { show, path, origin: known.origin, opening: known.opening };
    },
    write(app, { show, path, origin, opening }) {
      const lastChange = received.edited || received.isWhole ? 'received' : 'runtime';
      const before = app.show.getState().show;
      // Of an edit only what it names has run on; and the blackout, whoever has switched it.
      const ran = received.ran ?? (lastChange === 'received' ? new Set<string>() : undefined);
      if (show.id === before.id) {
        noteRunOn(app, before, show, ran);
        app.show.setState({ show, path, origin, opening, lastChange });
      } else takeShow(app, { show, path, origin, opening, lastChange }, received.views);
      // A save that ended before the edit came has cleared the flag.
      if (received.edited) markShowDirty(app);
    },
  };
}

/** Which records have run on since the last message: undo in other windows has to leave them alone. */
class RunningRecords {
  private stretches: { from: Show; to: Show }[] = [];
  private taken = this.stretches;
  private hasPart = false;

  follow(from: Show, to: Show, lastChange: ShowChange): void {
    if (lastChange === 'part') this.hasPart = true;
    if (lastChange !== 'runtime') return;
    const last = this.stretches.at(-1);
    if (last?.to === from) last.to = to;
    else this.stretches.push({ from, to });
  }

  /** Nothing when it goes without saying. */
  take(holdsEdit: boolean): string[] | undefined {
    const isMixed = holdsEdit || this.hasPart;
    this.taken = this.stretches;
    this.stretches = [];
    this.hasPart = false;
    if (!isMixed) return undefined;
    const ids = this.taken.flatMap(({ from, to }) => noteLiveChanges(noLiveChanges(), from, to));
    return ids.length > 0 || !holdsEdit ? [...new Set(ids)] : undefined;
  }

  /** The message did not arrive. */
  takeBack(): void {
    this.stretches.unshift(...this.taken);
  }
}

function readShow(state: SharedAppState, known: Show): Show {
  const { showPatch, showChange, rigDrawings } = state;
  let show = known;
  // It is as the other window has it, which is all that a loaded show can be: bringing it into shape once more could
  // only make the two differ.
  if (state.show) {
    const whole = unpackShow(state.show as unknown as Record<string, unknown>) as unknown as Show;
    show = showChange?.id === whole.id ? (applyChange(whole, showChange.change) as Show) : whole;
  } else if (showPatch) show = mergeLiveShowState(known, showPatch);
  else if (showChange?.id === known.id) show = applyChange(known, showChange.change) as Show;
  return rigDrawings ? { ...show, rigDrawings: normaliseRigDrawings(rigDrawings) } : show;
}

export const programmerRow: SharedRow<Programmer> = {
  delay: 20,
  read: (app) => app.programmer.getState().live,
  write(app, programmer) {
    if (isCleared(programmer, app.programmer.getState().live)) cancelProgrammerFade(app);
    setProgrammer(app, programmer);
  },
  yields: (app) => app.programmer.getState().fadeActive,
  endsAll: isCleared,
  follow: (app, changed) =>
    watch(app.programmer, ({ live, programmer }) => (isWatched(app, live) ? live : programmer), changed),
  pack(_, { undoStack, redoStack, ...programmer }, known) {
    const hasSameStacks = undoStack === known?.undoStack && redoStack === known.redoStack;
    return { programmer, ...(!hasSameStacks && { programmerStacks: { undoStack, redoStack } }) };
  },
  unpack: (_, { programmer, programmerStacks }, known) =>
    programmer && {
      blind: programmer.blind,
      isBlindBack: programmer.isBlindBack,
      values: programmer.values,
      fixtureMacroDmx: programmer.fixtureMacroDmx,
      released: programmer.released,
      undoStack: programmerStacks?.undoStack ?? known.undoStack,
      redoStack: programmerStacks?.redoStack ?? known.redoStack,
    },
};

/** That also ends what is still fading in. */
function isCleared({ values }: Programmer, before: Programmer): boolean {
  return Object.keys(values).length === 0 && Object.keys(before.values).length > 0;
}

/** So many lamps can fade before the eyes of another window without keeping this one busy. */
const MOST_SHOWN = 300;

/**
 * True when others need each step of a fade, and not only its end: the primary window for the lamps, the others for their
 * views of the stage.
 */
function isWatched(app: App, { values }: Programmer): boolean {
  const { isPrimary = true, windowCount = 1 } = app.window.getState().context ?? {};
  return !isPrimary || (windowCount > 1 && Object.keys(values).length <= MOST_SHOWN);
}

/** Whoever records meanwhile stores where it leads. */
export const fadeRow: SharedRow<readonly FadeEntry[]> = {
  delay: 20,
  read: (app) => app.programmer.getState().arriving,
  write: (app, arriving) => app.programmer.setState({ arriving }),
  follow: (app, changed) => watch(app.programmer, (state) => state.arriving, changed),
  pack: (_, programmerFade) => ({ programmerFade }),
  unpack: (_, state) => state.programmerFade,
};

/** The lamps are driven by one window only. */
export const highlightRow: SharedRow<string | null> = {
  delay: 35,
  read: (app) => app.programmer.getState().highlightedFixtureId,
  write: (app, highlightedFixtureId) => app.programmer.setState({ highlightedFixtureId }),
  follow: (app, changed) => watch(app.programmer, (state) => state.highlightedFixtureId, changed),
  pack: (_, highlightedFixtureId) => ({ highlightedFixtureId }),
  unpack: (_, state) => state.highlightedFixtureId,
};

/** Phones talk to one window only, and their lamps are in use in all of them. */
export const choiceRow: SharedRow<Choice> = {
  delay: 35,
  read: (app) => app.programmer.getState().choice,
  write: (app, choice) => app.programmer.setState({ choice }),
  follow: (app, changed) => watch(app.programmer, (state) => state.choice, changed),
  pack: (_, choice) => ({ choice }),
  unpack: (_, state) => state.choice,
};

/** Whoever clears the programmer in another window learns whose light went. */
export const phoneLightRow: SharedRow<PhoneLight> = {
  delay: 35,
  read: (app) => app.programmer.getState().phoneLight,
  write: (app, phoneLight) => app.programmer.setState({ phoneLight }),
  follow: (app, changed) => watch(app.programmer, (state) => state.phoneLight, changed),
  pack: (_, phoneLight) => ({ phoneLight }),
  unpack: (_, state) => state.phoneLight,
};

export const sceneSelectionRow: SharedRow<string[]> = {
  delay: 0,
  read: (app) => app.programmer.getState().selectedSceneObjectIds,
  write: (app, selectedSceneObjectIds) => app.programmer.setState({ selectedSceneObjectIds, sceneObjectsAlone: true }),
  follow: (app, changed) => watch(app.programmer, (state) => state.selectedSceneObjectIds, changed),
  pack: (_, selectedSceneObjectIds) => ({ selectedSceneObjectIds }),
  unpack(app, { selectedSceneObjectIds }) {
    if (!Array.isArray(selectedSceneObjectIds)) return undefined;
    const selected = new Set(selectedSceneObjectIds);
    return app.show
      .getState()
      .show.sceneObjects.map((object) => object.id)
      .filter((id) => selected.has(id));
  },
};

export function levelsRow(): SharedRow<RuntimeLevels> {
  /** A channel stands where the window has it that took it last. */
  let settled: (readonly [TakenChannel, RuntimeLevels])[] = [];
  return {
    delay: 20,
    read: (app) => app.playback.getState().levels,
    write(app, levels) {
      let next = levels;
      for (const [{ playbackId: id, channel }, from] of settled) {
        const level = ownValue(from, id)?.[channel];
        if (level !== undefined) next = { ...next, [id]: { ...next[id], [channel]: level } };
      }
      app.playback.setState({ levels: next });
    },
    follow: (app, changed) => watch(app.playback, (state) => state.levels, changed),
    pack: (app, playbackRuntimeLevels) => ({ playbackRuntimeLevels, takenLevels: lastTaken(app) }),
    unpack(app, { playbackRuntimeLevels: levels, takenLevels = [] }) {
      if (!levels) return undefined;
      const { levels: mine } = app.playback.getState();
      const { lost, kept } = settleChannels(app, takenLevels);
      settled = [
        ...lost.map((channel) => [channel, levels] as const),
        ...kept.map((channel) => [channel, mine] as const),
      ];
      return levels;
    },
  };
}

export const viewsRow: SharedRow<SavedLayout[]> = {
  delay: 35,
  read: (app) => app.show.getState().savedLayouts,
  write: receiveViews,
  follow: (app, changed) => watch(app.show, (state) => state.savedLayouts, changed),
  pack: (_, savedLayouts) => ({ savedLayouts }),
  unpack: (_, state) => state.savedLayouts,
};

export const timingRow: SharedRow<TimingState> = {
  delay: 20,
  read(app) {
    const { fadeTime, fixtureOffset, overlapDirection, effectBpm } = app.timing.getState();
    return { fadeTime, fixtureOffset, overlapDirection, effectBpm };
  },
  write: (app, timing) => app.timing.setState(timing),
  follow: (app, changed) => app.timing.subscribe(changed),
  pack: (_, timing) => ({
    globalFadeTime: timing.fadeTime,
    globalFixtureOffset: timing.fixtureOffset,
    globalOverlapDirection: timing.overlapDirection,
    globalEffectBpm: timing.effectBpm,
  }),
  unpack(_, { globalFadeTime, globalFixtureOffset, globalOverlapDirection, globalEffectBpm }, known) {
    const numbers = [globalFadeTime, globalFixtureOffset, globalEffectBpm];
    if (!numbers.some(isFiniteNumber) && !globalOverlapDirection) return undefined;
    return {
      fadeTime: isFiniteNumber(globalFadeTime) ? clampTenths(globalFadeTime, 60) : known.fadeTime,
      fixtureOffset: isFiniteNumber(globalFixtureOffset) ? clampTenths(globalFixtureOffset, 10) : known.fixtureOffset,
      overlapDirection: isOverlapDirection(globalOverlapDirection) ? globalOverlapDirection : known.overlapDirection,
      effectBpm: isFiniteNumber(globalEffectBpm) ? clampNumber(globalEffectBpm, 1, 400) : known.effectBpm,
    };
  },
};
