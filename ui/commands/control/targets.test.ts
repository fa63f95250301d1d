import { beforeAll, describe, expect, it } from 'vitest';
import { type TargetForm, type TargetParameters, writeTarget } from '../../../domain/control/target-forms';
import { makeList } from '../../../domain/cues/test-lists';
import { normaliseEffectInstance } from '../../../domain/effects/instance';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { createMaster } from '../../../domain/playback/masters';
import { updateShowRuntime } from '../../app/show-changes';
import { settle, type TestApp } from '../../app/testing';
import { tapGlobalEffectTempo } from '../effects/tempo';
import { markForDelete } from '../modes/delete/marks';
import { toggleDeleteMode, toggleModeLatch } from '../modes/global-modes';
import { tapPixelMapperTempo } from '../pixel-mapper/tempo';
import { jumpCueList } from '../playback/cue-lists';
import { movePlaybackFader } from '../playback/faders';
import { holdOn, levelsOf, listOf, ONE, TWO } from '../playback/test-desk';
import { toggleHighlight } from '../programmer/highlight';
import { createDesk, programmed, select, setProgrammerValue, showOf, testPalette } from '../programmer/test-desk';
import { controllers } from './controllers';
import { mappingFeedbackValue } from './targets/table';
import { mapTo, sendMidi, showControl, stubElements, TestControl, testMapping } from './test-desk';

beforeAll(stubElements);

const makeEffect = (id: string) =>
  normaliseEffectInstance({
    id,
    definitionId: 'random-colour',
    name: id,
    fixtureIds: ['1'],
    enabled: true,
    startedAt: 0,
  });

/** Four spots, a bar, and one of everything that can be driven. Handle 1 holds a cue list, handle 2 a cue. */
function createFullDesk(): TestApp {
  return createDesk((show) => {
    show.groups = [{ id: 'pair', number: 5, name: 'Pair', fixtureIds: ['1', '2'] }];
    show.palettes = [testPalette('red', { red: 80 }, { number: 7 })];
    show.cueLists = [makeList([{}, {}, {}], { id: 'list' })];
    show.effects = [makeEffect('wave') as never];
    show.masters = [createMaster('speed', 3, 0)];
    show.macros = [
      normaliseMacro(
        {
          id: 'dark',
          number: 1,
          name: 'Dark',
          mode: 'steps',
          steps: [{ id: 's', kind: 'action', actionId: 'output.blackout.set', input: { value: true } }],
        },
        0,
      ),
    ];
    show.playbackPages = [
      { id: 'page-1', number: 1, name: 'One' },
      { id: 'page-2', number: 2, name: 'Two' },
    ];
    holdOn(show, ONE, { assignedType: 'cue-list', assignedId: 'list' });
    holdOn(show, TWO, { assignedType: 'cue', assignedId: 'cue' });
    show.executors = [
      {
        id: 'e',
        number: 4,
        name: 'E',
        playbackId: TWO,
        action: 'flash',
        fadeIn: 0,
        fadeOut: 0,
        timedDuration: 1,
      } as never,
    ];
    const strobe = show.personalities[0]?.attributes.find(({ key }) => key === 'zoom');
    if (strobe) strobe.gdtf = { channelFunctions: [{ label: 'Wide', dmxFrom: 51, dmxTo: 255 }] };
  });
}

interface Case<Form extends TargetForm> {
  parameters: TargetParameters<Form>;
  /** What was done before. */
  first?(app: TestApp): unknown;
  /** What the key stands for; at full, unless told otherwise. */
  value?: number;
  /** Where the result is to be seen. */
  read(app: TestApp): unknown;
  before: unknown;
  after: unknown;
  /** What the key shows then: 100 is on. */
  shown: number | undefined;
}

const choose = (app: TestApp) => select(app, '1', '2');
const dim =
  (...ids: string[]) =>
  (app: TestApp) => {
    choose(app);
    for (const id of ids) setProgrammerValue(app, id, 'dimmer', 60);
  };
const mode = (app: TestApp) => app.modes.getState().globalMode;
const latched = (app: TestApp) => app.modes.getState().latch;
const page = (app: TestApp) => app.playback.getState().activePageId;
const drawer = (app: TestApp) => app.layout.getState().drawer;
const bank = (app: TestApp) => app.programmer.getState().activeBank;
const lit = (app: TestApp) => app.programmer.getState().highlightedFixtureId;
const step = (app: TestApp) => listOf(app)?.currentStepIndex;
const fader = (id: string) => (app: TestApp) => levelsOf(app, id)?.fader ?? 0;
const flash = (id: string) => (app: TestApp) => levelsOf(app, id)?.flash ?? 0;
const bpm = (app: TestApp) => showOf(app).pixelMapper.bpm;
const wave = (app: TestApp) => showOf(app).effects.find(({ id }) => id === 'wave');
const effects = (app: TestApp) => showOf(app).effects.map(({ definitionId }) => definitionId);
const chosen = (app: TestApp) =>
  showOf(app)
    .fixtures.filter(({ selected }) => selected)
    .map(({ id }) => id)
    .join(' ');
