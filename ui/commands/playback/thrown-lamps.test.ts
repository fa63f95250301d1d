/*
 * Raises a series of looks over lit lamps and checks which of them are reported as throwing heads
 * or colours. Each raise goes from 0 to 50 and back, and yields the status text with the pan
 * reached. The order counts: what has been told of a look is remembered, and the first look stays
 * up from the second step on.
 */
import { expect, it } from 'vitest';
import { cueValues, cue as testCue } from '../../../domain/testing/records';
import { latestOutput } from '../../app/output/latest-output';
import { OutputLoop } from '../../app/output/output-loop';
import { settle } from '../../app/testing';
import { createDesk, saidBy } from '../programmer/test-desk';
import { movePlaybackFader } from './faders';
import { needsFadeToFader } from './thrown-lamps';

it('says once of a look that it has thrown lit lamps to their new place, and what takes them there gently', async () => {
  const looks: Record<string, number>[] = [
    { dimmer: 100, red: 100, blue: 0, pan: 20 },
    { dimmer: 100, pan: 80 },
    { dimmer: 100, red: 0, blue: 100 },
    { dimmer: 100, pan: 60 },
    { dimmer: 100, pan: 80 },
    { dimmer: 100, pan: 70 },
  ];
  const app = createDesk((show) => {
    // The id of each cue is its index, which the handles below use as `assignedId`.
    show.cues = looks.map((look, index) => testCue(cueValues({ 1: look }), { id: `${index}`, number: index + 1 }));
    for (const [index, playback] of show.playbacks.slice(0, looks.length).entries()) {
      Object.assign(playback, { assignedType: 'cue', assignedId: `${index}`, label: `Look ${index}` });
    }
    Object.assign(show.playbacks[2] ?? {}, { colourMode: 'replace' });
    // With a fade of its own a look doesn't throw anything, so look 3 has to stay silent.
    Object.assign(show.cues[3] ?? {}, { fadeIn: 2 });
    Object.assign(show.playbacks[4] ?? {}, { faderMode: 'fade-to-fader' });
  });
  const loop = new OutputLoop(app);
  // The status line is emptied first, so that a text left from an earlier move isn't taken for an
  // answer to this one.
  const move = async (index: number, level: number) => {
    app.status.say('');
    movePlaybackFader(app, app.show.getState().show.playbacks[index]?.id ?? '', level);
    await settle();
    app.clock.advance(200);
    await settle();
    return saidBy(app);
  };
  const raise = async (index: number) => {
    const said = await move(index, 50);
    // Read before the fader goes back, while the look still holds the head.
    const pan = latestOutput(app).value('1', 'pan');
    await move(index, 0);
    return [said, Math.round(pan ?? 0)];
  };
  // Nobody sees a dark lamp turn.
  expect(await raise(1)).toEqual(['', 80]);
  // Look 0 now lights the lamp at pan 20, so the same raise that was silent before is noticed.
  await move(0, 100);
  expect(await raise(1)).toEqual(['Look 1 moved lit heads at once. Edit it: fader mode Fade To Fader', 80]);
  expect(await raise(1)).toEqual(['', 80]);
  expect(await raise(2)).toEqual(['Look 2 coloured lit lamps at once. Edit it: fader mode Fade To Fader', 20]);
  expect((await raise(3))[0]).toBe('');
  // Fade To Fader at 50 takes pan halfway from 20 to 80, which is 50.
  expect(await raise(4)).toEqual(['', 50]);
  // Whoever was told of both modes at once.
  const { playbacks, cues } = app.show.getState().show;
  // Asking marks cue 5 as told, so the raise after it says nothing although pan jumps to 70.
  expect(playbacks[5] && cues[5] && needsFadeToFader(app, playbacks[5], cues[5])).toBe(true);
  expect(await raise(5)).toEqual(['', 70]);
  loop.stop();
});
