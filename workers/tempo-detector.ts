import { findBeats, type TempoAnswer, type TempoOrder } from '../domain/audio/tempo';

addEventListener('message', ({ data: { id, samples, sampleRate } }: MessageEvent<TempoOrder>) => {
  const answer: TempoAnswer = { id, found: findBeats(samples, sampleRate) };
  postMessage(answer);
});
