import { normalize, select, texture, uniform } from 'three/tsl';
import { Matrix4, type PerspectiveCamera, type Texture, Vector2, Vector3 } from 'three/webgpu';
import { stageDepth, stageWidth } from '../../../../../domain/stage/placement';
import { type Float, here, type Vec2, type Vec3 } from './nodes';

/** Metres of haze around the stage: the first rows of the audience look through it too. */
const hazeAround = 8;
const stageHeight = 8;

function distanceToStage({ x, y, z }: Vector3): number {
  return Math.hypot(
    Math.max(0, Math.abs(x) - stageWidth / 2),
    Math.max(0, y - stageHeight),
    Math.max(0, Math.abs(z) - stageDepth / 2),
  );
}

/** The camera as every pass sees it, those included that only fill the picture. */
export class ViewUniforms {
  readonly toClip = uniform(new Matrix4());
  readonly eye = uniform(new Vector3());
  /** Of the stage: a plan may have it anywhere. */
  readonly middle = uniform(new Vector3());
  readonly forward = uniform(new Vector3());
  readonly near = uniform(0.1);
  readonly far = uniform(100);
  /** Metres behind the near plane in which no haze hangs: it fills the stage, not the whole way to a camera far away. */
  readonly clearAir = uniform(0);
  /** How much a metre at a distance of one takes of the picture. */
  readonly zoom = uniform(new Vector2(1, 1));
  // The ray through the upper left corner, and the ways from there along both edges.
  private readonly corner = uniform(new Vector3());
  private readonly across = uniform(new Vector3());
  private readonly down = uniform(new Vector3());

  look(camera: PerspectiveCamera): void {
    this.toClip.value.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
    this.eye.value.setFromMatrixPosition(camera.matrixWorld);
    camera.getWorldDirection(this.forward.value);
    this.near.value = camera.near;
    this.far.value = camera.far;
    this.clearAir.value = Math.max(
      0,
      distanceToStage(this.eye.value.clone().sub(this.middle.value)) - hazeAround - camera.near,
    );
    const { elements } = camera.projectionMatrix;
    this.zoom.value.set(elements[0] ?? 1, elements[5] ?? 1);
    this.ray(camera, -1, 1, this.corner.value);
    this.ray(camera, 1, 1, this.across.value).sub(this.corner.value);
    this.ray(camera, -1, -1, this.down.value).sub(this.corner.value);
  }

  /** From the eye to the plane at a distance of one. */
  private ray(camera: PerspectiveCamera, x: number, y: number, result: Vector3): Vector3 {
    result.set(x, y, 0.5).unproject(camera).sub(this.eye.value);
    return result.divideScalar(result.dot(this.forward.value));
  }

  /** Through this pixel of a pass that fills the picture. */
  direction(): Vec3 {
    return normalize(this.corner.add(this.across.mul(here.x)).add(this.down.mul(here.y)));
  }

  /** Along a ray to what is seen there. Where nothing was drawn, to the end of the view. */
  distance(depths: Texture, place: Vec2, direction: Vec3): Float {
    const depth = texture(depths, place).x;
    return select(depth.greaterThan(0), depth, this.far).div(direction.dot(this.forward));
  }
}
