import { expect, test, vi } from 'vitest';
import type { MavrinCommand } from '../../../domain/remote/commands';
import type { MavrinStateSnapshot, RemoteChannelFunction } from '../../../domain/remote/snapshot';
import type { Desk } from '../../desk';
import { allPieces, attribute, controlOf, fixture, textsOf, view } from '../../testing';
import { attributePage, pickedColour } from './attribute-page';
import { rangeOf } from './functions';
import { servePad } from './pad';
import { findShapers } from './shutters';

const channelFunction = (label: string, min: number, max: number, fields: Partial<RemoteChannelFunction> = {}) => ({
  label,
  min,
  max,
  channelSets: [],
  ...fields,
});
const selected = [fixture(1, { selected: true })];

test('other attributes take functions away and give them back', () => {
  const governed = attribute('speed', {
    channelFunctions: [
      channelFunction('Slow', 10, 20, { modeMasterKey: 'mode', modeMin: 0, modeMax: 50 }),
      channelFunction('Fast', 30, 40, { modeMasterKey: 'mode', modeMin: 40, modeMax: 50 }),
    ],
  });
  const at = (value: number) => rangeOf(governed, [attribute('mode', { value }), governed], {});
  expect(at(0)).toMatchObject({ min: 10, max: 20, functions: [{ label: 'Slow' }] });
  expect(at(45)).toMatchObject({ min: 10, functions: [{ label: 'Slow' }, { label: 'Fast' }] });
  expect(at(51)).toBeUndefined();
  expect(rangeOf(governed, [governed], { speed: 'Fast 30 40' })).toMatchObject({ min: 30, max: 40 });
  const single = attribute('zoom', { channelFunctions: [channelFunction('Zoom', 10, 90)] });
  expect(rangeOf(single, [single], {})).toMatchObject({ min: 0, max: 100, functions: [] });
});

test('four shapers of one channel are four sliders, and fewer are none', () => {
  const lamp = (...labels: string[]) => [
    attribute('select', {
      channelFunctions: [
        channelFunction('Select', 0, 100, {
          channelSets: labels.map((label, index) => ({ label, value: index * 10 })),
        }),
      ],
    }),
    attribute('move', { channelFunctions: [channelFunction('Move', 0, 100, { modeMasterKey: 'select' })] }),
  ];
  const names = ['Beam Shaper 2', 'beamshaper 1', 'The beam shaper4', 'Beam  Shaper 3', 'Beam Shaper 1'];
  expect(findShapers(lamp(...names))?.shapers).toEqual([
    { number: 1, value: 40 },
    { number: 2, value: 0 },
    { number: 3, value: 30 },
    { number: 4, value: 20 },
  ]);
  expect(findShapers(lamp('Beam Shaper 1', 'Beam Shaper 2', 'Beam Shaper 3', 'Beam Shaper 3'))).toBeUndefined();
  expect(findShapers(lamp(...names).slice(0, 1))).toBeUndefined();
});

test('the fine slider reaches five percent around its middle and not beyond the range', () => {
  const page = (choices: object) =>
    attributePage(view({ fixtures: selected, availableAttributes: [attribute('beam-size', { value: 2 })] }, choices));
  const fine = (centre?: number) =>
    controlOf(
      page({ fine: { 'beam-size': true }, fineCentres: centre === undefined ? {} : { 'beam-size': centre } }),
      'Beam Size fine control (±5)',
    );
  expect(fine().attributes).toMatchObject({ min: 0, max: 7 });
  expect(fine(7)).toMatchObject({ attributes: { min: 2, max: 12 }, value: '2' });
});

test('keys set all fixtures to one value, sliders and fields move them together', () => {
  const pan = attribute('pan', {
    name: 'Pan',
    min: 20,
    max: 60,
    mixed: true,
    programmed: true,
    presets: ['Centre ', 'MAX', 'Door', ''].map((label) => ({ label, value: 30 })),
  });
  const page = attributePage(view({ fixtures: selected, availableAttributes: [pan] }));
  expect(textsOf(page, 'button').slice(-8)).toEqual([
    'Next Fixture',
    'Min',
    'Max',
    'Fine',
    'Centre',
    'Reset',
    'Clear',
    'Door',
  ]);
  expect(controlOf(page, 'Centre').control).toMatchObject({
    press: { type: 'attribute.set', attribute: 'pan', value: 0.4, preserveOffsets: false },
  });
  const { control } = controlOf(page, 'Pan exact value');
  if (!control || !('commit' in control)) throw new Error('It is no field.');
  expect(control.commit('150', false)).toEqual({ type: 'attribute.set', attribute: 'pan', value: 1.5 });
  expect(control.commit('', false)).toBeUndefined();
  expect(textsOf(page, 'output')).toEqual(['Mixed']);
});

