/*
 * Turns a model's reply of any shape into the fields of a macro. The reply is unwrapped, its steps
 * are looked up under several names, and each step is matched to a kind whose handler builds its
 * fields; conditions and loops go back through the same path for their branches. Action steps also
 * have their input gathered and, for three actions, put into the expected form. An unrecognised
 * step is dropped without an error, so a useless reply ends as a macro without steps.
 */
import { isRecord } from '../../core/maps';
import { isFiniteNumber } from '../../core/numbers';
import { asList, asObject, type Fields, hasText, isMissing, textOr } from '../../core/read';
import { toText } from '../../core/text';
import { findEffectDefinition } from '../../effects/library';
import { macroValueOf } from '../normalise';

// Models seldom keep to a format exactly. A macro that can be recognised is taken, whatever its parts are called.

/** The first of these fields that is there. */
function first(fields: Fields, ...names: string[]): unknown {
  // The order of the names is their precedence: with both 'steps' and 'actions' present, 'steps'
  // is taken.
  return names.map((name) => fields[name]).find((value) => !isMissing(value));
}

const hasWords = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export function normaliseAiMacro(reply: unknown): Fields {
  const outer = asObject(reply);
  // Only a record counts as a wrapper, so a plain text under 'result' is passed over. Without a
  // wrapper the reply itself is the macro.
  const macro = [outer.macro, outer.definition, outer.result, outer.draft].find(isRecord) ?? outer;
  const listed = first(macro, 'steps', 'actions', 'sequence') ?? asObject(macro.workflow).steps;
  const steps = normaliseSteps(listed, 'step-');
  const script = first(macro, 'script', 'code', 'javascript', 'javaScript');
  const mode = toText(first(macro, 'mode', 'executionMode', 'execution_mode')).toLowerCase();
  // A script mode wins even beside usable steps. Otherwise script text decides only when no step
  // survived, as with a reply whose sole steps are an unknown kind and a number.
  const isScript = ['javascript', 'java-script', 'js'].includes(mode) || (hasWords(script) && steps.length === 0);
  // The spread comes first, so the normalised fields replace those of the reply while unknown ones
  // stay.
  return {
    ...macro,
    name: [macro.name, macro.title].find((name) => typeof name === 'string'),
    description: textOr(macro.description, ''),
    mode: isScript ? 'javascript' : 'steps',
    steps,
    script: textOr(script, ''),
  };
}

/**
 * Numbering comes before the filter, so an id tells the place in the reply: when the second of
 * three steps is dropped, the last is still step-3.
 */
const normaliseSteps = (steps: unknown, path: string): Fields[] =>
  asList(steps)
    .map((step, index) => normaliseAiMacroStep(step, `${path}${index + 1}`))
    .filter((step) => step !== undefined);

/**
 * A handler returns the fields of its kind alone, or undefined when the step lacks what it cannot
 * do without, such as an action id. The path is passed on to build ids for nested steps.
 */
const kinds: Readonly<Record<string, (step: Fields, path: string) => Fields | undefined>> = {
  action(step) {
    const actionId = actionIdOf(step);
    return hasWords(actionId) ? { actionId, input: normaliseAiActionInput(step, actionId) } : undefined;
  },
  wait: (step) => ({
    durationMs: first(step, 'durationMs', 'duration_ms', 'delayMs', 'milliseconds', 'duration') ?? 0,
  }),
  if: (step, path) => ({
    condition: textOf(first(step, 'condition', 'expression'), 'false'),
    // biome-ignore lint/suspicious/noThenProperty: the branch is called so in every stored macro
    then: normaliseSteps(first(step, 'then', 'thenSteps', 'then_steps', 'steps'), `${path}-then-`),
    else: normaliseSteps(first(step, 'else', 'elseSteps', 'else_steps'), `${path}-else-`),
  }),
  loop: (step, path) => ({
    count: first(step, 'count', 'iterations', 'times') ?? 0,
    steps: normaliseSteps(first(step, 'steps', 'body', 'do'), `${path}-loop-`),
  }),
  variable: (step) => ({
    name: textOf(first(step, 'name', 'variable'), 'value'),
    value: macroValueOf(step.value ?? null),
  }),
  macro(step) {
    const macroId = first(step, 'macroId', 'macro_id', 'targetId', 'target');
    return hasWords(macroId)
      ? { macroId, arguments: { ...asObject(first(step, 'arguments', 'args', 'input')) } }
      : undefined;
  },
};

/**
 * Spellings are listed in lower case with dashes, because that is how a kind is written before the
 * lookup: "Set Variable" is found as 'set-variable'.
 */
const otherNames = new Map(
  Object.entries({
    action: 'execute command',
    wait: 'delay sleep',
    if: 'condition if-else',
    loop: 'repeat for',
    variable: 'set-variable setvar',
    macro: 'call call-macro',
  }).flatMap(([kind, names]) => [kind, ...names.split(' ')].map((name) => [name, kind] as const)),
);

