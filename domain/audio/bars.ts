import type { AudioAnalysis, AudioBeat, AudioSection } from '../records/audio';

/** The beats of a stretch of the song: those that were found, else the even ones of its tempo. */
export function beatsWithin({ beats, bpm, beatOffset = 0, beatsPerBar }: AudioAnalysis, from: number, to: number) {
  if (beats.length > 0 || !bpm) return beats.filter(({ time }) => time >= from && time <= to);
  const length = 60 / bpm;
  const first = Math.ceil((Math.max(0, from) - beatOffset) / length);
  const last = Math.floor((to - beatOffset) / length);
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index): AudioBeat => {
    const number = first + index;
    return { time: beatOffset + number * length, beat: placeInBar(number, beatsPerBar) };
  });
}

/** Counted from 1, also before the first bar. */
export const placeInBar = (number: number, beatsPerBar: number) =>
  (((number % beatsPerBar) + beatsPerBar) % beatsPerBar) + 1;

/** Counts the bars anew, from the beat that is nearest to a time. */
export function beginBarAt(analysis: AudioAnalysis, time: number, beatsPerBar = analysis.beatsPerBar): AudioAnalysis {
  const { beats } = analysis;
  if (beats.length === 0) return { ...analysis, beatsPerBar, beatOffset: time };
  const distances = beats.map((beat) => Math.abs(beat.time - time));
  const first = distances.indexOf(Math.min(...distances));
  return {
    ...analysis,
    beatsPerBar,
    beatOffset: beats[first]?.time,
    beats: beats.map((beat, index) => ({ ...beat, beat: placeInBar(index - first, beatsPerBar) })),
  };
}

/** Sections in their order, each with its end. */
export function closedSections(
  sections: readonly AudioSection[],
  duration: number,
): (AudioSection & { end: number })[] {
  const sorted = sections.toSorted((a, b) => a.start - b.start);
  return sorted.map((section, index) => {
    const next = sorted[index + 1]?.start ?? duration;
    return { ...section, end: Math.max(section.start, Math.min(section.end ?? next, next)) };
  });
}
