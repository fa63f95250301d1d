import { lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';

/** How fast a part of a lamp gets from one place to another, a second and a second squared. */
interface Motor {
  column: number;
  fastest: number;
  acceleration: number;
}

const motors: readonly Motor[] = [
  { column: V.pan, fastest: 4.2, acceleration: 18 },
  { column: V.tilt, fastest: 3.8, acceleration: 18 },
  { column: V.zoom, fastest: 90, acceleration: 500 },
];

/** Heads need time for their way. The values of a lamp say where it is told to be; this is where it is. */
export class LampMotion {
  private readonly speeds: Float32Array;
  private readonly moving = new Set<number>();

  constructor(
    /** Row by row, as the values that are shown. */
    private readonly shown: Float32Array,
    private readonly wanted: Float32Array,
  ) {
    this.speeds = new Float32Array((shown.length / lampValueCount) * motors.length);
  }

  /** A lamp was told something else. */
  start(row: number): void {
    this.moving.add(row);
  }

  get isMoving(): boolean {
    return this.moving.size > 0;
  }

  move(seconds: number): void {
    for (const row of this.moving) {
      let isThere = true;
      for (let index = 0; index < motors.length; index++) {
        const motor = motors[index];
        if (motor && !this.step(row, index, motor, seconds)) isThere = false;
      }
      if (isThere) this.moving.delete(row);
    }
  }

  /** Answers whether it has arrived and stands. */
  private step(row: number, index: number, { column, fastest, acceleration }: Motor, seconds: number): boolean {
    const place = row * lampValueCount + column;
    const at = row * motors.length + index;
    const from = this.shown[place] ?? 0;
    const way = (this.wanted[place] ?? 0) - from;
    const speed = this.speeds[at] ?? 0;
    // As fast as it may be and still stop in time.
    const best = Math.sign(way) * Math.min(fastest, Math.sqrt(2 * acceleration * Math.abs(way)));
    const change = acceleration * seconds;
    const next = speed + Math.max(-change, Math.min(change, best - speed));
    const step = next * seconds;
    const arrives = Math.abs(step) >= Math.abs(way) && step * way >= 0;
    this.shown[place] = arrives ? from + way : from + step;
    // Whoever follows a target that goes on keeps its speed.
    this.speeds[at] = arrives && seconds > 0 ? way / seconds : next;
    return way === 0;
  }
}
