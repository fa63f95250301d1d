/*
 * Checks when the status line adds that lit heads travel home during a release. A cue is recorded
 * into a list, the list is started and released, and the text is read while the fade still runs.
 * The same notice is expected from a GO past the end of an auto-releasing list, and none once the
 * last cue has taken the dimmer to 0.
 */
import { expect, it } from 'vitest';
import { OutputLoop } from '../../app/output/output-loop';
import { editShow, settle } from '../../app/testing';
import { recordCueToCueList } from '../programmer/record/cue';
import { createDesk, saidBy, setProgrammerValue, showOf } from '../programmer/test-desk';
import { onGoCueList, releaseCueList } from './cue-lists';

it('says that a release leads lit heads home, until a last cue takes only their light out', async () => {
  const app = createDesk();
  const loop = new OutputLoop(app);
  // The values are cleared before, so that a cue gets only what is given here, and after, so that
  // none stays in the programmer while the list plays.
  const record = (values: Record<string, number>) => {
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
    for (const [key, value] of Object.entries(values)) setProgrammerValue(app, '1', key, value);
    recordCueToCueList(app, showOf(app).cueLists[0]?.id);
    app.programmer.setState(({ live }) => ({ live: { ...live, values: {} } }));
  };
  // 600 ms lies past the 500 ms of `FOLLOWS_MS` and inside the 3 s fades; the 5 s after it let
  // those run out before the next key.
  const press = async (key: typeof onGoCueList) => {
    key(app, showOf(app).cueLists[0]?.id ?? '');
    await settle();
    app.clock.advance(600);
    await settle();
    const said = saidBy(app);
    app.clock.advance(5000);
    await settle();
    return said;
  };
  const notice = 'Lit heads go home while it fades. A last cue with only their dimmers at 0 leaves them standing';
  record({ dimmer: 100, pan: 20 });
  editShow(app, ({ cueLists }) => {
    for (const { cue } of cueLists[0]?.steps ?? []) Object.assign(cue, { fadeIn: 3, fadeOut: 3 });
  });
  await press(onGoCueList);
  expect(await press(releaseCueList)).toBe(`Cue list released. ${notice}`);

  // A GO at the end releases as well.
  editShow(app, ({ cueLists }) => Object.assign(cueLists[0] ?? {}, { autoRelease: true }));
  await press(onGoCueList);
  expect(await press(onGoCueList)).toBe(`Cue list Go. No cue follows 1 Cue 1. ${notice}`);

  record({ dimmer: 0 });
  await press(onGoCueList);
  await press(onGoCueList);
  expect(await press(releaseCueList)).toBe('Cue list released');
  loop.stop();
});
