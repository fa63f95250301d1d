import { beforeAll, expect, it } from 'vitest';
import { createDesk, showOf } from '../playback/test-desk';
import { controllers } from './controllers';
import { applyValueToControlElement } from './element';
import { followScreenControls, selectControl } from './screen';
import {
  mapTo,
  plugIn,
  sendMidi,
  showControl,
  stubElements,
  TestControl,
  TestInput,
  TestSelect,
  testMapping,
} from './test-desk';

beforeAll(stubElements);

const fader = (targetId: string, id: string, number: number) =>
  testMapping(targetId, { id, number, messageType: 'control-change' });

function touch(page: EventTarget, type: string, target: EventTarget) {
  const event = new Event(type);
  Object.defineProperty(event, 'target', { value: target });
  page.dispatchEvent(event);
}

it('a lamp lights while its key is pressed on the screen, and then shows what came of it', () => {
  const app = createDesk();
  const sent = plugIn(app);
  mapTo(app, testMapping('safety:blackout'));
  const key = showControl(app, 'safety:blackout', new TestControl());
  const page = new EventTarget();
  followScreenControls(app, page as Document);
  touch(page, 'pointerdown', key);
  // The finger has left the key.
  touch(page, 'pointerup', page);
  expect(sent).toEqual(['144 1 100', '128 1 0']);
  app.show.setState(({ show }) => ({ show: { ...show, blackout: true } }));
  app.clock.advance(20);
  expect(sent.at(-1)).toBe('144 1 100');
});

it('a motor follows the hand on the screen, and one fader moves whatever was touched last', () => {
  const app = createDesk();
  const sent = plugIn(app);
  mapTo(app, fader('safety:grand-master', 'own', 1), fader('ui:selected-control:value', 'free', 2));
  const slider = showControl(app, 'safety:grand-master', new TestInput());
  const page = new EventTarget();
  const stop = followScreenControls(app, page as Document);
  touch(page, 'pointerdown', slider);
  expect(slider.classes).toContain('midi-selected-control');
  expect(sent).toEqual(['176 2 127']);
  slider.value = '50';
  touch(page, 'input', slider);
  expect(sent.at(-1)).toBe('176 1 64');
  sendMidi(app, 0xb0, 2, 0);
  expect(showOf(app).grandMaster).toBe(0);
  selectControl(app, undefined);
  expect(slider.classes).not.toContain('midi-selected-control');
  stop();
  touch(page, 'pointerdown', slider);
  expect(controllers(app).getState().selectedControl).toBeUndefined();
});

it('a control without a command of its own is worked like by a hand', () => {
  const half = { mapping: fader('ui:x:input:y:0', 'x', 1), value: 50, pressed: true, pressEdge: true };
  const drive = (control: TestControl, input = half) =>
    applyValueToControlElement(control as unknown as HTMLElement, input);

  const list = new TestSelect();
  drive(list);
  expect(list.selectedIndex).toBe(2);

  const own = new TestControl();
  Object.assign(own.dataset, { midiKind: 'select', midiOptionCount: '3', midiSelectedIndex: '0' });
  let chosen: unknown;
  own.addEventListener('kestrane-midi-select', (event) => {
    chosen = (event as CustomEvent).detail;
  });
  drive(own);
  expect(chosen).toEqual({ index: 1 });

  let clicks = 0;
  const box = new TestInput(() => {
    clicks += 1;
    box.checked = !box.checked;
  });
  box.type = 'checkbox';
  drive(box);
  drive(box);
  drive(box, { ...half, pressed: false });
  expect([clicks, box.checked]).toEqual([2, false]);
  box.disabled = true;
  drive(box);
  expect(clicks).toBe(2);

  // A field that takes the value itself is left alone.
  const key = new TestControl(() => {
    clicks += 1;
  });
  key.addEventListener('kestrane-midi-value', (event) => event.preventDefault());
  drive(key);
  expect(clicks).toBe(2);
});
