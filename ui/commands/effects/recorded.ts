import { isEffectRunComplete } from '../../../domain/effects/run';
import { gatherPlaybackEffects } from '../../../domain/engine/gather/effect-runs';
import type { App } from '../../app/app';

/** Whether effects of cues or looks run. They have a tempo of their own, and end with what they belong to. */
export function runsRecordedEffects(app: App): boolean {
  const { show } = app.show.getState();
  const { live: programmer } = app.programmer.getState();
  const { levels: runtimeLevels } = app.playback.getState();
  const time = app.clock.now() / 1000;
  const runs = gatherPlaybackEffects({ show, programmer, programmerLive: false, runtimeLevels, time });
  return runs.some(({ effect }) => !isEffectRunComplete(effect, time));
}
