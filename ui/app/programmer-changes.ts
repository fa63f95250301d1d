import { blindAgain, createEmptyProgrammer, withoutStacks } from '../../domain/programmer/empty';
import type { FadeEntry } from '../../domain/programmer/recall';
import { takeBack } from '../../domain/programmer/released';
import { ValueEdit } from '../../domain/programmer/values';
import type { Programmer, ProgrammerValues } from '../../domain/records/programmer';
import type { App } from './app';
import { isHistoryOn, recordUndoHistory } from './history';
import { produce } from './produce';
import type { ProgrammerFade } from './stores/programmer';

// The programmer has an undo of its own, for values. Value maps are never changed in place, so its stacks share them.

/** Changes the programmer as if it were its own. What it answers is ignored. */
export type ProgrammerRecipe = (programmer: Programmer) => unknown;

export interface ProgrammerChangeOptions {
  /** Overrides the label. */
  label?: string;
  /** False: no entry in the show's undo history. */
  history?: boolean;
  /** False: the programmer's own undo does not stop here. */
  undo?: boolean;
}

export function updateProgrammer(
  app: App,
  recipe: ProgrammerRecipe,
  label: string,
  options: ProgrammerChangeOptions = {},
): void {
  if (options.history !== false) recordUndoHistory(app, options.label ?? label);
  const before = app.programmer.getState().live;
  setProgrammer(app, produce(options.undo === false ? before : rememberValues(app), recipe));
}

/** Takes over a programmer as it is. */
export function setProgrammer(app: App, programmer: Programmer): void {
  const next = isHistoryOn(app) ? programmer : withoutStacks(programmer);
  app.programmer.setState({ programmer: next, live: next });
}

/** The change of one frame of a fade: it goes to the stage, and the interface waits for the end. */
export function updateProgrammerLive(app: App, recipe: ProgrammerRecipe): Programmer {
  const next = produce(app.programmer.getState().live, recipe);
  const live = isHistoryOn(app) ? next : withoutStacks(next);
  app.programmer.setState({ live });
  return live;
}

/** The programmer with its present values on top of the undo stack. */
export function rememberValues(app: App, depth = 20): Programmer {
  const { live } = app.programmer.getState();
  const hand = { blind: live.blind, values: arrivedValues(app) };
  return { ...live, undoStack: [...live.undoStack, hand].slice(-depth), redoStack: [] };
}

/** What is to be kept: nobody wants to come back to a palette that is half-way in. */
export function arrivedValues(app: App): ProgrammerValues {
  const { values } = app.programmer.getState().live;
  if (app.fades.programmer.length === 0) return values;
  const edit = new ValueEdit(values);
  for (const fade of app.fades.programmer) fade.arrive(edit);
  return edit.values;
}

export const undoProgrammer = (app: App): void => swapValues(app, 'undo', 'undoStack', 'redoStack');
export const redoProgrammer = (app: App): void => swapValues(app, 'redo', 'redoStack', 'undoStack');

type Stack = 'undoStack' | 'redoStack';

/** Takes the newest values of one stack, and puts the present ones on the other. */
function swapValues(app: App, word: 'undo' | 'redo', from: Stack, to: Stack): void {
  if (!isHistoryOn(app)) return;
  const { live } = app.programmer.getState();
  const hand = live[from].at(-1);
  if (!hand) {
    app.status.say(`Nothing to ${word} in programmer`);
    return;
  }
  recordUndoHistory(app, `Programmer ${word}`);
  const kept = arrivedValues(app);
  cancelProgrammerFade(app);
  const { values } = hand;
  const next = {
    ...live,
    ...blindAgain(live.blind && !live.isBlindBack, hand.blind && Object.keys(values).length > 0),
    values,
    [from]: live[from].slice(0, -1),
    [to]: [...live[to], { blind: live.blind, values: kept }],
  };
  // Where the lamps stood then, only the show's own undo knows.
  const step = app.history.getState().undo.findLast(({ state }) => state.programmer.values === values);
  setProgrammer(app, step ? takeBack(next, live, [kept], step.standing, app.clock.now()) : next);
}

/** Stops what palettes fade in where it is: all of it, or the values that are taken. The others go on. */
export function cancelProgrammerFade(app: App, isTaken: (entry: FadeEntry) => boolean = () => true): void {
  app.fades.programmer = app.fades.programmer.filter((fade) => fade.leave(isTaken));
  const { live, fadeActive } = app.programmer.getState();
  if (!fadeActive) return;
  if (app.fades.programmer.length === 0) app.programmer.setState({ programmer: live, fadeActive: false, arriving: [] });
  else app.programmer.setState({ arriving: stillArriving(app) });
}

export function cancelPixelMapFade(app: App): void {
  app.fades.pixelMap?.stop();
  app.fades.pixelMap = null;
}

/** Everybody sees where these fades have led. */
export function finishProgrammerFade(app: App, programmer: Programmer, fades: ReadonlySet<ProgrammerFade>): void {
  app.fades.programmer = app.fades.programmer.filter((fade) => !fades.has(fade));
  const fadeActive = app.fades.programmer.length > 0;
  app.programmer.setState({ programmer, live: programmer, fadeActive, arriving: stillArriving(app) });
}

const stillArriving = (app: App) => app.fades.programmer.flatMap((fade) => fade.moving());

/** An empty programmer, and nothing on its way into it. */
export function resetProgrammer(app: App): void {
  cancelProgrammerFade(app);
  cancelPixelMapFade(app);
  setProgrammer(app, createEmptyProgrammer());
  app.programmer.setState({ recalledPaletteId: null });
}