const textOf = (value: unknown, fallback: string) => (isMissing(value) ? fallback : String(value));
const actionIdOf = (step: Fields) => first(step, 'actionId', 'action_id', 'action');

/** Nothing for what is no step. */
function normaliseAiMacroStep(raw: unknown, path: string): Fields | undefined {
  if (!isRecord(raw)) return undefined;
  const said = toText(first(raw, 'kind', 'type'))
    .toLowerCase()
    .replace(/[_ ]/g, '-');
  // A stated kind goes first, even an unknown one, which then finds no handler. Only a step that
  // states none is taken as an action, provided it has a text for action id.
  const kind = otherNames.get(said || (typeof actionIdOf(raw) === 'string' ? 'action' : '')) ?? '';
  const fields = kinds[kind]?.(raw, path);
  const id = hasWords(raw.id) ? raw.id : `ai-${path.replace(/[^a-z0-9]+/gi, '-')}`;
  return fields && { id, kind, disabled: raw.disabled === true, ...fields };
}

/**
 * Names that belong to the step itself and are not carried into the input.
 */
const ofStep = new Set([
  ...['id', 'kind', 'type', 'actionId', 'action_id', 'action', 'input', 'parameters', 'arguments', 'args', 'payload'],
  ...['disabled', 'label', 'description'],
]);

/** The input as the action wants it, also where it was spread over the step itself. */
function normaliseAiActionInput(step: Fields, actionId: string): Fields {
  const hasOwnType = !isMissing(step.kind) && !isMissing(step.type);
  // The nested input comes last and wins over a field of the same name on the step. The result is
  // a new object, so the helpers below may change its fields without touching the reply.
  const input: Fields = Object.fromEntries([
    ...Object.entries(step).filter(([name]) => !ofStep.has(name) || (name === 'type' && hasOwnType)),
    ...Object.entries(asObject(first(step, 'input', 'parameters', 'arguments', 'args', 'payload'))),
  ]);
  if (actionId === 'fixture.select') selectInput(input);
  if (actionId === 'programmer.values.set') valueInput(input);
  if (actionId === 'effect.start') effectInput(input);
  return input;
}

/** One fixture becomes a list of one. */
function listFixtures(input: Fields, number: unknown): void {
  // A list that is already there is kept. The single forms are deleted in either case, even when
  // they were of no use.
  if (isFiniteNumber(number) && !Array.isArray(input.fixtureNumbers)) input.fixtureNumbers = [number];
  if (typeof input.fixtureId === 'string' && !Array.isArray(input.fixtureIds)) input.fixtureIds = [input.fixtureId];
  delete input.fixtureNumber;
  delete input.fixtureId;
}

function selectInput(input: Fields): void {
  const { fixtureNumber, fixture } = input;
  // The field 'fixture' counts as a number only when fixtureNumber is none; otherwise it stays in
  // the input.
  const isByFixture = !isFiniteNumber(fixtureNumber) && isFiniteNumber(fixture);
  listFixtures(input, isByFixture ? fixture : fixtureNumber);
  if (isByFixture) delete input.fixture;
  input.mode ??= 'replace';
}

/**
 * Brings an input down to one attribute and one value. For example, { intensity: 80 } becomes
 * dimmer at 80, and { attribute: 'intensity', level: 50 } becomes dimmer at 50.
 */
function valueInput(input: Fields): void {
  listFixtures(input, input.fixtureNumber);
  const keyOf = (attribute: unknown) => (attribute === 'intensity' ? 'dimmer' : attribute);
  const set = (attribute: unknown, value: unknown) => Object.assign(input, { attribute: keyOf(attribute), value });
  if (!isMissing(input.attribute)) input.attribute = keyOf(input.attribute);
  else if (!isMissing(input.intensity)) set('dimmer', input.intensity);
  if (isMissing(input.value) && !isMissing(input.level)) input.value = input.level;
  // A map of values is used only with exactly one entry: { pan: 5 } sets pan to 5, while pan and
  // tilt together set nothing.
  const [only, ...others] = isRecord(input.values) ? Object.entries(input.values) : [];
  if (isMissing(input.attribute) && only && others.length === 0) set(...only);
  for (const name of ['intensity', 'level', 'values']) delete input[name];
}

/** "Slow rainbow" is the rainbow, at half its speed. */
function effectInput(input: Fields): void {
  const said = input.definitionId;
  const definition = hasText(said) ? findEffectDefinition(said) : undefined;
  if (!definition || !hasText(said)) return;
  input.definitionId = definition.id;
  // Parameters from the reply stand as they are, and words about speed are then ignored.
  if (isRecord(input.parameters)) return;
  const { speed } = definition.defaultParameters;
  // The words are sought in the original text, as definitionId has been replaced by now. The floor
  // holds for slow effects: a speed of 0.08 halves to 0.04 and is raised to 0.05.
  if (/\b(?:slow|slower)\b/i.test(said)) input.parameters = { speed: Math.max(0.05, speed / 2) };
  else if (/\b(?:fast|faster|quick)\b/i.test(said)) input.parameters = { speed: speed * 2 };
}
