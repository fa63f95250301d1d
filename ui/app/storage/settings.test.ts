import { describe, expect, it } from 'vitest';
import { defaultViewWindows } from '../../../domain/layout/views';
import { keepSettings } from '../keep-settings';
import { createTestApp, createTestStorage } from '../testing';
import { knownWindowIds } from '../window-chrome';
import { loneWindow } from '../window-context';
import { readActiveSavedLayout, writeActiveSavedLayout } from './active-layouts';
import {
  markLibraryPersonalitiesDeleted,
  readFixtureLibraryCache,
  unmarkLibraryPersonalitiesDeleted,
} from './fixture-library-cache';
import { readSettings } from './settings';
import { readStoredPreferences, readWindowChrome } from './window-settings';

const read = (key: string, text: string) => readSettings(createTestStorage({ [`kestrane.${key}`]: text }));

describe('settings of this computer', () => {
  it.each([
    ['playbacksPerPage', '100', { playbacksPerPage: 48 }],
    ['playbacksPerPage', 'abc', { playbacksPerPage: 12 }],
    ['playbacksPerPage', '7.6', { playbacksPerPage: 8 }],
    ['sidebarWidth', '250.6', { sidebarWidth: 251 }],
    ['sidebarWidth', '', { sidebarWidth: 248 }],
    ['cueListSidebarVisible', '1', { cueListSidebarVisible: false }],
    ['controlGridSettings', '{"columns":2,"rows":50}', { controlGrid: { columns: 4, rows: 32 } }],
    ['controlGridSettings', '{"columns":0}', { controlGrid: { columns: 12, rows: 9 } }],
    ['controlGridSettings', '{', { controlGrid: { columns: 12, rows: 9 } }],
    ['groupGridSettings', 'null', { groupGrid: { rows: 4, columns: 1 } }],
  ])('reads %s "%s"', (key, text, layout) => expect(read(key, text).layout).toMatchObject(layout));

  it.each([
    ['globalFadeTime', '61.234', { fadeTime: 60 }],
    ['globalFadeTime', '1.26', { fadeTime: 1.3 }],
    ['globalOverlapDirection', 'sideways', { overlapDirection: 'normal' }],
  ])('reads %s "%s"', (key, text, timing) => expect(read(key, text).timing).toMatchObject(timing));

  it('turns an old two-column views grid into four columns once', () => {
    const storage = createTestStorage({ 'kestrane.viewsGridSettings': '{"rows":3,"columns":2}' });
    expect(readSettings(storage).layout.viewsGrid.columns).toBe(4);
    expect(readSettings(storage).layout.viewsGrid.columns).toBe(2);
  });

  it('has the default panels when none are stored, and survives a storage that is denied', () => {
    expect(read('controlWindows', '[]').layout.windows).toHaveLength(defaultViewWindows.length);
    const deny = () => {
      throw new Error('denied');
    };
    const app = createTestApp({ storage: { getItem: deny, setItem: deny, removeItem: deny } });
    keepSettings(app);
    app.layout.setState({ sidebarWidth: 300 });
    expect(app.layout.getState().sidebarWidth).toBe(300);
  });

  it('writes what changes, and everything once at the start', () => {
    const storage = createTestStorage({ 'kestrane.sidebarWidth': '9999' });
    const app = createTestApp({ storage });
    keepSettings(app);
    expect(storage.texts.get('kestrane.sidebarWidth')).toBe('360');
    expect(storage.texts.has('kestrane.theme')).toBe(false);
    app.timing.setState({ fadeTime: 2.5 });
    expect(createTestApp({ storage }).timing.getState().fadeTime).toBe(2.5);
  });
});

it('reads how a window is dressed, and the preferences of the last start', () => {
  const storage = createTestStorage({
    'kestrane.windowChrome.window-2': '{"sidebar":"top","topBar":"bottom"}',
    'kestrane.undoHistoryEnabled': 'yes',
  });
  expect(readWindowChrome(storage, 'window-2')).toEqual({ sidebar: 'left', topBar: 'bottom' });
  expect(readWindowChrome(storage, 'window-1')).toEqual({ sidebar: 'left', topBar: 'top' });
  expect(readStoredPreferences(storage)).toEqual({ undoHistoryEnabled: false, theme: 'dark' });
  expect(readStoredPreferences(createTestStorage())).toEqual({ undoHistoryEnabled: true, theme: 'dark' });
});

it.each([
  ['window-5', 2, ['window-4', 'window-5']],
  ['window-1', 2, ['window-1', 'window-2']],
  ['panel', 2, ['window-1', 'panel']],
])('knows the windows beside %s', (windowId, windowCount, ids) =>
  expect(knownWindowIds({ ...loneWindow(windowId), windowCount }, true)).toEqual(ids),
);

it('remembers the view of each display, whatever the show is called', () => {
  const storage = createTestStorage();
  writeActiveSavedLayout(storage, '__proto__', 1, 'a');
  writeActiveSavedLayout(storage, '__proto__', 2, 'b');
  expect(readActiveSavedLayout(storage, '__proto__', 1, ['a', 'b'])).toBe('a');
  expect(readActiveSavedLayout(storage, '__proto__', 2, ['a'])).toBeUndefined();
  expect(readActiveSavedLayout(storage, 'constructor', 1, ['a'])).toBeUndefined();
});

it('keeps removed fixture types out of the library until they come back', () => {
  const storage = createTestStorage();
  const library = readFixtureLibraryCache(storage);
  const [first] = library;
  if (!first) throw new Error('There are built-in types');
  markLibraryPersonalitiesDeleted(storage, [first], library);
  expect(readFixtureLibraryCache(storage)).not.toContainEqual(expect.objectContaining({ id: first.id }));
  unmarkLibraryPersonalitiesDeleted(storage, [first]);
  expect(readFixtureLibraryCache(storage)).toContainEqual(expect.objectContaining({ id: first.id }));
});
