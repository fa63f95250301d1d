/*
 * Computes the value of a macro expression without handing any text to the JavaScript engine. The
 * text is first cut into a list of tokens, which nested functions then read through one shared
 * cursor, computing values as they go instead of building a tree. Names are looked up in the
 * environment given by the caller, and operators and functions come from fixed maps. Syntax errors
 * and operands that are not numbers throw, so a caller gets either a value or an error.
 */
import { isRecord } from '../core/maps';
import { macroVariablePath, referenceRoots } from './references';

/** What a reference or an expression can read. */
export interface MacroEnvironment {
  /**
   * The field names are also the first words of references: the lookup uses the root of a path as
   * the key here, so renaming a field changes what expressions can read.
   */
  state: unknown;
  params: unknown;
  vars: unknown;
  loop: unknown;
  macro?: unknown;
  /** The value that is being replaced. */
  current?: unknown;
  fixture?: unknown;
  /** While a macro is checked, whatever is missing reads as 0: its values come with the run. */
  validating?: true;
}

type MacroToken =
  | { type: 'number'; value: number }
  | { type: 'string' | 'identifier' | 'operator' | 'punctuation'; value: string }
  | { type: 'eof'; value: '' };

/**
 * These patterns are sticky, so they match exactly at lastIndex and never search ahead. A number
 * carries no sign; the minus in "2 * -3" is an operator that readPrimary applies.
 */
