import { type Box3, MathUtils, PerspectiveCamera, Vector3 } from 'three/webgpu';
import { roundToThousandth } from '../../../../domain/core/numbers';
import type { StageCamera, StageViewName } from './state';

/** Where the camera stands, seen from what it looks at. Angles are radians, the height is what it sees there in metres. */
interface Stand {
  target: Vector3;
  /** 0 looks from where Z grows: from the audience, unless the stage is turned. */
  around: number;
  above: number;
  height: number;
}

/** Of a view in which nobody has looked around. */
const opening: Stand = { target: new Vector3(0, 2, 0), around: 0.7, above: 0.39, height: 16 };

const angles: Record<StageViewName, [around: number, above: number]> = {
  perspective: [opening.around, opening.above],
  top: [0, Math.PI / 2],
  front: [0, 0],
  back: [Math.PI, 0],
  left: [-Math.PI / 2, 0],
  right: [Math.PI / 2, 0],
};

const usualFieldOfView = 46;
/** Metres from which a plan is seen: so far that nothing looks smaller for being further away. */
const planDistance = 600;
const sharpness = 14;

/** Turns about a point, never comes under the floor, and goes where it is sent without a jolt. */
export class OrbitCamera {
  readonly camera = new PerspectiveCamera();
  renderStyle: StageCamera['renderStyle'] = 'shaded';
  private projection: StageCamera['projection'] = 'perspective';
  private fieldOfView = usualFieldOfView;
  private goal: Stand = copyOf(opening);
  private now: Stand = copyOf(this.goal);
  /** It jumped: the eye doesn't need time to follow. */
  hasJumped = true;
  /** Radians around the stage to where the audience sits. */
  audience = 0;
  /** Of the stage. */
  middle = new Vector3();

  get stored(): StageCamera {
    const { target, around, above } = this.goal;
    const way = direction(around, above).multiplyScalar(this.distance(this.goal));
    const round = ({ x, y, z }: Vector3) => ({
      x: roundToThousandth(x),
      y: roundToThousandth(y),
      z: roundToThousandth(z),
    });
    return {
      position: round(target.clone().add(way)),
      target: round(target),
      fieldOfView: this.fieldOfView,
      projection: this.projection,
      renderStyle: this.renderStyle,
    };
  }

  set({ position, target, fieldOfView, projection, renderStyle }: StageCamera): void {
    const way = new Vector3(position.x - target.x, position.y - target.y, position.z - target.z);
    const distance = Math.max(0.05, way.length());
    this.projection = projection;
    this.renderStyle = renderStyle;
    this.fieldOfView = fieldOfView;
    this.goal = {
      target: new Vector3(target.x, target.y, target.z),
      around: Math.atan2(way.x, way.z),
      above: Math.asin(MathUtils.clamp(way.y / distance, -1, 1)),
      height: 2 * distance * Math.tan(MathUtils.degToRad(fieldOfView) / 2),
    };
    this.jump();
  }

  setView(view: StageViewName, projection: StageCamera['projection']): void {
    const [around, above] = angles[view];
    Object.assign(this.goal, { around: around + this.audience, above });
    this.projection = projection;
    this.jump();
  }

  /** Stands as in a view that has just been opened. */
  open(): void {
    const target = opening.target.clone().add(this.middle);
    this.goal = { ...opening, target, around: opening.around + this.audience };
    this.jump();
  }

  /** A camera that nobody has turned may look at the back of a turned stage. */
  seekAudience(): void {
    const { around, above } = this.goal;
    const isUsual = Math.hypot(around - opening.around, above - opening.above) < 0.05;
    if (this.audience !== 0 && isUsual) this.setView('perspective', this.projection);
  }

  /** In shares of the picture's height. */
  orbit(x: number, y: number): void {
    // A plan that is turned is none any more.
    this.projection = 'perspective';
    this.goal.around -= x * Math.PI;
    this.goal.above = MathUtils.clamp(this.goal.above + y * Math.PI, -0.2, Math.PI / 2);
  }

