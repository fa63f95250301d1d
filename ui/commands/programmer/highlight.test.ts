/*
 * Follows one lamp from a cue to the DMX frame, with Highlight off, on and off again. While it is
 * on, the frame and the copied programmer report must show it, but the values to record and the
 * latest output must not.
 */
import { expect, it, vi } from 'vitest';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import { latestOutput } from '../../app/output/latest-output';
import { OutputLoop } from '../../app/output/output-loop';
import { settle } from '../../app/testing';
import { copyProgrammerJson } from '../output/copy-programmer';
import { toggleHighlight } from './highlight';
import { valuesToRecord } from './record/contents';
import { createDesk, select } from './test-desk';

it('Highlight leaves nothing behind, neither on the stage nor in what is recorded', async () => {
  const values = { lamp: { dimmer: { value: 80 } } };
  const app = createDesk((show) => {
    show.personalities = [testPersonality('filters', 'dimmer cyan magenta yellow')];
    show.fixtures = [testFixture('lamp', { personalityId: 'filters', address: 1 })];
    show.cues = [{ id: 'white', name: 'White', values, effects: [], fixtureTimings: {} }] as never;
    Object.assign(show.playbacks[0] ?? {}, { assignedType: 'cue', assignedId: 'white', level: 100 });
  });
  app.modes.setState({ recordMode: 'stage' });
  const loop = new OutputLoop(app);
  // Lets pending work finish on both sides of a two-second clock step, then copies the lamp's four
  // channels, so that later frames cannot alter the result.
  const wire = async () => {
    await settle();
    app.clock.advance(2000);
    await settle();
    return [...(app.output.getState().displayed.engine.frames[0]?.channels.subarray(0, 4) ?? [])];
  };
  select(app, 'lamp');
  const white = await wire();
  const recorded = valuesToRecord(app);
  // The dimmer stands at 80%, which is 204 of 255; cyan, magenta and yellow follow at 0.
  expect(white).toEqual([204, 0, 0, 0]);

  const writeText = vi.fn(async (_text: string) => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  toggleHighlight(app);
  // Highlight drives the dimmer and the yellow filter to full.
  expect(await wire()).toEqual([255, 0, 0, 255]);
  // Who looks for a fault needs what the lamps get.
  await copyProgrammerJson(app);
  expect(JSON.parse(writeText.mock.lastCall?.[0] ?? '').dmxOutput.universes[0].channels[3].dmxValue).toBe(255);
  expect(valuesToRecord(app)).toEqual(recorded);
  // Yellow is 255 in the frame at this moment, yet still 0 here.
  expect(latestOutput(app).value('lamp', 'yellow')).toBe(0);

  toggleHighlight(app);
  expect(await wire()).toEqual(white);
  // Ends the loop and removes the stubbed clipboard, so that neither outlives the test.
  loop.stop();
  vi.unstubAllGlobals();
});
