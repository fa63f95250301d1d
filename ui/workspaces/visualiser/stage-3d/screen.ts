import { findDrawingWay } from './capabilities';
import { StageRenderer } from './renderer';

interface ScreenEvents {
  /** A renderer is there, and knows nothing yet. It may not be the first. */
  begin(renderer: StageRenderer): void;
  /** It is gone; another one may come. */
  end(): void;
  /** No way of drawing is left. */
  fail(): void;
}

/** A graphics device that is lost again and again is none. */
const mostLosses = 3;

/** Keeps a renderer with its canvas in the area: when the graphics device is lost, a new one that draws the other way. */
export class Screen {
  private renderer?: StageRenderer;
  private canvas?: HTMLCanvasElement;
  private losses = 0;
  private isDisposed = false;

  constructor(
    private readonly area: HTMLElement,
    private readonly events: ScreenEvents,
    isCompatible: boolean,
  ) {
    void this.start(isCompatible);
  }

  dispose(): void {
    this.isDisposed = true;
    this.clear();
  }

  /** The canvas comes on the page with its first picture. */
  show(): void {
    if (this.canvas && !this.canvas.isConnected) this.area.prepend(this.canvas);
  }

  private async start(isCompatible: boolean): Promise<void> {
    const way = this.losses < mostLosses ? await findDrawingWay(isCompatible) : undefined;
    if (this.isDisposed) return;
    if (!way) {
      this.events.fail();
      return;
    }
    const canvas = document.createElement('canvas');
    canvas.className = 'stage-3d-picture';
    this.canvas = canvas;
    try {
      const renderer = await StageRenderer.create(canvas, way === 'webgl2', () => this.lose(canvas));
      if (this.isDisposed || canvas !== this.canvas) {
        renderer.dispose();
        return;
      }
      this.renderer = renderer;
      this.events.begin(renderer);
    } catch (error) {
      console.warn(`The stage can't be drawn with ${way}:`, error);
      this.lose(canvas);
    }
  }

  private lose(canvas: HTMLCanvasElement): void {
    // A renderer that is put away loses its device too.
    if (!this.isDisposed && canvas === this.canvas) this.restart();
  }

  private restart(): void {
    this.losses++;
    this.clear();
    void this.start(true);
  }

  private clear(): void {
    const { renderer } = this;
    this.renderer = undefined;
    if (renderer) {
      this.events.end();
      renderer.dispose();
    }
    this.canvas?.remove();
    this.canvas = undefined;
  }
}
