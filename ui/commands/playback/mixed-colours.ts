import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { storedLevel } from '../../../domain/cues/stored-level';
import { firstTimecodeStepIndex } from '../../../domain/cues/transport';
import { mixColourValues } from '../../../domain/engine/attributes';
import { withEffectColours } from '../../../domain/engine/effect-outputs';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import {
  freeCueLists,
  isCueListPlayback,
  playbackCue,
  playbackCueList,
  playbackLevel,
} from '../../../domain/engine/playbacks';
import { trackedStepValues } from '../../../domain/engine/tracking';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import { describeLook } from '../../../domain/playback/contents';
import type { CueList, CueValues } from '../../../domain/records/cues';
import type { Playback } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, byId, targetAttribute } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';
import { drivingSource } from '../programmer/driving-source';
import { findPlayback } from './levels';
import { FOLLOWS_MS } from './say-more';

/**
 * Colours add up. That of a list which stands dark does so too, and nobody suspects it. While a song has not reached its first
 * cue, that one counts.
 */
export function describeMixedColour(app: App, cueList: CueList): string | undefined {
  const { active, id } = cueList;
  const { playbacks } = app.show.getState().show;
  const handle = playbacks.find((each) => each.assignedType === 'cue-list' && each.assignedId === id);
  if (!active && handle?.colourMode === 'replace') return undefined;
  const values = trackedStepValues(cueList, active ? currentStepIndex(cueList) : firstTimecodeStepIndex(cueList));
  return describeMix(app, 'Its colour', { id, values, active }, playingBeside(app, id));
}

const met = perApp(() => new Set<string>());
const pairOf = (one: string, other: string) => [one, other].sort().join(' ');

const waiting = perApp(() => new Set<string>());

/** Of cues that came on by themselves, with a song or after another cue: says so the first time that two lists meet. */
export function noteMixedCues(app: App, before: Show): void {
  const ids = waiting(app);
  const isWaiting = ids.size > 0;
  for (const { id, active, currentStepIndex: index } of app.show.getState().show.cueLists) {
    const last = byId(before.cueLists).get(id);
    if (active && !(last?.active && last.currentStepIndex === index)) ids.add(id);
  }
  if (isWaiting || ids.size === 0) return;
  const said = app.status.store.getState().text;
  app.clock.after(FOLLOWS_MS, () => {
    const lists = app.show.getState().show.cueLists.filter(({ id, active }) => active && ids.has(id));
    ids.clear();
    // What a hand has just been told goes first, and a mode needs its line.
    if (app.status.store.getState().text !== said || app.modes.getState().globalMode !== 'none') return;
    for (const cueList of lists) {
      const words = describeNewMix(app, cueList);
      if (words !== undefined) return app.status.say(words);
    }
  });
}

function describeNewMix(app: App, cueList: CueList): string | undefined {
  const { id, name } = cueList;
  const others = playingBeside(app, id).filter((other) => !met(app).has(pairOf(id, other.id)));
  if (others.length === 0) return undefined;
  const values = trackedStepValues(cueList, currentStepIndex(cueList));
  return describeMix(app, `The colour of ${name}`, { id, values, active: true }, others);
}

/** The same of a look on a fader that has come up. */
export function describeMixedLook(app: App, playbackId: string): string | undefined {
  const { show } = app.show.getState();
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(show, playback);
  if (!cue || playbackLevel(playback, app.playback.getState().levels) === 0) return undefined;
  const look = { id: playbackId, values: withEffectColours(show, cue), active: true };
  return describeMix(app, `The colour of ${describeLook(show, playback, cue)}`, look, playingBeside(app, playbackId));
}

/** Says so. False when nothing was said. */
export function noteMixedLook(app: App, playbackId: string): boolean {
  const words = describeMixedLook(app, playbackId);
  if (words !== undefined) app.status.say(words);
  return words !== undefined;
}

const lastMix = perApp(() => ({ words: '', ids: [] as string[] }));

/** A fader has come down, and its colour mixes with none. Where the status line still says so, that is over. */
export function endMixedColour(app: App, { id, assignedId = id }: Playback): void {
  const { words, ids } = lastMix(app);
  const isMeant = ids.includes(id) || ids.includes(assignedId);
  if (isMeant && app.status.store.getState().text.endsWith(words)) app.status.say('Ready');
}

