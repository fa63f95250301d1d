import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import { RoomEnvironment } from 'three/examples/jsm/environments/RoomEnvironment.js';
import {
  ACESFilmicToneMapping,
  Box3,
  type Color,
  DirectionalLight,
  DoubleSide,
  Group,
  HemisphereLight,
  type Mesh,
  type Object3D,
  PerspectiveCamera,
  PMREMGenerator,
  Scene,
  type Texture,
  Vector3,
  WebGPURenderer,
} from 'three/webgpu';
import { meanOf } from '../../../domain/core/numbers';
import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import { type ModelFile, readModel } from '../visualiser/stage-3d/models';
import { assetUrl, extensionOf } from './media';

interface ModelAsset {
  path: string;
  /** Base64. */
  data: string;
  /** What the model may name. */
  assets: GdtfDocument['assets'];
}

const lights: readonly (readonly [colour: string, strength: number, ...from: [number, number, number]])[] = [
  ['#ffffff', 3.2, 3, 5, 4],
  ['#c7d9ff', 2.1, -4, 2, -3],
  ['#ffffff', 1.7, 1, 3, -5],
];

const viewAngle = 38;

/** A lit room in which one model after the other stands in the middle. */
class Studio {
  readonly camera = new PerspectiveCamera(viewAngle, 1, 0.001, 10_000);
  /** Half of the model's diagonal. */
  reach = 1;
  private readonly scene = new Scene();
  private readonly surroundings: Texture;
  private model: Object3D | undefined;

  static async open(): Promise<Studio> {
    const canvas = document.createElement('canvas');
    // Every computer knows this way of drawing, and a still model needs no other.
    const renderer = new WebGPURenderer({ canvas, antialias: true, forceWebGL: true });
    await renderer.init();
    return new Studio(canvas, renderer);
  }

  private constructor(
    readonly canvas: HTMLCanvasElement,
    private readonly renderer: WebGPURenderer,
  ) {
    this.renderer.setPixelRatio(Math.min(2, devicePixelRatio));
    this.renderer.toneMapping = ACESFilmicToneMapping;
    // The page's own ground is seen behind the model: one of the scene would be exposed like it, and come out black.
    this.renderer.setClearColor('#111619', 0);
    this.scene.add(new HemisphereLight('#ffffff', '#657080', 2.8));
    for (const [colour, strength, x, y, z] of lights) {
      const light = new DirectionalLight(colour, strength);
      light.position.set(x, y, z);
      this.scene.add(light);
    }
    const generator = new PMREMGenerator(this.renderer);
    this.surroundings = generator.fromScene(new RoomEnvironment(), 0.04).texture;
    generator.dispose();
    this.scene.environment = this.surroundings;
    this.scene.environmentIntensity = 1.4;
  }

  async show({ path, data, assets }: ModelAsset): Promise<void> {
    const extension = extensionOf(path);
    const format = extension === '3ds' || extension === 'gltf' ? extension : 'glb';
    const file: ModelFile = { format, dataUrl: `data:application/octet-stream;base64,${data}`, path };
    const others = Object.keys(assets).filter((own) => own !== path && !/\.(glb|gltf|3ds)$/i.test(own));
    const model = await readModel(
      file,
      others.map((fileName) => ({ fileName, mimeType: '', dataUrl: assetUrl(assets, fileName) })),
    );
    this.clear();
    this.renderer.toneMappingExposure = exposureFor(model);
    this.model = centred(model);
    this.scene.add(this.model);
  }

  resize(width: number, height: number): void {
    this.renderer.setSize(Math.max(1, width), Math.max(1, height), false);
    this.camera.aspect = Math.max(1, width) / Math.max(1, height);
    this.camera.updateProjectionMatrix();
  }

