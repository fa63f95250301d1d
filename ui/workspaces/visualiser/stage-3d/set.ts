import { attribute, texture, uniform, uv } from 'three/tsl';
import {
  Box3,
  type BufferGeometry,
  Color,
  DoubleSide,
  Group,
  Mesh,
  type NodeMaterial,
  type Object3D,
  type Texture,
  Vector3,
} from 'three/webgpu';
import { isMatrix } from '../../../../domain/core/matrix';
import type { MvrAsset, SceneObject } from '../../../../domain/records/scene';
import { findSceneModelDimensions } from '../../../../domain/stage/model-sizes';
import { fromMillimetres, type ModelPart, partsOfModel, readModel } from './models';
import { findShell, isHall, isInTheWay, shellAround } from './room-shell';
import { createSetPiece } from './set-pieces';
import { marks, solidMaterial } from './shaders/solid';
import { trianglesOf } from './shadow-casters';

interface SetObject {
  object: SceneObject;
  group: Group;
  meshes: Mesh<BufferGeometry, NodeMaterial>[];
  pictures: Texture[];
  mark: { value: number };
  /** Nothing until somebody has looked. */
  isHall?: boolean;
}

/** What stands on the stage besides lamps. */
export class StageSet {
  private readonly objects = new Map<string, SetObject>();
  private assets: readonly MvrAsset[] = [];
  /** Where everything stands, and the walls around it; nothing after a change. */
  private room?: { boxes: Map<Group, Box3>; shell: ReturnType<typeof findShell> };

  /** `changed` is called when a model has arrived. */
  constructor(
    private readonly scene: Object3D,
    private readonly changed: () => void,
  ) {}

  /** Answers whether something else stands there now, or elsewhere. */
  show(objects: readonly SceneObject[], selected: ReadonlySet<string>, assets: readonly MvrAsset[] = []): boolean {
    let isOther = false;
    this.assets = assets;
    const visible = new Map(objects.filter((object) => object.visible !== false).map((object) => [object.id, object]));
    for (const [id, { object }] of this.objects) {
      const now = visible.get(id);
      if (now && hasSameLooks(object, now)) continue;
      this.remove(id);
      isOther = true;
    }
    for (const [id, object] of visible) {
      const known = this.objects.get(id);
      if (known?.object.matrix !== object.matrix) isOther = true;
      const shown = known ?? this.add(object);
      shown.object = object;
      shown.mark.value = selected.has(id) ? marks.selected : marks.none;
      this.place(id, object.matrix);
    }
    return isOther;
  }

  place(id: string, matrix: readonly number[]): void {
    const group = this.objects.get(id)?.group;
    if (!group || !isMatrix(matrix)) return;
    group.matrix.fromArray(matrix);
    group.matrixWorldNeedsUpdate = true;
    this.room = undefined;
  }

  /** Leaves out what hides the rig from an eye outside of the hall. */
  openFor(eye: Vector3, rig: Box3): void {
    const { boxes, shell } = this.places;
    const closed = this.hallsAround(rig).filter((group) => !boxes.get(group)?.containsPoint(eye));
    const walls = closed.length > 0 ? shellAround(rig) : shell;
    for (const [group, box] of boxes) group.visible = !closed.includes(group) && !isInTheWay(walls, box, eye);
  }

  /** Whether there are walls around everything, each a thing of its own. */
  get hasShell(): boolean {
    return this.places.shell.length > 0;
  }

  /** The things that may be picked, each with its id. */
  get groups(): [string, Group][] {
    return Array.from(this.objects, ([id, { group }]) => [id, group]);
  }

  group(id: string): Group | undefined {
    return this.objects.get(id)?.group;
  }

  /** The room that each thing takes. */
  get boxes(): Box3[] {
    return [...this.places.boxes.values()];
  }

  /** What throws shadows: things that stand about, not floors, walls and the thin bars of a truss. */
  get shadowCasters(): Mesh[] {
    const all = Array.from(this.objects.values());
    return all.flatMap(({ object, meshes }) => (shadowless.has(object.kind) ? [] : meshes));
  }

  dispose(): void {
    for (const id of [...this.objects.keys()]) this.remove(id);
  }

  /** The halls in one piece in which all of the rig hangs. */
  hallsAround(rig: Box3): Group[] {
    if (rig.isEmpty()) return [];
    const { boxes } = this.places;
    return Array.from(this.objects.values()).flatMap((shown) => {
      if (!boxes.get(shown.group)?.containsBox(rig)) return [];
      shown.isHall ??= isHall(trianglesOf(shown.meshes));
      return shown.isHall ? [shown.group] : [];
    });
  }

  private get places() {
    if (!this.room) {
      const boxes = new Map(this.groups.map(([, group]) => [group, new Box3().setFromObject(group)]));
      this.room = { boxes, shell: findShell([...boxes.values()]) };
    }
    return this.room;
  }