const numberPattern = /(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y;
/**
 * Dots and digits belong to the name, so 'state.show.cues.1' is a single token and the path is
 * split only at lookup.
 */
const identifierPattern = /[A-Za-z_$][\w$.]*/y;
/**
 * Operators of two characters come first, otherwise '>=' would be read as '>' followed by a stray
 * '='.
 */
const operatorPattern = /&&|\|\||==|!=|>=|<=|[-+*/%><!]/y;
const punctuationPattern = /[()[\],]/y;
const stringEscapes = new Map([
  ['n', '\n'],
  ['t', '\t'],
]);

/** A higher number binds tighter. */
const macroOperatorPrecedence = new Map([
  ['||', 1],
  ['&&', 2],
  ['==', 3],
  ['!=', 3],
  ['>', 4],
  ['>=', 4],
  ['<', 4],
  ['<=', 4],
  ['+', 5],
  ['-', 5],
  ['*', 6],
  ['/', 6],
  ['%', 6],
]);

/** A map, because the names come from show files and other programs: "constructor" must find nothing. */
const macroExpressionFunctions = new Map<string, (...values: number[]) => number>([
  ['abs', Math.abs],
  ['ceil', Math.ceil],
  ['floor', Math.floor],
  ['round', Math.round],
  ['min', Math.min],
  ['max', Math.max],
  ['clamp', (value, low, high) => Math.min(high as number, Math.max(low as number, value as number))],
  ['lerp', (from, to, part) => (from as number) + ((to as number) - (from as number)) * (part as number)],
]);

function tokeniseMacroExpression(expression: string): MacroToken[] {
  const tokens: MacroToken[] = [];
  let position = 0;
  // The patterns are shared by all calls, so the position is set before each match. Without a
  // match the position stays where it is.
  const take = (pattern: RegExp) => {
    pattern.lastIndex = position;
    const found = pattern.exec(expression)?.[0];
    position += found?.length ?? 0;
    return found;
  };
  for (;;) {
    take(/\s*/y);
    const character = expression[position];
    if (character === undefined) break;
    const number = take(numberPattern);
    if (number !== undefined) {
      tokens.push({ type: 'number', value: Number(number) });
      continue;
    }
    if (character === '"' || character === "'") {
      const { value, end } = readString(expression, position);
      tokens.push({ type: 'string', value });
      position = end;
      continue;
    }
    const identifier = take(identifierPattern);
    // One pass may take one token only. Without these checks, "$level*2" would consume the '*'
    // right after the name and lose it.
    const operator = identifier === undefined ? take(operatorPattern) : undefined;
    const punctuation = identifier === undefined && operator === undefined ? take(punctuationPattern) : undefined;
    if (identifier !== undefined) tokens.push({ type: 'identifier', value: identifier });
    else if (operator !== undefined) tokens.push({ type: 'operator', value: operator });
    else if (punctuation !== undefined) tokens.push({ type: 'punctuation', value: punctuation });
    else throw new Error(`Unsupported token '${character}' in macro expression`);
  }
  // The end marker lets the parser look at the next token without running off the list, and makes
  // an empty expression fail with "Expected a value".
  tokens.push({ type: 'eof', value: '' });
  return tokens;
}

function readString(expression: string, start: number): { value: string; end: number } {
  const quote = expression[start];
  let value = '';
  for (let position = start + 1; position < expression.length; position += 1) {
    const character = expression[position] as string;
    if (character === quote) return { value, end: position + 1 };
    // The character after a backslash is taken without comparing it to the quote, so \" does not
    // end the string. Apart from n and t, an escaped character stands for itself.
    if (character === '\\' && position + 1 < expression.length) {
      position += 1;
      const escaped = expression[position] as string;
      value += stringEscapes.get(escaped) ?? escaped;
    } else value += character;
  }
  throw new Error('Unterminated string in macro expression');
}

export function evaluateMacroExpression(expression: string, environment: MacroEnvironment): unknown {
  const tokens = tokeniseMacroExpression(expression);
  let next = 0;

  // The type is compared too, because a string token may hold the text ')' without closing
  // anything.
  const at = (value: string) => tokens[next]?.type === 'punctuation' && tokens[next]?.value === value;
  const expect = (value: string, message: string) => {
    if (!at(value)) throw new Error(message);
    next += 1;
  };

  // Reads operators that bind at least as tightly as the minimum. The right side is read one level
  // higher, which groups equals from the left: in "10 - 2 - 3" the right side stops at 2, giving 8
  // and then 5. In "1 + 2 * 3" it takes 2 * 3 first, giving 7.
  function readExpression(minimum: number): unknown {
    let left = readPrimary();
    for (;;) {
      const token = tokens[next];
      const precedence = token?.type === 'operator' ? macroOperatorPrecedence.get(token.value) : undefined;
      if (precedence === undefined || precedence < minimum) return left;
      next += 1;
      left = applyMacroOperator(token?.value as string, left, readExpression(precedence + 1));
    }
  }

  // Leaves the closing bracket to the caller. After a comma a value must follow, so "[1,]" throws.
  function readList(end: string): unknown[] {
    const items: unknown[] = [];
    if (at(end)) return items;
    items.push(readExpression(1));
    while (at(',')) {
      next += 1;
      items.push(readExpression(1));
    }
    return items;
  }

  function readPrimary(): unknown {
    const token = tokens[next] as MacroToken;
    next += 1;
    if (token.type === 'number' || token.type === 'string') return token.value;
    if (token.type === 'identifier') {
      return at('(') ? callFunction(token.value) : lookupMacroIdentifier(token.value, environment);
    }
    if (token.type === 'operator') {
      // A sign or '!' applies to the next primary only, so "!a == b" compares the negated a with
      // b.
      if (token.value === '!') return !readPrimary();
      if (token.value === '-') return -requireFiniteNumber(readPrimary());
      if (token.value === '+') return requireFiniteNumber(readPrimary());
    }
    if (token.type === 'punctuation' && token.value === '(') {
      const value = readExpression(1);
      expect(')', "Missing ')' in macro expression");
      return value;
    }
    if (token.type === 'punctuation' && token.value === '[') {
      const items = readList(']');
      expect(']', "Missing ']' in macro expression");
      return items;
    }
    throw new Error('Expected a value in macro expression');
  }

  function callFunction(name: string): number {
    // Skips the '(' that readPrimary has seen but not consumed.
    next += 1;
    const values = readList(')').map((value) => requireFiniteNumber(value, `argument to ${name}`));
    expect(')', `Missing ')' after ${name}`);
    const compute = macroExpressionFunctions.get(name);
    if (!compute) throw new Error(`Unknown macro expression function ${name}`);
    return compute(...values);
  }

  const value = readExpression(1);
  // In "1 2" the reading ends after 1, and only this check notices the rest.
  if (tokens[next]?.type !== 'eof') throw new Error('Unexpected trailing content in macro expression');
  return value;
}

/** Reads own fields only: the names come from show files and other programs. */
function lookupMacroIdentifier(identifier: string, environment: MacroEnvironment): unknown {
  if (identifier === 'true') return true;
  if (identifier === 'false') return false;
  if (identifier === 'null') return null;
  const [root, ...steps] = (macroVariablePath(identifier) ?? identifier).split('.') as [string, ...string[]];
  // A root that is not listed reads as undefined: a bare 'level' finds nothing, and "level * 2"
  // then fails as not a number.
  let value: unknown = referenceRoots.has(root) ? environment[root as keyof MacroEnvironment] : undefined;
  for (const step of steps) {
    // Arrays offer only their length and plain indexes, so their methods stay out of reach. Once a
    // step finds nothing, the later ones give undefined as well.
    if (Array.isArray(value)) {
      if (step === 'length') value = value.length;
      else value = /^\d+$/.test(step) ? value[Number(step)] : undefined;
    } else value = isRecord(value) && Object.hasOwn(value, step) ? value[step] : undefined;
  }
  return value === undefined && environment.validating ? 0 : value;
}

/**
 * Both sides are computed before this runs, so '&&' and '||' skip nothing: "false && foo(1)" still
 * throws for the unknown function. They return true or false, not one of the operands.
 */
function applyMacroOperator(operator: string, left: unknown, right: unknown): unknown {
  if (operator === '||') return Boolean(left) || Boolean(right);
  if (operator === '&&') return Boolean(left) && Boolean(right);
  if (operator === '==') return left === right;
  if (operator === '!=') return left !== right;
  // One string is enough to join, as in 'Cue ' + 5. The other arithmetic and the comparisons turn
  // text into numbers, so '2' > 1 holds, while '==' converts nothing.
  if (operator === '+' && (typeof left === 'string' || typeof right === 'string')) return joined(left) + joined(right);
  const compute = numberOperators.get(operator);
  if (!compute) throw new Error(`Unsupported macro operator ${operator}`);
  return compute(requireFiniteNumber(left), requireFiniteNumber(right));
}

const numberOperators = new Map<string, (left: number, right: number) => number | boolean>([
  ['>', (left, right) => left > right],
  ['>=', (left, right) => left >= right],
  ['<', (left, right) => left < right],
  ['<=', (left, right) => left <= right],
  ['+', (left, right) => left + right],
  ['-', (left, right) => left - right],
  ['*', (left, right) => left * right],
  ['/', (left, right) => left / right],
  ['%', (left, right) => left % right],
]);

/**
 * Missing values add no text, and nested arrays are flattened into one list with commas.
 */
function joined(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (Array.isArray(value)) return value.map(joined).join(',');
  return isRecord(value) ? JSON.stringify(value) : String(value);
}

export function requireFiniteNumber(value: unknown, what = 'value'): number {
  const number = numberFrom(value);
  if (!Number.isFinite(number)) throw new Error(`Macro expression ${what} is not a finite number`);
  return number;
}

function numberFrom(value: unknown): number {
  // A list with one entry counts as that entry, so [5] is 5, and an empty one is 0; with more
  // entries no single number is meant. Number also makes null 0 and true 1, but undefined NaN,
  // which requireFiniteNumber rejects.
  if (Array.isArray(value)) return value.length > 1 ? Number.NaN : Number(joined(value[0]));
  return isRecord(value) ? Number.NaN : Number(value);
}
