/** The words that tell who drives a value. */
export interface Label {
  source: string;
  valueSource?: string;
  valueGenerator?: string;
}

/** Nobody drives it. */
export const nobody = 0;
/** It stays where its last source left it. Whatever is above this is driven. */
export const held = 1;
/** Set where a cell shows the value of its whole fixture. */
export const inherited = 1 << 30;

/** Effects of playbacks leave a located attribute alone. */
const isLocated = 1;
const isPixel = 2;

export const firstLabels: readonly Label[] = [{ source: '' }, { source: 'LTP hold' }];

/** Numbers the labels, so that in the engine a label is a number like any other. */
export class LabelTable {
  readonly rows: Label[] = [...firstLabels];
  private readonly traits: number[] = [0, 0];
  private readonly numbers = new Map<string, number>();
  private readonly joined = new Map<number, number>();
  private lastPair = -1;
  private lastJoined = nobody;

  number(source: string, valueSource?: string, valueGenerator?: string): number {
    const text = `${source}\n${valueSource}\n${valueGenerator}`;
    let number = this.numbers.get(text);
    if (number === undefined) {
      number = this.rows.push({ source, valueSource, valueGenerator }) - 1;
      this.numbers.set(text, number);
      this.traits.push(
        (source === 'Programmer (locate)' ? isLocated : 0) | (valueGenerator === 'Pixel Mapper' ? isPixel : 0),
      );
    }
    return number;
  }

  /** A mix of colours carries the names of all that are in it. */
  join(below: number, above: number): number {
    // Neighbours mostly have the same ones.
    const pair = below * 0x100000 + above;
    if (pair === this.lastPair) return this.lastJoined;
    let number = this.joined.get(pair);
    if (number === undefined) {
      const first = this.rows[below] as Label;
      const second = this.rows[above] as Label;
      number = this.number(`${first.source} + ${second.source}`, second.valueSource, second.valueGenerator);
      this.joined.set(pair, number);
    }
    this.lastPair = pair;
    this.lastJoined = number;
    return number;
  }

  isPixel(label: number): boolean {
    return ((this.traits[label & ~inherited] as number) & isPixel) !== 0;
  }

  isLocated(label: number): boolean {
    return ((this.traits[label & ~inherited] as number) & isLocated) !== 0;
  }
}
