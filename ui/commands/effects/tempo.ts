import { clampNumber } from '../../../domain/core/numbers';
import { addTap, tempoOfTaps } from '../../../domain/core/tap-tempo';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShow } from '../../app/show-changes';

const tapsOf = perApp(() => ({ taps: [] as number[] }));

/** One tap on each beat: all effects follow the tempo from then on. */
export function tapGlobalEffectTempo(app: App): void {
  const state = tapsOf(app);
  state.taps = addTap(state.taps, app.clock.monotonic());
  const tempo = tempoOfTaps(state.taps);
  if (tempo === undefined) {
    app.status.say('Global effect tempo: tap again');
    return;
  }
  const bpm = clampNumber(tempo, 1, 400);
  app.timing.setState({ effectBpm: bpm });
  updateShow(
    app,
    ({ effects }) => {
      for (const effect of effects) Object.assign(effect, { bpm, syncMode: 'tapTempo' });
    },
    'Tap effect tempo',
  );
  app.status.say(`Global effect tempo ${Math.round(bpm)} BPM`);
}
