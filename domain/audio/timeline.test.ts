/*
 * Checks how stored timelines are completed on reading and what is left of their audio on saving.
 * Broken values fall back to defaults while sound ones stay. The saving cases pass through
 * normalising first, as saving expects a complete timeline.
 */
import { describe, expect, it } from 'vitest';
import { normaliseAudioTimeline, prepareAudioTimelineForSave } from './timeline';

describe('audio timelines', () => {
  it('completes what was stored and keeps the rest', () => {
    expect(normaliseAudioTimeline(undefined)).toBeUndefined();
    expect(normaliseAudioTimeline([])).toBeUndefined();
    expect(
      normaliseAudioTimeline({ asset: { name: 'Intro' }, settings: { muted: true, snapThreshold: 'x' }, markers: 3 }),
    ).toEqual({
      asset: { name: 'Intro' },
      settings: { muted: true, snapMode: 'smart', snapThreshold: 0.08, quantiseDivision: 4 },
      analysis: { beatsPerBar: 4, beats: [], sections: [] },
      markers: [],
    });
  });

  // Each row holds a title, the stored asset, whether the show is packed to travel, and the asset
  // expected in the file.
  it.each([
    ['names a file', { path: '/a.mp3', dataUrl: 'data:a', runtimeDataUrl: 'data:b' }, false, { path: '/a.mp3' }],
    [
      'packs the file when the show travels',
      { path: '/a.mp3', runtimeDataUrl: 'data:b', missing: true },
      true,
      { path: '/a.mp3', storageMode: 'embedded', dataUrl: 'data:b', missing: false },
    ],
    [
      'never loses embedded audio',
      { storageMode: 'embedded', runtimeDataUrl: 'data:b' } as const,
      false,
      { storageMode: 'embedded', dataUrl: 'data:b', missing: false },
    ],
    [
      'keeps a name without data',
      { path: '/a.mp3', storageMode: 'managed' } as const,
      true,
      { path: '/a.mp3', storageMode: 'managed' },
    ],
  ])('%s', (_, asset, embed, expected) => {
    const timeline = normaliseAudioTimeline({ asset, waveform: [1, 2] });
    const saved = timeline && prepareAudioTimelineForSave(timeline, embed);
    expect(saved?.asset).toEqual(expected);
    // The waveform was stored and outlives normalising, so only saving can have removed it.
    expect(saved).not.toHaveProperty('waveform');
  });
});
