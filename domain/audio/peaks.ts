export const PEAKS_PER_SECOND = 100;

/** How loud a song is in each hundredth of a second, 0 to 255; its loudest moment has 255. */
export function findPeaks(samples: Float32Array, sampleRate: number): Uint8Array<ArrayBuffer> {
  const length = sampleRate / PEAKS_PER_SECOND;
  const peaks = new Float32Array(Math.ceil(samples.length / length));
  for (let index = 0; index < samples.length; index += 1) {
    const place = Math.floor(index / length);
    const level = Math.abs(samples[index] ?? 0);
    if (level > (peaks[place] ?? 0)) peaks[place] = level;
  }
  const loudest = peaks.reduce((most, peak) => Math.max(most, peak), 0);
  return Uint8Array.from(peaks, (peak) => (loudest > 0 ? Math.round((peak / loudest) * 255) : 0));
}
