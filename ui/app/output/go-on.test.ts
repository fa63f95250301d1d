/*
 * Checks when the clock goes on from the last light and when it catches up with real time. Each
 * row closes the application for a while, opens a show, waits, and then lets the lamps follow. The
 * clock's distance from `end` tells which of the two happened.
 */
import { expect, it } from 'vitest';
import { createCueList } from '../../../domain/cues/factories';
import type { CueList } from '../../../domain/records/cues';
import { createNewShow } from '../../../domain/show-file/new-show';
import { replaceShow } from '../files/open-show';
import { createTestApp, createTestClock } from '../testing';
import { takeShow } from '../views';
import { loneWindow } from '../window-context';
import { goOnFromLastLight } from './go-on';

const minute = 60_000;
const end = createTestClock().now();

interface Start {
  closedFor?: number;
  showId?: string;
  isStarted?: boolean;
  windowCount?: number;
  list?: Partial<CueList>;
  /** The host went on, and has the show as it runs. */
  isReload?: boolean;
}

const song = { mode: 'timecode', timecodeRunning: true } as const;

// The limit is 10 minutes, so 9 go on and 11 do not. In the last row a step began 2000 ms after
// the last light, well past the 100 ms allowed for.
it.each<[string, boolean, Start]>([
  ['goes on after a short while', true, {}],
  ['goes on after minutes', true, { closedFor: 9 * minute }],
  ['does not the next day', false, { closedFor: 11 * minute }],
  ['does not with another show', false, { showId: 'other' }],
  ['does not when the show is opened later', false, { isStarted: true }],
  ['catches up with music that plays on', false, { list: song, isReload: true }],
  ['goes on beside a song that ended with the application', true, { list: song }],
  ['catches up with another window', false, { windowCount: 2, list: { active: true, stepStartedAt: end + 2000 } }],
])('%s', (_, goesOn, { closedFor = 4000, showId, isStarted = false, windowCount = 1, list, isReload }) => {
  const show = { ...createNewShow(), cueLists: [{ ...createCueList(1), ...list }] };
  const app = createTestApp({ lastLight: { showId: showId ?? show.id, time: end / 1000 } });
  app.window.setState({ recoveryCheckDone: isStarted, context: { ...loneWindow('window-1'), windowCount } });
  // This has to come before the show is opened, because the change of the show's id is what turns
  // the clock back.
  goOnFromLastLight(app);
  app.clock.advance(closedFor);
  if (isReload) takeShow(app, { show, path: '', lastChange: 'received' });
  else replaceShow(app, show, '');
  // A slow computer takes long until the lamps follow.
  app.clock.advance(2000);
  if (goesOn) expect(Math.round(app.clock.now() - end)).toBe(0);
  app.output.setState({ lampsFollow: true });
  app.clock.advance(500);
  // With the default 4000 ms, a clock that caught up stands at 4000 + 2000 + 500 = 6500.
  expect(Math.round(app.clock.now() - end)).toBe(goesOn ? 500 : closedFor + 2500);
});
