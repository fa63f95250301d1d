import { groupBy } from '../../core/maps';
import { activeCueListState } from '../../cues/cue-timing';
import type { ColourMode, CueList, FaderMode, PlaybackReference } from '../../records/cues';
import type { PixelMapperSnapshot } from '../../records/pixel-mapper';
import type { Playback } from '../../records/playback';
import { showIndex } from '../../show/show-index';
import { priorityRank, programmerRank } from '../attributes';
import { releasedList } from '../cue-list-phase';
import { releasedShapes, stepPixels, visible } from '../cue-list-shapes';
import { eitherFades, freeCueLists, playbackCue, playbackLevel, staysWhole } from '../playbacks';
import type { ShownPixels, ShownShapes } from '../records';
import { trackedPixelMapperLook } from '../tracking';
import { type Moment, playbackCueListState } from './moment';
import { fadedPlaybackReferences, followReferences } from './references';

/** What stands on one canvas of the pixel mapper, and how its colours take part. */
export interface PixelLook {
  layoutId: string;
  /** One, or several on their way from one to another. */
  patterns: readonly MixedPattern[];
  /** How much of it is there, 0..1. The rest is left to what lies beneath. */
  presence: number;
  source: string;
  valueSource: string;
  /** 0..1. */
  level: number;
  faderMode: FaderMode;
  colourMode: ColourMode;
  rank: number;
  /** Milliseconds. */
  activatedAt: number;
  /** When its fader came up, where that isn't the same; 0 without one. */
  raisedAt?: number;
  /** See `staysWhole`. */
  covers?: boolean;
  opacity: number;
}

export interface MixedPattern {
  snapshot: PixelMapperSnapshot;
  /** Seconds on the pattern's own clock. */
  layerTime: number;
  /** How much of the colour is its own, 0..1. */
  share: number;
}

type Role = Pick<PixelLook, 'level' | 'faderMode' | 'colourMode' | 'rank' | 'activatedAt' | 'raisedAt' | 'covers'>;

/** Every pattern that is up now, in the order in which they are laid over one another. */
export function gatherPixelLooks<Values>(moment: Moment<Values>): PixelLook[] {
  const looks = new Looks(moment.time);
  const playing = playingHandles(moment);
  const byPriority = playing.toSorted((a, b) => a.role.rank - b.role.rank || a.role.activatedAt - b.role.activatedAt);
  for (const { playback, role } of byPriority) addPalette(moment, looks, playback, role);
  for (const handle of playing) addContents(moment, looks, handle);
  for (const handle of playing) addReferences(moment, looks, handle);
  for (const cueList of freeCueLists(moment.show)) addFreeCueList(moment, looks, cueList);
  for (const cueList of moment.show.cueLists) addRelease(moment, looks, cueList);
  const live = moment.show.pixelMapper;
  if (moment.programmerLive && live?.enabled) {
    looks.list.push({
      layoutId: live.layoutId,
      patterns: [{ snapshot: live, layerTime: moment.time, share: 1 }],
      presence: 1,
      source: 'Pixel Mapper Live',
      valueSource: 'Programmer',
      level: 1,
      faderMode: 'normal',
      colourMode: 'replace',
      rank: programmerRank,
      activatedAt: moment.time * 1000,
      opacity: live.masterOpacity,
    });
  }
  return looks.list;
}

class Looks {
  readonly list: PixelLook[] = [];
  constructor(private time: number) {}

  /** `startedAt` is in seconds. */
  add(snapshot: PixelMapperSnapshot, name: string, startedAt: number, role: Role): void {
    this.addMixed([{ snapshot, startedAt, level: 1 }], name, role);
  }

  /** Patterns on one canvas mix their colours; each canvas is a look of its own. */
  addMixed(pixels: readonly Omit<ShownPixels, 'stepId'>[], name: string, role: Role): void {
    for (const [layoutId, shown] of groupBy(visible(pixels), ({ snapshot }) => snapshot.layoutId)) {
      const presence = shown.reduce((sum, { level }) => sum + level, 0);
      if (presence === 0) continue;
      const patterns = shown.map(({ snapshot, startedAt, level }) => ({
        snapshot,
        layerTime: this.time - startedAt,
        share: level / presence,
      }));
      const labels = { source: `Pixel Mapper: ${name}`, valueSource: name };
      this.list.push({ layoutId, patterns, presence: Math.min(1, presence), opacity: 1, ...labels, ...role });
    }
  }
}

/** A playback above level 0. */
interface Handle {
  playback: Playback;
  percent: number;
  role: Role;
}

