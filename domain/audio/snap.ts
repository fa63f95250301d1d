import { isFiniteNumber } from '../core/numbers';

export const snapModes = ['off', 'frames', 'beats', 'bars', 'sections', 'markers', 'cues', 'smart'] as const;

/** What there is on a timeline to snap to. Times are seconds. */
export interface SnapSettings {
  /** One of `snapModes`. */
  mode: string;
  frameRate?: number;
  /** So near a time has to be. */
  threshold?: number;
  /** An even grid, for music whose beats nobody has found. */
  bpm?: number;
  beatOffset?: number;
  beatsPerBar?: number;
  /** 4 for the beats themselves, 8 for the halves between them, and so on. */
  quantiseDivision?: number;
  beatTimes?: readonly number[];
  barTimes?: readonly number[];
  sectionTimes?: readonly number[];
  markerTimes?: readonly number[];
  cueTimes?: readonly number[];
}

type Finder = (time: number, settings: SnapSettings) => number | undefined;

const finders: Record<string, Finder> = {
  frames: (time, { frameRate = 25 }) => onGrid(time, 1 / Math.max(1, frameRate)),
  beats: findBeat,
  bars: (time, { barTimes, bpm, beatOffset, beatsPerBar = 4 }) =>
    barTimes?.length ? nearest(time, barTimes) : bpm && onGrid(time, (60 / bpm) * beatsPerBar, beatOffset),
  sections: (time, { sectionTimes = [] }) => nearest(time, sectionTimes),
  markers: (time, { markerTimes = [] }) => nearest(time, markerTimes),
  cues: (time, { cueTimes = [] }) => nearest(time, cueTimes),
  /** A frame is always near, so it counts only where there is nothing else. */
  smart(time, settings) {
    const kinds = ['beats', 'bars', 'sections', 'markers', 'cues'];
    const found = nearest(time, kinds.map((kind) => finders[kind]?.(time, settings)).filter(isFiniteNumber));
    return isNear(time, found, settings) ? found : finders.frames?.(time, settings);
  },
};

/** The time that a cue gets when it is put down here. */
export function snapTimelineTime(time: number, settings: SnapSettings): number {
  const start = Math.max(0, time);
  const found = finders[settings.mode]?.(start, settings);
  return isNear(start, found, settings) ? found : start;
}

function isNear(time: number, found: number | undefined, { threshold = 0.08 }: SnapSettings): found is number {
  // What is a hair off in binary is still on the edge.
  return found !== undefined && found >= 0 && Math.abs(found - time) <= threshold + 1e-9;
}

function findBeat(time: number, { beatTimes, bpm, beatOffset, quantiseDivision = 4 }: SnapSettings) {
  const parts = Math.max(1, quantiseDivision / 4);
  if (!beatTimes?.length) return bpm && onGrid(time, 60 / bpm / parts, beatOffset);
  const before = beatTimes.findLastIndex((beat) => beat <= time);
  const [start, end] = [beatTimes[before], beatTimes[before + 1]];
  if (start === undefined || end === undefined) return nearest(time, beatTimes);
  return onGrid(time, (end - start) / parts, start);
}

function onGrid(time: number, step: number, offset = 0): number {
  return offset + Math.round((time - offset) / step) * step;
}

function nearest(time: number, times: readonly number[]): number | undefined {
  let found: number | undefined;
  for (const at of times) if (found === undefined || Math.abs(at - time) < Math.abs(found - time)) found = at;
  return found;
}

interface TimedEvent {
  /** Seconds. */
  time: number;
}

export function quantiseCueTimes<Event extends TimedEvent>(events: readonly Event[], settings: SnapSettings): Event[] {
  return events.map((event) => ({ ...event, time: snapTimelineTime(event.time, settings) }));
}

/** Seconds within which one press can mean only one cue. */
const closest = 0.075;

/** Of a run of events, each close to the one before it, only the last one stays. */
export function mergeCloseCueTimes<Event extends TimedEvent>(events: readonly Event[]): Event[] {
  const merged: Event[] = [];
  for (const event of events.filter(({ time }) => Number.isFinite(time)).sort((a, b) => a.time - b.time)) {
    const last = merged.at(-1);
    if (last && event.time - last.time <= closest + 1e-9) merged[merged.length - 1] = event;
    else merged.push(event);
  }
  return merged;
}
