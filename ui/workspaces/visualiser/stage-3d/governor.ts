/** How much is left out so that the picture keeps moving. */
export interface Savings {
  /** Of the wanted resolution. */
  resolution: number;
  /** How many steps below the wanted quality. */
  quality: number;
}

/** Seconds for one picture. */
const slow = 0.028;
const smooth = 0.019;
/** Slower than this is no graphics card but a processor that does its work. */
const hopeless = 0.15;
const longestStill = 1.2;
/** Seconds of slow pictures until it gives way, and of smooth ones until it tries more again. */
const soon = 30 * slow;
const later = 10;
const latest = 320;

const noSavings: Savings = { resolution: 1, quality: 0 };

const steps: readonly Savings[] = [
  noSavings,
  { resolution: 0.75, quality: 0 },
  { resolution: 0.75, quality: 1 },
  { resolution: 0.56, quality: 1 },
  { resolution: 0.56, quality: 2 },
  { resolution: 0.42, quality: 2 },
  { resolution: 0.3, quality: 2 },
];

/**
 * Watches how long pictures take. No display says how much faster it could be, so more is tried now and then, and after
 * each vain try it waits twice as long.
 */
export class Governor {
  private step = 0;
  private slowSeconds = 0;
  private smoothSeconds = 0;
  private patience = later;

  get savings(): Savings {
    return steps[this.step] ?? noSavings;
  }

  /** Begins with as little as there is, where a processor does the work of a card. */
  startLow(): void {
    this.step = steps.length - 1;
  }

  /**
   * How much less is saved while nothing moves, going by how long the last picture took; nothing when it isn't worth it.
   * A small picture may have been drawn sharper than the savings say.
   */
  stillSavings(seconds: number, resolution = this.savings.resolution): Savings | undefined {
    const { quality } = this.savings;
    if (this.step === 0) return undefined;
    if ((seconds / resolution ** 2) * 1.6 ** quality < longestStill) return noSavings;
    const sharper = Math.min(1, resolution * Math.sqrt(longestStill / seconds));
    return sharper > resolution * 1.5 ? { resolution: sharper, quality } : undefined;
  }

  /** Takes how long the graphics card was busy with a picture. Answers whether the savings are others now. */
  note(seconds: number): boolean {
    this.slowSeconds = seconds > slow ? this.slowSeconds + seconds : 0;
    this.smoothSeconds = seconds < smooth ? this.smoothSeconds + seconds : 0;
    if (this.slowSeconds >= soon && this.step < steps.length - 1) {
      this.patience = Math.min(latest, this.patience * 2);
      return this.goTo(seconds > hopeless ? steps.length - 1 : this.step + 1);
    }
    return this.smoothSeconds >= this.patience && this.step > 0 && this.goTo(this.step - 1);
  }

  private goTo(step: number): true {
    this.step = step;
    this.slowSeconds = 0;
    this.smoothSeconds = 0;
    return true;
  }
}
