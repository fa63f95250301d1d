/*
 * Follows macros from loosely stored data to something that can be run and shown. Most tests send
 * plain objects through `normaliseMacro` first, since the validators expect its complete steps,
 * and then compare the whole list of messages, so an extra message fails as surely as a missing
 * one. The rest cover the input rules of the catalogue, the way to editor text and back, the
 * one-line summaries of steps, and the snapshot that expressions read.
 */
import { describe, expect, it } from 'vitest';
import type { Fixture } from '../records/patch';
import { createDefaultShow } from '../show-file/defaults';
import { validateActionInput } from './action-input';
import { type ActionId, actionCatalog, actionCatalogById } from './catalogue';
import { normaliseMacro } from './normalise';
import { parseMacroJson, writeMacroJson } from './references';
import { buildMacroStateSnapshot } from './state';
import { macroStepSummary, withStepIds } from './steps';
import { validateMacro, validateMacroSteps } from './validation';

describe('stored macros', () => {
  it('come out whole', () => {
    // The number is rounded before the id and the name are made from it, so 2.6 gives 3 and
    // `macro-3`. A timeout of 50 is a number and is raised to the minimum of 100. Both times are
    // given because missing ones would be read from the clock.
    expect(normaliseMacro({ number: 2.6, timeoutMs: 50, createdAt: 1, updatedAt: 1 }, 0)).toEqual({
      id: 'macro-3',
      number: 3,
      name: 'Macro 3',
      description: '',
      mode: 'steps',
      parameters: [],
      steps: [],
      script: '',
      timeoutMs: 100,
      errorPolicy: 'stop',
      createdAt: 1,
      updatedAt: 1,
    });
    // Each entry here is wrong in its own way. An entry that is dropped still counts for the
    // default ids of those after it.
    const { steps, timeoutMs, parameters } = normaliseMacro(
      {
        timeoutMs: '5000',
        parameters: [null, { type: 'boolean', defaultValue: 1 }],
        steps: [
          { kind: 'wait', durationMs: '$delay' },
          { kind: 'variable', name: 'level', value: 40 },
          { kind: 'variable', name: 'same', value: '$level' },
          { kind: 'action' },
          { kind: 'dance' },
          { kind: 'loop', count: 2, steps: [{ kind: 'macro', macroId: 'm', arguments: 3 }] },
        ],
      },
      0,
    );
    // The text '5000' is not converted: what is no number gets the default.
    expect(timeoutMs).toBe(30_000);
    expect(parameters).toMatchObject([{ id: 'macro-param-2', name: 'parameter2', defaultValue: true }]);
    // Matching an array also compares its length, so four entries show that the action without an
    // id and the kind 'dance' are gone. The loop keeps the 6 of its place in the stored list.
    expect(steps).toMatchObject([
      { id: 'macro-step-1', durationMs: 0 },
      { value: { mode: 'absolute', value: 40 } },
      { value: { mode: 'calculated', expression: '$level' } },
      { id: 'macro-step-6', steps: [{ kind: 'macro', arguments: {} }] },
    ]);
  });
});

/**
 * `nested(2)` is the loop s2 around the loop s1 around an empty list. The ids differ by level, so
 * a depth test cannot fail on duplicates instead.
 */
const nested = (levels: number): object[] =>
  levels === 0 ? [] : [{ id: `s${levels}`, kind: 'loop', steps: nested(levels - 1) }];

