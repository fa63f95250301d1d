import { prepareAudioTimelineForSave } from '../audio/timeline';
import { isRecord } from '../core/maps';
import { clampInteger } from '../core/numbers';
import { showCuePosition } from '../cues/show-cue-timeline';
import { serialiseUniverses } from '../output/universes';
import { listShowPersonalityReferences, listUsedPersonalities } from '../patch/used-types';
import type { CueList, ShowCue } from '../records/cues';
import type { ControlWindow, SavedLayout } from '../records/layout';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { clearRigSheetRenders } from '../rig-drawings/drawings';
import { type PackedShow, packShow } from './storage';

export interface SerialiseOptions {
  /** What the window shows now. */
  activeViewId?: string;
  displayWindowCount?: number;
  /** A packaged show travels with its fixture types and its audio. */
  packageFixturePersonalities?: boolean;
  packageAudioAssets?: boolean;
  /** By the clock by which the show runs. */
  now?: number;
}

/** The show as it is written to a file, an autosave or a package. Loading it gives back all that is left out here. */
export function serialiseShow(
  show: Show,
  views: readonly SavedLayout[] = show.views,
  options: SerialiseOptions = {},
): PackedShow {
  const { packageFixturePersonalities = false, packageAudioAssets = false, now = Date.now() } = options;
  const universes = serialiseUniverses(show.dmxUniverses, show.fixtures);
  const viewWith = (id: string | undefined) => views.find((view) => view.id === id)?.id;
  return packShow(
    {
      ...show,
      personalities: packageFixturePersonalities ? listUsedPersonalities(show) : [],
      personalityReferences: listShowPersonalityReferences(show),
      fixturePersonalityMode: packageFixturePersonalities ? 'packaged' : 'references',
      cueLists: show.cueLists.map((cueList) => serialiseCueList(cueList, packageAudioAssets)),
      showCues: show.showCues.map((showCue) => serialiseShowCue(showCue, now)),
      playbacks: storedPlaybacks(show, views),
      views: structuredClone(views) as SavedLayout[],
      activeViewId: viewWith(options.activeViewId) ?? viewWith(show.activeViewId) ?? views[0]?.id ?? '',
      displayWindowCount: clampInteger(options.displayWindowCount, show.displayWindowCount || 1, 1, 16),
      dmxUniverseCount: universes.count > 1 ? universes.count : undefined,
      dmxUniverses: universes.universes,
      rigDrawings: clearRigSheetRenders(show.rigDrawings),
    },
    show.personalities,
  );
}

/** A list that a show cue drives is saved as it stands without it. */
function serialiseCueList(cueList: CueList, packageAudio: boolean): CueList {
  const { showCuePlayback, showCueDirectOutput, audioTimeline, ...saved } = cueList;
  const stored: CueList = saved;
  if (showCuePlayback || showCueDirectOutput) {
    delete stored.timecodeStartedAt;
    Object.assign(stored, { active: false, paused: false, timecodeRunning: false });
  }
  if (audioTimeline) stored.audioTimeline = prepareAudioTimelineForSave(audioTimeline, packageAudio);
  return stored;
}

/** A running show cue is saved stopped where it has come to. */
function serialiseShowCue(showCue: ShowCue, now: number): ShowCue {
  const { startedAt, lastReceivedAt, activeSongId, armedSongId, ...saved } = showCue;
  return { ...saved, position: showCuePosition(showCue, now), running: false };
}

/**
 * Empty handles are made again when the show opens. Only those keep their place in the file, and with it their id, that
 * a controller or a control layout names.
 */
function storedPlaybacks(show: Show, views: readonly SavedLayout[]): Playback[] {
  const named = new Set(views.flatMap((view) => view.windows.flatMap(playbacksOnLayout)));
  for (const { targetId } of show.midiMappings) {
    const id = /^playback:([^:]+):/.exec(targetId)?.[1];
    if (id) named.add(id);
  }
  return show.playbacks.filter((playback) => playback.assignedType !== 'empty' || named.has(playback.id));
}

function playbacksOnLayout(panel: ControlWindow): string[] {
  return (panel.controlLayout?.items ?? []).flatMap((item) => {
    if (item.kind === 'playback') return item.targetId ?? [];
    return item.panel ? playbacksOnLayout(item.panel) : [];
  });
}

/** Models, pictures and sounds beyond this length stay out of the page's own storage, which holds a few megabytes. */
const longestStoredMedia = 32768;

/** A copy without large media, for a window that has no host to save with. */
export function reduceShowForPageStorage<T extends object>(show: T): T {
  const reduced = withoutLargeMedia(show) as T & { mvrScene?: unknown };
  if (isRecord(reduced.mvrScene) && Array.isArray(reduced.mvrScene.assets)) {
    const assets = reduced.mvrScene.assets.filter((asset) => isRecord(asset) && typeof asset.dataUrl === 'string');
    reduced.mvrScene = { ...reduced.mvrScene, assets };
  }
  return reduced;
}

function isLargeMedia(value: unknown): boolean {
  return typeof value === 'string' && value.length > longestStoredMedia && value.startsWith('data:');
}

function withoutLargeMedia(value: unknown): unknown {
  if (Array.isArray(value)) return value.filter((item) => !isLargeMedia(item)).map(withoutLargeMedia);
  if (!isRecord(value)) return value;
  const kept = Object.entries(value).filter(([, member]) => !isLargeMedia(member));
  return Object.fromEntries(kept.map(([key, member]) => [key, withoutLargeMedia(member)]));
}
