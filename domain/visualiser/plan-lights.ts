/*
 * Keeps the look of each lamp on a plan and works it out again only when its DMX bytes or its
 * fixture record changed. `read` compares the frames with the bytes stored per lamp and replaces
 * the lights that differ; `light` hands out the last result without computing. Changed records are
 * recognised by object identity, so an edit made inside the same fixture or personalities object
 * goes unnoticed.
 */
import { hexToRgbPercent } from '../core/colour';
import { type DmxSpan, fixtureSpans } from '../fixtures/break-address';
import type { DmxFrame } from '../records/light';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { fixturePersonality } from '../show/show-index';
import { computeFixtureDisplayColour } from './display-colour';
import { fixtureGelColour, fixtureIntensityScale } from './visualiser-settings';

/** What a lamp looks like on the plan. */
export interface PlanLight {
  /** "r, g, b" as if it were at full: for "rgb(...)", and for "rgba(...)" with a level of its own. */
  colour: string;
  /** 0..1. */
  level: number;
}

interface Known {
  fixture: Fixture;
  spans: readonly DmxSpan[];
  /** The channels as they were last read, one span after the other. */
  bytes: Uint8Array;
  light: PlanLight;
}

const dark: PlanLight = { colour: '255, 255, 255', level: 0 };

/** The lights of a plan. With thousands of lamps patched, only those whose channels changed are read again. */
export class PlanLights {
  private readonly known = new Map<string, Known>();
  private personalities: Show['personalities'] | undefined;

  light(fixtureId: string): PlanLight {
    return this.known.get(fixtureId)?.light ?? dark;
  }

  /** Answers whether any of these lamps looks different now. */
  read(show: Show, fixtures: readonly Fixture[], frames: ReadonlyMap<number, DmxFrame>): boolean {
    // Spans depend on the lamp's type, so new personalities make every entry stale. More entries
    // than patched fixtures means that some belong to lamps that are gone.
    if (show.personalities !== this.personalities || this.known.size > show.fixtures.length) this.known.clear();
    this.personalities = show.personalities;
    let changed = false;
    for (const fixture of fixtures) {
      let entry = this.known.get(fixture.id);
      const isOld = entry?.fixture === fixture;
      // The former light is carried over, so that an edited fixture that looks the same does not
      // count as a change.
      if (!isOld) entry = this.enter(show, fixture, entry?.light);
      // The copy has to come first: a new entry needs its bytes filled too. A new lamp goes on
      // even if all its bytes are 0, as its light has not been computed yet.
      if (!entry || (!copyBytes(entry, frames) && isOld)) continue;
      const light = lightOf(show, fixture, frames);
      if (light.colour === entry.light.colour && light.level === entry.light.level) continue;
      entry.light = light;
      changed = true;
    }
    return changed;
  }

  private enter(show: Show, fixture: Fixture, light = dark): Known {
    const spans = fixtureSpans(fixture, fixturePersonality(show, fixture));
    // Both ends belong to the span: 5 to 8 takes 4 bytes. A span that ends before its start takes
    // none, as in the loop of `copyBytes`.
    const size = spans.reduce((sum, { start, end }) => sum + Math.max(0, end - start + 1), 0);
    const entry = { fixture, spans, bytes: new Uint8Array(size), light };
    this.known.set(fixture.id, entry);
    return entry;
  }
}

/**
 * Does not stop at the first difference, or the rest of the copy would stay old and report a
 * change again next time. A universe without a frame reads as zeros.
 */
function copyBytes({ spans, bytes }: Known, frames: ReadonlyMap<number, DmxFrame>): boolean {
  let place = 0;
  let changed = false;
  for (const { universe, start, end } of spans) {
    const channels = frames.get(universe)?.channels;
    for (let address = start; address <= end; address++) {
      const byte = channels?.[address - 1] ?? 0;
      if (bytes[place] !== byte) {
        bytes[place] = byte;
        changed = true;
      }
      place++;
    }
  }
  return changed;
}

function lightOf(show: Show, fixture: Fixture, frames: ReadonlyMap<number, DmxFrame>): PlanLight {
  const { colour, intensity } = computeFixtureDisplayColour(show, frames, fixture);
  // Every dark lamp shares one light, so a change of colour behind a closed dimmer is no change on
  // the plan.
  if (intensity === 0) return dark;
  const gel = fixtureGelColour(fixture, '');
  // "rgb(255, 0, 0)" becomes "255, 0, 0"; `throughGel` splits at the same comma and space.
  const light = colour.slice('rgb('.length, -1);
  return {
    colour: gel ? throughGel(light, gel) : light,
    level: Math.min(1, fixtureIntensityScale(fixture, intensity) / 100),
  };
}

function throughGel(light: string, gel: string): string {
  const { red, green, blue } = hexToRgbPercent(gel);
  const filter = [red, green, blue];
  // Each byte is scaled by the gel's percentage for that colour: 200 through 50 % leaves 100.
  return light
    .split(', ')
    .map((byte, channel) => Math.round((Number(byte) * (filter[channel] ?? 100)) / 100))
    .join(', ');
}
