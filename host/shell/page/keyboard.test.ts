import { expect, test, vi } from 'vitest';

vi.stubGlobal('navigator', { platform: 'Linux x86_64' });
const { isPressed, keyNames } = await import('./keyboard');

type Keys = Partial<KeyboardEvent>;

const press = (keys: Keys) =>
  ({ ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, code: '', ...keys }) as KeyboardEvent;

test.each<[accelerator: string, keys: Keys, isIt: boolean]>([
  ['CmdOrCtrl+Shift+Z', { key: 'Z', ctrlKey: true, shiftKey: true }, true],
  ['CmdOrCtrl+Shift+Z', { key: 'z', ctrlKey: true }, false],
  ['CmdOrCtrl+S', { key: 's', metaKey: true }, false],
  ['CmdOrCtrl+,', { key: ',', ctrlKey: true }, true],
  ['F11', { key: 'F11' }, true],
  ['F11', { key: 'F11', altKey: true }, false],
  // A Cyrillic keyboard
  ['CmdOrCtrl+S', { key: 'ы', code: 'KeyS', ctrlKey: true }, true],
])('%s', (accelerator, keys, isIt) => {
  expect(isPressed(accelerator, press(keys))).toBe(isIt);
});

test('the menu names the keys', () => {
  expect(['CmdOrCtrl+Shift+Z', 'CmdOrCtrl+Plus', 'CmdOrCtrl+-'].map(keyNames)).toEqual([
    'Ctrl Shift Z',
    'Ctrl +',
    'Ctrl -',
  ]);
});

test('a Mac keeps its own keys, and no other system has them', async () => {
  const keys: Keys[] = [
    { key: 'h', metaKey: true },
    { key: 'f', metaKey: true, ctrlKey: true },
    { key: 'f', metaKey: true },
  ];
  const taken = async (platform: string) => {
    vi.stubGlobal('navigator', { platform });
    vi.resetModules();
    const { isBrowserShortcut } = await import('./keyboard');
    return keys.map((pressed) => isBrowserShortcut(press(pressed)));
  };
  expect(await taken('MacIntel')).toEqual([false, false, true]);
  expect(await taken('Win32')).toEqual([true, true, true]);
});