function playingHandles<Values>({ show, runtimeLevels }: Moment<Values>): Handle[] {
  return show.playbacks.flatMap((playback) => {
    const percent = playbackLevel(playback, runtimeLevels);
    return percent > 0 ? [{ playback, percent, role: roleOf(playback, percent / 100, playback.activatedAt) }] : [];
  });
}

function roleOf(playback: Playback, level: number, activatedAt: number): Role {
  return {
    level,
    faderMode: eitherFades(playback.faderMode, undefined),
    colourMode: playback.colourMode ?? 'add',
    rank: priorityRank(playback.priority),
    activatedAt,
  };
}

function addPalette<Values>(
  { show }: Moment<Values>,
  looks: Looks,
  playback: Playback,
  role: Role,
  name = playback.label,
): void {
  const palette = showIndex(show).pixelMapperPalettesById.get(playback.pixelMapperPaletteId ?? '');
  if (palette) looks.add(palette, name, role.activatedAt / 1000, role);
}

function addContents<Values>(moment: Moment<Values>, looks: Looks, { playback, percent, role }: Handle): void {
  const { show, time, playbackState } = moment;
  const cue = playbackCue(show, playback);
  if (cue) {
    const covers = staysWhole(playback, cue);
    if (cue.pixelMapper) looks.add(cue.pixelMapper, playback.label, playback.activatedAt / 1000, { ...role, covers });
    return;
  }
  const state = playbackCueListState(show, playback, percent, time);
  if (!state) return;
  const faderMode = eitherFades(playback.faderMode, state.cueList.faderMode);
  const name = playback.label || state.cueList.name;
  looks.addMixed(stepPixels(state, playbackState?.cueLists.get(state.cueList.id), time), name, { ...role, faderMode });
}

/** A released list takes its patterns along, or its lamps would open in white until their dimmers are down. */
function addRelease<Values>({ time, playbackState }: Moment<Values>, looks: Looks, cueList: CueList): void {
  const fade = playbackState?.cueLists.get(cueList.id);
  const leave = (released: CueList, level: number, shapes: ShownShapes) => {
    const rank = priorityRank(cueList.priority);
    const activatedAt = released.releaseState?.startedAt ?? 0;
    const role: Role = { level, faderMode: 'normal', colourMode: 'add', rank, activatedAt };
    looks.addMixed(releasedShapes(released, shapes, time).pixels, cueList.name, role);
  };
  if (fade?.leaving) leave(fade.leaving.cueList, fade.leaving.start.level, fade.leaving.shapes);
  const released = fade && releasedList(cueList, time, fade);
  if (released) leave(released, fade.start?.level ?? 1, fade.startShapes);
}

function addReferences<Values>(moment: Moment<Values>, looks: Looks, { playback, percent, role }: Handle): void {
  const { show, time, playbackState } = moment;
  const cue = playbackCue(show, playback);
  const state = cue ? undefined : playbackCueListState(show, playback, percent, time);
  if (!cue && !state) return;
  const references = state
    ? fadedPlaybackReferences(state, playbackState?.cueLists.get(state.cueList.id))
    : (cue?.playbackReferences ?? []);
  const name = playback.label || (cue ?? state?.cueList)?.name || '';
  followLooks(moment, looks, references, name, role.level, playback.activatedAt, [playback.id]);
}

/** `startedAt` is in milliseconds. */
function followLooks<Values>(
  moment: Moment<Values>,
  looks: Looks,
  references: readonly PlaybackReference[],
  name: string,
  parentLevel: number,
  startedAt: number,
  chain: string[],
): void {
  followReferences(moment.show, references, parentLevel, chain, ({ playback, level, cue, cueList, stepIndex }) => {
    const role = roleOf(playback, level, startedAt);
    addPalette(moment, looks, playback, role, name);
    const snapshot = cue ? cue.pixelMapper : cueList && trackedPixelMapperLook(cueList, stepIndex)?.pixelMapper;
    if (snapshot) looks.add(snapshot, name, startedAt / 1000, role);
  });
}

function addFreeCueList<Values>(moment: Moment<Values>, looks: Looks, cueList: CueList): void {
  const state = activeCueListState(cueList, moment.time);
  if (!state) return;
  const startedAt = cueList.stepStartedAt ?? 0;
  const role: Role = {
    level: 1,
    faderMode: eitherFades(cueList.faderMode, undefined),
    colourMode: 'add',
    rank: priorityRank(cueList.priority),
    activatedAt: startedAt,
    raisedAt: 0,
  };
  const fade = moment.playbackState?.cueLists.get(cueList.id);
  looks.addMixed(stepPixels(state, fade, moment.time), cueList.name, role);
  const references = fadedPlaybackReferences(state, fade);
  followLooks(moment, looks, references, cueList.name, 1, startedAt, []);
}
