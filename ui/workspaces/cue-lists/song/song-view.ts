import { clampNumber } from '../../../../domain/core/numbers';
import { cssVariables } from '../../../shared';

/** Seconds: nobody needs to see less at once. */
const SHORTEST = 4;
/** What is in sight when a song is opened. */
const FIRST_SPAN = 120;

/**
 * Which part of a song is in sight. The wave and all that stands on it scroll as one wide element, outside React; whoever draws
 * something of its own for the part in sight is told.
 */
export class SongView {
  private readonly listeners = new Set<() => void>();
  private readonly observer: ResizeObserver;
  private zoom = 1;

  constructor(
    private readonly region: HTMLElement,
    /** Seconds. */
    readonly length: number,
  ) {
    this.observer = new ResizeObserver(this.tell);
    this.observer.observe(region);
    region.addEventListener('scroll', this.tell, { passive: true });
    region.addEventListener('wheel', this.turn, { passive: false });
    this.show(0, FIRST_SPAN);
  }

  close(): void {
    this.observer.disconnect();
    this.region.removeEventListener('scroll', this.tell);
    this.region.removeEventListener('wheel', this.turn);
  }

  get from(): number {
    return (this.region.scrollLeft / this.width) * this.length;
  }

  get span(): number {
    return this.length / this.zoom;
  }

  /** Pixels of the whole song. */
  private get width(): number {
    return Math.max(1, this.region.clientWidth * this.zoom);
  }

  timeAt(clientX: number): number {
    const { left } = this.region.getBoundingClientRect();
    return clampNumber(((clientX - left + this.region.scrollLeft) / this.width) * this.length, 0, this.length);
  }

  secondsOf(pixels: number): number {
    return (pixels / this.width) * this.length;
  }

  contains({ clientX, clientY }: { clientX: number; clientY: number }): boolean {
    const { left, right, top, bottom } = this.region.getBoundingClientRect();
    return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  }

  show(from: number, span = this.span): void {
    const shown = clampNumber(span, Math.min(SHORTEST, this.length), this.length);
    this.zoom = this.length / shown;
    this.region.style.setProperty('--zoom', String(this.zoom));
    this.region.scrollLeft = (clampNumber(from, 0, this.length - shown) / this.length) * this.width;
    this.tell();
  }

  /** Around the middle of what is in sight, or around another time. */
  zoomBy(factor: number, around = this.from + this.span / 2): void {
    const share = (around - this.from) / this.span;
    const span = clampNumber(this.span * factor, Math.min(SHORTEST, this.length), this.length);
    this.show(around - span * share, span);
  }

  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  private readonly tell = () => {
    for (const listener of this.listeners) listener();
  };

  /** The wheel goes along the song; with Ctrl, as two fingers on a touch pad, it zooms. */
  private readonly turn = (event: WheelEvent) => {
    const { ctrlKey, shiftKey, deltaX, deltaY } = event;
    if (!ctrlKey && (shiftKey || Math.abs(deltaX) > Math.abs(deltaY))) return;
    event.preventDefault();
    if (ctrlKey) this.zoomBy(1.0015 ** deltaY, this.timeAt(event.clientX));
    else this.region.scrollLeft += deltaY;
  };
}

/** Where something stands on the whole song. */
export const placeOnSong = (start: number, end: number, length: number) =>
  cssVariables({ start: `${(start / length) * 100}%`, length: `${((end - start) / length) * 100}%` });
