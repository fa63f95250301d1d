import { clampNumber } from '../../../domain/core/numbers';
import { addTap, tempoOfTaps } from '../../../domain/core/tap-tempo';
import type { App } from '../../app/app';
import { setPixelMapperTempo } from './layers';

/** One tap on each beat. Answers with the taps that count for the next one. */
export function tapPixelMapperTempo(app: App, taps: readonly number[]): number[] {
  const counted = addTap(taps, app.clock.monotonic());
  const tempo = tempoOfTaps(counted);
  if (tempo === undefined) app.status.say('Pixel mapper tempo: tap again');
  else {
    const bpm = clampNumber(tempo, 20, 300);
    // All taps of one go are one undo step.
    setPixelMapperTempo(app, bpm, { history: counted.length === 2 });
    app.status.say(`Pixel mapper tempo ${Math.round(bpm)} BPM`);
  }
  return counted;
}
