import { createRecord } from '../../core/maps';
import { effectiveValueTiming, releaseProgress, timingProgress } from '../../cues/cue-timing';
import type { CueList, CueValue, CueValues } from '../../cues/records';
import { fixtureUnits } from '../../fixtures/fixture-units';
import type { Attribute } from '../../fixtures/records';
import type { Programmer } from '../../programmer/records';
import type { Show } from '../../show/records';
import { showIndex, type Target } from '../../show/show-index';
import { crossfadeValue, isColourMixKey, isGoboWheel, programmerRank, valueInTheDark } from '../attributes';
import type { GatheredLayers, Layer, LayerContent } from '../gather/layers';
import { resolvePaletteValue } from '../palette-values';
import type { EngineContribution, ValueMap } from '../records';
import { trackCueListValues, trackedStepValues } from '../tracking';
import { copyTargetValues, setNestedValue } from './values';

/** One value that a layer gives now. */
interface GivenValue {
  target: Target;
  key: string;
  attribute: Attribute;
  value: number;
  fromPalette: boolean;
}

type Give = (given: GivenValue) => void;
type ContentOf<Kind extends LayerContent<ValueMap>['kind']> = Extract<LayerContent<ValueMap>, { kind: Kind }>;

/**
 * The contributions of a layer. When a cue list is to remember its picture, `shown` receives it whole, also what a
 * falling fader cuts off.
 */
export function layerContributions(show: Show, layer: Layer<ValueMap>, shown?: ValueMap): EngineContribution[] {
  const contributions: EngineContribution[] = [];
  giveValues(show, layer, ({ target, key, attribute, value, fromPalette }) => {
    if (shown) setNestedValue(shown, target.id, key, value);
    if (layer.falling && !givesLight(target, key, attribute)) return;
    const contribution: EngineContribution = {
      fixtureId: target.id,
      attribute: key,
      value,
      source: layer.source,
      valueSource: layer.valueSource,
      valueGenerator: fromPalette ? 'Preset' : layer.valueGenerator,
      rank: layer.rank,
      activatedAt: layer.activatedAt,
      level: layer.level,
      faderMode: layer.faderMode,
      colourMode: layer.colourMode,
      blockLower: layer.blocksLower,
    };
    if (layer.faderMode === 'fade-to-fader') contribution.fadeFromValue = layer.fadeFrom?.[target.id]?.[key];
    contributions.push(contribution);
  });
  return contributions;
}

/**
 * What is left of a playback that is being pulled down. On fixtures without a dimmer colour is light, and that of the
 * whole fixture must not take over the cells.
 */
export function givesLight(target: Target, key: string, attribute: Attribute): boolean {
  return attribute.group === 'intensity' || (target.unit.litByColour && isColourMixKey(key));
}

/** The same picture with a share of its light. */
export function dimPicture(show: Show, values: ValueMap, share: number): ValueMap {
  const dimmed = copyTargetValues(values);
  for (const [targetId, inner] of Object.entries(dimmed)) {
    const target = showIndex(show).target(targetId);
    const isDimmed = inner.dimmer !== undefined || dimmed[target?.fixture.id ?? '']?.dimmer !== undefined;
    for (const [key, value] of Object.entries(inner)) {
      const attribute = target?.unit.definitions.get(key);
      if (!target || !attribute) continue;
      const isLight =
        attribute.group === 'intensity' || (target.unit.colourIsLight && isColourMixKey(key) && !isDimmed);
      if (!isLight) continue;
      const dark = valueInTheDark(attribute, target.unit);
      inner[key] = dark + (value - dark) * share;
    }
  }
  return dimmed;
}

function giveValues(show: Show, layer: Layer<ValueMap>, give: Give): void {
  const { content, faderMode } = layer;
  if (content.kind === 'cue') giveCue(show, layer, content, give);
  else if (content.kind === 'step') giveStep(show, content, faderMode, give);
  else if (content.kind === 'presets') givePresets(show, content, faderMode, give);
  else if (content.kind === 'release') giveRelease(show, content, give);
  else if (content.kind === 'referenced-cue') giveStored(show, content.cue.values, give);
  else giveStored(show, trackedStepValues(content.cueList, content.stepIndex), give);
}

/** Values for targets and keys that the rig does not have reach no channel: they are left out from the start. */
function forEachValue(
  show: Show,
  values: CueValues,
  visit: (target: Target, key: string, attribute: Attribute, value: CueValue) => void,
): void {
  const index = showIndex(show);
  for (const [targetId, inner] of Object.entries(values)) {
    const target = index.target(targetId);
    if (!target) continue;
    for (const [key, value] of Object.entries(inner)) {
      const attribute = target.unit.definitions.get(key);
      if (attribute) visit(target, key, attribute, value);
    }
  }
}

