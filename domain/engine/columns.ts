// What all columns of values by target and attribute have in common.

/** The values of target n end at `ends[n]`. */
export function countByTarget(values: Readonly<Record<string, Readonly<Record<string, unknown>>>>): {
  targets: string[];
  ends: Uint32Array<ArrayBuffer>;
  count: number;
} {
  const targets = Object.keys(values);
  const ends = new Uint32Array(targets.length);
  let count = 0;
  for (const [place, targetId] of targets.entries()) {
    count += Object.keys(values[targetId] ?? {}).length;
    ends[place] = count;
  }
  return { targets, ends, count };
}

/** Numbers each distinct thing in the order in which it turns up. */
export class Numbering<T> {
  readonly list: T[] = [];
  private readonly places = new Map<string, number>();

  /** `text` tells things apart. */
  place(text: string, item: T): number {
    let place = this.places.get(text);
    if (place === undefined) {
      place = this.list.push(item) - 1;
      this.places.set(text, place);
    }
    return place;
  }
}
