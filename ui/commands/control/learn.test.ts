import { beforeAll, describe, expect, it } from 'vitest';
import type { TestApp } from '../../app/testing';
import { createDesk, saidBy, showOf } from '../playback/test-desk';
import { controllers } from './controllers';
import {
  finishMidiLearn,
  midiLearn,
  skipMidiLearnTarget,
  startMidiLearn,
  startMidiRelearn,
  toggleMidiLearn,
  toggleMidiLearnLatch,
} from './learn';
import { learnFromScreen } from './learn-from-screen';
import { assignAllMappingsToDevice, changeMappingTarget } from './mappings';
import { mapTo, sendMidi, stubElements, TestControl, TestInput, testMapping, wing } from './test-desk';

beforeAll(stubElements);

const target = (id: string) => ({ id, label: id, kind: 'range' as const, controlMin: 0, controlMax: 100 });
const learnt = (app: TestApp) =>
  showOf(app).midiMappings.map(({ targetId, messageType, number }) => `${targetId} ${messageType} ${number}`);
const isLearning = (app: TestApp) => midiLearn(app).getState().active;

function learnDesk() {
  const app = createDesk((show) => {
    show.midiMappings = [];
  });
  controllers(app).setState({ midiConnected: true, midiOutputs: [{ id: 'out', name: 'Wing' }] });
  return app;
}

/** A page that tells which presses reach its controls. */
function touchScreen(app: TestApp) {
  const page = new EventTarget();
  learnFromScreen(app, page);
  const touch = (control: TestControl, type: string, parts: object = {}) => {
    const event = new Event(type, { cancelable: true });
    Object.assign(event, { button: 0, detail: 1, pointerType: 'mouse', ...parts });
    Object.defineProperty(event, 'target', { value: control });
    page.dispatchEvent(event);
    return event.defaultPrevented ? 'swallowed' : 'let through';
  };
  const make = <Control extends TestControl>(control: Control, id: string) => {
    Object.assign(control.dataset, { midiControl: id, midiLabel: id });
    return Object.assign(control, { setAttribute() {}, removeAttribute() {} });
  };
  return { touch, key: make(new TestControl(), 'safety:blackout'), slider: make(new TestInput(), 'pixel-mapper:bpm') };
}

describe('learning from the screen', () => {
  it('takes the touch and the message, and lets the control rest until its finger is lifted', () => {
    const app = learnDesk();
    const { touch, key } = touchScreen(app);
    app.layout.setState({ drawer: 'midi-mapping' });
    toggleMidiLearn(app);
    expect(app.layout.getState().drawer).toBeNull();
    // Before anything is chosen, messages mean nothing.
    sendMidi(app, 0x90, 5, 100);
    expect(touch(key, 'pointerdown', { shiftKey: true })).toBe('let through');
    expect(touch(key, 'click')).toBe('let through');

    expect(touch(key, 'pointerdown')).toBe('swallowed');
    sendMidi(app, 0x80, 36, 0);
    sendMidi(app, 0x90, 36, 100);
    sendMidi(app, 0x80, 36, 0);
    expect(saidBy(app)).toBe('Mapped Wing: Note On 36, Ch 1, 100 to safety:blackout');
    expect(learnt(app)).toEqual(['safety:blackout note 36']);
    expect(showOf(app).midiMappings[0]).toMatchObject({ inputId: wing.id, outputId: 'out', noteOnValue: 100 });
    expect([isLearning(app), app.layout.getState().drawer]).toEqual([false, 'midi-mapping']);
    expect(touch(key, 'click')).toBe('swallowed');
    expect([touch(key, 'pointerdown'), touch(key, 'click')]).toEqual(['let through', 'let through']);
    expect(showOf(app).blackout).toBe(false);
    sendMidi(app, 0x90, 36, 100);
    expect(showOf(app).blackout).toBe(true);
  });

  it('goes on while it is latched, and adds nothing twice', () => {
    const app = learnDesk();
    const { touch, key, slider } = touchScreen(app);
    toggleMidiLearn(app);
    toggleMidiLearnLatch(app);
    for (const control of [slider, key, slider]) {
      touch(control, 'pointerdown');
      sendMidi(app, 0xb0, 7, 20);
      sendMidi(app, 0xb0, 7, 21);
    }
    expect(learnt(app)).toEqual(['pixel-mapper:bpm control-change 7', 'safety:blackout control-change 7']);
    expect(saidBy(app)).toContain('pixel-mapper:bpm is already mapped to');
    finishMidiLearn(app);
    expect([isLearning(app), saidBy(app)]).toEqual([false, 'MIDI learn complete']);
  });
});

it('several targets want a message each', () => {
  const app = learnDesk();
  startMidiLearn(app, ['a', 'b', 'c', 'd'].map(target));
  for (const number of [1, 1, 2]) sendMidi(app, 0xb0, number, 64);
  expect(learnt(app)).toEqual(['a control-change 1', 'b control-change 2']);
  skipMidiLearnTarget(app);
  expect(saidBy(app)).toBe('Skipped target. Send MIDI for d, or Skip');
  sendMidi(app, 0xb0, 3, 64);
  expect([learnt(app).at(-1), isLearning(app)]).toEqual(['d control-change 3', false]);
});

it('a mapping gets another message, and keeps what was set by hand', () => {
  const app = learnDesk();
  const fixed = { outputId: 'lamps', outputName: 'Lamps', noteOnValue: 80, feedbackEnabled: false };
  mapTo(app, testMapping('safety:blackout', { id: 'free' }), testMapping('global:record', { id: 'fixed', ...fixed }));
  for (const [index, id] of ['free', 'fixed'].entries()) {
    startMidiRelearn(app, id);
    sendMidi(app, 0xb0, 50 + index, 1);
  }
  expect(showOf(app).midiMappings).toMatchObject([
    { messageType: 'control-change', number: 50, inputId: wing.id, outputId: 'out' },
    { messageType: 'control-change', number: 51, ...fixed },
  ]);
  startMidiRelearn(app, 'free');
  mapTo(app);
  sendMidi(app, 0xb0, 1, 1);
  expect(saidBy(app)).toBe('MIDI mapping was removed before it could be re-learned');
});

it('all mappings go to one device, with its lamps where it is clear which', () => {
  const app = learnDesk();
  const osc = testMapping('global:record', { id: 'osc', source: 'osc' });
  mapTo(app, testMapping('safety:blackout'), osc);
  const pad = (id: string) => ({ id, name: 'Pad' });
  controllers(app).setState({ midiInputs: [pad('in')], midiOutputs: [pad('1'), pad('2')] });
  assignAllMappingsToDevice(app, 'in', 'input');
  expect(saidBy(app)).toBe('Assigned 1 MIDI mapping to Pad');
  expect(showOf(app).midiMappings).toMatchObject([{ inputId: 'in', outputId: '*' }, osc]);
  assignAllMappingsToDevice(app, '2', 'output');
  expect(showOf(app).midiMappings).toMatchObject([{ inputId: 'in', outputId: '2' }, osc]);
});

it('another target brings its range, unless another one was set', () => {
  const app = learnDesk();
  mapTo(app, testMapping('safety:grand-master'), testMapping('safety:grand-master', { id: 'own', noteOnValue: 80 }));
  for (const id of ['mapping', 'own']) changeMappingTarget(app, id, { ...target('global:fade-time'), controlMax: 10 });
  expect(showOf(app).midiMappings).toMatchObject([
    { targetId: 'global:fade-time', name: 'global:fade-time', noteOnValue: 10, controlMax: 10 },
    { noteOnValue: 80, controlMax: 10 },
  ]);
});
