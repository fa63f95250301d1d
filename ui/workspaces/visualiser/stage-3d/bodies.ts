/*
 * Draws the bodies of all fixtures as instances, with one mesh for each shape. Every fixture has a
 * row of numbers in a shared table, and its instance carries the row's index, so the shader can
 * look up its pose and light. `show` writes what stays the same between pictures, `update` writes
 * what the lamps do and hands the table over. What `show` has written therefore reaches the table
 * only with the next `update`.
 */
import {
  type BufferGeometry,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  type NodeMaterial,
  type Object3D,
} from 'three/webgpu';
import { groupBy } from '../../../../domain/core/maps';
import { lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';
import { type BodyJoints, bodyMaterial, poseTexels } from './shaders/body';
import { NumberTable } from './shaders/number-table';
import type { ViewUniforms } from './shaders/view';

/** A body that several fixtures share. */
export interface BodyShape extends BodyJoints {
  geometry: BufferGeometry;
  hasCells: boolean;
}

/** One fixture's body. */
export interface Body {
  shape: BodyShape;
  position: readonly [number, number, number];
  /** A quaternion. */
  hanging: readonly [number, number, number, number];
  /** What the shape's size of 1 stands for. */
  size: readonly [number, number, number];
  cells: number;
  /** Kilolumens at full. */
  flux: number;
}

/**
 * Numbers in a row: position 0 to 2, pan 3, quaternion 4 to 7, size 8 to 10, tilt 11, light 12 to
 * 14, selection 15, cells 16.
 */
const poseNumbers = poseTexels * 4;

/** The bodies of all fixtures, one draw for each shape. They turn on the graphics card. */
export class Bodies {
  private readonly poses = new NumberTable(poseTexels);
  private numbers = new Float32Array(poseNumbers);
  private bodies: readonly Body[] = [];
  private meshes: Mesh<InstancedBufferGeometry, NodeMaterial>[] = [];

  constructor(
    private readonly scene: Object3D,
    private readonly cells: NumberTable,
    private readonly view: ViewUniforms,
  ) {}

  /** Builds only what has another shape. */
  show(bodies: readonly Body[]): void {
    // Has to be compared before `this.bodies` is replaced, because `shapeOf` reads the old list.
    // Shapes count as the same only when they are the same object.
    const isAlike =
      bodies.length === this.bodies.length && bodies.every((body, row) => body.shape === this.shapeOf(row));
    this.bodies = bodies;
    // Comes before the rows are written, since building replaces `numbers` with an empty array.
    if (!isAlike) this.build();
    for (const [row, { position, hanging, size, cells }] of bodies.entries()) {
      const start = row * poseNumbers;
      this.numbers.set(position, start);
      this.numbers.set(hanging, start + 4);
      this.numbers.set(size, start + 8);
      this.numbers[start + 16] = cells;
    }
  }

  /** What the lamps do, row by row. */
  update(values: Float32Array): void {
    const { numbers } = this;
    for (let row = 0; row < this.bodies.length; row++) {
      const from = row * lampValueCount;
      const to = row * poseNumbers;
      const value = (index: number) => values[from + index] ?? 0;
      const body = this.bodies[row];
      // A bar with a single cell is lit like any other lamp, from its own row of values.
      const hasCells = body?.shape.hasCells === true && body.cells > 1;
      // The cells of a bar bring brightness and colour along.
      const light = (hasCells ? 1 : value(V.intensity)) * (0.2 + (body?.flux ?? 0));
      // Pan and tilt fill the fourth numbers that position and size leave free. With an intensity
      // of 0.5, red at 1 and a flux of 10, red becomes 1 · 0.5 · 10.2 = 5.1.
      numbers[to + 3] = value(V.pan);
      numbers[to + 11] = value(V.tilt);
      numbers[to + 12] = (hasCells ? 1 : value(V.red)) * light;
      numbers[to + 13] = (hasCells ? 1 : value(V.green)) * light;
      numbers[to + 14] = (hasCells ? 1 : value(V.blue)) * light;
      numbers[to + 15] = value(V.selected);
    }
    this.poses.show(numbers);
  }

  get count(): number {
    return this.bodies.length;
  }

  get bytes(): number {
    return this.poses.bytes;
  }

  dispose(): void {
    this.clear();
    this.poses.dispose();
  }

  private shapeOf(row: number): BodyShape | undefined {
    return this.bodies[row]?.shape;
  }

  private build(): void {
    this.clear();
    // One row remains even without bodies, so the table is never handed an empty array.
    this.numbers = new Float32Array(Math.max(1, this.bodies.length) * poseNumbers);
    // Rows of one shape needn't be neighbours: shapes A, B, A give the rows 0 and 2 to one mesh
    // and 1 to the other.
    for (const [shape, own] of groupBy(this.bodies.entries(), ([, body]) => body.shape)) {
      const rows = own.map(([row]) => row);
      this.meshes.push(this.createMesh(shape, rows));
    }
    if (this.meshes.length > 0) this.scene.add(...this.meshes);
  }

  private createMesh(shape: BodyShape, rows: number[]): Mesh<InstancedBufferGeometry, NodeMaterial> {
    const { geometry, hasCells } = shape;
    const instances = new InstancedBufferGeometry();
    instances.setIndex(geometry.index);
    for (const name of ['position', 'normal', 'part', 'marked', 'spot']) {
      instances.setAttribute(name, geometry.getAttribute(name));
    }
    instances.setAttribute('row', new InstancedBufferAttribute(Float32Array.from(rows), 1));
    instances.instanceCount = rows.length;
    const mesh = new Mesh(instances, bodyMaterial(this.poses, this.cells, this.view, shape, hasCells));
    // The geometry lies around its own origin and is moved only in the shader, so culling by its
    // bounds would hide bodies that are in the picture.
    mesh.frustumCulled = false;
    return mesh;
  }

  /**
   * Frees the instanced geometries and materials made here. The shapes' own geometries belong to
   * whoever created them, and `poses` stays for the next build.
   */
  private clear(): void {
    for (const mesh of this.meshes) {
      mesh.removeFromParent();
      mesh.geometry.dispose();
      mesh.material.dispose();
    }
    this.meshes = [];
  }
}