interface Look {
  /** Of its list or its playback. */
  id: string;
  values: CueValues;
  /** The lamps show it already. */
  active: boolean;
}

function describeMix(
  app: App,
  subject: string,
  { id: ownId, values, active }: Look,
  others: readonly Other[],
): string | undefined {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const levelIn = (look: CueValues, id: string) => {
    const lamp = baseFixtureId(id);
    if (!look[id] && !look[lamp]) return 0;
    const hasDimmer = [id, lamp].some((each) => (targetAttribute(show, each, 'dimmer')?.channel ?? 0) > 0);
    return storedLevel(look, id) ?? (hasDimmer ? 0 : 100);
  };
  const mixed = Object.entries(values).flatMap(([id, inner]) =>
    Object.entries(inner).flatMap(([key, stored]) => {
      if (!isColourMixKey(key) || !others.some((other) => other.values[id]?.[key])) return [];
      if (levelIn(values, id) === 0) return [];
      const source = drivingSource(show, output, id, key)?.source ?? '';
      if (active && !source.includes(' + ')) return [];
      return [{ id, key, source: ` + ${source} + `, own: resolvePaletteValue(show, id, key, stored) }];
    }),
  );
  if (mixed.length === 0) return undefined;
  /** How much of the other look's colours is seen, on all lamps together. */
  const shareOf = (other: Other) =>
    mixed.reduce((sum, { id, key, source, own }) => {
      const stored = other.values[id]?.[key];
      if (!stored || !source.includes(` + ${other.source}`)) return sum;
      const change = Math.abs(mixColourValues(key, own, resolvePaletteValue(show, id, key, stored)) - own);
      return change > 1 ? sum + change : sum;
    }, 0);
  const [found] = others
    .map((other) => ({ ...other, share: shareOf(other) }))
    .filter(({ share }) => share > 0)
    .toSorted((a, b) => b.share - a.share);
  if (!found) return undefined;
  // Where it lights something of its own, that would go out.
  const isNeeded = Object.keys(found.values).some((id) => levelIn(found.values, id) > levelIn(values, id));
  const remedy = isNeeded ? howToShowAlone(show, ownId) : found.remedy;
  const words = [`${subject} mixes with that of ${found.name}`, remedy].filter(Boolean).join(': ');
  Object.assign(lastMix(app), { words, ids: [ownId, found.id] });
  met(app).add(pairOf(ownId, found.id));
  return words;
}

/** For a list that stays among others: on its playback it can replace their colours. */
function howToShowAlone({ cueLists, playbacks }: Show, cueListId: string): string | undefined {
  const cueList = byId(cueLists).get(cueListId);
  if (!cueList || cueList.showCueDirectOutput) return undefined;
  const handle = playbacks.find((each) => isCueListPlayback(each) && each.assignedId === cueListId);
  if (!handle) return 'on a playback with Replace (LTP) it shows alone';
  return handle.colourMode === 'replace'
    ? undefined
    : `edit playback ${handle.handleNumber}, Replace (LTP) shows it alone`;
}

interface Other {
  /** Of its list or its playback. */
  id: string;
  name: string;
  remedy: string;
  /** How a channel that it drives names it. */
  source: string;
  values: CueValues;
}

function playingBeside(app: App, ownId: string): Other[] {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const ofList = (list: CueList, label: string): Other[] => {
    if (!list.active || list.id === ownId) return [];
    const values = trackedStepValues(list, currentStepIndex(list));
    return [{ id: list.id, name: list.name, remedy: 'release that', source: `${label}: `, values }];
  };
  return [
    ...freeCueLists(show).flatMap((list) => ofList(list, list.name)),
    ...show.playbacks.flatMap((playback) => {
      if (playback.id === ownId || playbackLevel(playback, levels) === 0) return [];
      const list = playbackCueList(show, playback);
      if (list) return ofList(list, playback.label || list.name);
      const cue = playbackCue(show, playback);
      if (!cue) return [];
      const name = describeLook(show, playback, cue);
      const source = `${playback.label || cue.name} + `;
      return [{ id: playback.id, name, remedy: 'pull its fader down', source, values: cue.values }];
    }),
  ];
}
