/*
 * Drives actions through `dispatchAction` on a small test desk and checks what they refuse and
 * what they change. A table with one case per action id feeds the first test: it sends the refused
 * call, makes sure that the show is still the same object, then sends the good call and compares
 * what `look` reads afterwards. The tests after it take up the order of the checks, calculated
 * values, property paths, overlapping changes and requests from other programs. Each case builds
 * its own desk, so no case depends on another.
 */
import { expect, it } from 'vitest';
import { makeList } from '../../../domain/cues/test-lists';
import { normaliseEffects } from '../../../domain/effects/instance';
import type { ActionContext, ActionResult } from '../../../domain/macros/action-context';
import { type ActionId, actionCatalog } from '../../../domain/macros/catalogue';
import { normaliseMacro } from '../../../domain/macros/normalise';
import type { ControlApiActionRequest } from '../../../host/bridge/channels';
import { createTestApp, fakeBridge, settle, type TestApp } from '../../app/testing';
import { loneWindow } from '../../app/window-context';
import { runMacroById } from '../macros/run';
import {
  createDesk as createProgrammerDesk,
  programmed,
  saidBy,
  select,
  showOf,
  testPalette,
} from '../programmer/test-desk';
import { renameShow } from '../rename-show';
import { dispatchAction } from './dispatch';
import { serveActions } from './relay';

type Input = Record<string, unknown>;

/**
 * The single step waits a minute, so a run of it is still going when a test comes to cancel it.
 */
const wait = (id: string, number: number) =>
  normaliseMacro({ id, number, name: id, steps: [{ id: 'w', kind: 'wait', durationMs: 60_000 }] }, 0);

/** Fixtures 1 and 2 are selected. Handle 1 holds a cue list on its second step, handle 2 a macro. */
function createDesk(): TestApp {
  const app = createProgrammerDesk((show) => {
    show.groups = [{ id: 'ends', number: 5, name: 'Ends', fixtureIds: ['4', '1'] }];
    show.palettes = [testPalette('red', { red: 70 }), testPalette('wide', { zoom: 90 }, { type: 'beam' })];
    // Standing on the middle one of three steps leaves room both ways: go ends at index 2, back at
    // index 0.
    show.cueLists = [makeList([{}, {}, {}], { id: 'list', number: 3, active: true, currentStepIndex: 1 })];
    show.effects = normaliseEffects([{ id: 'wave', definitionId: 'dimmer-chase', fixtureIds: ['1'], startedAt: 5 }]);
    show.macros = [wait('first', 1), wait('second', 2)];
    // From level 95, adding 10 must run into the limit of 100.
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue-list', assignedId: 'list', level: 95, active: true });
    Object.assign(show.playbacks[1] ?? {}, { assignedType: 'macro', assignedId: 'second' });
  });
  select(app, '1', '2');
  return app;
}

const listOf = (app: TestApp) => showOf(app).cueLists[0];
const handleOf = (app: TestApp, place = 0) => showOf(app).playbacks[place];
const levelsOf = (app: TestApp) => app.playback.getState().levels[handleOf(app)?.id ?? ''];
const effectOf = (app: TestApp) => showOf(app).effects[0];
const absolute = (value: unknown) => ({ mode: 'absolute', value });

interface Case {
  input?: Input;
  /** What stands there afterwards, and must be there. */
  look(app: TestApp, result: ActionResult): unknown;
  expected: unknown;
  /**
   * An input that fails, or `nobody` where the call is to fail for its missing scope.
   */
  refused: Input | ActionContext;
  /**
   * The whole message, since the test compares it as an `Error` and not as part of a text.
   */
  error: string;
}

const nobody: ActionContext = { scopes: [] };
/**
 * Compares by identity, because inputs and contexts are both plain objects. A fresh `{ scopes: []
 * }` in a case would be sent as an input.
 */
const isContext = (refused: Input | ActionContext): refused is ActionContext => refused === nobody;
const cueListCase = (input: Input, look: Case['look'], expected: unknown): Case => ({
  ...{ input, look, expected },
  ...{ refused: { number: 99 }, error: 'Cue list was not found' },
});
const effectCase = (look: Case['look'], expected: unknown): Case => ({
  ...{ input: { effectId: 'wave' }, look, expected },
  ...{ refused: { effectId: 'gone' }, error: 'Effect was not found' },
});

/**
 * Typed as a record over `ActionId`, so the compiler asks for a case as soon as the catalogue gets
 * another action.
 */