describe('checking a macro', () => {
  // An action is known here if the catalogue has it, so `lamp.off` is reported while
  // `show.name.set` passes.
  const check = (macro: object) =>
    validateMacro(normaliseMacro({ steps: [], ...macro }, 0), new Set(actionCatalogById.keys()));

  // Places in messages count steps from 1 and name the branch, as in "step 2 then step 1", whereas
  // positions in an input list count from 0: `list[1]` is its second entry.
  it.each<[string, object[]]>([
    [
      'Macro step 2 then step 1 duplicates step ID a.',
      [
        { id: 'a', kind: 'wait' },
        // biome-ignore lint/suspicious/noThenProperty: the branch is called so in every stored macro
        { kind: 'if', condition: '1', then: [{ id: 'a', kind: 'wait' }] },
      ],
    ],
    ['Macro step 1 references unknown action lamp.off.', [{ kind: 'action', actionId: 'lamp.off' }]],
    [
      "Macro step 1 condition: Unsupported token '=' in macro expression.",
      [{ kind: 'if', condition: 'state.show.blackout = true' }],
    ],
    ['Macro step 1 has invalid variable name 1st.', [{ kind: 'variable', name: '1st', value: 1 }]],
    [
      'Macro step 1 duration relative value must be finite.',
      [{ kind: 'wait', durationMs: { mode: 'relative', value: 'x' } }],
    ],
    [
      'Macro step 1 input.list[1]: Unknown macro expression function f.',
      [{ kind: 'action', actionId: 'show.name.set', input: { list: [1, { mode: 'calculated', expression: 'f()' }] } }],
    ],
  ])('reports "%s"', (error, steps) => expect(check({ steps }).errors).toEqual([error]));

  it('accepts 20 levels, missing names and, with a warning, an empty script', () => {
    expect(check({ steps: nested(20) }).errors).toEqual([]);
    // The pattern leaves the place open, but there must be exactly one message for the 21st level.
    expect(check({ steps: nested(21) }).errors).toEqual([
      expect.stringMatching(/^Macro .* is nested more than 20 levels\.$/),
    ]);
    // Whether a variable exists is known only during the run, so a name that nothing sets is no
    // error here.
    expect(
      check({ steps: [{ kind: 'wait', durationMs: { mode: 'calculated', expression: '$missing + 1' } }] }).valid,
    ).toBe(true);
    expect(check({ mode: 'javascript' })).toEqual({
      valid: true,
      errors: [],
      warnings: ['JavaScript macro is empty.'],
    });
  });

  it('checks the input of every action', () => {
    // The loop has no count and so gets 0 from `normaliseMacro`, yet the steps inside it are still
    // checked. One action can give several messages.
    const steps = [{ kind: 'loop', steps: [{ kind: 'action', actionId: 'playback.level.set' }] }];
    expect(validateMacroSteps(normaliseMacro({ steps }, 0))).toEqual([
      'Macro step 1 loop step 1: playback.level.set requires playbackId or handle.',
      'Macro step 1 loop step 1: playback.level.set requires a value.',
    ]);
  });
});

describe('actions', () => {
  it('all accept their own example', () => {
    // A new catalogue entry is covered without a change here. The result is the joined messages,
    // so a failure shows what was refused.
    expect(actionCatalog.flatMap(({ id, example }) => validateActionInput(id, example))).toEqual([]);
  });

  // An empty text counts as no value, but false is one. The address '600' is text and is still
  // held to the range of 1 to 512. In the last row a reference is no list yet, so it is refused
  // unless the caller allows references.
  it.each<[string, Record<string, unknown>, string[]]>([
    ['output.blackout.set', { value: '' }, ['output.blackout.set requires a value.']],
    ['output.blackout.set', { value: false }, []],
    [
      'fixture.patch',
      { model: 'x', address: '600', trussChord: 'up' },
      [
        'fixture.patch address must be between 1 and 512.',
        'fixture.patch trussChord must be front, middle, rear or alternate.',
      ],
    ],
    ['fixture.patch', { model: 'x', address: 'abc' }, []],
    ['cueList.create', { cueList: { steps: [] } }, ['cueList.create requires at least one cue-list step.']],
    ['cueList.go', {}, ['cueList.go requires a cue-list ID or number.']],
    ['playback.release', {}, ['playback.release requires playbackId or handle.']],
    ['effect.start', { definitionId: 5 }, ['effect.start references unknown effect definition 5.']],
    ['fixture.select', { fixtureNumbers: '$fixtures' }, ['fixture.select requires fixtureIds or fixtureNumbers.']],
  ])('%s with %j', (id, input, messages) => expect(validateActionInput(id, input)).toEqual(messages));

  it('may name their lists by reference before they run', () => {
    // The input is the one refused in the last row above; only the option differs.
    expect(validateActionInput('fixture.select', { fixtureNumbers: '$fixtures' }, { allowReferences: true })).toEqual(
      [],
    );
  });
});

