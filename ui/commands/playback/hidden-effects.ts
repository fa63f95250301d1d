/*
 * Warns when the dimmer effect of a look can hardly be seen because other light on its lamps is
 * brighter. The check works out the output as it would be without that effect, and compares it
 * lamp by lamp with half the level of the playback. The sentence is built only when the check
 * holds, and a gate keyed by the cue keeps it from coming again.
 */
import { resolveEffectTargets } from '../../../domain/effects/targets';
import { priorityRank } from '../../../domain/engine/attributes';
import { isDimming } from '../../../domain/engine/effect-outputs';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue } from '../../../domain/records/cues';
import type { Playback } from '../../../domain/records/playback';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { drivingSource } from '../programmer/driving-source';
import { expectedOutput } from '../programmer/held-levels';
import { findPlayback } from './levels';
import { sayOnce } from './say-once';
import { needsFadeToFader } from './thrown-lamps';

/**
 * The highest level wins: a chase over lamps that are lit already hardly shows, and looks like a fault. Says so once. False
 * when nothing was said.
 */
export function noteHiddenEffect(app: App, playbackId: string): boolean {
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(app.show.getState().show, playback);
  if (!cue) return false;
  return sayOnce(app, `hidden effect of ${cue.id}`, () => {
    if (!isEffectHidden(app, playback, cue)) return undefined;
    const look = describeLook(app.show.getState().show, playback, cue);
    const fade = needsFadeToFader(app, playback, cue) ? ', fader mode Fade To Fader' : '';
    return `Brighter light hides the effect of ${look}. Edit it: dimmer mode Replace (LTP)${fade}`;
  });
}

function isEffectHidden(app: App, playback: Playback, cue: Cue): boolean {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const level = playbackLevel(playback, levels);
  if (level === 0 || playback.colourMode === 'replace') return false;
  const dimming = cue.effects?.filter(isDimming) ?? [];
  const targets = new Set(dimming.flatMap((effect) => resolveEffectTargets(show, effect)));
  if (targets.size === 0) return false;

  // What has priority over it would also win over one that replaces.
  const playing = [
    ...show.playbacks.filter((each) => playbackLevel(each, levels) > 0),
    ...show.cueLists.filter(({ active }) => active),
  ];
  if (playing.some(({ priority }) => priorityRank(priority) > priorityRank(playback.priority))) return false;

  // Only the effects of this cue are emptied, in a copy. Its values stay, so its own steady light
  // can hide its chase as well.
  const cues = show.cues.map((each) => (each === cue ? { ...cue, effects: [] } : each));
  const below = expectedOutput(app, { ...show, cues });
  const hiding = [...targets].filter((id) => {
    // A target without a dimmer value of its own is judged by its base fixture.
    const lamp = below.value(id, 'dimmer') === undefined ? baseFixtureId(id) : id;
    // What the programmer drives does not count as hiding.
    const isHeld = drivingSource(show, below, lamp, 'dimmer')?.valueSource === 'Programmer';
    return !isHeld && (below.value(lamp, 'dimmer') ?? 0) > level / 2;
  });
  // More than half must be hidden: of four lamps, two are not enough and three are.
  return hiding.length > targets.size / 2;
}
