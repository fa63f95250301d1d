import { resolveEffectTargets } from '../../../domain/effects/targets';
import { priorityRank } from '../../../domain/engine/attributes';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { drivingSource } from '../programmer/driving-source';
import { expectedOutput } from '../programmer/held-levels';
import { drivenBy } from '../programmer/record/notes';
import { findPlayback } from './levels';

/** The cues of which it has been said. */
const told = perApp(() => new Set<string>());

/** The highest level wins: a chase over lamps that are lit already hardly shows, and looks like a fault. Says so once. */
export function noteHiddenEffect(app: App, playbackId: string): void {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(show, playback);
  if (!cue || playback.colourMode === 'replace' || told(app).has(cue.id)) return;
  const level = playbackLevel(playback, levels);
  const dimming = cue.effects?.filter((effect) => drivenBy(effect).includes('dimmer')) ?? [];
  const targets = new Set(dimming.flatMap((effect) => resolveEffectTargets(show, effect)));
  if (level === 0 || targets.size === 0) return;

  // What has priority over it would also win over one that replaces.
  const playing = [
    ...show.playbacks.filter((each) => playbackLevel(each, levels) > 0),
    ...show.cueLists.filter(({ active }) => active),
  ];
  if (playing.some(({ priority }) => priorityRank(priority) > priorityRank(playback.priority))) return;

  const cues = show.cues.map((each) => (each === cue ? { ...cue, effects: [] } : each));
  const below = expectedOutput(app, { ...show, cues });
  const hiding = [...targets].filter((id) => {
    const lamp = below.value(id, 'dimmer') === undefined ? baseFixtureId(id) : id;
    const isHeld = drivingSource(show, below, lamp, 'dimmer')?.valueSource === 'Programmer';
    return !isHeld && (below.value(lamp, 'dimmer') ?? 0) > level / 2;
  });
  if (hiding.length <= targets.size / 2) return;
  told(app).add(cue.id);
  app.status.say(`Brighter light hides the effect of ${playback.label}. Edit it: dimmer mode Replace (LTP)`);
}
