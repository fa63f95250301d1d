/** How loud an input is, 0 to 1, calm enough to look at: it rises faster than it falls. */
export class AudioLevel {
  level = 0;
  private sum = 0;
  private count = 0;

  /** The level changes with each block of so many samples. */
  constructor(private readonly blockLength: number) {}

  /** True when there is a new level. */
  push(samples: ArrayLike<number>): boolean {
    for (let index = 0; index < samples.length; index += 1) this.sum += (samples[index] ?? 0) ** 2;
    this.count += samples.length;
    if (this.count < this.blockLength) return false;
    const target = Math.min(1, Math.sqrt(this.sum / this.count) * 3.2);
    this.level += (target - this.level) * (target > this.level ? 0.5 : 0.12);
    this.sum = 0;
    this.count = 0;
    return true;
  }
}