const cases: Record<ActionId, Case> = {
  'fixture.select': {
    input: { fixtureIds: ['4', 'gone'], fixtureNumbers: [2], mode: 'toggle' },
    // Toggling 4 and 2 on a selection of 1 and 2 adds 4 and takes 2 away. The answer names the
    // fixtures that were addressed, without the unknown id.
    look: (app, { fixtureIds }) => [showOf(app).fixtureSelectionOrder, fixtureIds],
    expected: [
      ['1', '4'],
      ['4', '2'],
    ],
    refused: { fixtureIds: [] },
    error: 'fixture.select requires fixtureIds or fixtureNumbers.',
  },
  'fixture.patch': {
    input: { model: 'spots', count: '2', universe: 7, locationName: 'Tower', createDefaults: false },
    // Five fixtures become seven. The new ones get the free numbers 5 and 6 although 9 is in use,
    // and the count may come as a text.
    look: (app, { fixtureNumbers, universes, createdLocation }) => [
      showOf(app).fixtures.length,
      { fixtureNumbers, universes, createdLocation },
      saidBy(app),
    ],
    expected: [
      7,
      { fixtureNumbers: [5, 6], universes: [7], createdLocation: true },
      'Patched 2 spot fixture(s) in universe 7 at Tower',
    ],
    refused: { model: 'Nobody Makes This' },
    error: 'No fixture-library personality matches "Nobody Makes This"',
  },
  'group.select': {
    input: { number: 5 },
    look: (app) => showOf(app).fixtureSelectionOrder,
    expected: ['4', '1'],
    refused: { groupId: 'gone', number: 5 },
    error: 'Group was not found',
  },
  'group.create': {
    input: { name: 'Left', fixtureNumbers: [3, 9], number: 5 },
    // Number 5 belongs to the group `ends` already, so the new group gets 1. Fixture number 9 has
    // the id `bar`.
    look: (app, { number }) => [showOf(app).groups[1]?.fixtureIds, number],
    expected: [['3', 'bar'], 1],
    refused: { name: 'Left', fixtureNumbers: [77] },
    error: 'group.create references missing fixtures: 77',
  },
  'programmer.values.set': {
    input: { targets: 'selected', fixtureNumbers: [9], attribute: 'red', value: absolute(130) },
    // 130 ends at 100. Number 9 joins the two selected fixtures, and its two cells count one by
    // one: 1 + 1 + 2 makes 4 updated.
    look: (app, { updated }) => [programmed(app), updated],
    expected: [{ '1 red': 100, '2 red': 100, 'bar.a red': 100, 'bar.b red': 100 }, 4],
    refused: { attribute: 'red', value: { mode: 'calculated', expression: "'much'" } },
    error: 'Calculated red value is not finite',
  },
  'programmer.clear': {
    input: { scope: 'selected' },
    // The effect `wave` runs on fixture 1, which is selected, so it goes as well.
    look: (app) => [showOf(app).effects.length, saidBy(app)],
    expected: [0, 'Selected fixtures cleared from programmer effects and values'],
    refused: nobody,
    error: 'Action programmer.clear requires programmer:control',
  },
  'fixture.locate': {
    look: (app) => Object.keys(app.programmer.getState().live.values),
    expected: ['1', '2'],
    refused: nobody,
    error: 'Action fixture.locate requires programmer:control',
  },
  'palette.recall': {
    input: { type: 'beam', number: 1 },
    // Number 1 is looked for among the beam palettes, which gives `wide` although `red` comes
    // first in the show.
    look: (app, { paletteId }) => [programmed(app), paletteId],
    expected: [{ '1 zoom': 90, '2 zoom': 90 }, 'wide'],
    refused: { type: 'gobo', number: 1 },
    error: 'Palette was not found',
  },
  'cueList.create': {
    input: {
      cueList: {
        name: 'Look',
        number: 3,
        steps: [1, 1].map((number) => ({ label: 'Dark', cue: { number, values: { 'bar.a': { red: { value: 4 } } } } })),
      },
      start: true,
    },
    // Number 3 is taken, so the list becomes 4. Both cues ask for number 1 and end up as 1 and 2,
    // each named after the label of its step.
    look: (app, result) => {
      const list = showOf(app).cueLists[1];
      const { number, stepCount, started } = result;
      return [
        list?.steps.map(({ cue }) => [cue.number, cue.name]),
        list?.active,
        list?.mode,
        number,
        stepCount,
        started,
      ];
    },
    expected: [
      [
        [1, 'Dark'],
        [2, 'Dark'],
      ],
      true,
      'timed',
      4,
      2,
      true,
    ],
    refused: { cueList: { steps: [{}, { cue: { values: { gone: {}, 1: {} } } }] } },
    error: 'Cue 2 references missing fixture targets: gone',
  },
  'cueList.go': cueListCase({ number: 3 }, (app) => listOf(app)?.currentStepIndex, 2),
  'cueList.back': cueListCase({ cueListNumber: '3' }, (app) => listOf(app)?.currentStepIndex, 0),
  'cueList.goto': {
    input: { id: 'list', stepIndex: 2 },
    // Indexes count from 0, so 2 is the last of three steps and 3 is refused.
    look: (app) => listOf(app)?.currentStepIndex,
    expected: 2,
    refused: { id: 'list', stepIndex: 3 },
    error: 'Cue-list step was not found',
  },
  'cueList.pause': cueListCase({ number: 3 }, (app) => listOf(app)?.paused, true),
  'cueList.resume': cueListCase({ number: 3 }, (app) => listOf(app)?.paused, false),
  'cueList.release': cueListCase({ number: 3 }, (app) => [listOf(app)?.active, handleOf(app)?.level], [false, 0]),
  'playback.level.set': {
    input: { handle: 1, value: { mode: 'relative', operation: 'add', value: 10 } },
    // 95 + 10 is 105, which is cut to 100 both in the store and in the answer.
    look: (app, { value }) => [levelsOf(app)?.fader, value],
    expected: [100, 100],
    refused: { handle: 1, value: 'loud' },
    error: 'Playback value is not finite',
  },
  'playback.flash.set': {
    input: { handle: 1, value: 40 },
    look: (app) => levelsOf(app)?.flash,
    expected: 40,
    refused: { handle: 1, pageId: 'gone', value: 40 },
    error: 'Playback was not found',
  },
  'playback.release': {
    input: { handle: '1' },
    look: (app) => handleOf(app)?.active,
    expected: false,
    refused: { playbackId: 'gone' },
    error: 'Playback was not found',
  },
  'output.blackout.set': {
    input: { value: 'toggle' },
    look: (app, { value }) => [showOf(app).blackout, value],
    expected: [true, true],
    refused: { value: '' },
    error: 'output.blackout.set requires a value.',
  },
  'output.freeze.set': {
    // As a text, other programs mean it as well.
    input: { value: 'false' },
    look: (app) => showOf(app).freezeOutput,
    expected: false,
    refused: {},
    error: 'output.freeze.set requires a value.',
  },
  'output.grandMaster.set': {
    input: { value: { mode: 'calculated', expression: 'current / 4' } },
    // `current` is 100 here, so a quarter of it is 25. A comparison yields true or false instead
    // of a number and is refused.
    look: (app) => showOf(app).grandMaster,
    expected: 25,
    refused: { value: { mode: 'calculated', expression: 'current > 4' } },
    error: 'Grand-master value is not finite',
  },
  'effect.start': {
    input: { definitionId: 'slow rainbow' },
    // The words name a library effect and its speed: `slow` halves the default of 1 to 0.5.
    // Without fixtures in the input, the selection is used.
    look: (app, { effectId }) => {
      const effect = showOf(app).effects.find(({ id }) => id === effectId);
      return [effect?.definitionId, effect?.fixtureIds, effect?.parameters.speed];
    },
    expected: ['rainbow-colour-scroll', ['1', '2'], 0.5],
    refused: { definitionId: 'gobo-shake-snap' },
    error: 'Gobo Shake Snap could not be started. Select compatible fixtures',
  },
  'effect.play': effectCase((app) => effectOf(app)?.enabled, true),
  'effect.pause': effectCase((app) => effectOf(app)?.enabled, false),
  'effect.restart': effectCase((app) => effectOf(app)?.startedAt === app.clock.now() / 1000, true),
  'effect.remove': effectCase(effectOf, undefined),
  'pixelMapper.enabled.set': {
    input: { value: 'toggle' },
    look: (app) => showOf(app).pixelMapper.enabled,
    expected: true,
    refused: {},
    error: 'pixelMapper.enabled.set requires a value.',
  },
  'pixelMapper.opacity.set': {
    input: { value: { mode: 'relative', operation: 'multiply', value: 0.25 } },
    look: (app) => showOf(app).pixelMapper.masterOpacity,
    expected: 0.25,
    refused: { value: true },
    error: 'Pixel-mapper opacity is not finite',
  },
  'workspace.open': {
    input: { workspace: 'patch' },
    look: (app) => app.layout.getState().drawer,
    expected: 'patch',
    refused: { workspace: 'control-layout' },
    error: 'Workspace control-layout was not found',
  },
  'show.name.set': {
    input: { name: ' Tour ' },
    look: (app) => showOf(app).name,
    expected: 'Tour',
    refused: { name: ' ' },
    error: 'Show name cannot be empty',
  },
  'show.property.set': {
    input: { path: 'fixtures.0.address', value: { mode: 'relative', operation: 'add', value: 100 } },
    // The first fixture moves from 10 to 110 and the other addresses stay.
    look: (app, { value }) => [showOf(app).fixtures.map(({ address }) => address), value],
    expected: [[110, 20, 30, 40, 100], 110],
    refused: { path: 'name', value: ' ' },
    error: 'Show property update was rejected: The show name is missing.',
  },
  'macro.run': {
    input: { number: 1 },
    // `carryOut` cancels the run during its minute of waiting, so even the good call answers with
    // `ok: false`: the handler's own `ok` overrides the one that `dispatchAction` puts first.
    look: (_, { ok, error }) => [ok, error],
    expected: [false, 'Macro cancelled'],
    refused: { macroId: 'gone' },
    error: 'Macro gone was not found',
  },
  'macro.create': {
    input: {
      macro: {
        name: 'New',
        steps: [
          { id: 'a', kind: 'action', actionId: 'cueList.go', input: { id: '$l' } },
          { kind: 'loop', count: 2, steps: [{ kind: 'wait', durationMs: 5 }] },
          { kind: 'loop', count: 2, steps: [{ kind: 'wait', durationMs: 5 }] },
        ],
      },
    },
    // `$l` must be stored as written, because it gets its value when the macro runs. The number
    // follows the highest one, 2.
    look: (app) => [showOf(app).macros[2], app.macros.getState().selectedMacroId === showOf(app).macros[2]?.id],
    expected: [
      expect.objectContaining({
        number: 3,
        steps: expect.arrayContaining([expect.objectContaining({ input: { id: '$l' } })]),
      }),
      true,
    ],
    refused: { macro: { number: 2 } },
    error: 'Macro 2 already exists',
  },
  'macro.update': {
    input: { macroId: 'second', patch: { id: 'other', name: 'Finale' } },
    // The id in the patch is ignored, since handles find their macro by it. The new name passes on
    // to the label of handle 2.
    look: (app) => [showOf(app).macros[1]?.id, showOf(app).macros[1]?.name, handleOf(app, 1)?.label],
    expected: ['second', 'Finale', 'Finale'],
    refused: { id: 'second', patch: { steps: [{ id: 'a', kind: 'action', actionId: 'cueList.go' }] } },
    error: 'Macro step 1: cueList.go requires a cue-list ID or number.',
  },
  'macro.delete': {
    input: { id: 'second' },
    // Handle 2 held the macro and is emptied with it, or it would point at a macro that is gone.
    look: (app) => [showOf(app).macros.length, handleOf(app, 1)?.assignedType],
    expected: [1, 'empty'],
    refused: {},
    error: 'Macro was not found',
  },
  'macro.cancel': {
    input: { runId: 'the one that runs' },
    // The `runId` of this case is never sent: `carryOut` starts a run itself and cancels it by its
    // real id.
    look: (app) => app.macros.getState().runs[0]?.state,
    expected: 'cancelled',
    refused: { runId: 'gone' },
    error: 'Macro run was not found or is no longer active',
  },
  'macro.runs.list': {
    look: (_, { runs }) => runs,
    expected: [],
    refused: nobody,
    error: 'Action macro.runs.list requires state:read',
  },
};

