import { expect, it } from 'vitest';
import { readShowSetting, type ShowSettingKey, writeShowSetting } from './settings';

it.each<[ShowSettingKey, stored: unknown, read: unknown]>([
  ['confirmDestructiveActions', undefined, true],
  ['confirmDestructiveActions', 'no', true],
  ['confirmDestructiveActions', false, false],
  ['onscreenKeyboardEnabled', 1, false],
  ['tempoAudioInputChannel', 'sum', 'sum'],
  ['visualiserMode', '4d', '2d'],
  ['visualiserMode', '3d', '3d'],
  // The tempo comes from the timecode's input until another one is chosen. An empty one is the computer's default.
  ['tempoAudioInputId', undefined, 'line'],
  ['tempoAudioInputId', '', ''],
])('%s stored as %j reads %j', (key, value, read) => {
  expect(
    readShowSetting([{ key: 'ltcAudioInputId', value: 'line' }, ...(value === undefined ? [] : [{ key, value }])], key),
  ).toBe(read);
});

it('a setting is stored once, beside those that nobody knows', () => {
  const stored: { key: string; value: unknown }[] = [{ key: 'newer', value: [1] }];
  writeShowSetting(stored, 'visualiserMode', '3d');
  writeShowSetting(stored, 'visualiserMode', '2d');
  expect(stored).toEqual([
    { key: 'newer', value: [1] },
    { key: 'visualiserMode', value: '2d' },
  ]);
});
