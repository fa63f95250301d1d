import { type Arrangement, labelOf, type PlayedLayer, takesPart } from './arrangement';
import { type LabelTable, nobody } from './labels';
import { filter, gobo, intensity, type Plan } from './plan';
import { sheetIndex } from './sheet';

/** How an entry joins its list. */
export const replaces = 1;
export const fadesToFader = 2;

/** What an effect or a pixel brings to a merge. */
export interface MergeEntry {
  value: number;
  level: number;
  /** For intensity: how far the effect has faded in. */
  blend: number;
  /** Counts instead of the level for light that comes from colour alone. */
  dimmerLevel: number;
  /** `replaces` and `fadesToFader`. */
  kind: number;
  label: number;
  /** Where a fade-to-fader crossfade starts; NaN for what lies below. */
  fadeFrom: number;
  rank: number;
  activatedAt: number;
}

const initialRoom = 256;

/**
 * What the intensities and colours were merged from, for the slots where effects and pixels join in. Each list is built
 * from the layers when it is first needed, and all are emptied for the next frame.
 */
export class MergeLists {
  private readonly head: Int32Array;
  private used: number[] = [];
  /** Entry 0 stands for the end of a list. */
  private count = 1;
  private next = new Int32Array(initialRoom);
  private value = new Float64Array(initialRoom);
  private level = new Float64Array(initialRoom);
  private blend = new Float64Array(initialRoom);
  private dimmerLevel = new Float64Array(initialRoom);
  private kind = new Uint8Array(initialRoom);
  private label = new Int32Array(initialRoom);
  private fadeFrom = new Float64Array(initialRoom);
  private rank = new Uint8Array(initialRoom);
  private activatedAt = new Float64Array(initialRoom);
  private stack: readonly PlayedLayer[] = [];
  private floor?: Uint8Array;

  constructor(private readonly plan: Plan) {
    this.head = new Int32Array(plan.size);
  }

  start(stack: readonly PlayedLayer[], { floor }: Arrangement): void {
    for (const slot of this.used) this.head[slot] = 0;
    this.used = [];
    this.count = 1;
    this.stack = stack;
    this.floor = floor;
  }

  /** True when the slot's list was needed in this frame and holds something. */
  isOpen(slot: number): boolean {
    return (this.head[slot] as number) > 0;
  }

  /** Joins the list of a slot. For a cell without one of its own, `inherits` starts it from its fixture's. */
  add(slot: number, entry: MergeEntry, inherits: boolean): void {
    this.open(slot, inherits);
    this.insert(slot, this.write(entry));
  }

  private open(slot: number, inherits: boolean): void {
    if (this.head[slot] !== 0) return;
    this.head[slot] = -1;
    this.used.push(slot);
    for (const layer of this.stack) this.addLayer(slot, layer);
    const parent = this.plan.parent[slot] as number;
    if (!inherits || parent < 0 || this.isOpen(slot)) return;
    this.open(parent, false);
    for (let entry = this.head[parent] as number; entry > 0; entry = this.next[entry] as number) {
      this.insert(slot, this.copy(entry));
    }
  }

  private addLayer(slot: number, layer: PlayedLayer): void {
    const { sheet, progress, level, rank, activatedAt } = layer;
    const place = sheetIndex(sheet, this.plan)[slot] as number;
    if (place < 0 || !takesPart(this.plan, this.floor, layer, place)) return;
    const flag = this.plan.flags[slot] as number;
    const done = progress[sheet.timing[place] as number] as number;
    const from = sheet.from[place] as number;
    const to = sheet.to[place] as number;
    const snaps = layer.fadesToFader && flag & gobo;
    const isIntensity = (flag & intensity) !== 0;
    const entry = this.write({
      value: snaps ? (done > 0 ? to : from) : from + (to - from) * done,
      level,
      blend: 1,
      dimmerLevel: level,
      kind: (layer.replaces && !isIntensity ? replaces : 0) | (layer.fadesToFader ? fadesToFader : 0),
      label: labelOf(layer, place),
      fadeFrom: layer.fadesToFader && layer.fadeFrom ? (layer.fadeFrom[slot] as number) : Number.NaN,
      rank,
      activatedAt,
    });
    this.insert(slot, entry);
  }

  private write(entry: MergeEntry): number {
    if (this.count === this.next.length) this.grow();
    const place = this.count++;
    this.value[place] = entry.value;
    this.level[place] = entry.level;
    this.blend[place] = entry.blend;
    this.dimmerLevel[place] = entry.dimmerLevel;
    this.kind[place] = entry.kind;
    this.label[place] = entry.label;
    this.fadeFrom[place] = entry.fadeFrom;
    this.rank[place] = entry.rank;
    this.activatedAt[place] = entry.activatedAt;
    return place;
  }

