import { crossfadeShare, unseen } from '../attributes';
import { type Arrangement, isLeaving, type Run, uncovered } from './arrangement';
import { filter, type Plan, wheel } from './plan';

type FaderStart = NonNullable<Arrangement['faderStart']>;

/** The merged values of this moment, with the labels of their winners. */
export function mergeLayers(plan: Plan, arrangement: Arrangement, value: Float64Array, source: Int32Array): void {
  value.set(arrangement.base);
  source.set(arrangement.source);
  for (const run of arrangement.intensity) mergeIntensity(run, value, source);
  for (const run of arrangement.colour) {
    if (arrangement.faderStart) fadeColours(plan, run, value, arrangement, arrangement.faderStart);
    else if (isLeaving(run.layer)) leave(run, value, arrangement);
    else mixColours(plan, run, value);
  }
  for (const run of arrangement.others) {
    if (run.layer.fadesToFader) fadeOthers(plan, run, value, (arrangement.faderStart as FaderStart).left);
    else if (isLeaving(run.layer)) leave(run, value, arrangement);
    else setOthers(run, value);
  }
  // A finished fade may overshoot by a rounding error.
  for (let slot = 0; slot < value.length; slot++) {
    const shown = value[slot] as number;
    if (shown > 100) value[slot] = 100;
    else if (shown < 0) value[slot] = 0;
  }
}

/** The highest wins, the first of equals. */
function mergeIntensity(run: Run, value: Float64Array, source: Int32Array): void {
  const { slot, from, to, timing, label, first, end } = run;
  const { progress, level } = run.layer;
  for (let place = first; place < end; place++) {
    const at = slot[place] as number;
    const start = from[place] as number;
    const shown = (start + ((to[place] as number) - start) * (progress[timing[place] as number] as number)) * level;
    if (shown > (value[at] as number)) {
      value[at] = shown;
      source[at] = label[place] as number;
    }
  }
}

function mixColours({ flags }: Plan, run: Run, value: Float64Array): void {
  const { slot, from, to, timing, first, end } = run;
  const { progress } = run.layer;
  for (let place = first; place < end; place++) {
    const at = slot[place] as number;
    const start = from[place] as number;
    const shown = start + ((to[place] as number) - start) * (progress[timing[place] as number] as number);
    const below = value[at] as number;
    if ((flags[at] as number) & filter ? shown < below : shown > below) value[at] = shown;
  }
}

/** What leaves uncovers what lies below it. */
function leave(
  { layer, slot, from, to, timing, first, end }: Run,
  value: Float64Array,
  arrangement: Arrangement,
): void {
  for (let place = first; place < end; place++) {
    const at = slot[place] as number;
    const shown = value[at] as number;
    // A lamp travels only to something.
    if (layer.travels && (!Number.isFinite(shown) || shown === unseen)) continue;
    const below = Number.isFinite(shown) ? shown : uncovered(arrangement, at, to[place] as number);
    const left = 1 - (layer.progress[timing[place] as number] as number);
    value[at] = below + ((from[place] as number) - below) * left;
  }
}

/** Between faders that crossfade. What the lowest one started from gives way to the next look. */
function fadeColours(
  { flags, start: home }: Plan,
  { layer, slot, from, to, timing, first, end }: Run,
  value: Float64Array,
  arrangement: Arrangement,
  { start, left: startLeft }: FaderStart,
): void {
  const { progress, level, fadeFrom, fadesToFader, replaces, travels } = layer;
  const leaves = isLeaving(layer);
  for (let place = first; place < end; place++) {
    const at = slot[place] as number;
    const begun = from[place] as number;
    const goal = to[place] as number;
    const done = progress[timing[place] as number] as number;
    const isFirst = !Number.isFinite(value[at] as number);
    if (isFirst && travels) continue;
    let whole = leaves ? begun : begun + (goal - begun) * done;
    if (isFirst) {
      start[at] = leaves ? uncovered(arrangement, at, goal) : fadeStart(fadeFrom, at, home[at] as number);
      startLeft[at] = 1;
      value[at] = start[at] === unseen ? whole : (start[at] as number);
    } else if (!leaves && !replaces) {
      const given = (start[at] === unseen ? value[at] : start[at]) as number;
      const below = (value[at] as number) + (whole - given) * (startLeft[at] as number);
      whole = (flags[at] as number) & filter ? Math.min(below, whole) : Math.max(below, whole);
    }
    const left = leaves ? 1 - done : level;
    const isPart = leaves || fadesToFader;
    startLeft[at] = isPart ? (startLeft[at] as number) * (1 - left) : 0;
    const share = crossfadeShare(left, fadeFrom?.[at], startLeft[at] as number);
    value[at] = !isPart ? whole : (value[at] as number) + (whole - (value[at] as number)) * share;
  }
}

function setOthers(run: Run, value: Float64Array): void {
  const { slot, from, to, timing, first, end } = run;
  const { progress } = run.layer;
  for (let place = first; place < end; place++) {
    const start = from[place] as number;
    value[slot[place] as number] =
      start + ((to[place] as number) - start) * (progress[timing[place] as number] as number);
  }
}

function fadeOthers({ flags }: Plan, run: Run, value: Float64Array, startLeft: Float64Array): void {
  const { slot, from, to, timing, first, end } = run;
  const { progress, level, fadeFrom } = run.layer;
  for (let place = first; place < end; place++) {
    const at = slot[place] as number;
    const start = from[place] as number;
    const whole = start + ((to[place] as number) - start) * (progress[timing[place] as number] as number);
    if ((flags[at] as number) & wheel) {
      value[at] = whole;
      continue;
    }
    if (value[at] === unseen) {
      startLeft[at] = 1;
      value[at] = whole;
    }
    startLeft[at] = (startLeft[at] as number) * (1 - level);
    const under = value[at] as number;
    value[at] = under + (whole - under) * crossfadeShare(level, fadeFrom?.[at], startLeft[at] as number);
  }
}

function fadeStart(fadeFrom: Float64Array | undefined, slot: number, below: number): number {
  const captured = fadeFrom ? (fadeFrom[slot] as number) : Number.NaN;
  return Number.isNaN(captured) ? below : captured;
}
