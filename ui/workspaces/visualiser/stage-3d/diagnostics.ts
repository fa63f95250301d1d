import { sharedOutputSnapshotStore } from '../../../../domain/engine/snapshot-store';

export interface Figures {
  way: string;
  quality: string;
  width: number;
  height: number;
  draws: number;
  triangles: number;
  lamps: number;
  beams: number;
  /** Bytes of all render targets, and of what went to the card for one picture. */
  targets: number;
  upload: number;
  /** Milliseconds. */
  values: number;
  cpu: number;
}

const often = 500;
const seldom = 5000;

/** What developers want to know of a view, over its picture. */
export class Diagnostics {
  private readonly text = document.createElement('pre');
  private pictures = 0;
  private since = 0;
  private counted = 0;
  private layers = 0;

  constructor(private readonly area: HTMLElement) {
    this.text.className = 'stage-3d-figures';
  }

  show(isShown: boolean): void {
    if (isShown) this.area.append(this.text);
    else this.text.remove();
  }

  /** Takes the figures of each picture; `now` in milliseconds. `countLayers` costs a picture of its own. */
  note(now: number, figures: () => Figures, countLayers: () => Promise<number>): void {
    if (!this.text.isConnected) return;
    if (now - this.counted > seldom) {
      this.counted = now;
      countLayers().then(
        (layers) => {
          this.layers = layers;
        },
        () => undefined,
      );
    }
    this.pictures++;
    if (now - this.since < often) return;
    const all = figures();
    this.text.dataset.figures = JSON.stringify({ ...all, layers: this.layers });
    const { calculationMs = 0, roundTripMs = 0 } = sharedOutputSnapshotStore.getSnapshot()?.snapshot.timing ?? {};
    const rate = (this.pictures * 1000) / (now - this.since);
    this.text.textContent = [
      `${all.way}, ${all.quality}, ${all.width} x ${all.height}`,
      `${rate.toFixed(0)} pictures/s, page ${all.cpu.toFixed(2)} ms, values ${all.values.toFixed(2)} ms`,
      `${all.lamps} lamps, ${all.beams} beams, ${all.draws} draws, ${all.triangles} triangles`,
      `${this.layers.toFixed(1)} beams behind a pixel`,
      `targets ${(all.targets / 1e6).toFixed(0)} MB, upload ${(all.upload / 1e3).toFixed(0)} KB`,
      `output ${calculationMs.toFixed(1)} ms, round trip ${roundTripMs.toFixed(1)} ms`,
    ].join('\n');
    this.pictures = 0;
    this.since = now;
  }
}
