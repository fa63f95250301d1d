/*
 * Compares a generated macro with the wording of its request and returns corrections for the
 * model. Patterns on the request decide whether a rule applies; a rule that does not apply, or is
 * satisfied, returns an empty list, and the lists are joined in the order of the rules. The
 * enabled action steps are flattened once and handed to every rule, while the middle-out rule
 * reads a script as plain text. Whether a macro has any content at all is a separate question with
 * its own function.
 */
import { isRecord } from '../../core/maps';
import { isFiniteNumber } from '../../core/numbers';
import { asList, asObject, hasText } from '../../core/read';
import { findEffectDefinition } from '../../effects/library';
import type { Macro, MacroStep } from '../../records/macros';
import { corrections } from './corrections';
import { asksForGroup, asksForPatch, words } from './request';

// A draft can be right in form and still miss what was asked for. Each rule looks at one kind of request.

export type ActionStep = Extract<MacroStep, { kind: 'action' }>;
type Draft = Pick<Macro, 'mode' | 'steps' | 'script'>;

/** The actions that a run would come to, in order, whichever way its conditions go. */
export function enabledActionSteps(steps: readonly MacroStep[]): ActionStep[] {
  // A disabled step hides whatever is nested in it. Both branches of a condition are listed, then
  // before else, and the body of a loop is listed once whatever its count.
  return steps.flatMap((step) => {
    if (step.disabled) return [];
    if (step.kind === 'action') return [step];
    if (step.kind === 'if') return enabledActionSteps([...step.then, ...step.else]);
    return step.kind === 'loop' ? enabledActionSteps(step.steps) : [];
  });
}

export function aiMacroContentProblem({ mode, steps, script }: Draft): string {
  // An empty text means no problem. Only the top level is counted, so a disabled step is content
  // as well.
  if (mode === 'steps') return steps.length === 0 ? 'The generated step-based macro contains no steps.' : '';
  return script.trim() === '' ? 'The generated JavaScript macro contains no script.' : '';
}

/** What the model should put right, in the words that it is told. */
export function findAiMacroQualityIssues(request: string, macro: Draft): string[] {
  const actions = enabledActionSteps(macro.steps);
  return rules.flatMap((rule) => rule(request, macro, actions));
}

type Rule = (request: string, macro: Draft, actions: readonly ActionStep[]) => string[];

/**
 * Counts actions as they are written, not as often as a loop would run them.
 */
const count = (actions: readonly ActionStep[], id: string) => actions.filter(({ actionId }) => actionId === id).length;

/** The paths of the show that the macro overwrites. */
const propertyPaths = (actions: readonly ActionStep[]) =>
  actions.filter(({ actionId }) => actionId === 'show.property.set').map(({ input }) => String(input.path).trim());

const patch: Rule = (request, { mode }, actions) => {
  if (!asksForPatch.test(request)) return [];
  // A script has no steps to count, so this one correction stands for the whole check.
  if (mode !== 'steps') return [corrections.patchAsSteps];
  // The lookahead after the root name lets 'fixtures[0].name' match, but not a longer name that
  // merely begins with 'fixtures'.
  return [
    ...(count(actions, 'fixture.patch') === 1 ? [] : [corrections.patchOnce]),
    ...(propertyPaths(actions).some((path) => /^(?:fixtures|patchLocations)(?![\w$])/.test(path))
      ? [corrections.patchNothingElse]
      : []),
  ];
};

const groups: Rule = (request, { mode }, actions) => {
  if (!asksForGroup.test(request)) return [];
  if (mode !== 'steps') return [corrections.groupsAsSteps];
  const created = count(actions, 'group.create');
  const namesBoth = words('left').test(request) && words('right').test(request);
  // Only the path 'groups' as a whole is objected to. A request for left and right needs two
  // created groups, so a draft with none gets both of the later corrections.
  return [
    ...(propertyPaths(actions).includes('groups') ? [corrections.groupsStay] : []),
    ...(created === 0 ? [corrections.groupsByAction] : []),
    ...(namesBoth && created < 2 ? [corrections.leftAndRight] : []),
  ];
};

/**
 * Matches wordings such as "keep the current intensity" or "without changing the dimmer", which
 * switch the next rule off.
 */
const keepsIntensity =
  /\b(?:(?:preserve|keep)\s+(?:the\s+)?(?:(?:current|existing)\s+)?|without\s+(?:changing|setting)\s+(?:the\s+)?)(?:intensity|dimmer)\b/i;

