import { expect, it } from 'vitest';
import { makeList } from '../cues/test-lists';
import { goCueList } from '../cues/transport';
import { createNewShow } from './new-show';
import { withPastStarts } from './start-times';

const now = 1_000_000;
const hour = 3_600_000;

it('starts now what a fast clock has started in the future', () => {
  const running = makeList([{}, {}]);
  goCueList(running, now + hour);
  const show = { ...createNewShow(), cueLists: [running] };
  show.playbacks = show.playbacks.map((playback) => ({ ...playback, activatedAt: now + hour }));
  const opened = withPastStarts(show, now);
  expect(opened.cueLists[0]).toMatchObject({ stepStartedAt: now, stepStarts: { 'step-1': now } });
  expect(opened.playbacks[0]?.activatedAt).toBe(now);
  expect(withPastStarts(opened, now + 1)).toBe(opened);
});

it('lets a step wait for its timecode as long as before', () => {
  const list = (startedAt: number) => {
    const waiting = makeList([{ timecodeStart: 5 }, { timecodeStart: 9 }], { mode: 'timecode' });
    goCueList(waiting, startedAt);
    return waiting;
  };
  const show = { ...createNewShow(), cueLists: [list(now - 1000), list(now + hour)] };
  const { cueLists } = withPastStarts(show, now);
  expect(cueLists[0]).toBe(show.cueLists[0]);
  expect(cueLists[1]).toMatchObject({ timecodeStartedAt: now, stepStartedAt: now + 5000 });
});
