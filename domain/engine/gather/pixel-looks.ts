import { activeCueListState, type CueListStepState, timecodeAlignedStart } from '../../cues/cue-timing';
import type { ColourMode, CueList, FaderMode, PlaybackReference } from '../../cues/records';
import type { PixelMapperSnapshot } from '../../pixel-mapper/records';
import type { Playback } from '../../playback/records';
import { showIndex } from '../../show/show-index';
import { priorityRank, programmerRank } from '../attributes';
import { isReleasing, releaseRemainder, stepArrival } from '../cue-list-fades';
import { eitherFades, playbackCue, playbackLevel } from '../playbacks';
import type { ShownPixels } from '../records';
import { trackedPixelMapperLook } from '../tracking';
import { freeCueLists, type Moment, playbackCueListState } from './moment';
import { fadedPlaybackReferences, followReferences } from './references';

/** Less of a pattern can't be seen. */
const leastLevel = 0.002;

/** One pattern on the pixel mapper's canvas, and how its colours take part. */
export interface PixelLook {
  snapshot: PixelMapperSnapshot;
  /** Seconds on the pattern's own clock. */
  layerTime: number;
  source: string;
  valueSource: string;
  /** 0..1. */
  level: number;
  faderMode: FaderMode;
  colourMode: ColourMode;
  rank: number;
  /** Milliseconds. */
  activatedAt: number;
  opacity: number;
  /** Patterns on the same canvas that it comes out of. */
  mixedWith?: readonly MixedPattern[];
  /** It goes out, and dims nothing that others give. */
  leaving?: boolean;
}

export interface MixedPattern extends Pick<PixelLook, 'snapshot' | 'layerTime'> {
  /** How much of the colour is its own, 0..1. */
  share: number;
}

type Role = Omit<PixelLook, 'snapshot' | 'layerTime' | 'source' | 'valueSource' | 'opacity'>;

/** Every pattern that is up now, in the order in which they are laid over one another. */
export function gatherPixelLooks<Values>(moment: Moment<Values>): PixelLook[] {
  const looks = new Looks(moment.time);
  const playing = playingHandles(moment);
  const byPriority = playing.toSorted((a, b) => a.role.rank - b.role.rank || a.role.activatedAt - b.role.activatedAt);
  for (const { playback, role } of byPriority) addPalette(moment, looks, playback, role);
  for (const handle of playing) addContents(moment, looks, handle);
  for (const handle of playing) addReferences(moment, looks, handle);
  for (const cueList of freeCueLists(moment.show)) addFreeCueList(moment, looks, cueList);
  for (const cueList of moment.show.cueLists) if (isReleasing(cueList)) addRelease(moment, looks, cueList);
  const live = moment.show.pixelMapper;
  if (moment.programmerLive && live?.enabled) {
    looks.list.push({
      snapshot: live,
      layerTime: moment.time,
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
  add(snapshot: PixelMapperSnapshot, name: string, startedAt: number, role: Role, more?: Partial<PixelLook>): void {
    const labels = { source: `Pixel Mapper: ${name}`, valueSource: name };
    this.list.push({ snapshot, layerTime: this.time - startedAt, ...labels, opacity: 1, ...role, ...more });
  }

  /** Lets patterns that have been up go out. */
  leave(pixels: readonly ShownPixels[], name: string, role: Role): void {
    for (const { snapshot, startedAt, level } of pixels) {
      const falling: Role = { ...role, level: role.level * level, faderMode: 'normal', colourMode: 'add' };
      this.add(snapshot, name, startedAt, falling, { leaving: true });
    }
  }
}

/** What is left of patterns that go out. */
function lower(pixels: readonly ShownPixels[], remainder: number): ShownPixels[] {
  return pixels.map((each) => ({ ...each, level: each.level * remainder })).filter(({ level }) => level > leastLevel);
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
  const cue = playbackCue(moment.show, playback);
  if (cue) {
    if (cue.pixelMapper) looks.add(cue.pixelMapper, playback.label, playback.activatedAt / 1000, role);
    return;
  }
  const state = playbackCueListState(moment.show, playback, percent, moment.time);
  if (!state) return;
  const faderMode = eitherFades(playback.faderMode, state.cueList.faderMode);
  const name = playback.label || state.cueList.name;
  addStepLook(moment, looks, state, name, { ...role, faderMode }, playback.activatedAt);
}

/**
 * The pattern of the present step comes in with it, out of the one before; one that tracks on from an earlier step stays
 * at full.
 */
function addStepLook<Values>(
  { time, playbackState }: Moment<Values>,
  looks: Looks,
  state: CueListStepState,
  name: string,
  role: Role,
  activatedAt: number,
): void {
  const { cueList, stepIndex } = state;
  const fade = playbackState?.cueLists.get(cueList.id);
  const arrived = stepArrival(state, fade);
  const tracked = trackedPixelMapperLook(cueList, stepIndex);
  const before = fade?.startPixels ?? [];
  const others = lower(
    before.filter(({ snapshot }) => snapshot !== tracked?.pixelMapper),
    1 - arrived,
  );
  if (!tracked) {
    looks.leave(others, name, role);
    if (fade) fade.shownPixels = others;
    return;
  }
  const { pixelMapper: snapshot, originStepIndex } = tracked;
  const isCurrent = originStepIndex === stepIndex;
  const fallback = isCurrent ? (cueList.stepStartedAt ?? activatedAt) : activatedAt;
  const { startedAt } = timecodeAlignedStart(cueList, originStepIndex, time, fallback / 1000);
  const there = before.find((each) => each.snapshot === snapshot)?.level ?? 0;
  const level = isCurrent ? there + (1 - there) * arrived : 1;
  const mixed = others.filter((each) => each.snapshot.layoutId === snapshot.layoutId);
  looks.leave(
    others.filter((each) => !mixed.includes(each)),
    name,
    role,
  );
  const whole = mixed.reduce((sum, each) => sum + each.level, level);
  const mixedWith = mixed.map((each) => ({
    snapshot: each.snapshot,
    layerTime: time - each.startedAt,
    share: each.level / whole,
  }));
  const summed = { ...role, level: role.level * Math.min(1, whole) };
  looks.add(snapshot, name, startedAt, summed, mixed.length > 0 ? { mixedWith } : undefined);
  if (fade) fade.shownPixels = [...others, { snapshot, startedAt, level }];
}

/** A released list takes its patterns along, or its lamps would open in white until their dimmers are down. */
function addRelease<Values>({ time, playbackState }: Moment<Values>, looks: Looks, cueList: CueList): void {
  const fade = playbackState?.cueLists.get(cueList.id);
  if (!fade) return;
  const role: Role = {
    level: fade.start?.level ?? 1,
    faderMode: 'normal',
    colourMode: 'add',
    rank: priorityRank(cueList.priority),
    activatedAt: cueList.releaseState?.startedAt ?? 0,
  };
  fade.shownPixels = lower(fade.startPixels, releaseRemainder(cueList, time));
  looks.leave(fade.shownPixels, cueList.name, role);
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
  };
  addStepLook(moment, looks, state, cueList.name, role, 0);
  const references = fadedPlaybackReferences(state, moment.playbackState?.cueLists.get(cueList.id));
  followLooks(moment, looks, references, cueList.name, 1, startedAt, []);
}
