import { Box3, Matrix4, Vector3 } from 'three/webgpu';
import type { GdtfFixtureModel } from '../../../../domain/visualiser/gdtf-models';
import type { BodyShape } from './bodies';
import { createGdtfBody } from './gdtf-body';
import { type FittedBody, kindsOfLight, reachOf } from './rig';
import { type PlainBody, plainBodies } from './shapes';
import type { StageFixture } from './state';

/** Triangles that all lamps of a stage may have together, and one at least. */
const mostTriangles = 400_000;
const fewestTriangles = 500;

/** Finds a body for each fixture: its own when its file has one that can be shown, else a plain one of its size. */
export class FittedBodies {
  private readonly plain = new Map<PlainBody, BodyShape>();
  private readonly sized = new Map<string, FittedBody>();
  private readonly own = new Map<GdtfFixtureModel, Map<string, FittedBody | 'missing'>>();
  private isDisposed = false;

  /** `changed` is called when a body has come that takes the place of a plain one. */
  constructor(private readonly changed: () => void) {}

  /** `count` is how many fixtures there are. */
  fit(fixture: StageFixture, count: number): FittedBody {
    const { model, geometrySelection: selection } = fixture;
    if (!model) return this.fitPlain(fixture);
    const bodies = this.own.get(model) ?? new Map<string, FittedBody | 'missing'>();
    this.own.set(model, bodies);
    // Steps, so that one more fixture doesn't build all bodies anew.
    const detail = Math.max(fewestTriangles, mostTriangles / 4 ** Math.ceil(Math.log(count) / Math.log(4)));
    const key = `${detail} ${selection ?? ''}`;
    const known = bodies.get(key);
    if (!known) {
      bodies.set(key, 'missing');
      createGdtfBody(model, { selection, mostTriangles: detail }).then(
        (body) => this.receive(bodies, key, body),
        () => undefined,
      );
    }
    return known && known !== 'missing' ? known : this.fitPlain(fixture);
  }

  dispose(): void {
    this.isDisposed = true;
    for (const { geometry } of this.plain.values()) geometry.dispose();
    for (const bodies of this.own.values()) {
      for (const body of bodies.values()) if (body !== 'missing') body.shape.geometry.dispose();
    }
  }

  private receive(bodies: Map<string, FittedBody | 'missing'>, key: string, body: FittedBody): void {
    if (this.isDisposed) {
      body.shape.geometry.dispose();
      return;
    }
    bodies.set(key, body);
    this.changed();
  }

  private fitPlain({ kind, physical }: StageFixture): FittedBody {
    const { width, height, depth } = physical;
    const key = `${kind} ${width} ${height} ${depth}`;
    const known = this.sized.get(key);
    if (known) return known;
    const { body } = kindsOfLight[kind];
    // A mover turns: it is as deep as it is wide. A profile lies along its longer side, which hangs down here.
    const size = [
      width,
      body === 'profile' ? Math.max(height, depth) : height,
      body === 'mover' ? width : body === 'profile' ? Math.min(height, depth) : depth,
    ] as const;
    const lens = new Matrix4().setPosition(0, plainBodies[body].lens * size[1], 0);
    const [x, z] = [size[0] / 2, size[2] / 2];
    const bounds = new Box3(new Vector3(-x, -size[1], -z), new Vector3(x, 0, z));
    const pivot = new Vector3(0, plainBodies[body].pivot * size[1], 0);
    const reach = reachOf(bounds, pivot, size[1] + pivot.y);
    const fitted = { shape: this.plainShape(body), size, bounds, reach, lens, lenses: [] };
    this.sized.set(key, fitted);
    return fitted;
  }

  private plainShape(name: PlainBody): BodyShape {
    const known = this.plain.get(name);
    if (known) return known;
    const { create, pivot } = plainBodies[name];
    const shape: BodyShape = {
      geometry: create(),
      hasCells: name === 'bar',
      yoke: new Matrix4(),
      head: new Matrix4().setPosition(0, pivot, 0),
    };
    this.plain.set(name, shape);
    return shape;
  }
}