  pan(x: number, y: number): void {
    const { right, up } = axes(this.goal);
    const { height, target } = this.goal;
    target.addScaledVector(right, -x * height).addScaledVector(up, y * height);
    target.clampScalar(-500, 500);
  }

  zoom(factor: number): void {
    this.goal.height = MathUtils.clamp(this.goal.height * factor, 0.1, 400);
  }

  /** So that all of it is seen, from where the camera looks. */
  fit(box: Box3, aspect: number): void {
    if (box.isEmpty()) return;
    const { right, up, back } = axes(this.goal);
    const middle = box.getCenter(new Vector3());
    const slope = Math.tan(MathUtils.degToRad(this.fieldOfView) / 2);
    let distance = 0;
    for (let corner = 0; corner < 8; corner++) {
      const place = new Vector3(
        corner & 1 ? box.max.x : box.min.x,
        corner & 2 ? box.max.y : box.min.y,
        corner & 4 ? box.max.z : box.min.z,
      ).sub(middle);
      const half = Math.max(Math.abs(place.dot(up)), Math.abs(place.dot(right)) / aspect);
      const nearer = this.projection === 'perspective' ? place.dot(back) : 0;
      distance = Math.max(distance, half / slope + nearer);
    }
    this.goal.target.copy(middle);
    this.goal.height = Math.max(0.3, 2 * distance * slope * 1.2);
  }

  /** Puts the camera where it is after these seconds. Answers whether it has moved. */
  move(seconds: number, aspect: number): boolean {
    const { now, goal } = this;
    const share = 1 - Math.exp(-seconds * sharpness);
    const rest =
      now.target.distanceTo(goal.target) / goal.height +
      Math.abs(now.around - goal.around) +
      Math.abs(now.above - goal.above) +
      Math.abs(now.height / goal.height - 1);
    const hasMoved = rest > 1e-4 || this.hasJumped || this.camera.aspect !== aspect;
    if (rest > 1e-4) {
      now.target.lerp(goal.target, share);
      now.around += (goal.around - now.around) * share;
      now.above += (goal.above - now.above) * share;
      now.height += (goal.height - now.height) * share;
    } else {
      this.now = copyOf(goal);
    }
    if (hasMoved) this.place(aspect);
    return hasMoved;
  }

  private place(aspect: number): void {
    const { camera, now } = this;
    const isPlan = this.projection === 'orthographic';
    const distance = isPlan ? planDistance : this.distance(now);
    const slope = now.height / 2 / distance;
    // Under the floor there is nothing to see.
    const lowest = isPlan ? 0 : Math.asin(MathUtils.clamp((0.1 - now.target.y) / distance, -1, 1));
    const above = Math.max(now.above, lowest);
    camera.position.copy(now.target).addScaledVector(direction(now.around, above), distance);
    // Straight from above, up is away from the audience.
    camera.up.copy(above > 1.5 ? new Vector3(-Math.sin(now.around), 0, -Math.cos(now.around)) : new Vector3(0, 1, 0));
    camera.lookAt(now.target);
    camera.fov = MathUtils.radToDeg(2 * Math.atan(slope));
    camera.aspect = aspect;
    camera.near = isPlan ? distance - 60 : Math.min(0.2, distance / 10);
    camera.far = isPlan ? distance + 80 : Math.max(120, distance * 3);
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
  }

  private distance({ height }: Stand): number {
    return height / 2 / Math.tan(MathUtils.degToRad(this.fieldOfView) / 2);
  }

  /** Goes there at once. */
  jump(): void {
    this.now = copyOf(this.goal);
    this.hasJumped = true;
  }
}

const copyOf = (stand: Stand): Stand => ({ ...stand, target: stand.target.clone() });

/** From what is looked at to the camera. */
const direction = (around: number, above: number): Vector3 =>
  new Vector3(Math.sin(around) * Math.cos(above), Math.sin(above), Math.cos(around) * Math.cos(above));

function axes({ around, above }: Stand): { right: Vector3; up: Vector3; back: Vector3 } {
  const back = direction(around, above);
  const right = new Vector3(Math.cos(around), 0, -Math.sin(around));
  return { right, up: back.clone().cross(right), back };
}
