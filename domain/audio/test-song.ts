/** For tests and measurements: clicks at a tempo, the third of each bar with a drum below it. */
export function makeSong(bpm: number, seconds: number, sampleRate: number): Float32Array {
  const samples = new Float32Array(seconds * sampleRate);
  const length = (60 / bpm) * sampleRate;
  const wave = (index: number, frequency: number) => Math.sin((index / sampleRate) * 2 * Math.PI * frequency);
  for (let beat = 0; beat * length < samples.length; beat += 1) {
    const start = Math.round(beat * length);
    for (let index = 0; index < sampleRate / 20 && start + index < samples.length; index += 1) {
      const drum = beat % 4 === 2 ? wave(index, 80) : 0;
      const click = index < sampleRate / 100 ? wave(index, 2000) : 0;
      samples[start + index] = (1 - (index / sampleRate) * 20) * (0.4 * click + 0.5 * drum);
    }
  }
  return samples;
}