describe('steps as people write them', () => {
  it('need no ids, and come back as they were written', () => {
    const wait = { kind: 'wait', durationMs: 5 };
    // The same `wait` object stands twice in the loop, so the ids must be given per place. They
    // are needed before normalising, where default ids start again at `macro-step-1` in each list
    // and would clash between the loop and its first step.
    const written = withStepIds([
      { kind: 'loop', count: '$n', steps: [wait, wait] },
      {
        kind: 'action',
        actionId: 'show.name.set',
        id: 'own',
        input: { name: 'a "$x" [b "$x', list: [1, 2], at: '$level' },
      },
    ]);
    const macro = normaliseMacro({ steps: written }, 0);
    expect(validateMacro(macro).errors).toEqual([]);
    expect(macro.steps[1]?.id).toBe('own');
    const text = writeMacroJson(macro.steps);
    // The short list is pulled into one line and the reference loses its quotes, while the rest
    // keeps the usual indentation.
    expect(text).toContain('"list": [1, 2],\n      "at": $level');
    // The name holds escaped quotes, an open bracket and `$x`. Reading must take the quoted text
    // as one piece, or it would put quotes around `$x` inside it and spoil the JSON.
    expect(parseMacroJson(text)).toEqual(macro.steps);
  });
});

it('a step says what it does in names, not in ids', () => {
  const show = createDefaultShow();
  // The summary needs just these two fields, hence the cast. No other fixture is left in the show,
  // so 'gone' cannot be found.
  show.fixtures = [{ id: 'fixture-1', name: 'Lectern' } as Fixture];
  const action = (actionId: ActionId, input: Record<string, unknown>) => ({
    id: 'a',
    disabled: false,
    kind: 'action' as const,
    actionId,
    input,
  });
  const summaries = [
    action('fixture.select', { fixtureIds: ['fixture-1', 'gone'], mode: 'replace' }),
    action('programmer.values.set', { updates: [{ fixtureId: 'fixture-1', attribute: 'dimmer', value: 60 }] }),
    action('cueList.go', { cueListId: show.cueLists[0]?.id, arguments: {} }),
  ].map((step) => macroStepSummary(step, show));
  // An id that finds nothing stands for itself, and the empty `arguments` leave no trace.
  expect(summaries).toEqual([
    'fixtures Lectern, gone · mode replace',
    'updates Lectern dimmer 60',
    `cue list ${show.cueLists[0]?.name}`,
  ]);
});

describe('the desk as macros see it', () => {
  it('has what it has in the show, made anew only where that has changed', () => {
    const show = createDefaultShow('Tour');
    const [fixture] = show.fixtures;
    // Selected before the first snapshot, so that the fixture lists are first made from the
    // changed fixture.
    if (fixture) fixture.selected = true;
    const state = buildMacroStateSnapshot(show, {}, 'page-1', {});
    expect(state.show).toEqual({ id: show.id, name: 'Tour', blackout: false, freezeOutput: false, grandMaster: 100 });
    expect(state.selectedFixtureIds).toEqual([fixture?.id]);
    expect(state.playbacks[0]).toMatchObject({ handle: 1, pageId: show.playbacks[0]?.pageId });
    // The spread makes a new show around the same `fixtures` array, while `groups` is a new array.
    const later = buildMacroStateSnapshot({ ...show, blackout: true, groups: [] }, {}, 'page-1', {});
    // The comparison by identity is the point: equal contents would also come from a list made
    // again.
    expect([later.show.blackout, later.groups, later.fixtures === state.fixtures]).toEqual([true, [], true]);
  });
});
