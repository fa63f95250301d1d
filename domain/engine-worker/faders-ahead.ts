import { midiFeedbackValue } from '../control/feedback';
import {
  type MidiMessage,
  mappedControlValue,
  mappedOscValue,
  matchesMidiMessage,
  parseMidiMessage,
  readOscValue,
} from '../control/messages';
import { ownValue } from '../core/maps';
import { clampPercent } from '../core/numbers';
import type { MidiMapping } from '../records/control';
import type { RuntimeLevels } from '../records/playback';

// A page that draws, collects its garbage or reads a file keeps controllers waiting. So the engine's worker hears them too,
// and moves faders by itself until the page has dealt with the same messages. What else they do is the page's business.

/** A fader that a mapping moves, and nothing else with it. */
export interface MappedFader {
  mapping: MidiMapping;
  /** Empty for what turns the page: then only the window's own page knows which playbacks the faders have. */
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
  /** What the page has not dealt with yet, with the number of the last message and the mapping that it came by. */
  private readonly moved = new Map<string, { level: number; heard: number; mapping: MidiMapping }>();
  /** The number of the last message that turned the page, until that has been dealt with. */
  private turned = 0;
  /** Where the page has had the faders lately. */
  private readonly left = new Map<string, { level: number; until: number }[]>();

  /** False when the page alone has to do with it. */
  hear(message: ControllerMessage, levels: RuntimeLevels, now: number): boolean {
    const before = this.heard;
    for (const { mapping, playbackId, value } of this.valuesOf(message, levels, now)) {
      if (!playbackId) {
        this.heard += 1;
        this.turned = this.heard;
      }
      // A fader that leaves zero starts its playback, and one that comes there may end it.
      if (this.turned > 0 || !(value > 0 && faderLevel(levels, playbackId) > 0)) continue;
      this.heard += 1;
      this.moved.set(playbackId, { level: value, heard: this.heard, mapping });
    }
    return this.heard > before;
  }

  /** Whether the page has yet to hear something. */
  get isAhead(): boolean {
    return this.moved.size > 0 || this.turned > 0;
  }

  /** The page has dealt with so many of them. */
  forget(heard: number): void {
    if (this.turned <= heard) this.turned = 0;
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

  /** Notes from where the page moves the faders that have motors. */
  follow(before: RuntimeLevels, levels: RuntimeLevels, now: number): void {
    for (const { mapping, playbackId } of this.faders) {
      const level = faderLevel(before, playbackId);
      if (!hasMotor(mapping) || level === faderLevel(levels, playbackId)) continue;
      const left = this.left.get(playbackId) ?? [];
      this.left.set(playbackId, [...left.filter(({ until }) => until > now), { level, until: now + ECHO_MS }]);
    }
  }

  private valuesOf(
    message: ControllerMessage,
    levels: RuntimeLevels,
    now: number,
  ): (MappedFader & { value: number })[] {
    if ('address' in message) {
      const said = readOscValue(message.args);
      return this.faders.flatMap(({ mapping, playbackId }) =>
        said !== undefined && mapping.source === 'osc' && mapping.oscAddress === message.address
          ? { mapping, playbackId, value: clampPercent(mappedOscValue(mapping, said).value) }
          : [],
      );
    }
    const said = parseMidiMessage(message.bytes);
    return this.faders.flatMap((fader) => {
      const { mapping, playbackId } = fader;
      if (!said || !matchesMidiMessage(mapping, message.inputId, said)) return [];
      return this.isEcho(fader, said, faderLevel(levels, playbackId), now)
        ? []
        : { mapping, playbackId, value: clampPercent(mappedControlValue(mapping, said)) };
    });
  }

  /**
   * It may be the motor that says so, on its way after the page, or after a hand on another controller. The page knows; but
   * no motor runs while a hand is on its own fader.
   */
  private isEcho({ mapping, playbackId }: MappedFader, { rawValue }: MidiMessage, level: number, now: number): boolean {
    const moved = this.moved.get(playbackId);
    if (!hasMotor(mapping) || moved?.mapping.id === mapping.id) return false;
    const left = this.left.get(playbackId)?.filter(({ until }) => until > now) ?? [];
    const places = [level, moved?.level ?? level, ...left.map((each) => each.level)];
    const values = places.map((each) => midiFeedbackValue(mapping, each));
    return rawValue >= Math.min(...values) && rawValue <= Math.max(...values);
  }
}

const faderLevel = (levels: RuntimeLevels, playbackId: string) => ownValue(levels, playbackId)?.fader ?? 0;

const hasMotor = ({ source, feedbackEnabled }: MidiMapping) => source !== 'osc' && feedbackEnabled;