  private copy(from: number): number {
    return this.write({
      value: this.value[from] as number,
      level: this.level[from] as number,
      blend: this.blend[from] as number,
      dimmerLevel: this.dimmerLevel[from] as number,
      kind: this.kind[from] as number,
      label: this.label[from] as number,
      fadeFrom: this.fadeFrom[from] as number,
      rank: this.rank[from] as number,
      activatedAt: this.activatedAt[from] as number,
    });
  }

  private grow(): void {
    const twice = <T extends Int32Array | Float64Array | Uint8Array>(column: T): T => {
      const grown = new (column.constructor as new (length: number) => T)(column.length * 2);
      grown.set(column);
      return grown;
    };
    this.next = twice(this.next);
    this.value = twice(this.value);
    this.level = twice(this.level);
    this.blend = twice(this.blend);
    this.dimmerLevel = twice(this.dimmerLevel);
    this.kind = twice(this.kind);
    this.label = twice(this.label);
    this.fadeFrom = twice(this.fadeFrom);
    this.rank = twice(this.rank);
    this.activatedAt = twice(this.activatedAt);
  }

  /** By rank, then activation; behind its equals. */
  private insert(slot: number, entry: number): void {
    const rank = this.rank[entry] as number;
    const activatedAt = this.activatedAt[entry] as number;
    let before = 0;
    let at = Math.max(0, this.head[slot] as number);
    while (at > 0) {
      const other = this.rank[at] as number;
      if (other > rank || (other === rank && (this.activatedAt[at] as number) > activatedAt)) break;
      before = at;
      at = this.next[at] as number;
    }
    this.next[entry] = at;
    if (before > 0) this.next[before] = entry;
    else this.head[slot] = entry;
  }

  /** Merges the list of an intensity. */
  mergeIntensity(slot: number, value: Float64Array, source: Int32Array): void {
    let running = 0;
    let winner = nobody;
    for (let entry = this.head[slot] as number; entry > 0; entry = this.next[entry] as number) {
      const shown = (this.value[entry] as number) * (this.level[entry] as number);
      const blend = this.blend[entry] as number;
      if ((this.kind[entry] as number) & replaces) running += (shown - running) * blend;
      else if (shown * blend >= running) running = shown * blend;
      else continue;
      winner = this.label[entry] as number;
    }
    value[slot] = limit(running);
    source[slot] = winner;
  }

  mergeColour(slot: number, value: Float64Array, source: Int32Array, labels: LabelTable): void {
    const filters = (this.plan.flags[slot] as number) & filter;
    let mix = Number.NaN;
    let label = nobody;
    for (let entry = this.head[slot] as number; entry > 0; entry = this.next[entry] as number) {
      const kind = this.kind[entry] as number;
      const goal = this.value[entry] as number;
      let shown = goal;
      if (kind & fadesToFader) {
        const captured = this.fadeFrom[entry] as number;
        const below = Number.isNaN(mix) ? (this.plan.start[slot] as number) : mix;
        const start = Number.isNaN(captured) ? below : captured;
        shown = start + (goal - start) * (this.level[entry] as number);
      }
      const own = this.label[entry] as number;
      if (Number.isNaN(mix) || kind & replaces) {
        mix = shown;
        label = own;
      } else {
        mix = filters ? Math.min(mix, shown) : Math.max(mix, shown);
        label = labels.join(label, own);
      }
    }
    value[slot] = limit(mix);
    source[slot] = label;
  }

  /** The highest level of the layers that give a slot; 1 when none does. */
  layerLevel(slot: number): number {
    const levels = this.stack
      .filter((layer) => {
        const place = sheetIndex(layer.sheet, this.plan)[slot] as number;
        return place >= 0 && takesPart(this.plan, this.floor, layer, place);
      })
      .map(({ level }) => level);
    return levels.length > 0 ? Math.max(...levels) : 1;
  }

  /** The level at which colours alone open a virtual dimmer. */
  highestLevel(slot: number): number {
    let highest = 0;
    for (let entry = this.head[slot] as number; entry > 0; entry = this.next[entry] as number) {
      highest = Math.max(highest, this.dimmerLevel[entry] as number);
    }
    return highest;
  }
}

/** 0..100; NaN counts as 0. */
export function limit(value: number): number {
  return value > 0 ? Math.min(value, 100) : 0;
}
