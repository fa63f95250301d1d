/*
 * Makes macro steps that start with usable defaults, gives ids to hand-written steps, and puts
 * steps into words for lists. Titles and summaries branch on the kind of step; summaries send the
 * stored values through one recursive formatter, which replaces ids by names when it is given the
 * show. Steps that are passed in stay as they are, since ids go onto copies.
 */
import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { textOr } from '../core/read';
import { counted } from '../core/text';
import { playbackAssignmentLabel } from '../playback/contents';
import type { Macro, MacroStep, MacroValue } from '../records/macros';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { type ActionDefinition, actionCatalogById } from './catalogue';
import { isMacroValueExpression } from './values';

export type StepKind = MacroStep['kind'];

/** A step that does something sensible as it stands. */
export function createMacroStep(
  kind: StepKind,
  catalogue: readonly ActionDefinition[],
  otherMacros: readonly Pick<Macro, 'id'>[],
): MacroStep {
  const base = { id: createId('macro-step'), disabled: false };
  switch (kind) {
    case 'action': {
      // The first recordable action is preferred, then simply the first one. An empty catalogue
      // still gives a step, with fixture.select and an empty input.
      const action = catalogue.find(({ recordable }) => recordable) ?? catalogue[0];
      // The example is cloned, so editing the new step's input cannot alter the catalogue's own
      // example.
      return { ...base, kind, actionId: action?.id ?? 'fixture.select', input: structuredClone(action?.example ?? {}) };
    }
    case 'wait':
      return { ...base, kind, durationMs: 500 };
    case 'if':
      // biome-ignore lint/suspicious/noThenProperty: the branch is called so in every stored macro
      return { ...base, kind, condition: 'state.show.blackout == false', then: [], else: [] };
    case 'loop':
      return { ...base, kind, count: 2, steps: [] };
    case 'variable':
      return { ...base, kind, name: 'value', value: { mode: 'absolute', value: 0 } };
    case 'macro':
      return { ...base, kind, macroId: otherMacros[0]?.id ?? '', arguments: {} };
  }
}

/** Steps as somebody wrote them, with an id for each that has none: nobody types ids for the steps inside of others. */
export function withStepIds(steps: unknown): unknown {
  // Whatever is not a list, or not a record within one, goes back untouched, so malformed input
  // passes through instead of throwing.
  if (!Array.isArray(steps)) return steps;
  return steps.map((step) => {
    if (!isRecord(step)) return step;
    // The spread comes first so that the chosen id replaces the step's own field, also where that
    // held no usable text.
    const whole: Record<string, unknown> = { ...step, id: textOr(step.id, createId('macro-step')) };
    // Only branches that are present are walked, so a wait step gains no stray fields. The
    // recursion reaches a loop inside an if as well.
    for (const branch of ['then', 'else', 'steps']) if (branch in step) whole[branch] = withStepIds(step[branch]);
    return whole;
  });
}

/** What a step is called wherever it is listed. */
export function macroStepTitle(step: MacroStep): string {
  switch (step.kind) {
    case 'action':
      return actionCatalogById.get(step.actionId)?.title ?? step.actionId;
    case 'wait':
      return 'Wait';
    case 'if':
      return 'If / else';
    case 'loop':
      return 'Loop';
    case 'variable':
      return `Set ${step.name}`;
    case 'macro':
      return 'Run macro';
  }
}

/** What it does, in one line. */
export function macroStepSummary(step: MacroStep, show: Show): string {
  switch (step.kind) {
    case 'action':
      // With fixtures named Spot 1 and Spot 2, { fixtureIds: [their ids], level: 50 } reads
      // "fixtures Spot 1, Spot 2 · level 50". A field whose words are empty, such as an empty
      // list, is dropped with its label; 0 stays, because it is the text "0" by then.
      return Object.entries(step.input)
        .map(([field, value]) => [fieldInWords(field), inWords(value, show)])
        .filter(([, words]) => words)
        .map((parts) => parts.join(' '))
        .join(' · ');
    case 'wait':
      // No show is passed, so text inside the duration stays as written instead of being looked up
      // as an id.
      return `${inWords(step.durationMs)} ms`;
    case 'if':
      return `${step.condition} · ${nestedSteps(step).join(' · ')}`;
    case 'loop':
      return `${inWords(step.count)} times · ${nestedSteps(step).join(' · ')}`;
    case 'variable':
      return inWords(step.value);
    case 'macro': {
      const macro = byId(show.macros).get(step.macroId);
      return macro ? `${macro.number} ${macro.name}` : 'Macro not found';
    }
  }
}

/** How many steps lie inside it. */
export function nestedSteps(step: Extract<MacroStep, { kind: 'if' | 'loop' }>): string[] {
  // Only direct children count: an if that holds three steps adds one to the loop around it.
  if (step.kind === 'loop') return [counted(step.steps.length, 'nested step')];
  return [counted(step.then.length, 'nested step'), counted(step.else.length, 'else step')];
}

/**
 * Subtract has the typographic minus, not the hyphen, so code that compares this text needs the
 * same character.
 */
const signs = { add: '+', subtract: '−', multiply: '×', percent: '%' };

function inWords(value: unknown, show?: Show): string {
  if (Array.isArray(value)) return value.map((item) => inWords(item, show)).join(', ');
  if (typeof value === 'string') return (show && nameOf(value, show)) ?? value;
  if (!isRecord(value)) return String(value);
  // Expressions are records too, so this test must precede the general case, which would print the
  // mode as well: "absolute 50" instead of "50".
  if (isMacroValueExpression(value)) return valueInWords(value);
  // Keys are left out here: { x: 1, y: 2 } reads "1 2".
  return Object.values(value)
    .map((part) => inWords(part, show))
    .join(' ');
}

/** "fixtureIds" reads "fixtures": what follows are their names. */
const fieldInWords = (field: string) =>
  field.replace(/Id(s?)$/, '$1').replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

/** Recorded steps name things by ids, which say nothing to people. */
function nameOf(id: string, show: Show): string | undefined {
  const playback = byId(show.playbacks).get(id);
  if (playback) return playbackAssignmentLabel(show, playback);
  const { fixtures, groups, palettes, cueLists, effects, macros } = show;
  // The order decides when two lists share an id: fixtures win over groups, and so on. An item
  // with an empty name is passed over, and if nothing is found inWords falls back to the id.
  for (const list of [fixtures, groups, palettes, cueLists, effects, macros]) {
    const name = byId<{ id: string; name: string }>(list).get(id)?.name;
    if (name) return name;
  }
  return undefined;
}

function valueInWords(value: MacroValue): string {
  if (value.mode === 'calculated') return value.expression;
  if (value.mode === 'absolute') return inWords(value.value);
  // Without an operation a relative value counts as a percentage, as it does in resolveMacroValue.
  return `${signs[value.operation ?? 'percent'] ?? '%'}${value.value}`;
}
