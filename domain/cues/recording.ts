// What a recording takes from the programmer and the stage, and how it joins a cue that is already there.

import { copyRecord, createRecord, groupBy, ownValue } from '../core/maps';
import { mergeEffects } from '../effects/snapshots';
import { findAttributeByKey, isColourMixKey } from '../fixtures/attributes';
import { fixtureBreakAddress } from '../fixtures/break-address';
import { fixtureUnits } from '../fixtures/fixture-units';
import { dmxBreakOf, sharedChannels } from '../fixtures/shared-channels';
import { isUntouchedLocate } from '../programmer/locate';
import { removeRivals } from '../programmer/values';
import type { Cue, CueValue, CueValues, PlaybackReference, RecordMode } from '../records/cues';
import type { Attribute, Personality } from '../records/fixture-types';
import type { ChannelSource, DmxFrame, ValueMap } from '../records/light';
import type { Fixture } from '../records/patch';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { baseFixtureId, byId } from '../show/show-index';
import { createCueValue, programmerCueValues } from './factories';
import { storedLevel } from './stored-level';

export const recordModeDescriptions: Readonly<Record<RecordMode, string>> = {
  channel: 'Save only attributes changed in the programmer, excluding untouched Locate values.',
  fixture: 'Save every attribute for fixtures that are selected or changed in the programmer.',
  stage: 'Save every attribute for fixtures whose live dimmer is above zero.',
};

export interface RecordSource {
  mode: RecordMode;
  fixtures: readonly Fixture[];
  personalities: readonly Personality[];
  programmer: Pick<Programmer, 'values' | 'blind'>;
  /** The live values as they leave the console. */
  activeSources: ValueMap;
  /**
   * The live values before invert, limits and other options of the fixture, with pan and tilt before effects. These are
   * what a cue must hold, since all that is applied again when it plays.
   */
  valuesBeforeOptions?: ValueMap;
  /** What the cue gives that is recorded over, while it is on stage. */
  given?: CueValues;
  /** The latest output: it tells which of several attributes on one channel is on stage. */
  frames?: readonly DmxFrame[];
}

export function collectRecordValues(source: RecordSource): CueValues {
  const { mode, fixtures, personalities, programmer, activeSources } = source;
  const hand = programmerCueValues(programmer, (entry) => !isUntouchedLocate(entry));
  if (mode === 'channel') return hand;

  const held = groupBy(Object.keys(programmer.values), baseFixtureId);
  const live = groupBy(Object.keys(activeSources), baseFixtureId);
  const types = byId(personalities);
  const values: CueValues = createRecord();
  for (const fixture of fixtures) {
    const personality = types.get(fixture.personalityId);
    if (!personality) continue;
    const liveTargets = live.get(fixture.id) ?? [];
    const isTaken =
      mode === 'fixture'
        ? fixture.selected || held.has(fixture.id)
        : [...cellTargets(fixture, personality), ...liveTargets].some((id) => isLit(activeSources, id));
    // A blind programmer is not on stage.
    const heldTargets = mode === 'stage' && programmer.blind ? [] : (held.get(fixture.id) ?? []);
    if (!isTaken) {
      // Whoever holds a lamp at 0 wants it dark in the cue, whatever earlier cues have lit.
      for (const id of heldTargets) if (hand[id]) values[id] = hand[id];
      continue;
    }
    recordWholeFixtureValues(source, fixture, personality, [...heldTargets, ...liveTargets], values);
  }
  return values;
}

function isLit(activeSources: ValueMap, targetId: string): boolean {
  return (ownValue(ownValue(activeSources, targetId), 'dimmer') ?? 0) > 0;
}

function cellTargets(fixture: Fixture, personality: Personality): string[] {
  const segments = personality.segments ?? [];
  return segments.length === 0 ? [fixture.id] : segments.map((segment) => `${fixture.id}.${segment.id}`);
}

function recordWholeFixtureValues(
  source: RecordSource,
  fixture: Fixture,
  personality: Personality,
  knownTargets: string[],
  values: CueValues,
): void {
  for (const targetId of new Set([...cellTargets(fixture, personality), ...knownTargets])) {
    const recorded = recordTarget(source, fixture, personality, targetId);
    if (Object.keys(recorded).length > 0) values[targetId] = recorded;
  }
}