const latchDelete = (app: TestApp) => {
  toggleDeleteMode(app);
  toggleModeLatch(app);
  markForDelete(app, 'group', ['pair']);
};
const both = (value: number) => ({ '1 dimmer': value, '2 dimmer': value });

/** The table of the targets, once more: what each does to the show. */
const cases: { [Form in TargetForm]: Case<Form> } = {
  'ui:selected-control:value': {
    parameters: {},
    first: (app) =>
      controllers(app).setState({
        selectedControl: { id: 'pixel-mapper:bpm', label: '', kind: 'range', controlMin: 20, controlMax: 300 },
      }),
    value: 50,
    read: bpm,
    before: 120,
    after: 160,
    shown: 50,
  },
  'global:<mode>': { parameters: { mode: 'delete' }, read: mode, before: 'none', after: 'delete', shown: 100 },
  'global:latch': { parameters: {}, first: toggleDeleteMode, read: latched, before: false, after: true, shown: 100 },
  'global:confirm': {
    parameters: {},
    first: latchDelete,
    read: (app) => app.modes.getState().deleteConfirmationOpen,
    before: false,
    after: true,
    shown: undefined,
  },
  'global:cancel': {
    parameters: {},
    first: latchDelete,
    read: mode,
    before: 'delete',
    after: 'none',
    shown: undefined,
  },
  'global:clear': { parameters: {}, first: choose, read: chosen, before: '1 2', after: '', shown: 100 },
  'global:locate': {
    parameters: {},
    first: choose,
    read: (app) => '1 zoom' in programmed(app),
    before: false,
    after: true,
    shown: 100,
  },
  'global:fade-time': {
    parameters: {},
    value: 7.26,
    read: (app) => app.timing.getState().fadeTime,
    before: 0,
    after: 7.3,
    shown: 7.3,
  },
  'global:fixture-offset': {
    parameters: {},
    value: 99,
    read: (app) => app.timing.getState().fixtureOffset,
    before: 0,
    after: 10,
    shown: 10,
  },
  'global:overlap-direction': {
    parameters: {},
    read: (app) => app.timing.getState().overlapDirection,
    before: 'normal',
    after: 'reverse',
    shown: 25,
  },
  'safety:blackout': { parameters: {}, read: (app) => showOf(app).blackout, before: false, after: true, shown: 100 },
  'safety:freeze': { parameters: {}, read: (app) => showOf(app).freezeOutput, before: false, after: true, shown: 100 },
  'safety:grand-master': {
    parameters: {},
    value: 40,
    read: (app) => showOf(app).grandMaster,
    before: 100,
    after: 40,
    shown: 40,
  },
  'workspace:<id>': { parameters: { id: 'patch' }, read: drawer, before: null, after: 'patch', shown: 100 },

  'fixture:<number>:select': { parameters: { number: 3 }, read: chosen, before: '', after: '3', shown: 100 },
  'group:<number>:select': { parameters: { number: 5 }, read: chosen, before: '', after: '1 2', shown: 100 },
  'palette:<type>:<number>:recall': {
    parameters: { type: 'colour', number: 7 },
    first: choose,
    read: (app) => programmed(app)['1 red'],
    before: undefined,
    after: 80,
    shown: 100,
  },

  'attribute-bank:<bank>': { parameters: { bank: 'beam' }, read: bank, before: 'dimmer', after: 'beam', shown: 100 },
  'attribute-editor:control:<number>': {
    parameters: { number: 1 },
    first: choose,
    value: 30,
    read: programmed,
    before: {},
    after: both(30),
    shown: 30,
  },
  'attribute:position:fan': { parameters: {}, read: bank, before: 'dimmer', after: 'position', shown: undefined },
  'attribute:highlight:toggle': { parameters: {}, first: choose, read: lit, before: null, after: '1', shown: 100 },
  'attribute:highlight:<direction>': {
    parameters: { direction: 'next' },
    first: (app) => {
      choose(app);
      toggleHighlight(app);
    },
    read: lit,
    before: '1',
    after: '2',
    shown: 0,
  },
  'attribute:<key>:value': {
    parameters: { key: 'dimmer' },
    first: dim('1'),
    value: 70,
    read: programmed,
    before: { '1 dimmer': 60 },
    after: { '1 dimmer': 70, '2 dimmer': 10 },
    shown: 70,
  },
  'attribute:<key>:<action>': {
    parameters: { key: 'dimmer', action: 'max' },
    first: choose,
    read: programmed,
    before: {},
    after: both(100),
    shown: 100,
  },
  'attribute:<key>:preset:<value>': {
    parameters: { key: 'dimmer', value: 25 },
    first: choose,
    read: programmed,
    before: {},
    after: both(25),
    shown: 100,
  },
  'attribute:<key>:function:<dmxFrom>': {
    parameters: { key: 'zoom', dmxFrom: 51 },
    first: choose,
    read: programmed,
    before: {},
    after: { '1 zoom': 20, '2 zoom': 20 },
    shown: 0,
  },
  'selected-fixture-attribute:<key>:value': {
    parameters: { key: 'dimmer' },
    first: choose,
    value: 70,
    read: programmed,
    before: {},
    after: both(70),
    shown: 70,
  },
  'selected-fixture-attribute:<key>:<action>': {
    parameters: { key: 'dimmer', action: 'clear' },
    first: dim('1', '3'),
    read: programmed,
    before: { '1 dimmer': 60, '3 dimmer': 60 },
    after: { '3 dimmer': 60 },
    shown: 0,
  },
  'all-fixture-attribute:<key>:value': {
    parameters: { key: 'zoom' },
    value: 15,
    read: (app) => Object.keys(programmed(app)).length,
    before: 0,
    after: 4,
    shown: 15,
  },
  'all-fixture-attribute:<key>:<action>': {
    parameters: { key: 'zoom', action: 'centre' },
    read: (app) => programmed(app)['4 zoom'],
    before: undefined,
    after: 50,
    shown: 100,
  },
  'fixture-attribute:<id>:<key>:value': {
    parameters: { id: '3', key: 'zoom' },
    value: 15,
    read: programmed,
    before: {},
    after: { '3 zoom': 15 },
    shown: 15,
  },
  'fixture-attribute:<id>:<key>:<action>': {
    parameters: { id: '3', key: 'dimmer', action: 'reset' },
    first: dim('1', '3'),
    read: programmed,
    before: { '1 dimmer': 60, '3 dimmer': 60 },
    after: { '1 dimmer': 60, '3 dimmer': 0 },
    shown: 100,
  },

  'playback-page:<direction>': {
    parameters: { direction: 'previous' },
    read: page,
    before: 'page-1',
    after: 'page-2',
    shown: 0,
  },
  'playback-page:<id>:select': {
    parameters: { id: 'page-2' },
    read: page,
    before: 'page-1',
    after: 'page-2',
    shown: 100,
  },
  'playback-handle:<number>:level': {
    parameters: { number: 2 },
    value: 35,
    read: fader(TWO),
    before: 0,
    after: 35,
    shown: 35,
  },
  'playback-handle:<number>:flash': {
    parameters: { number: 2 },
    value: 80,
    read: flash(TWO),
    before: 0,
    after: 80,
    shown: 80,
  },
  'playback-handle:<number>:timed-flash': {
    parameters: { number: 1 },
    first: (app) => jumpCueList(app, 'list', listOf(app)?.steps[2]?.id ?? ''),
    read: step,
    before: 2,
    after: 1,
    shown: 0,
  },
  'playback:<id>:select': {
    parameters: { id: TWO },
    read: (app) => app.playback.getState().selectedPlaybackId,
    before: null,
    after: TWO,
    shown: 100,
  },
  'playback:<id>:level': { parameters: { id: TWO }, value: 35, read: fader(TWO), before: 0, after: 35, shown: 35 },
  'playback:<id>:flash': { parameters: { id: TWO }, value: 80, read: flash(TWO), before: 0, after: 80, shown: 80 },
  'playback:<id>:timed-flash': { parameters: { id: TWO }, read: flash(TWO), before: 0, after: 100, shown: 100 },
  'playback:<id>:release': {
    parameters: { id: TWO },
    first: (app) => movePlaybackFader(app, TWO, 50),
    read: fader(TWO),
    before: 50,
    after: 0,
    shown: undefined,
  },
  'playback:<id>:go': {
    parameters: { id: ONE },
    read: (app) => listOf(app)?.active,
    before: false,
    after: true,
    shown: 0,
  },
  'playback:<id>:go-back': {
    parameters: { id: ONE },
    first: (app) => jumpCueList(app, 'list', listOf(app)?.steps[2]?.id ?? ''),
    read: step,
    before: 2,
    after: 1,
    shown: 0,
  },
  'master:<masterType>:<number>:level': {
    parameters: { masterType: 'speed', number: 3 },
    value: 150,
    read: (app) => showOf(app).masters[0]?.level,
    before: undefined,
    after: 150,
    shown: 150,
  },
  'executor:<number>:fire': { parameters: { number: 4 }, value: 90, read: flash(TWO), before: 0, after: 90, shown: 90 },

  'effects:new': { parameters: {}, read: drawer, before: null, after: 'effects', shown: 0 },
  'effects:global-tap': {
    parameters: {},
    first: (app) => {
      tapGlobalEffectTempo(app);
      app.clock.advance(400);
    },
    read: (app) => wave(app)?.bpm,
    before: 120,
    after: 150,
    shown: 0,
  },
  'effect-definition:<id>:start': {
    parameters: { id: 'dimmer-chase' },
    first: choose,
    read: effects,
    before: ['random-colour'],
    after: ['random-colour', 'dimmer-chase'],
    shown: 0,
  },
  'effect:<id>:play-pause': {
    parameters: { id: 'wave' },
    read: (app) => wave(app)?.enabled,
    before: true,
    after: false,
    shown: 0,
  },
  'effect:<id>:restart': {
    parameters: { id: 'wave' },
    read: (app) => wave(app)?.startedAt !== 0,
    before: false,
    after: true,
    shown: 0,
  },
  'effect:<id>:remove': {
    parameters: { id: 'wave' },
    read: effects,
    before: ['random-colour'],
    after: [],
    shown: undefined,
  },
  'macro:<id>:run': {
    parameters: { id: 'dark' },
    read: (app) => showOf(app).blackout,
    before: false,
    after: true,
    shown: 0,
  },
  'pixel-mapper:bpm': { parameters: {}, value: 500, read: bpm, before: 120, after: 300, shown: 300 },
  'pixel-mapper:global-tap': {
    parameters: {},
    first: (app) => {
      showControl(
        app,
        'pixel-mapper:global-tap',
        new TestControl(() => void tapPixelMapperTempo(app, [app.clock.monotonic() - 400])),
      );
    },
    read: bpm,
    before: 120,
    after: 150,
    shown: 0,
  },
  'ui:<scope>:<tag>:<label>:<index>': {
    parameters: { scope: 'workspace-groups', tag: 'button', label: 'pair', index: 0 },
    first: (app) => {
      showControl(app, 'ui:workspace-groups:button:pair:0', new TestControl(() => select(app, '2')));
    },
    read: chosen,
    before: '',
    after: '2',
    shown: 0,
  },
};