it.each(actionCatalog.map(({ id }) => [id, cases[id]] as const))('%s', async (id, entry) => {
  const app = createDesk();
  const before = showOf(app);
  // Where `nobody` is the refusal, the good input goes with it, so the missing scope is the only
  // thing wrong.
  const [input, context] = isContext(entry.refused) ? [entry.input, entry.refused] : [entry.refused, {}];
  await expect(dispatchAction(app, id, input, context)).rejects.toThrow(new Error(entry.error));
  // The same object, not just an equal one: a refused action must not have written to the show at
  // all.
  expect(showOf(app)).toBe(before);

  const result = await carryOut(app, id, entry.input);
  expect(entry.look(app, result)).toEqual(entry.expected);
});

/** A run that somebody is to cancel has begun before, or begins here. */
async function carryOut(app: TestApp, id: ActionId, input: Input = {}): Promise<ActionResult> {
  // The promise is kept without waiting for it, as awaiting it here would hold the test up before
  // anything could cancel the run.
  const run = id === 'macro.cancel' ? runMacroById(app, 'first') : undefined;
  const answer = run ?? dispatchAction(app, id, input);
  // `macro.runs.list` begins with `macro.run` as well and takes the longer way; it finds no run to
  // cancel and returns its answer.
  if (!id.startsWith('macro.run') && !run) return answer;
  // Gives the started run time to reach the store, where its id is read.
  await settle();
  const [running] = app.macros.getState().runs;
  if (running) await dispatchAction(app, 'macro.cancel', { runId: running.id });
  return answer;
}

