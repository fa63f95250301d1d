import { expect, it } from 'vitest';
import { createTestApp } from '../app/testing';
import { outputStateOf } from './output-state';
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