describe('a key of a controller drives', () => {
  it.each(Object.entries(cases) as [TargetForm, Case<TargetForm>][])('%s', async (form, entry) => {
    const { parameters, first, value = 100, read, before, after, shown } = entry;
    const app = createFullDesk();
    first?.(app);
    const mapping = testMapping(writeTarget(form as 'effect:<id>:remove', parameters as { id: string }), {
      noteOnValue: value,
    });
    mapTo(app, mapping);
    expect(read(app)).toEqual(before);
    sendMidi(app, 0x90, 1, 127);
    await settle();
    app.clock.advance(60);
    expect(read(app)).toEqual(after);
    const state = mappingFeedbackValue(app, mapping);
    if (shown === undefined) expect(state).toBeUndefined();
    else expect(state).toBeCloseTo(shown);
  });

  it('the playback that is locked to all pages, where a page has nothing of its own', () => {
    const app = createFullDesk();
    updateShowRuntime(app, (show) => {
      holdOn(show, ONE, { locked: true });
      holdOn(show, TWO, { locked: true });
      holdOn(show, 'pb-2-2', { assignedType: 'cue', assignedId: 'cue' });
    });
    const faders = ['playback-handle:1:level', 'playback-handle:2:level'];
    mapTo(app, ...faders.map((target, index) => testMapping(target, { id: target, number: index + 1 })));
    app.playback.setState({ activePageId: 'page-2' });
    sendMidi(app, 0x90, 1, 127);
    sendMidi(app, 0x90, 2, 127);
    expect([ONE, TWO, 'pb-2-2'].map((id) => levelsOf(app, id)?.fader)).toEqual([100, undefined, 100]);
  });
});