it('looks at the lock, then at what the caller may do, then at the input', async () => {
  const app = createDesk();
  const refusal = (id: string, context?: ActionContext) =>
    dispatchAction(app, id, {}, context).then(
      () => 'done',
      ({ message }) => message,
    );
  const locked = 'Unlock the interface to change settings or edit the show.';
  // `constructor` is a name that plain objects inherit, so a careless lookup would find something
  // under it.
  expect(await refusal('constructor', nobody)).toBe('Unknown Kestrane action constructor');
  // The input is empty too, yet the missing scope is reported, as it is checked first.
  expect(await refusal('show.name.set', nobody)).toBe('Action show.name.set requires show:write');
  // With the scope in place the input is looked at, and both of its problems come in one message.
  expect(await refusal('playback.level.set', { scopes: ['playback:control'] })).toBe(
    'playback.level.set requires playbackId or handle. playback.level.set requires a value.',
  );
  app.window.setState({ locked: true });
  // The lock speaks before the scopes, though `nobody` has none. `needsUnlocked` holds the last
  // two by their ids, whatever their scope.
  for (const id of ['show.name.set', 'macro.create', 'effect.remove', 'workspace.open']) {
    expect(await refusal(id, nobody)).toBe(locked);
  }
  // Clearing needs just `programmer:control`, which the lock leaves alone, and without a context
  // no scopes are checked.
  expect(await refusal('programmer.clear')).toBe('done');
});

