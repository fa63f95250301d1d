import type { Personality } from '../fixtures/records';
import { fixtureBreakAddress } from '../patch/break-address';
import type { Fixture } from '../patch/records';
import type { FixtureMacroOutput } from '../programmer/records';
import type { FixtureMacro, FixtureMacroValue } from './records';

type Addressed = Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>;

/** One step of a macro as the bytes that it puts on the wire. */
export interface FixtureMacroBytes {
  /** Milliseconds. */
  duration: number;
  values: FixtureMacroOutput['values'];
}

/** The timed sequences that the maker of the fixture defined. */
export function personalityFixtureMacros(personality: Pick<Personality, 'metadata'> | undefined): FixtureMacro[] {
  const macros: unknown = personality?.metadata?.fixtureMacros;
  return Array.isArray(macros) ? macros : [];
}

/** Names a channel of a type by its bytes in a DMX break. */
export const channelPlace = (dmxBreak: number, offsets: readonly number[]) => `${dmxBreak}:${offsets}`;

/** For a type whose channels were moved: the macros go on to control the same parts of the lamp. */
export function moveFixtureMacros(
  macros: readonly FixtureMacro[],
  moved: ReadonlyMap<string, readonly number[]>,
): FixtureMacro[] {
  const highest = (bytes: number) => 256 ** bytes - 1;
  const move = (own: FixtureMacroValue): FixtureMacroValue => {
    const offsets = moved.get(channelPlace(own.break, own.offsets));
    if (!offsets) return own;
    const value = Math.floor((own.value * highest(offsets.length)) / highest(own.bytes));
    return { ...own, offsets: [...offsets], value, bytes: offsets.length };
  };
  return macros.map((macro) => ({
    ...macro,
    steps: macro.steps.map((step) => ({ ...step, values: step.values.map(move) })),
  }));
}

const longestStep = 86_400;

/** All steps, so that a macro that can't be played to its end is not begun. Fails with a sentence for the operator. */
export function fixtureMacroSteps(fixture: Addressed, { steps }: FixtureMacro): FixtureMacroBytes[] {
  if (steps.length === 0 || !steps.every(({ duration }) => duration >= 0 && duration <= longestStep)) {
    throw new Error('This macro needs valid step durations between 0 and 86400 seconds.');
  }
  return steps.map(({ duration, values }) => ({
    duration: 1000 * duration,
    values: values.flatMap((value) => bytesOf(fixture, value)),
  }));
}

function bytesOf(fixture: Addressed, { offsets, break: dmxBreak, value, bytes }: FixtureMacroValue) {
  const start = fixtureBreakAddress(fixture, dmxBreak);
  if (!start || offsets.length === 0) throw new Error(`Patch DMX break ${dmxBreak} before running this macro.`);
  if (!Number.isInteger(value) || value < 0 || value >= 256 ** bytes) {
    throw new Error('The fixture macro contains an invalid DMX value.');
  }
  return offsets.map((offset, place) => {
    if (!Number.isInteger(offset) || offset < 1 || start.address + offset - 1 > 512) {
      throw new Error('The macro extends beyond the patched DMX universe.');
    }
    return { break: dmxBreak, offset, value: Math.floor(value / 256 ** (offsets.length - place - 1)) % 256 };
  });
}
