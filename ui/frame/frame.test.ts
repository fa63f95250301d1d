import { expect, it } from 'vitest';
import { askUnlessSwitchedOff } from '../app/ask';
import { setShowSetting } from '../app/show-changes';
import { createTestApp } from '../app/testing';
import { outputStateOf } from '../commands/output/output-state';
import { resizeSidebar } from './sizes';

it('folds the sidebar when it is pulled to 150 or less', () => {
  const app = createTestApp();
  const widths = [500, 160, 150, 151].map((width) => {
    resizeSidebar(app, width);
    const { sidebarWidth, sidebarCollapsed } = app.layout.getState();
    return [sidebarWidth, sidebarCollapsed];
  });
  expect(widths).toEqual([
    [360, false],
    [176, false],
    [176, true],
    [176, false],
  ]);
});

it.each([
  ['Loopback ready', 'off'],
  ['DMX output disabled', 'off'],
  ['Output sent 7/7 route packet(s)', 'live'],
  ['Output sent 6/7 route packet(s), 1 error(s): No such host', 'error'],
  ['The connection to the host was lost', 'error'],
])('reads "%s" as %s', (text, state) => {
  expect(outputStateOf(text)).toBe(state);
});

it('asks before something is lost, until the operator switches that off', async () => {
  const app = createTestApp();
  const question = { title: 'Remove Universe 2?', action: 'Remove' };
  // An older show says nothing of it.
  app.show.setState(({ show }) => ({ show: { ...show, userSettings: [] } }));
  const asked = askUnlessSwitchedOff(app, question);
  app.dialogs.getState().question?.answer(false);
  expect(await asked).toBe(false);
  setShowSetting(app, 'confirmDestructiveActions', false);
  expect(app.show.getState().show.userSettings).toEqual([{ key: 'confirmDestructiveActions', value: false }]);
  expect(await askUnlessSwitchedOff(app, question)).toBe(true);
});
