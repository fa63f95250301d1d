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