test('what others hold is cleared only after a question', () => {
  const clearing = (connected: boolean) => {
    const others = [
      { id: 'o', name: 'Ladder', type: '', permission: 'full-control', connected, approvedAt: '' } as const,
    ];
    return controlOf(attributePage({ ...view({ fixtures: selected }), others }), 'Clear Programmer').control;
  };
  expect(clearing(false)).not.toHaveProperty('ask', expect.any(String));
  expect(clearing(true)).toHaveProperty('ask', 'Clear the fixtures of the desk and all phones?');
});

test('only the highlighted fixture shows its cells, and an unknown bank is empty', () => {
  const segments = [{ id: 'a', name: 'A', layoutX: 0, layoutY: 0, programmed: false }];
  const fixtures = [1, 2, 3].map((number) => fixture(number, { selected: number < 3, segments }));
  const cards = (highlightedFixtureId: string | null) =>
    textsOf(attributePage(view({ fixtures, highlightedFixtureId })), 'h3');
  expect(cards(null)).toEqual(['1.Lamp 1', '2.Lamp 2']);
  expect(cards('f2')).toEqual(['2.Lamp 2']);
  const page = attributePage(view({ fixtures }, { attributeBank: 'odd' }));
  expect(textsOf(page, 'p')).toContain('No Attribute attributes are available for the selected fixtures.');
  expect(allPieces(page).filter(({ attributes }) => attributes['aria-selected'] === true)).toEqual([]);
});

test('the colour is that of the lamps, however they mix it', () => {
  const mix = (...values: [string, number][]) => pickedColour(values.map(([key, value]) => attribute(key, { value })));
  expect(mix(['red', 100], ['green', 50], ['blue', 0])).toBe('#ff8000');
  expect(mix(['cyan', 100], ['magenta', 0], ['yellow', 0])).toBe('#00ffff');
  expect(mix(['red', 100], ['green', 50])).toBeUndefined();
});

test('the pad follows the finger that went down on it, and no other, and none once it has left the page', () => {
  class Pad extends EventTarget {
    isConnected = true;
    classList = { add() {}, remove() {} };
    matches = () => true;
    setPointerCapture() {}
    getBoundingClientRect = () => ({ left: 0, top: 0, width: 100, height: 100 });
  }
  vi.useFakeTimers();
  vi.stubGlobal('Element', Pad);
  const sent: MavrinCommand[] = [];
  const pad = new Pad();
  servePad(pad as unknown as Document, { send: (command: MavrinCommand) => sent.push(command) } as unknown as Desk);
  const touch = (type: string, pointerId: number, clientX = 0) => {
    pad.dispatchEvent(Object.assign(new Event(type), { pointerId, clientX, clientY: 50, button: 0, buttons: 1 }));
    vi.advanceTimersByTime(60);
  };
  touch('pointerdown', 1, 20);
  touch('pointermove', 2, 90);
  touch('pointerup', 2, 90);
  touch('pointermove', 1, 30);
  touch('pointerup', 1);
  touch('pointermove', 1, 40);
  touch('pointerdown', 1, 50);
  pad.isConnected = false;
  touch('pointermove', 1, 60);
  expect(sent.map((command) => 'pan' in command && command.pan)).toEqual([0.2, 0.3, 0.5]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('says whom it changes, and why they stay dark', () => {
  const fixtures = [fixture(7, { selected: true, universe: 2 }), fixture(9, { selected: true })];
  const said = (show: Partial<MavrinStateSnapshot>) =>
    textsOf(attributePage(view({ grandMaster: 100, fixtures, ...show })), 'p').join(' ');
  expect(said({})).toContain('7, 9');
  expect(said({})).not.toContain('does not send');
  expect(said({ unsentUniverses: [2, 3] })).toContain('The desk does not send universe 2.');
  expect(said({ unsentUniverses: [2], highlightedFixtureId: 'f9' })).toContain('9.Lamp 9');
  expect(said({ unsentUniverses: [2], highlightedFixtureId: 'f9' })).not.toContain('does not send');
  expect(said({ blackout: true })).toContain('Blackout is on.');
  const held = { availableAttributes: [attribute('dimmer')], heldLevels: '7.Lamp 7 stays at 30%: Act 1' };
  expect(said(held)).toContain('7.Lamp 7 stays at 30%: Act 1. The highest level wins.');
});
