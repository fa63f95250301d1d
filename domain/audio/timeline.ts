/*
 * Turns stored data of unknown shape into a complete audio timeline, and a timeline back into what
 * gets saved. Reading keeps unknown fields, replaces unusable settings with defaults and drops
 * list entries without a usable time or start. Saving removes the waveform and decides whether the
 * audio data goes along or only its path. Neither changes the object it is given.
 */
import { isRecord } from '../core/maps';
import { isFiniteNumber, positive } from '../core/numbers';
import { asList, asObject, textOr } from '../core/read';
import type { AudioBeat, AudioMarker, AudioSection, AudioTimeline } from '../records/audio';

/** A complete timeline, or none when nothing of the kind was stored. */
export function normaliseAudioTimeline(stored: unknown): AudioTimeline | undefined {
  if (!isRecord(stored)) return undefined;
  const settings = asObject(stored.settings);
  const analysis = asObject(stored.analysis);
  // Spreads come first so that checked values win over stored ones. Lists are filtered before they
  // are mapped, so numbers in made-up ids count only the entries kept.
  return {
    ...stored,
    asset: isRecord(stored.asset) ? stored.asset : undefined,
    settings: {
      ...settings,
      snapMode: textOr(settings.snapMode, 'smart'),
      snapThreshold: isFiniteNumber(settings.snapThreshold) ? Math.max(0, settings.snapThreshold) : 0.08,
      quantiseDivision: positive(settings.quantiseDivision) ?? 4,
    },
    analysis: {
      ...analysis,
      beatsPerBar: positive(analysis.beatsPerBar) ?? 4,
      beats: recordsOf(analysis.beats).filter(hasTime).map(normaliseBeat),
      sections: recordsOf(analysis.sections).filter(hasStart).map(normaliseSection),
    },
    markers: recordsOf(stored.markers).filter(hasTime).map(normaliseMarker),
  };
}

/**
 * What a show file holds of a timeline. Audio that stands in a file of its own is only named, unless the show is
 * packaged to travel.
 */
export function prepareAudioTimelineForSave(timeline: AudioTimeline, embed: boolean): AudioTimeline {
  const { waveform: _, ...saved } = timeline;
  if (!saved.asset) return saved;
  const { runtimeDataUrl, ...asset } = saved.asset;
  // Data loaded at run time goes before stored data; an empty string counts as none.
  const data = runtimeDataUrl || asset.dataUrl;
  const isEmbedded = asset.storageMode === 'embedded';
  if (data && (embed || isEmbedded)) {
    return { ...saved, asset: { ...asset, storageMode: 'embedded', dataUrl: data, missing: false } };
  }
  // Without a path the data stays, as nothing else would lead to the audio. The delete touches
  // only the copy made above.
  if (!isEmbedded && asset.path) delete asset.dataUrl;
  return { ...saved, asset };
}

type Stored = Record<string, unknown>;

const recordsOf = (value: unknown): Stored[] => asList(value).filter(isRecord);
const hasTime = (stored: Stored): stored is Stored & { time: number } => isFiniteNumber(stored.time);
const hasStart = (stored: Stored): stored is Stored & { start: number } => isFiniteNumber(stored.start);

function normaliseBeat<Beat extends Stored & { time: number }>(stored: Beat): Beat & AudioBeat {
  return { ...stored, beat: positive(stored.beat) ?? 1 };
}

function normaliseSection(stored: Stored & { start: number }, index: number): AudioSection {
  // Taken out first, so that an end that is no finite number disappears instead of coming back
  // with the spread.
  const { end, ...section } = stored;
  return {
    ...section,
    id: textOr(stored.id, `section-${index + 1}`),
    name: textOr(stored.name, ''),
    ...(isFiniteNumber(end) && { end }),
  };
}

function normaliseMarker(stored: Stored & { time: number }, index: number): AudioMarker {
  return { ...stored, id: textOr(stored.id, `marker-${index + 1}`), name: textOr(stored.name, '') };
}
