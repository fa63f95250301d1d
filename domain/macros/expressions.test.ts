/*
 * Pins down the expression language, the resolving of values inside action inputs, and the reading
 * of JSON with bare references. The cases share one environment that nothing here changes, so each
 * expected number can be worked out from it.
 */
import { describe, expect, it } from 'vitest';
import { evaluateMacroExpression, type MacroEnvironment } from './expressions';
import { parseMacroJson } from './references';
import { resolveMacroInput, resolveMacroValue, resolveMacroValueTree } from './values';

const environment: MacroEnvironment = {
  state: { show: { name: 'Tour', cues: ['a', 'b'] } },
  params: {},
  vars: { level: 30 },
  loop: { index: 2 },
};

describe('macro expressions', () => {
  // The rows cover precedence, left-to-right subtraction, strict equality, joining of text and
  // lookups that must find nothing. The one with three calls adds 3 + 15 - 2 = 16, since
  // Math.round takes -2.5 up to -2.
  it.each<[string, unknown]>([
    ['1 + 2 * 3', 7],
    ['(1 + 2) * 3', 9],
    ['10 - 2 - 3', 5],
    ['2 * -3 + 7 % 3', -5],
    ["'Cue ' + 5", 'Cue 5'],
    ["'a' + $nothing", 'a'],
    ["1 == '1'", false],
    ["'2' > 1 && !false", true],
    ['$level * 2 + vars.level', 90],
    ['$state.show.cues.length + $loop.index', 4],
    ['$state.show.cues.1', undefined],
    ['state.show.cues.1', 'b'],
    ['[1, 1e3, .5]', [1, 1000, 0.5]],
    ['clamp(5, 0, 3) + lerp(10, 20, 0.5) + round(-2.5)', 16],
    ['"say \\"hi\\"\\n"', 'say "hi"\n'],
    ['$constructor', undefined],
    ['$state.__proto__', undefined],
  ])('%s', (expression, value) => expect(evaluateMacroExpression(expression, environment)).toEqual(value));

  it.each([
    ['', 'Expected a value in macro expression'],
    ['1 2', 'Unexpected trailing content in macro expression'],
    ['abs(-3', "Missing ')' after abs"],
    ['(1', "Missing ')' in macro expression"],
    ['[1', "Missing ']' in macro expression"],
    ['a = 1', "Unsupported token '=' in macro expression"],
    ["'open", 'Unterminated string in macro expression'],
    ['false && foo(1)', 'Unknown macro expression function foo'],
    ['constructor(1)', 'Unknown macro expression function constructor'],
    ['level * 2', 'Macro expression value is not a finite number'],
    ["abs('x')", 'Macro expression argument to abs is not a finite number'],
  ])('%s fails', (expression, message) => {
    // The call is wrapped in a function so that expect can catch the error; a text given to
    // toThrow only has to occur within the message.
    expect(() => evaluateMacroExpression(expression, environment)).toThrow(message);
  });
});

describe('macro values', () => {
  it('change the current value', () => {
    const relative = (operation: string, value: number, current?: unknown) =>
      resolveMacroValue({ mode: 'relative', operation, value }, current, environment);
    // 50 raised by 10 percent is 55, half of 50 is 25, and the text '7' counts as a number, so
    // adding 5 gives 12.
    expect([relative('percent', 10, 50), relative('multiply', 0.5, 50), relative('add', 5, '7')]).toEqual([55, 25, 12]);
    expect(() => relative('add', 1)).toThrow('Macro expression relative-value base is not a finite number');
    expect(resolveMacroValueTree({ a: ['$current', { mode: 'absolute', value: 1 }] }, 9, environment)).toEqual({
      a: [9, 1],
    });
  });

  it('wait for their target where they depend on it', () => {
    const later = { mode: 'calculated', expression: 'current + 10' };
    // What reads current or fixture stays a calculated value for later, and '$fixture.index' is
    // even rewritten into one. '$level' is known already, so it becomes 30 and its half 15.
    expect(
      resolveMacroInput(
        { later, place: '$fixture.index', now: '$level', half: { mode: 'calculated', expression: '$level / 2' } },
        environment,
      ),
    ).toEqual({ later, place: { mode: 'calculated', expression: 'fixture.index' }, now: 30, half: 15 });
  });

  it('may stand in JSON without quotes', () => {
    // The bare reference turns into a string, while a dollar sign inside quotes, even after an
    // escaped quote, is left as it was.
    expect(parseMacroJson('{"a": $fixtures.first, "b": "costs $x \\" $y"}')).toEqual({
      a: '$fixtures.first',
      b: 'costs $x " $y',
    });
    expect(() => parseMacroJson('{"a": $ }')).toThrow(SyntaxError);
  });
});