function giveStored(show: Show, values: CueValues, give: Give): void {
  forEachValue(show, values, (target, key, attribute, stored) => {
    const value = resolvePaletteValue(show, target.id, key, stored);
    give({ target, key, attribute, value, fromPalette: Boolean(stored.paletteId) });
  });
}

/** A cue on a playback always comes from home, with its fade-in, also where the value goes down. */
function giveCue(
  show: Show,
  { faderMode }: Layer<ValueMap>,
  { cue, raised, elapsedMs }: ContentOf<'cue'>,
  give: Give,
): void {
  forEachValue(show, cue.values, (target, key, attribute, stored) => {
    const timing = effectiveValueTiming(raised, undefined, target.id, raised.values[target.id]?.[key] ?? stored);
    const progress = timingProgress(timing, elapsedMs, false);
    const goal = resolvePaletteValue(show, target.id, key, stored);
    const value = crossfadeValue(attribute, valueInTheDark(attribute, target.unit), goal, progress, faderMode);
    give({ target, key, attribute, value, fromPalette: Boolean(stored.paletteId) });
  });
}

function giveStep(
  show: Show,
  { state, fading, start }: Pick<ContentOf<'step'>, 'state' | 'fading' | 'start'>,
  faderMode: Layer<ValueMap>['faderMode'],
  give: Give,
): void {
  const { cueList, stepIndex } = state;
  const { step, elapsedMs } = fading;
  const timed = trackedStepValues(fading.cueList, fading.stepIndex);
  const previous = start ? undefined : trackedStepValues(cueList, stepIndex - 1);
  forEachValue(show, trackedStepValues(cueList, stepIndex), (target, key, attribute, stored) => {
    const before = previous?.[target.id]?.[key];
    const from =
      start?.values[target.id]?.[key] ??
      (before ? resolvePaletteValue(show, target.id, key, before) : valueInTheDark(attribute, target.unit));
    const to = resolvePaletteValue(show, target.id, key, stored);
    const timing = effectiveValueTiming(step.cue, step, target.id, timed[target.id]?.[key] ?? stored);
    const fadesOut = attribute.group === 'intensity' && to < from;
    const progress = timingProgress(timing, elapsedMs, fadesOut);
    const value = crossfadeValue(attribute, from, to, progress, faderMode);
    give({ target, key, attribute, value, fromPalette: Boolean(stored.paletteId) });
  });
}

function givePresets(
  show: Show,
  { state, fading, start, nextIndex }: ContentOf<'presets'>,
  faderMode: Layer<ValueMap>['faderMode'],
  give: Give,
): void {
  const lights = stepLights(show, { state, fading, start }, faderMode);
  giveStored(show, trackedStepValues(state.cueList, nextIndex), (given) => {
    const { target, key, attribute } = given;
    if (attribute.group === 'intensity' || !isDark(target, lights)) return;
    // Its colour is its light: it would come on one cue early.
    if (isColourMixKey(key) && target.unit.colourIsLight) return;
    give(given);
  });
}

/** Below this a lamp counts as dark. */
const darkLimit = 0.01;

/** For each target whose light a step sets, whether it is on at this moment. */
function stepLights(
  show: Show,
  content: Pick<ContentOf<'step'>, 'state' | 'fading' | 'start'>,
  faderMode: Layer<ValueMap>['faderMode'],
): ReadonlyMap<string, boolean> {
  const { cueList, stepIndex } = content.state;
  const present = trackedStepValues(cueList, stepIndex);
  const lights = new Map<string, boolean>();
  const coloured = new Set<string>();
  const dimmed = new Set<string>();
  giveStep(show, content, faderMode, ({ target, key, attribute, value }) => {
    if (attribute.group === 'intensity') {
      const stored = present[target.id]?.[key]?.value ?? 0;
      const isOn = stored > darkLimit || value > darkLimit;
      lights.set(target.id, isOn || lights.get(target.id) === true);
    }
    if (key === 'dimmer') dimmed.add(target.id);
    if (isColourMixKey(key) && target.unit.colourIsLight) coloured.add(target.id);
  });
  for (const id of coloured) if (!dimmed.has(id)) lights.set(id, true);
  return lights;
}

