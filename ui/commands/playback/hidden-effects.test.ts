/*
 * Two looks run the same chase over four lamps, and a third lights those lamps at 70; the faders
 * are moved against each other to see when the hint comes.
 */
import { expect, it } from 'vitest';
import { effect } from '../../../domain/testing/records';
import { editShow } from '../../app/testing';
import { clearProgrammer } from '../programmer/clear';
import { recordCueToPlayback } from '../programmer/record/cue';
import { createDesk, saidBy, setProgrammerValue } from '../programmer/test-desk';
import { movePlaybackFader } from './faders';

const lamps = ['1', '2', '3', '4'];

it('a fader says once that brighter light hides its chase, and how all of it shows', () => {
  const app = createDesk();
  const record = (playbackId: string) => {
    recordCueToPlayback(app, playbackId);
    clearProgrammer(app);
    editShow(app, (show) => {
      show.effects = [];
    });
  };
  for (const id of lamps) setProgrammerValue(app, id, 'dimmer', 70);
  record('pb-1-1');
  for (const playbackId of ['pb-1-2', 'pb-1-3']) {
    editShow(app, (show) => {
      show.effects = [effect('dimmer-chase', lamps)];
    });
    setProgrammerValue(app, '1', 'red', 50);
    record(playbackId);
  }
  editShow(app, ({ playbacks }) => Object.assign(playbacks[2] ?? {}, { colourMode: 'replace', label: 'Replacing' }));
  const raise = (playbackId: string, level: number) => {
    app.status.say('');
    movePlaybackFader(app, playbackId, level);
    app.clock.advance(200);
    return saidBy(app);
  };
  expect(raise('pb-1-2', 100)).toBe('');
  expect(raise('pb-1-1', 30)).toBe('');
  // The steady look gives 30 percent of 70, so 21, which is not above half of 90: the chase still
  // shows.
  expect(raise('pb-1-2', 90)).toBe('');
  expect(raise('pb-1-1', 100)).toBe('');
  // Now 70 stands against half of 100, on all four lamps.
  expect(raise('pb-1-2', 100)).toBe(
    'Brighter light hides the effect of Cue 2. Edit it: dimmer mode Replace (LTP), fader mode Fade To Fader',
  );
  // The hint of this cue has been said already.
  expect(raise('pb-1-2', 90)).toBe('');
  // The look in replace mode leaves the check before any light is compared.
  expect(raise('pb-1-3', 100)).toBe('');
});