it('values follow what each fixture shows and where it stands', async () => {
  const app = createDesk();
  // An `environment` of undefined lets the default in `dispatchAction` take over, so just the last
  // call brings its own variables.
  const set = (value: unknown, environment?: ActionContext['environment']) =>
    dispatchAction(app, 'programmer.values.set', { attribute: 'dimmer', groupNumbers: [5], value }, { environment });
  // The index counts from 0 in the order of the group: fixture 4 gets 20 + 30 * 0 = 20, fixture 1
  // gets 20 + 30 * 1 = 50.
  await set({ mode: 'calculated', expression: '20 + 30 * fixture.index' });
  // Added to what each fixture has: 20 becomes 30 and 50 becomes 60.
  await set({ mode: 'relative', operation: 'add', value: 10 });
  expect(programmed(app)).toEqual({ '4 dimmer': 30, '1 dimmer': 60 });
  // `$level` is replaced from the given variables before the handler sees the value, so both
  // fixtures get 5.
  await set('$level', { state: {}, params: {}, vars: { level: 5 }, loop: {} });
  expect(programmed(app)).toEqual({ '4 dimmer': 5, '1 dimmer': 5 });
  expect(app.programmer.getState().live.values['1']?.dimmer?.source).toBe('manual');
});

it.each([
  ['fixtures.0.__proto__', 'A safe existing show-property path is required'],
  [Array(21).fill('a').join('.'), 'A safe existing show-property path is required'],
  ['updatedAt', 'updatedAt cannot be changed through the action API'],
  ['fixtures.length', 'Show property fixtures.length does not exist'],
  ['fixtures.9.name', 'Show property fixtures.9.name does not exist'],
  ['name.0', 'Show property name.0 is not writable'],
  ['macros.0.script', 'Action show.property.set requires macro:write for macros'],
])('no value is set at %s', async (path, error) => {
  // The caller has the scope of the action and sends a value, so what is refused is the path. For
  // macros `show:write` alone is not enough.
  const answer = dispatchAction(createDesk(), 'show.property.set', { path, value: 1 }, { scopes: ['show:write'] });
  await expect(answer).rejects.toThrow(new Error(error));
});