function recordTarget(
  source: RecordSource,
  fixture: Fixture,
  personality: Personality,
  targetId: string,
): Record<string, CueValue> {
  const { mode, programmer, activeSources, valuesBeforeOptions, given = {} } = source;
  const units = fixtureUnits(personality);
  const unit = units.find(({ suffix }) => fixture.id + suffix === targetId) ?? units[0];
  const attributes = unit?.attributes ?? [];
  const live = ownValue(activeSources, targetId);
  const before = ownValue(valuesBeforeOptions, targetId);
  const held = mode === 'stage' && programmer.blind ? undefined : ownValue(programmer.values, targetId);
  const home = new Map(attributes.map((attribute) => [attribute.key, attribute.homeValue]));
  const left = hiddenKeys(source, fixture, attributes, held);

  const values = createRecord<CueValue>();
  for (const key of new Set([...home.keys(), ...Object.keys(live ?? {}), ...Object.keys(held ?? {})])) {
    if (left.has(key)) continue;
    const entry = ownValue(held, key);
    const onStage = ownValue(before, key) ?? ownValue(live, key);
    // The highest level wins: a lower one can't be seen before it is in the cue that keeps the lamp up.
    const isKeptUp = key === 'dimmer' && entry !== undefined && entry.value < (storedLevel(given, targetId) ?? 0);
    // Blind work is not on the stage yet either, but it is what the operator means to record.
    const value =
      (programmer.blind || isKeptUp ? (entry?.value ?? onStage) : (onStage ?? entry?.value)) ?? home.get(key);
    if (value !== undefined) values[key] = createCueValue(value, entry?.paletteId);
  }
  // Where colour alone makes light, a lamp that is dark now would come on with the cue: in white, where it filters.
  const isLitByColour = unit?.needsVirtualDimmer && !findAttributeByKey(personality, 'dimmer');
  const isLit = values.dimmer || Object.keys(held ?? {}).some((key) => isColourMixKey(key));
  if (isLitByColour && !isLit) values.dimmer = createCueValue(0, undefined);
  return values;
}

/**
 * Of several attributes on one channel only one can play; recording them all would bring back the first. Kept is the one
 * that the programmer holds, else the one on stage.
 */
function hiddenKeys(
  { mode, frames }: RecordSource,
  fixture: Fixture,
  attributes: readonly Attribute[],
  held: Programmer['values'][string] | undefined,
): Set<string> {
  const hidden = new Set<string>();
  for (const group of sharedChannels(attributes)) {
    const [first] = group;
    if (!first || group.length < 2) continue;
    const chosen = mode === 'fixture' && held ? group.find(({ key }) => Object.hasOwn(held, key)) : undefined;
    if (!chosen && !frames) continue;
    const onStage = frames && channelSource(frames, fixture, first)?.attribute;
    const kept = chosen ?? group.find(({ key }) => key === onStage) ?? first;
    for (const { key } of group) if (key !== kept.key) hidden.add(key);
  }
  return hidden;
}

function channelSource(frames: readonly DmxFrame[], fixture: Fixture, attribute: Attribute): ChannelSource | undefined {
  const start = fixtureBreakAddress(fixture, dmxBreakOf(attribute));
  if (!start) return undefined;
  const frame = frames.find(({ universe }) => universe === start.universe);
  return frame?.sources[start.address + attribute.channel - 1];
}

/** The existing cue with the recording in it. "merge" keeps what the recording does not touch. */
export function mergeCueRecording(show: Show, existing: Cue, recorded: Cue, mode: 'merge' | 'replace'): Cue {
  const { pixelMapper, playbackReferences, ...cue } = existing;
  const replaces = mode === 'replace';
  const look = recorded.pixelMapper ?? (replaces ? undefined : pixelMapper);
  const references = replaces
    ? recorded.playbackReferences
    : mergeReferences(playbackReferences, recorded.playbackReferences);
  return {
    ...cue,
    recordMode: replaces ? recorded.recordMode : existing.recordMode,
    values: replaces ? copyRecord(recorded.values) : mergeValues(show, existing.values, recorded.values),
    effects: replaces ? [...(recorded.effects ?? [])] : mergeEffects(existing.effects, recorded.effects),
    ...(look && { pixelMapper: look }),
    ...(references && { playbackReferences: references }),
  };
}

/** What was stored on a channel that the recording uses for another attribute goes, or it would go on playing there. */
export function mergeValues(show: Show, existing: CueValues, recorded: CueValues): CueValues {
  const values = copyRecord(existing);
  for (const [targetId, attributes] of Object.entries(recorded)) {
    const target = copyRecord(values[targetId]);
    removeRivals(show, targetId, target, attributes);
    values[targetId] = Object.assign(target, attributes);
  }
  return values;
}

function mergeReferences(
  existing: PlaybackReference[] = [],
  recorded: PlaybackReference[] = [],
): PlaybackReference[] | undefined {
  const merged = new Map([...existing, ...recorded].map((reference) => [reference.playbackId, reference]));
  return merged.size > 0 ? [...merged.values()] : undefined;
}
