/*
 * Turns a cue list into the plain times and settings that snapping works with. The audio timeline
 * is normalised first, and beats, bars, sections, markers and cues are then reduced to lists of
 * seconds.
 */
import type { CueList } from '../records/cues';
import type { SnapSettings } from './snap';
import { normaliseAudioTimeline } from './timeline';

/** What the cues of a list snap to; whole frames while it has no timeline. */
export function snapSettingsOf({ audioTimeline, timecodeFrameRate, steps }: CueList): SnapSettings {
  // Without a timeline, everything taken from it falls back to a default or stays undefined, while
  // the cue times still come from the steps.
  const { settings, analysis, markers = [] } = normaliseAudioTimeline(audioTimeline) ?? {};
  const beats = analysis?.beats ?? [];
  return {
    mode: settings?.snapMode ?? 'frames',
    frameRate: timecodeFrameRate || 25,
    threshold: settings?.snapThreshold ?? 0.08,
    bpm: analysis?.bpm,
    beatOffset: analysis?.beatOffset,
    beatsPerBar: analysis?.beatsPerBar,
    quantiseDivision: settings?.quantiseDivision,
    beatTimes: beats.map(({ time }) => time),
    barTimes: beats.filter(({ beat }) => beat === 1).map(({ time }) => time),
    sectionTimes: analysis?.sections.flatMap(({ start, end }) => (end === undefined ? [start] : [start, end])),
    markerTimes: markers.map(({ time }) => time),
    cueTimes: steps.map(({ timecodeStart = 0 }) => timecodeStart),
  };
}