it.each([
  [
    { effects: [{ definitionId: 'pulse', fixtureIds: ['1', 'gone'] }] },
    'Cue 1 effect references missing fixture targets: gone',
  ],
  [{ effects: [{ definitionId: 'gone' }] }, 'Cue-list creation could not preserve every authored cue'],
])('a cue list with %j is refused', async (cue, error) => {
  // Fixture 1 exists, yet one unknown target beside it is enough to refuse the whole list. An
  // unknown effect is refused too, rather than dropped from the cue.
  const answer = dispatchAction(createDesk(), 'cueList.create', { cueList: { steps: [{ cue }] } });
  await expect(answer).rejects.toThrow(new Error(error));
});

it('a show property reaches what the window keeps of it, and leaves alone what ran on', async () => {
  const app = createDesk();
  const id = handleOf(app)?.id ?? '';
  await dispatchAction(app, 'show.property.set', { path: 'views.0.name', value: 'Busking' });
  // `savedLayouts` is a field of the store beside the show, so it has to follow a change to the
  // views.
  expect(app.show.getState().savedLayouts[0]?.name).toBe('Busking');
  await dispatchAction(app, 'playback.level.set', { handle: 1, value: 80 });
  app.clock.advance(1000);
  const untouched = showOf(app).fixtures;
  // Not awaited, so that the next cue-list step overlaps with it. Both must last: writing back an
  // older copy of the whole show would undo the step.
  const change = dispatchAction(app, 'show.property.set', { path: 'playbacks.0.level', value: 30 });
  await dispatchAction(app, 'cueList.go', { number: 3 });
  await change;
  expect(app.playback.getState().levels[id]?.fader).toBe(30);
  expect(listOf(app)?.currentStepIndex).toBe(2);
  // Still the same array, as a change to a playback must not replace the fixtures.
  expect(showOf(app).fixtures).toBe(untouched);
  await dispatchAction(app, 'show.property.set', { path: 'fixtures.0.universe', value: 60_000 });
  await dispatchAction(app, 'show.property.set', { path: 'name', value: 'Far' });
  // The first fixture went to universe 60000 while others stay in 1, so both are listed, and the
  // rename in between must not disturb that.
  expect(showOf(app).dmxUniverses.map(({ universe }) => universe)).toEqual([1, 60_000]);
});

it('a show keeps its name when the field is emptied, or it could not be opened again', () => {
  const app = createDesk();
  const { name } = showOf(app);
  // Calls the command itself, which leaves a message for the user instead of throwing.
  renameShow(app, ' ');
  expect([showOf(app).name, saidBy(app)]).toEqual([name, 'Show name cannot be empty']);
});

it('the primary window answers other programs, within what they may do', async () => {
  const answers: unknown[] = [];
  // Does nothing until a listener is registered through the bridge, and again once that listener
  // has been taken off.
  let ask = (_: Partial<ControlApiActionRequest>) => {};
  const bridge = fakeBridge({
    onControlApiAction(listener) {
      ask = (request) => listener({ requestId: 'r', input: {}, scopes: [], remoteAddress: '', ...request } as never);
      return () => {
        ask = () => {};
      };
    },
    async completeControlApiAction(...answer) {
      answers.push(answer);
      return { ok: true };
    },
  });
  const app = createTestApp({ bridge });
  serveActions(app);
  // Sent before the window context is set, so it must stay without an answer.
  ask({ actionId: 'macro.runs.list' });
  app.window.setState({ context: loneWindow('window-1') });
  ask({ actionId: 'macro.runs.list' });
  ask({ actionId: 'macro.runs.list', scopes: ['state:read'] });
  await settle();
  // Once the window is no longer primary, it must stop answering.
  app.window.setState({ context: { ...loneWindow('window-1'), isPrimary: false } });
  ask({ actionId: 'macro.runs.list' });
  await settle();
  // Four requests, two answers: just those sent while the window was primary.
  expect(answers).toEqual([
    ['r', { ok: false, error: 'Action macro.runs.list requires state:read' }],
    ['r', { ok: true, runs: [] }],
  ]);
});