/** A cell follows its whole fixture where its own light is not set; a fixture without a dimmer is as dark as its cells. */
function isDark({ id, fixture, personality, unit, isCell }: Target, lights: ReadonlyMap<string, boolean>): boolean {
  const own = lights.get(id);
  if (own) return false;
  if (isCell) return own === false || !lights.get(fixture.id);
  return unit.hasMainDimmer || fixtureUnits(personality).every(({ suffix }) => !lights.get(id + suffix));
}

function giveRelease(show: Show, content: ContentOf<'release'>, give: Give): void {
  const { elapsedMs, timed } = content;
  forEachReleased(show, content, ({ value, ...given }, progressAt) => {
    const progress = timed ? progressAt(elapsedMs) : 0;
    if (progress >= 1) return;
    const end = valueInTheDark(given.attribute, given.target.unit);
    give({ value: value + (end - value) * progress, ...given });
  });
}

/** Where the fades led that have ended since the last calculation. */
export function fadeGoals(show: Show, { layers, fadedOut }: GatheredLayers<ValueMap>): ValueMap {
  const goals: ValueMap = createRecord();
  const lead = ({ faderMode, fadeFrom, level }: Layer<ValueMap>, { target, key, attribute, value }: GivenValue) => {
    let goal = value;
    if (faderMode === 'fade-to-fader') {
      const start = fadeFrom?.[target.id]?.[key] ?? goals[target.id]?.[key] ?? attribute.homeValue;
      // A gobo wheel does not fade: it stays until something else turns it.
      if (!isGoboWheel(attribute)) goal = start + (value - start) * level;
      else if (!(level > 0)) return;
    }
    setNestedValue(goals, target.id, key, goal);
  };
  // The fast engine looks at the playbacks last, too.
  for (const layer of layers) {
    const { content } = layer;
    if (content.kind !== 'release' || !content.timed) continue;
    forEachReleased(show, content, (given, progressAt) => {
      const hasEnded = progressAt(content.elapsedMs) >= 1 && progressAt(content.elapsedBefore) < 1;
      if (hasEnded) lead(layer, { ...given, value: given.attribute.homeValue });
    });
  }
  for (const layer of fadedOut) giveValues(show, layer, (given) => lead(layer, given));
  return goals;
}

/** Goes through the values with which a release began. `progressAt` tells how far so many milliseconds bring one home. */
function forEachReleased(
  show: Show,
  { cueList, start }: ContentOf<'release'>,
  visit: (given: GivenValue, progressAt: (elapsedMs: number) => number) => void,
): void {
  const release = cueList.releaseState;
  if (!release) return;
  const tracked = trackCueListValues(cueList, release.stepIndex);
  const from = start ? start.values : storedLook(show, tracked.values);
  const releaseMs = Math.max(0, release.duration * 1000);
  for (const [targetId, values] of Object.entries(from)) {
    const target = showIndex(show).target(targetId);
    for (const [key, value] of Object.entries(values)) {
      const attribute = target?.unit.definitions.get(key);
      if (!target || !attribute) continue;
      const stored = tracked.values[targetId]?.[key];
      const fromPalette = Boolean(stored?.paletteId);
      const timing = stored && releasedTiming(cueList, tracked.origins[targetId]?.[key], targetId, stored);
      visit({ target, key, attribute, value, fromPalette }, (elapsedMs) =>
        releaseProgress(timing, elapsedMs, releaseMs),
      );
    }
  }
}

function releasedTiming(cueList: CueList, origin: number | undefined, targetId: string, stored: CueValue) {
  const cue = cueList.steps[origin ?? 0]?.cue;
  return cue && effectiveValueTiming(cue, undefined, targetId, stored);
}

function storedLook(show: Show, values: CueValues): ValueMap {
  const look: ValueMap = createRecord();
  giveStored(show, values, ({ target, key, value }) => setNestedValue(look, target.id, key, value));
  return look;
}

/** The programmer replaces colours instead of mixing with them. */
export function programmerContributions(show: Show, programmer: Programmer): EngineContribution[] {
  const index = showIndex(show);
  const contributions: EngineContribution[] = [];
  for (const [targetId, values] of Object.entries(programmer.values)) {
    const target = index.target(targetId);
    for (const [key, value] of Object.entries(values)) {
      if (!target?.unit.definitions.has(key)) continue;
      contributions.push({
        fixtureId: targetId,
        attribute: key,
        value: value.value,
        source: `Programmer (${value.source})`,
        valueSource: 'Programmer',
        valueGenerator: value.source === 'palette' ? 'Preset' : 'Direct',
        rank: programmerRank,
        activatedAt: value.updatedAt,
        level: 1,
        faderMode: 'normal',
        colourMode: 'replace',
      });
    }
  }
  return contributions;
}