  private add(object: SceneObject): SetObject {
    const group = new Group();
    group.matrixAutoUpdate = false;
    const shown: SetObject = { object, group, meshes: [], pictures: [], mark: uniform(0) };
    this.objects.set(object.id, shown);
    this.scene.add(group);
    this.fill(shown, [{ geometry: createSetPiece(object) }]);
    if (object.assetDataUrl && object.assetFormat) this.load(shown).catch(() => undefined);
    return shown;
  }

  /** A body of the right size stands there until the model has come, and stays when it can't be read. */
  private async load(shown: SetObject): Promise<void> {
    const { object } = shown;
    const { assetFormat: format, assetDataUrl: dataUrl, sourceFile: path } = object;
    if (!format || !dataUrl) return;
    const model = await readModel({ format, dataUrl, path }, this.assets);
    const parts = partsOfModel(model);
    const isGone = this.objects.get(object.id) !== shown;
    const fitted = fitModel(object, parts);
    if (isGone || !fitted) {
      for (const { geometry, picture } of parts) {
        geometry.dispose();
        picture?.dispose();
      }
      return;
    }
    this.empty(shown);
    this.fill(shown, parts);
    this.changed();
  }

  private fill(shown: SetObject, parts: readonly ModelPart[]): void {
    for (const { geometry, picture } of parts) {
      const mesh = new Mesh(geometry, createMaterial(shown, geometry, picture));
      mesh.userData.isWireframe = shown.object.wireframe;
      shown.meshes.push(mesh);
      if (picture) shown.pictures.push(picture);
      shown.group.add(mesh);
    }
    shown.isHall = undefined;
    this.room = undefined;
  }

  private empty(shown: SetObject): void {
    for (const mesh of shown.meshes) {
      mesh.removeFromParent();
      mesh.geometry.dispose();
      mesh.material.dispose();
    }
    for (const picture of shown.pictures) picture.dispose();
    shown.meshes = [];
    shown.pictures = [];
  }

  private remove(id: string): void {
    const shown = this.objects.get(id);
    if (!shown) return;
    this.objects.delete(id);
    shown.group.removeFromParent();
    this.room = undefined;
    this.empty(shown);
  }
}

const shadowless: ReadonlySet<SceneObject['kind']> = new Set([
  'floor',
  'dance-floor',
  'venue',
  'wall',
  'truss',
  'pipe',
  'ground-support',
  'drape',
  'leg',
  'border',
  'tab',
  'cyc',
]);

const glossy: ReadonlySet<SceneObject['kind']> = new Set(['stage', 'floor', 'dance-floor']);

const looks = [
  'kind',
  'assetDataUrl',
  'assetFormat',
  'dimensions',
  'colour',
  'transparency',
  'wireframe',
  'properties',
] as const;

const hasSameLooks = (a: SceneObject, b: SceneObject): boolean => looks.every((field) => a[field] === b[field]);

function createMaterial({ object, mark }: SetObject, geometry: BufferGeometry, picture?: Texture): NodeMaterial {
  const { colour, kind, transparency } = object;
  const own = new Color(/^#[0-9a-f]{6}$/i.test(colour ?? '') ? colour : '#8a8d92');
  // No constant: things of all colours share one shader.
  const plain = uniform(new Vector3(own.r, own.g, own.b));
  const painted = geometry.getAttribute('color') ? attribute<'vec3'>('color', 'vec3') : plain;
  const gloss = glossy.has(kind) ? marks.glossy : 0;
  const material = solidMaterial(picture ? painted.mul(texture(picture, uv()).xyz) : painted, {
    mark: (mark as ReturnType<typeof uniform<'float'>>).max(gloss),
    transparency: transparency > 0 ? uniform(transparency) : undefined,
  });
  material.side = DoubleSide;
  return material;
}

/** Brings a model to its size on the stage. False for one that would be nothing, or larger than any hall. */
function fitModel(object: SceneObject, parts: readonly ModelPart[]): boolean {
  if (isInMillimetres(object)) for (const { geometry } of parts) geometry.applyMatrix4(fromMillimetres());
  const bounds = new Box3();
  for (const { geometry } of parts) {
    geometry.computeBoundingBox();
    if (geometry.boundingBox) bounds.union(geometry.boundingBox);
  }
  const size = bounds.getSize(new Vector3());
  const wanted = findSceneModelDimensions(object);
  if (wanted) {
    const scale = Math.min(wanted.width / size.x, wanted.height / size.y, wanted.depth / size.z);
    const middle = bounds.getCenter(new Vector3());
    for (const { geometry } of parts) {
      geometry.translate(-middle.x, -bounds.min.y, -middle.z).scale(scale, scale, scale);
    }
    size.multiplyScalar(scale);
  }
  const largest = Math.max(size.x, size.y, size.z);
  return largest > 0 && largest < largestModel;
}

/** Metres. */
const largestModel = 5000;

const isInMillimetres = ({ assetFormat, source, sourceFile }: SceneObject): boolean =>
  assetFormat === '3ds' && (source === 'mvr' || (sourceFile ?? '').startsWith('Kestrane-gdtf-model'));