/** A colour on a dark lamp is not seen. */
const visibleColours: Rule = (request, { mode }, actions) => {
  if (mode !== 'steps' || !words('starts?|runs?|plays?|shows?').test(request) || keepsIntensity.test(request))
    return [];
  return actions.flatMap(({ actionId, input }, place) => {
    if (actionId !== 'effect.start' || !hasText(input.definitionId)) return [];
    const definition = findEffectDefinition(input.definitionId);
    if (definition?.category !== 'colour') return [];
    const before = actions.slice(0, place);
    // Only steps since the last selection count, because an earlier dimmer went to other lamps.
    // For select, dimmer, rainbow the slice starts at 1 and finds the dimmer; for dimmer, select,
    // rainbow it starts at 2 and is empty. Without a selection the index is -1 and the slice
    // covers all steps before the effect.
    const selected = before.findLastIndex((step) => ['fixture.select', 'group.select'].includes(step.actionId));
    if (before.slice(selected + 1).some(opensDimmer)) return [];
    // Given as a function so that a dollar sign in a name is not read as a replacement pattern.
    return [corrections.openDimmer.replace('<name>', () => definition.name)];
  });
};

function opensDimmer({ actionId, input }: ActionStep): boolean {
  if (actionId !== 'programmer.values.set') return false;
  return [input, ...asList(input.updates).map(asObject)].some(({ attribute, value }) => {
    // An absolute value is unwrapped to its number. A relative one stays a record and so fails the
    // number test below, as its result depends on the level before.
    const level = isRecord(value) && value.mode === 'absolute' ? value.value : value;
    return attribute === 'dimmer' && isFiniteNumber(level) && level > 0;
  });
}

const cueStack = words('cue[ -]?stack|cue[ -]?list|stack of cues');
/**
 * All three must match before a request counts as a sequence: a word of order, a fade, and a look
 * or a duration.
 */
const inSequence = [
  words('then|after|afterwards|followed by|start with|starting with'),
  words('fade|fades|faded|fading'),
  words('chase|fan|effect|look|scene|for \\d+(?:\\.\\d+)?\\s*(?:ms|s|sec|seconds?|minutes?)'),
];

const stagedSequence: Rule = (request, { mode }, actions) => {
  const namesStack = cueStack.test(request);
  // Naming a cue stack is enough by itself; otherwise the full sequence wording is needed.
  if (!namesStack && !inSequence.every((part) => part.test(request))) return [];
  if (mode !== 'steps') return [corrections.cuesAsSteps];
  const [stack, ...others] = actions.filter(({ actionId }) => actionId === 'cueList.create');
  if (!stack || others.length > 0) return [corrections.cuesInOneStack];
  // Two cues are the minimum. "cue stack: cue 1 red, cue 2 blue, cue 3 white" raises it to 3, but
  // numbers count only when a stack is named.
  const fewest = Math.max(2, namesStack ? requestedCueStepCount(request) : 0);
  const cues = asList(asObject(stack.input.cueList).steps).length;
  const isBeside = count(actions, 'programmer.values.set') + count(actions, 'effect.start') > 0;
  return [
    ...(cues < fewest ? [corrections.enoughCues.replace('<N>', String(fewest))] : []),
    ...(isBeside ? [corrections.cuesOnly] : []),
  ];
};

/**
 * The place in this list plus one is the number meant, so the order matters. Spellings of the same
 * number share an entry.
 */
const numbers = [
  ...['one first', 'two second', 'three third', 'four fourth forth', 'five fifth'],
  ...['six sixth', 'seven seventh', 'eight eighth', 'nine ninth', 'ten tenth'],
].map((names) => names.split(' '));
const numberToken = `(\\d+(?:st|nd|rd|th)?|${numbers.flat().join('|')})`;
/**
 * Covers "cue 3" and "step number four" as well as "third cue". The word boundary after step or
 * cue keeps plurals like "five steps" out, since those give an amount and not a place.
 */
const numberedStep = new RegExp(
  `\\b(?:step|cue)\\s*(?:number\\s+)?${numberToken}\\b|\\b${numberToken}\\s+(?:step|cue)\\b`,
  'gi',
);

/** The highest step or cue that the request names; 0 when it names none. */
export function requestedCueStepCount(request: string): number {
  const found = [...request.matchAll(numberedStep)].map(([, after, before]) => {
    const token = (after ?? before ?? '').toLowerCase();
    // Digits are read first, so '12th' gives 12. A word gives NaN and falls through to the list,
    // where 'third' sits at index 2 and becomes 3.
    return Number.parseInt(token, 10) || numbers.findIndex((names) => names.includes(token)) + 1;
  });
  // The leading 0 covers a request without matches, for which Math.max would otherwise return
  // -Infinity.
  return Math.max(0, ...found);
}