  /** Looks at the whole model from a corner. Answers with how far away that is. */
  frame(room: number): number {
    const size = new Box3().setFromObject(this.model ?? this.scene).getSize(new Vector3());
    this.reach = Math.max(size.length() / 2, 0.01);
    const vertical = (viewAngle * Math.PI) / 180;
    const horizontal = 2 * Math.atan(Math.tan(vertical / 2) * Math.max(this.camera.aspect, 0.1));
    const distance = (this.reach / Math.sin(Math.min(vertical, horizontal) / 2)) * room;
    this.camera.near = Math.max(this.reach / 1000, 0.0001);
    this.camera.far = Math.max(100 * this.reach, 100);
    this.camera.position.set(1.8, 1.3, 2.1).setLength(distance);
    this.camera.lookAt(0, 0, 0);
    this.camera.updateProjectionMatrix();
    return distance;
  }

  draw(): void {
    this.renderer.render(this.scene, this.camera);
  }

  private clear(): void {
    this.model?.traverse((object) => {
      const { geometry, material } = object as Partial<Mesh>;
      geometry?.dispose();
      for (const own of material ? [material].flat() : []) own.dispose();
    });
    this.model?.removeFromParent();
  }

  close(): void {
    this.clear();
    this.surroundings.dispose();
    this.renderer.dispose();
    // A page may have few of these at a time.
    this.canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext();
    this.canvas.remove();
  }
}

/** The light is made for dark housings. Of a white one nothing but its outline would be seen. */
function exposureFor(model: Object3D): number {
  const shades: number[] = [];
  model.traverse((object) => {
    for (const material of [(object as Partial<Mesh>).material ?? []].flat()) {
      const { color } = material as { color?: Color };
      if (color) shades.push((color.r + color.g + color.b) / 3);
    }
  });
  return 1.35 * Math.min(1, 0.2 / Math.max(meanOf(shades), 0.01));
}

function centred(model: Object3D): Object3D {
  model.traverse((object) => {
    for (const material of [(object as Partial<Mesh>).material ?? []].flat()) material.side = DoubleSide;
  });
  const centre = new Box3().setFromObject(model).getCenter(new Vector3());
  model.position.sub(centre);
  return new Group().add(model);
}

/** Fills the frame with a model that can be turned. Answers with the way to take it out again. */
export function showModel(frame: HTMLElement, asset: ModelAsset, onProblem: (error: unknown) => void): () => void {
  const stop = new AbortController();
  const open = async () => {
    const studio = await Studio.open();
    if (stop.signal.aborted) return studio.close();
    stop.signal.addEventListener('abort', () => studio.close());
    await studio.show(asset);
    if (stop.signal.aborted) return;
    frame.append(studio.canvas);
    const resize = () => studio.resize(frame.clientWidth, frame.clientHeight);
    resize();
    const distance = studio.frame(1.22);
    const controls = new OrbitControls(studio.camera, studio.canvas);
    controls.enableDamping = true;
    controls.dampingFactor = 0.08;
    controls.enablePan = false;
    controls.minDistance = Math.max(0.25 * studio.reach, 0.005);
    controls.maxDistance = Math.max(20 * studio.reach, 8 * distance);
    const observer = new ResizeObserver(resize);
    observer.observe(frame);
    let request = 0;
    const draw = () => {
      request = requestAnimationFrame(draw);
      controls.update();
      studio.draw();
    };
    draw();
    stop.signal.addEventListener('abort', () => {
      cancelAnimationFrame(request);
      observer.disconnect();
      controls.dispose();
    });
  };
  open().catch((error) => {
    if (!stop.signal.aborted) onProblem(error);
  });
  return () => stop.abort();
}

/** Still pictures are made one after the other in the same room. */
let last: Promise<unknown> = Promise.resolve();
let shared: Studio | undefined;
let waiting = 0;

/** A still picture of the model as the address of an image. */
export function pictureOfModel(asset: ModelAsset, width: number, height: number): Promise<string> {
  waiting += 1;
  const make = async () => {
    try {
      shared ??= await Studio.open();
      await shared.show(asset);
      shared.resize(width, height);
      shared.frame(1.38);
      shared.draw();
      return shared.canvas.toDataURL('image/png');
    } finally {
      waiting -= 1;
      if (waiting === 0) {
        shared?.close();
        shared = undefined;
      }
    }
  };
  const picture = last.then(make, make);
  last = picture;
  return picture;
}
