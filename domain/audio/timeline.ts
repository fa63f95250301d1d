import { isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { asObject, textOr } from '../core/read';
import type { AudioTimeline } from './records';

/** A complete timeline, or none when nothing of the kind was stored. */
export function normaliseAudioTimeline(stored: unknown): AudioTimeline | undefined {
  if (!isRecord(stored)) return undefined;
  const settings = asObject(stored.settings);
  const analysis = asObject(stored.analysis);
  return {
    ...stored,
    asset: isRecord(stored.asset) ? stored.asset : undefined,
    settings: {
      ...settings,
      snapMode: textOr(settings.snapMode, 'smart'),
      snapThreshold: isFiniteNumber(settings.snapThreshold) ? Math.max(0, settings.snapThreshold) : 0.08,
      quantiseDivision: isAboveZero(settings.quantiseDivision) ? settings.quantiseDivision : 4,
    },
    analysis: {
      ...analysis,
      beatsPerBar: isAboveZero(analysis.beatsPerBar) ? analysis.beatsPerBar : 4,
      beats: recordsOf(analysis.beats),
      sections: recordsOf(analysis.sections),
    },
    markers: recordsOf(stored.markers),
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
  const data = runtimeDataUrl || asset.dataUrl;
  const isEmbedded = asset.storageMode === 'embedded';
  if (data && (embed || isEmbedded)) {
    return { ...saved, asset: { ...asset, storageMode: 'embedded', dataUrl: data, missing: false } };
  }
  if (!isEmbedded && asset.path) delete asset.dataUrl;
  return { ...saved, asset };
}

function isAboveZero(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}

function recordsOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}
