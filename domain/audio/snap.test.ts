/*
 * Checks how times are snapped, how quick events are merged and how bars are counted anew, all
 * with plain numbers and no audio.
 */
import { describe, expect, it } from 'vitest';
import { beatsWithin, beginBarAt } from './bars';
import { mergeCloseCueTimes, snapTimelineTime } from './snap';

/**
 * The section and the marker are only 0.05 s apart, both within the default threshold of 0.08, so
 * smart mode has to pick the nearer one.
 */
const found = {
  beatTimes: [1, 1.5, 2.1],
  barTimes: [1],
  sectionTimes: [4],
  markerTimes: [4.05],
  cueTimes: [7],
};

describe('what is put on a timeline', () => {
  it.each([
    ['off', 1.02, 1.02],
    ['off', -3, 0],
    ['frames', 1.03, 1.04],
    ['beats', 1.47, 1.5],
    ['beats', 1.3, 1.3],
    ['beats', 9, 9],
    ['bars', 1.49, 1.49],
    ['bars', 0.95, 1],
    ['sections', 4.07, 4],
    ['markers', 4, 4.05],
    ['cues', 6.92, 7],
    ['smart', 4.04, 4.05],
    // Nothing but a frame is near.
    ['smart', 5.03, 5.04],
  ])('snaps to %s: %d to %d', (mode, time, expected) => {
    expect(snapTimelineTime(time, { mode, ...found })).toBeCloseTo(expected, 6);
  });

  it('snaps to the even beats and bars of a tempo, and to parts of beats', () => {
    const even = { bpm: 120, beatOffset: 0.1 };
    expect(snapTimelineTime(2.65, { mode: 'beats', ...even })).toBeCloseTo(2.6);
    expect(snapTimelineTime(2.15, { mode: 'bars', ...even })).toBeCloseTo(2.1);
    // Half beats are 0.25 s apart, counted from 0.1, so the ninth is at 2.35.
    expect(snapTimelineTime(2.3, { mode: 'beats', ...even, quantiseDivision: 8 })).toBeCloseTo(2.35);
    // Found beats are split between their neighbours: halfway from 1.5 to 2.1 is 1.8.
    expect(snapTimelineTime(1.78, { mode: 'beats', ...found, quantiseDivision: 8 })).toBeCloseTo(1.8);
  });

  it('keeps the last of each run of quick events', () => {
    // Sorted, 0, 0.07 and 0.14 form one run, as each is compared with the one before it. 1.08 is
    // 0.08 after 1, more than 0.075, so both stay.
    const events = [1, 0.07, 0, 0.14, Number.NaN, 1.08].map((time) => ({ time }));
    expect(mergeCloseCueTimes(events).map(({ time }) => time)).toEqual([0.14, 1, 1.08]);
  });

  it('counts bars from the beat that is nearest to the given time', () => {
    const beats = [0, 1, 2, 3, 4].map((time) => ({ time, beat: 1 }));
    // The beat at 2 becomes 1, and those before it count backwards: two earlier is 2 in a bar of
    // three.
    const analysis = beginBarAt({ beats, beatsPerBar: 3, sections: [] }, 2.2);
    expect(analysis).toMatchObject({ beatOffset: 2, beats: [2, 3, 1, 2, 3].map((beat) => ({ beat })) });
    const even = beginBarAt({ bpm: 60, beats: [], beatsPerBar: 3, sections: [] }, 2.2);
    // Without found beats, 2.2 itself becomes the offset, and the grid reaches back to 0.2.
    expect(beatsWithin(even, 0, 3).map(({ time, beat }) => [time.toFixed(1), beat])).toEqual([
      ['0.2', 2],
      ['1.2', 3],
      ['2.2', 1],
    ]);
  });
});
