import { isFiniteNumber } from '../../../domain/core/numbers';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { perApp } from '../../app/per-app';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { levelOf } from './handler';

// Several phones and the desk may move the same lamps at once, and each hand goes on from where they stand.

/** What a phone says of the finger behind a command. Without `goesOn` the command is complete in itself. */
export interface Finger {
  phone?: string;
  from?: unknown;
  goesOn?: unknown;
}

/** The way of one finger, from where it sets off. */
export interface Stroke {
  /** What undo takes back of it. */
  stepId?: string;
  /** By attribute: where the finger is, where it has led the first lamp, and how far from itself it wanted that. */
  led: Map<string, { finger: number; to: number; apart: number }>;
}

const strokes = perApp(() => new Map<string, Stroke>());

export function strokeOf(app: App, { phone = '', goesOn }: Finger): Stroke | undefined {
  if (typeof goesOn !== 'boolean') return undefined;
  const stroke: Stroke = (goesOn && strokes(app).get(phone)) || { led: new Map() };
  strokes(app).set(phone, stroke);
  return stroke;
}

/** How far the lamp is from the finger, since others have moved it too. */
export function distanceTo(present: number, key: string, { led }: Stroke, from: unknown): number {
  if (!isFiniteNumber(from)) return 0;
  const last = led.get(key);
  if (!last) return present - levelOf(from);
  return present === last.to ? last.apart : present - last.finger;
}

/** All that a finger does is one step to undo, unless the desk has made another one meanwhile. */
export function recordStroke(app: App, stroke: Stroke, label: string): ProgrammerChangeOptions {
  // Those of other fingers don't count, or two of them at once would fill the history.
  const inHand = new Set([...strokes(app).values()].map(({ stepId }) => stepId));
  const { undo } = app.history.getState();
  const last = undo.findLast(({ id }) => id === stroke.stepId || !inHand.has(id));
  const isNew = last === undefined || last.id !== stroke.stepId;
  if (isNew) {
    recordUndoHistory(app, label, { always: true });
    // What the desk does in the next moment is no part of it.
    app.history.setState({ quietUntil: 0 });
    stroke.stepId = app.history.getState().undo.at(-1)?.id;
  }
  return { history: false, undo: isNew };
}
