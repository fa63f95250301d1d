// Effects whose curves the operator draws: tracks of keyframes over one cycle.

import { memoised } from '../core/identity';
import { createRecord, isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { asList, asObject, finiteOr, textOr } from '../core/read';
import type { CustomEffect, CustomEffectTrack, EffectInstance, EffectOutput, EffectTarget } from '../records/effects';
import { effectFixtureSlot, normaliseEffectDirection, type Slot, slotPhase } from './distribution';
import {
  colourTrack,
  defaultKeyframes,
  keyframeSegmentAt,
  normaliseKeyframe,
  segmentColour,
  segmentValue,
} from './keyframes';
import { cycleFraction } from './shaping';
import { effectBpm } from './tempo';

/**
 * Goes through the track normaliser with nothing stored, so the default has the shape of a read
 * record: one dimmer track, `custom-track-1`, with the default keyframes.
 */
export function createDefaultCustomEffect(): CustomEffect {
  return { duration: 2, durationUnit: 'seconds', attributes: [normaliseCustomTrack(undefined, 0)] };
}

/**
 * Accepts anything, so a damaged record still gives a timeline that plays. The floor of 0.01 keeps
 * a stored duration of 0 or less from making a cycle of no length, by which the renderer would
 * divide. A record without tracks gets the default one.
 */
export function normaliseCustomEffect(stored: unknown): CustomEffect {
  const fields = asObject(stored);
  const tracks = asList(fields.attributes);
  return {
    duration: isFiniteNumber(fields.duration) ? Math.max(0.01, fields.duration) : 2,
    durationUnit: fields.durationUnit === 'beats' ? 'beats' : 'seconds',
    attributes: tracks.length > 0 ? tracks.map(normaliseCustomTrack) : [normaliseCustomTrack(undefined, 0)],
  };
}

export function normaliseCustomTrack(stored: unknown, place: number): CustomEffectTrack {
  const fields = asObject(stored);
  const attribute = textOr(fields.attribute, 'dimmer');
  // A curve needs two ends, so a list with fewer than two keyframes is replaced as a whole by the
  // default curve. The sort at the end works on the new array from map and leaves the stored list
  // as it was.
  const keyframes = asList(fields.keyframes);
  const scope = fields.distributionScope;
  const track: CustomEffectTrack = {
    id: textOr(fields.id, `custom-track-${place + 1}`),
    attribute,
    keyframes: (keyframes.length >= 2 ? keyframes : defaultKeyframes(attribute))
      .map((keyframe, index) => normaliseKeyframe(keyframe, index, attribute))
      .sort((a, b) => a.position - b.position),
    phase: finiteOr(fields.phase, 0),
    spread: isFiniteNumber(fields.spread) ? Math.max(0, fields.spread) : 360,
    direction: normaliseEffectDirection(fields.direction),
  };
  // Left off when the stored scope is neither of the two, because a missing scope is what makes
  // the track follow the scope of its effect.
  if (scope === 'fixture' || scope === 'emitter') track.distributionScope = scope;
  return track;
}

const normalised = memoised<object, CustomEffect>(normaliseCustomEffect);

/** The timeline as it plays; the same object for the same record, since every frame asks for it. */
export function cachedCustomEffect(stored: unknown): CustomEffect {
  // The cache is keyed by the record itself; what isn't a record is normalised afresh at each
  // call.
  return isRecord(stored) ? normalised(stored) : normaliseCustomEffect(stored);
}

/** Seconds that one cycle takes at speed 1. */
export function customEffectSeconds(
  effect: Pick<EffectInstance, 'parameters' | 'bpm' | 'syncMode' | 'tapDivision'>,
): number {
  const { duration, durationUnit } = cachedCustomEffect(effect.parameters.customEffect);
  // Beats become seconds through the tempo: 2 beats at 120 beats per minute take 2 * 60 / 120 = 1
  // second.
  return durationUnit === 'beats' ? (duration * 60) / effectBpm(effect) : duration;
}

/** Where the targets' fixtures stand among the fixtures, in the order in which the cycle reaches them. */
interface FixturePlaces {
  /** For each target. */
  places: number[];
  fixtureCount: number;
}

/**
 * Numbers the fixtures by their first appearance. Targets with the fixture indexes 7, 7, 3 get the
 * places 0, 0, 1 and a count of 2. The size is read before the fixture is added, so a new one
 * takes the next free number.
 */
function fixturePlaces(targets: readonly EffectTarget[]): FixturePlaces {
  const placeOfFixture = new Map<number, number>();
  const places = targets.map(({ fixtureIndex }) => {
    const place = placeOfFixture.get(fixtureIndex) ?? placeOfFixture.size;
    placeOfFixture.set(fixtureIndex, place);
    return place;
  });
  return { places, fixtureCount: placeOfFixture.size };
}

/** The slot of the target at a place. Spread over fixtures, all cells of a fixture share one. */
function customTrackSlot(
  effect: Pick<EffectInstance, 'distributionScope'>,
  track: CustomEffectTrack,
  place: number,
  fixtures: FixturePlaces,
): Slot {
  // The scope of the track wins over that of the effect. With no targets at all there is no place
  // to look up, and the slot falls back to the place itself.
  return (track.distributionScope ?? effect.distributionScope) === 'emitter'
    ? { index: place, total: fixtures.places.length }
    : { index: fixtures.places[place] ?? place, total: fixtures.fixtureCount };
}

/** Cycles by which a slot is shifted, the phase included. */
function customTrackPhase(
  effect: Pick<EffectInstance, 'parameters'>,
  track: CustomEffectTrack,
  slot: Slot,
  phase = track.phase,
): number {
  // Blocks, groups and wings merge slots first; the spread is then divided among those that
  // remain.
  const shared = effectFixtureSlot(slot.index, slot.total, effect.parameters);
  return slotPhase(shared, phase, track.spread, track.direction);
}

/** Cycles by which each slot of a finite run starts after the first. */
export function customTrackStagger(
  effect: Pick<EffectInstance, 'parameters'>,
  track: CustomEffectTrack,
  total: number,
): number[] {
  const phases = Array.from({ length: total }, (_, index) => customTrackPhase(effect, track, { index, total }, 0));
  // A reverse track has negative phases. Four slots over 360 degrees give 0, -0.25, -0.5, -0.75;
  // less the smallest, the starts are 0.75, 0.5, 0.25, 0, so the last slot begins and none starts
  // before the effect.
  const first = phases.reduce((least, phase) => Math.min(least, phase), Number.POSITIVE_INFINITY);
  return phases.map((phase) => phase - first);
}

/** The targets come in the order in which the cycle passes them. */
export function renderCustomEffect(
  effect: EffectInstance,
  targets: readonly EffectTarget[],
  elapsed: number,
  phaseOffset: number,
): EffectOutput {
  const { speed } = effect.parameters;
  const cycleSeconds = customEffectSeconds(effect);
  const finite = effect.runMode !== 'infinite';
  const runs = effect.runMode === 'count' ? Math.max(1, effect.runCount) : 1;
  // Counts the cycles forwards even at a negative speed, since the test for start and end below
  // needs a number that grows with time.
  const runCycles = (elapsed * Math.abs(speed)) / cycleSeconds;
  const cycles = (elapsed * speed) / cycleSeconds + phaseOffset;
  const fixtures = fixturePlaces(targets);
  const output: EffectOutput = new Map();

  for (const track of cachedCustomEffect(effect.parameters.customEffect).attributes) {
    const phase = track.phase / 360;
    // The total is the same for each target of a track, so the first place is enough to get it.
    const total = customTrackSlot(effect, track, 0, fixtures).total;
    const stagger = finite ? customTrackStagger(effect, track, total) : [];
    for (const [place, target] of targets.entries()) {
      const slot = customTrackSlot(effect, track, place, fixtures);
      let position: number;
      if (finite) {
        const local = runCycles - (stagger[slot.index] ?? 0);
        // With a stagger of 0.25 and one run, a target plays while runCycles goes from 0.25 up to,
        // but not including, 1.25. Outside that span the track writes nothing for it.
        if (local < 0 || local >= runs) continue;
        position = local * (speed < 0 ? -1 : 1) + phaseOffset + phase;
      } else {
        // The phase of the slot includes that of the track. Taking it out leaves the share of the
        // spread, which lags: at cycle 1 with a phase of 90 degrees and a share of 0.25, the
        // position is 1 + 0.25 - 0.25 = 1.
        position = cycles + phase - (customTrackPhase(effect, track, slot) - phase);
      }
      const segment = keyframeSegmentAt(track, cycleFraction(position));
      // Tracks add their keys to one record per target; a later track for the same attribute
      // overwrites the earlier one.
      const values = output.get(target.id) ?? createRecord<number>();
      if (track.attribute === colourTrack) Object.assign(values, segmentColour(segment));
      else values[track.attribute] = segmentValue(segment, track.attribute);
      output.set(target.id, values);
    }
  }
  return output;
}
