import { findPeaks } from '../domain/audio/peaks';
import { findSongBeats } from '../domain/audio/song-beats';
import type { SongAnswer, SongOrder } from '../domain/audio/song-messages';

addEventListener('message', ({ data: { channels, sampleRate, findsBeats } }: MessageEvent<SongOrder>) => {
  const [samples = new Float32Array(), ...others] = channels;
  for (const other of others) {
    for (let index = 0; index < samples.length; index += 1)
      samples[index] = (samples[index] ?? 0) + (other[index] ?? 0);
  }
  const tell = (answer: SongAnswer) => postMessage(answer);
  // The wave is there before the beats.
  tell({ peaks: findPeaks(samples, sampleRate) });
  if (findsBeats) tell({ beats: findSongBeats(samples, sampleRate) ?? null });
});
