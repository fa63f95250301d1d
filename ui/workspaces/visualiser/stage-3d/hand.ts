import { Vector2 } from 'three/webgpu';
import { releasePointerCaptureSafely, setPointerCaptureSafely, slipOf } from '../../../shared/page/pointer-capture';
import type { OrbitCamera } from './camera';

interface HandEvents {
  /** Places of the picture, -1..1 both ways. */
  press(place: Vector2, adds: boolean): void;
  frame(from: Vector2, to: Vector2, adds: boolean): void;
  /** The camera has another aim. */
  look(): void;
  /** It has it for good. */
  settle(): void;
}

interface Grip {
  kind: 'orbit' | 'pan' | 'frame';
  pointerId: number;
  from: Vector2;
  last: Vector2;
  adds: boolean;
  slip: number;
  hasMoved: boolean;
}

/**
 * Works on the picture with a mouse, fingers or keys. A press chooses, a drag turns the camera, with the right button it
 * moves it, and with Shift it draws a frame around lamps. Two fingers move and zoom.
 */
export class Hand {
  private readonly stop = new AbortController();
  private readonly fingers = new Map<number, Vector2>();
  private readonly frame = document.createElement('span');
  private grip?: Grip;

  constructor(
    private readonly area: HTMLElement,
    private readonly camera: OrbitCamera,
    private readonly events: HandEvents,
  ) {
    this.frame.className = 'stage-3d-frame';
    this.frame.hidden = true;
    area.append(this.frame);
    const { signal } = this.stop;
    area.addEventListener('pointerdown', this.down, { signal });
    area.addEventListener('pointermove', this.move, { signal });
    area.addEventListener('pointerup', this.up, { signal });
    area.addEventListener('pointercancel', this.cancel, { signal });
    area.addEventListener('wheel', this.wheel, { signal, passive: false });
    area.addEventListener('keydown', this.key, { signal });
    area.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
  }

  dispose(): void {
    this.stop.abort();
    this.frame.remove();
  }

  private readonly down = (event: PointerEvent) => {
    if (event.target instanceof Element && event.target.closest('[data-handle]')) return;
    const from = this.placeOf(event);
    this.area.focus({ preventScroll: true });
    setPointerCaptureSafely(this.area, event.pointerId);
    if (event.pointerType === 'touch') this.fingers.set(event.pointerId, from);
    if (this.fingers.size > 1) {
      this.letGo();
      return;
    }
    if (this.grip) return;
    this.grip = {
      kind: event.button !== 0 ? 'pan' : event.shiftKey ? 'frame' : 'orbit',
      pointerId: event.pointerId,
      from,
      last: from,
      adds: event.shiftKey || event.ctrlKey || event.metaKey,
      slip: slipOf(event.pointerType),
      hasMoved: false,
    };
  };

  private readonly move = (event: PointerEvent) => {
    const to = this.placeOf(event);
    if (this.fingers.size > 1) {
      this.spread(event.pointerId, to);
      return;
    }
    const { grip } = this;
    if (event.pointerId !== grip?.pointerId) return;
    grip.hasMoved ||= to.distanceTo(grip.from) >= grip.slip;
    if (!grip.hasMoved) return;
    const way = to
      .clone()
      .sub(grip.last)
      .divideScalar(this.area.clientHeight || 1);
    grip.last = to;
    if (grip.kind === 'frame') this.showFrame(grip.from, to);
    else if (grip.kind === 'pan') this.camera.pan(way.x, way.y);
    else this.camera.orbit(way.x, way.y);
    this.events.look();
  };

  private readonly up = (event: PointerEvent) => {
    const wasSpread = this.fingers.size > 1;
    this.fingers.delete(event.pointerId);
    releasePointerCaptureSafely(this.area, event.pointerId);
    if (wasSpread) this.events.settle();
    const { grip } = this;
    if (event.pointerId !== grip?.pointerId) return;
    this.letGo();
    const to = this.placeOf(event);
    if (!grip.hasMoved) {
      if (grip.kind !== 'pan') this.events.press(this.inPicture(to), grip.adds);
    } else if (grip.kind === 'frame') {
      this.events.frame(this.inPicture(grip.from), this.inPicture(to), event.ctrlKey || event.metaKey);
    } else {
      this.events.settle();
    }
  };

  private readonly cancel = (event: PointerEvent) => {
    this.fingers.delete(event.pointerId);
    if (event.pointerId === this.grip?.pointerId) this.letGo();
  };

  private readonly wheel = (event: WheelEvent) => {
    event.preventDefault();
    const pixels = event.deltaMode === 0 ? event.deltaY : event.deltaY * 40;
    this.camera.zoom(Math.exp(Math.max(-200, Math.min(200, pixels)) * 0.0015));
    this.events.look();
    this.events.settle();
  };

  private readonly key = (event: KeyboardEvent) => {
    if (event.target !== this.area || event.ctrlKey || event.metaKey || event.altKey) return;
    const way = ways[event.key];
    const zoom = zooms[event.key];
    if (event.key === 'Escape' && this.grip) this.letGo();
    else if (way && event.shiftKey) this.camera.pan(-way[0], -way[1]);
    else if (way) this.camera.orbit(way[0], way[1]);
    else if (zoom) this.camera.zoom(zoom);
    else return;
    event.preventDefault();
    event.stopPropagation();
    this.events.look();
    this.events.settle();
  };

  /** Two fingers hold two points of the stage. */
  private spread(pointerId: number, to: Vector2): void {
    const before = this.fingers.get(pointerId);
    const other = [...this.fingers].find(([id]) => id !== pointerId)?.[1];
    if (!before || !other) return;
    this.fingers.set(pointerId, to);
    const distance = (finger: Vector2) => Math.max(20, finger.distanceTo(other));
    const way = to
      .clone()
      .sub(before)
      .divideScalar(2 * (this.area.clientHeight || 1));
    this.camera.pan(way.x, way.y);
    this.camera.zoom(distance(before) / distance(to));
    this.events.look();
  }

  private letGo(): void {
    this.grip = undefined;
    this.frame.hidden = true;
  }

  private showFrame(from: Vector2, to: Vector2): void {
    this.frame.hidden = false;
    const { style } = this.frame;
    style.left = `${Math.min(from.x, to.x)}px`;
    style.top = `${Math.min(from.y, to.y)}px`;
    style.width = `${Math.abs(to.x - from.x)}px`;
    style.height = `${Math.abs(to.y - from.y)}px`;
  }

  private placeOf({ clientX, clientY }: PointerEvent): Vector2 {
    const { left, top } = this.area.getBoundingClientRect();
    return new Vector2(clientX - left, clientY - top);
  }

  private inPicture({ x, y }: Vector2): Vector2 {
    const { clientWidth, clientHeight } = this.area;
    return new Vector2((x / (clientWidth || 1)) * 2 - 1, 1 - (y / (clientHeight || 1)) * 2);
  }
}

const ways: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [0.03, 0],
  ArrowRight: [-0.03, 0],
  ArrowUp: [0, 0.03],
  ArrowDown: [0, -0.03],
};

const zooms: Readonly<Record<string, number>> = { '+': 0.9, '=': 0.9, '-': 1.1 };
