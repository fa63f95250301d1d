import { describe, expect, it } from 'vitest';
import type { MidiMapping } from '../records/control';
import { normaliseMidiMapping } from './mappings';
import {
  compareControllableTargets,
  migrateLegacyUiTarget,
  migrateMappingTarget,
  slugifyControlLabel,
} from './targets';

const mapping = (parts: object) =>
  normaliseMidiMapping({ targetId: 'global:record', messageType: 'note', ...parts }) as MidiMapping;

describe('controller mappings', () => {
  it.each([
    [
      { channel: 17, number: 200, inputMax: 300 },
      { channel: 16, number: 127, inputMax: 127 },
    ],
    [
      { channel: 3.6, inputMin: -5 },
      { channel: 4, inputMin: 0, inputMax: 127 },
    ],
    [
      { source: 'osc', inputMin: -1, inputMax: '1' },
      { inputMin: -1, inputMax: 1 },
    ],
    [{ controlMax: 10 }, { noteOnValue: 10, noteOffValue: 0, name: 'global:record' }],
    [{ oscAddress: 'fader' }, { oscAddress: '/kestrane/control' }],
  ])('%j', (stored, expected) => expect(mapping(stored)).toMatchObject(expected));

  it.each([null, [], { targetId: 'a' }, { messageType: 'note' }, { targetId: 'a', messageType: 'pitch' }])(
    '%j is none',
    (stored) => expect(normaliseMidiMapping(stored)).toBeUndefined(),
  );
});

describe('targets of older mappings', () => {
  const show = {
    playbacks: [{ id: 'pb', handleNumber: 3 }],
    fixtures: [{ id: 'spot', fixtureNumber: 7 }],
    groups: [{ id: 'left', number: 2 }],
    palettes: [{ id: 'iris', type: 'beam', number: 7 }],
  } as never;

  it.each([
    ['playback:pb:flash', 'playback-handle:3:flash'],
    ['playback:pb:select', 'playback:pb:select'],
    ['playback:gone:flash', 'playback:gone:flash'],
    ['fixture:spot:select', 'fixture:7:select'],
    ['group:left:select', 'group:2:select'],
    ['palette:iris:recall', 'palette:beam:7:recall'],
    ['palette:focus:3:recall', 'palette:beam:7:recall'],
    ['palette:focus:4:recall', 'palette:focus:4:recall'],
  ])('%s becomes %s', (targetId, expected) => {
    const stored = [{ id: 'iris', type: 'focus', number: 3 }];
    expect(migrateMappingTarget(mapping({ targetId }), show, stored)).toMatchObject({
      targetId: expected,
      targetLabel: expected,
    });
  });

  it('stay on the one playback that was picked', () => {
    const picked = mapping({ targetId: 'playback:pb:level', targetLabel: 'Page 2 Handle 3 Level' });
    expect(migrateMappingTarget(picked, show)).toBe(picked);
  });

  it.each([
    ['ui:drawer-programmer:button:highlight:0', '', 'ui:workspace-programmer:button:highlight:0'],
    ['ui:window-win-1-effects:button:go:1', '', 'ui:workspace-effects:button:go:1'],
    ['ui:effects:button:go:1', '', 'ui:workspace-effects:button:go:1'],
    ['ui:patch:button:go:1', '', 'ui:patch:button:go:1'],
    ['ui:x:button:a:0', ' Reset Pan ', 'attribute:pan:reset'],
    ['ui:x:button:a:0', 'pan maximum', 'attribute:pan:max'],
  ])('%s "%s" becomes %s', (targetId, targetLabel, expected) => {
    const types = [{ attributes: [{ key: 'pan', name: 'Pan' }] }] as never;
    expect(migrateLegacyUiTarget(mapping({ targetId, targetLabel }), types).targetId).toBe(expected);
  });
});

it('lists palettes by type and number, the rest by name', () => {
  const targets = ['palette:gobo:1:recall', 'palette:colour:10:recall', 'palette:colour:9:recall'];
  const list = targets.map((targetId) => ({ targetId, label: targetId }));
  expect(list.sort(compareControllableTargets).map(({ targetId }) => targetId)).toEqual(targets.reverse());
  expect([slugifyControlLabel('Go / Back!'), slugifyControlLabel('…')]).toEqual(['go-back', 'control']);
});