const middleOut = [
  words('(?:middle|centre|center)[ -]?out'),
  words('pulse|pulses|pulsed|pulsing'),
  /\b(?:alternat|switch|chang)/i,
  words('colour|color|palette|red|green|blue|white|amber|cyan|magenta|yellow'),
];

/**
 * The same answers for steps and for scripts, so the rule below need not know which it got.
 */
interface CustomTracks {
  problems: string[];
  isOneCustomEffect: boolean;
  allOutward: boolean;
  has(attribute: 'dimmer' | 'colour'): boolean;
}

/** From the middle outwards every lamp has its own time; effects of their own would lose it. */
const compositeMiddleOut: Rule = (request, { mode, script }, actions) => {
  if (!middleOut.every((part) => part.test(request))) return [];
  const tracks = mode === 'steps' ? tracksOfSteps(actions) : tracksOfScript(script);
  // Without a single custom effect there are no tracks worth judging, so the corrections about
  // tracks are held back.
  if (!tracks.isOneCustomEffect) return [...tracks.problems, corrections.oneCustomEffect];
  return [
    ...tracks.problems,
    ...(tracks.allOutward ? [] : [corrections.allOutward]),
    ...(tracks.has('dimmer') ? [] : [corrections.dimmerTrack]),
    ...(tracks.has('colour') ? [] : [corrections.colourTrack]),
  ];
};

function tracksOfSteps(actions: readonly ActionStep[]): CustomTracks {
  const [start, ...others] = actions.filter(({ actionId }) => actionId === 'effect.start');
  const { attributes } = asObject(asObject(start?.input.parameters).customEffect);
  const tracks = asList(attributes).filter(isRecord);
  // For an empty list the outward check is true, which does no harm as a custom effect without
  // tracks is already refused.
  return {
    problems: others.length > 0 ? [corrections.startOnce] : [],
    isOneCustomEffect: others.length === 0 && start?.input.definitionId === 'custom' && tracks.length > 0,
    allOutward: tracks.every(({ direction }) => direction === 'outward'),
    has: (wanted) => tracks.some(({ attribute, keyframes }) => attribute === wanted && asList(keyframes).length > 1),
  };
}

/**
 * matchAll throws without the global flag. The patterns used with test leave it out, because a
 * global pattern remembers its position from one test to the next.
 */
const startCall = /\bactions\s*\.\s*execute\s*\(\s*(['"`])effect\.start\1/g;
const startInLoop = /\bfor\s*\([^)]*\)\s*\{[\s\S]{0,3000}?(['"`])effect\.start\1/;
/**
 * Looks for keyframes within 1600 characters after the attribute, with a comma before the first
 * closing bracket of their list.
 */
const trackInScript = {
  dimmer: /\battribute\s*:\s*(['"`])dimmer\1[\s\S]{0,1600}?\bkeyframes\s*:\s*\[[^\]]*,/,
  colour: /\battribute\s*:\s*(['"`])colou?r\1[\s\S]{0,1600}?\bkeyframes\s*:\s*\[[^\]]*,/,
};

/** A script is only read, so this is what it looks like. */
function tracksOfScript(script: string): CustomTracks {
  const matches = (pattern: RegExp) => [...script.matchAll(pattern)].length;
  const starts = matches(startCall);
  const tracks = matches(/\battribute\s*:\s*(['"`])[^'"`]*\1/g);
  const outward = matches(/\bdirection\s*:\s*(['"`])outward\1/g);
  // Attributes and outward directions are counted, not paired: two attributes with two outward
  // directions pass, two with one do not. A lone attribute fails, since dimmer and colour are both
  // needed.
  return {
    problems: [
      ...(startInLoop.test(script) ? [corrections.noLoop] : []),
      ...(starts > 1 ? [corrections.startOnce] : []),
    ],
    isOneCustomEffect:
      starts === 1 && /\bdefinitionId\s*:\s*(['"`])custom\1/.test(script) && /\bcustomEffect\s*:/.test(script),
    allOutward: tracks > 1 && outward >= tracks,
    has: (attribute) => trackInScript[attribute].test(script),
  };
}

/**
 * The order here is the order in which the model is told its corrections, and the tests compare
 * it.
 */
const rules: readonly Rule[] = [patch, groups, visibleColours, stagedSequence, compositeMiddleOut];
