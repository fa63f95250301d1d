import { ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import type { RuntimeLevels } from '../playback/records';
import { midiFeedbackValue } from './feedback';
import {
  type MidiMessage,
  mappedControlValue,
  mappedOscValue,
  matchesMidiMessage,
  parseMidiMessage,
  readOscValue,
} from './messages';
import type { MidiMapping } from './records';

// A page that draws, collects its garbage or reads a file keeps controllers waiting. So the engine's worker hears them too,
// and moves faders by itself until the page has dealt with the same messages. What else they do is the page's business.

/** A fader that a mapping moves, and nothing else with it. */
export interface MappedFader {
  mapping: MidiMapping;
  playbackId: string;
}

export type ControllerMessage =
  { address: string; args: readonly unknown[] } | { inputId: string; bytes: Iterable<number> };

/** So long a controller may take to say back where its motor was sent. */
const ECHO_MS = 200;

export class FadersAhead {
  faders: readonly MappedFader[] = [];
  /** Counts the messages that have moved something. */
  heard = 0;
  /** What the page has not dealt with yet, with the number of the last message. */
  private readonly moved = new Map<string, { level: number; heard: number }>();
  /** Where the page has had the faders lately. */
  private readonly shown = new Map<string, { level: number; until: number }[]>();

  /** False when the page alone has to do with it. */
  hear(message: ControllerMessage, levels: RuntimeLevels, now: number): boolean {
    const before = this.heard;
    for (const { playbackId, value } of this.valuesOf(message, now)) {
      // A fader that leaves zero starts its playback, and one that comes there may end it.
      if (!(value > 0 && (ownValue(levels, playbackId)?.fader ?? 0) > 0)) continue;
      this.heard += 1;
      this.moved.set(playbackId, { level: value, heard: this.heard });
    }
    return this.heard > before;
  }

  /** Whether the page has yet to hear something. */
  get isAhead(): boolean {
    return this.moved.size > 0;
  }

  /** The page has dealt with so many of them. */
  forget(heard: number): void {
    for (const [id, moved] of this.moved) if (moved.heard <= heard) this.moved.delete(id);
  }

  /** The page's levels, with what it has yet to hear. */
  over(levels: RuntimeLevels): RuntimeLevels {
    if (this.moved.size === 0) return levels;
    const next = { ...levels };
    for (const [id, { level }] of this.moved) {
      const live = ownValue(levels, id);
      if (live?.fader) next[id] = { ...live, fader: level };
      else this.moved.delete(id);
    }
    return next;
  }

  /** Notes where the page has the faders that have motors. */
  show(levels: RuntimeLevels, now: number): void {
    for (const { mapping, playbackId } of this.faders) {
      if (!hasMotor(mapping)) continue;
      const level = ownValue(levels, playbackId)?.fader;
      const shown = this.shown.get(playbackId) ?? [];
      const last = shown.at(-1);
      if (level === undefined || level === last?.level) continue;
      if (last) last.until = now + ECHO_MS;
      this.shown.set(playbackId, [
        ...shown.filter(({ until }) => until > now),
        { level, until: Number.POSITIVE_INFINITY },
      ]);
    }
  }

  private valuesOf(message: ControllerMessage, now: number): { playbackId: string; value: number }[] {
    if ('address' in message) {
      const said = readOscValue(message.args);
      return this.faders.flatMap(({ mapping, playbackId }) =>
        said !== undefined && mapping.source === 'osc' && mapping.oscAddress === message.address
          ? { playbackId, value: clampPercent(mappedOscValue(mapping, said).value) }
          : [],
      );
    }
    const said = parseMidiMessage(message.bytes);
    return this.faders.flatMap(({ mapping, playbackId }) => {
      if (!said || !matchesMidiMessage(mapping, message.inputId, said)) return [];
      return this.isEcho(mapping, playbackId, said, now)
        ? []
        : { playbackId, value: clampPercent(mappedControlValue(mapping, said)) };
    });
  }

  /** It may be the motor that says so. The page knows; but no motor runs while a hand is on the fader. */
  private isEcho(mapping: MidiMapping, playbackId: string, { rawValue }: MidiMessage, now: number): boolean {
    if (!hasMotor(mapping) || this.moved.has(playbackId)) return false;
    const shown = this.shown.get(playbackId) ?? [];
    return shown.some(({ level, until }) => until > now && midiFeedbackValue(mapping, level) === rawValue);
  }
}

const hasMotor = ({ source, feedbackEnabled }: MidiMapping) => source !== 'osc' && feedbackEnabled;
