import {
  DataUtils,
  HalfFloatType,
  LinearSRGBColorSpace,
  type Mesh,
  type PerspectiveCamera,
  RenderTarget,
  Scene,
  type Vector3,
  WebGPURenderer,
} from 'three/webgpu';
import type { VisualiserSettings } from '../../../../domain/visualiser/visualiser-settings';
import { Bodies, type Body } from './bodies';
import { buildInBackground, inTurn } from './building';
import type { Figures } from './diagnostics';
import { Fence } from './fence';
import { houseName } from './house';
import { type BeamSource, BeamWriter } from './optics';
import { Pipeline } from './pipeline';
import { type QualityName, qualities } from './quality';
import { BeamInputs } from './shaders/beam';
import { RoomLight } from './shaders/compose';
import { Exposure } from './shaders/picture';
import { ViewUniforms } from './shaders/view';

/** What all lamps do, row by row. */
interface LampRows {
  values: Float32Array;
  cells: Float32Array;
}

/** Milliseconds for which the next view waits for one that is closed. */
const longestShader = 3000;

/**
 * Shows the rig in a blackout, and a lamp that is looked at by itself. It fades with each kilolumen of the lamps, or their
 * colours would be pale beside it.
 */
const workLights = { stage: { light: 0.12, fading: 3 }, studio: { light: 1, fading: 0.12 } } as const;

/** Share of the light on a field of the floor that comes back from it. */
const floorReflection = 0.0225;

/** Draws a stage into a canvas. Who stands on it, and what the lamps do, is told from outside. */
export class StageRenderer {
  readonly scene = new Scene();
  readonly inputs = {
    beams: new BeamInputs(),
    view: new ViewUniforms(),
    room: new RoomLight(),
    exposure: new Exposure(),
  };
  private readonly bodies = new Bodies(this.scene, this.inputs.beams.cells, this.inputs.view);
  private readonly writer = new BeamWriter();
  private readonly pipelines = new Map<QualityName, { pipeline: Pipeline; built: Promise<unknown> }>();
  private pipeline?: Pipeline;
  private quality?: QualityName;
  private isDisposed = false;
  private building: Promise<unknown> = Promise.resolve();
  private endBuilding = () => {};
  /** Nobody waits any more for what is being built. */
  private readonly ended = new Promise<void>((resolve) => {
    this.endBuilding = resolve;
  });
  private settings?: VisualiserSettings;
  private isStudio = false;
  private isWireframe = false;
  /** Milliseconds in which the last picture's beams were computed. */
  writeTime = 0;
  private width = 1;
  private height = 1;

  private readonly fence: Fence;
  /** There is no graphics card: a processor draws. */
  readonly isSoftware: boolean;

  private constructor(
    readonly renderer: WebGPURenderer,
    private readonly lost: () => void,
  ) {
    this.fence = new Fence(renderer, lost);
    this.isSoftware = isSoftware(renderer);
  }

  /** `isCompatible` draws in the way that every computer knows. `lost` is called when the graphics device is gone. */
  static async create(canvas: HTMLCanvasElement, isCompatible: boolean, lost: () => void): Promise<StageRenderer> {
    const renderer = new WebGPURenderer({ canvas, forceWebGL: isCompatible, antialias: false });
    renderer.outputColorSpace = LinearSRGBColorSpace;
    renderer.info.autoReset = false;
    // Where nothing is drawn there is no light either.
    renderer.setClearColor(0x000000, 0);
    renderer.onDeviceLost = lost;
    await renderer.init();
    const context: unknown = renderer.getContext();
    if (context instanceof WebGL2RenderingContext) buildInBackground(renderer, context);
    return new StageRenderer(renderer, lost);
  }

  /** The shaders of another quality are built before it takes the place of the present one. They stay for later. */
  async takeQuality(quality: QualityName, camera: PerspectiveCamera): Promise<void> {
    this.quality = quality;
    const next = this.pipelines.get(quality) ?? this.begin(quality, camera);
    try {
      await next.built;
    } catch (error) {
      // A process that draws may end without telling anybody.
      console.warn('The shaders of the stage could not be built:', error);
      this.lost();
      return;
    }
    // Meanwhile another one may have been asked for, or nothing at all.
    if (this.isDisposed || quality !== this.quality || this.pipeline === next.pipeline) return;
    // What isn't drawn needs no room on the card.
    this.pipeline?.resize(1, 1);
    this.pipeline = next.pipeline;
    next.pipeline.resize(this.width, this.height);
  }

  private begin(quality: QualityName, camera: PerspectiveCamera) {
    const pipeline = new Pipeline(this.renderer, this.inputs, qualities[quality]);
    const begun = { pipeline, built: inTurn(() => this.build(pipeline, camera)) };
    this.pipelines.set(quality, begun);
    return begun;
  }

  private async build(pipeline: Pipeline, camera: PerspectiveCamera): Promise<void> {
    if (this.isDisposed) return;
    const fence = new Fence(this.renderer, this.lost);
    const done = pipeline.prepare(this.scene, camera, fence, () => this.isDisposed);
    this.building = done.catch(() => undefined);
    await Promise.race([done, this.ended]);
  }

  show(settings: VisualiserSettings, isStudio: boolean): void {
    const { beams, exposure } = this.inputs;
    beams.clouds.value = settings.haze ? 0.7 : 0;
    beams.haze.value = settings.hazeDensity;
    exposure.factor.value = settings.beamExposure;
    this.isStudio = isStudio;
    this.settings = settings;
    this.light();
  }

  /** Draws edges in place of surfaces. */
  showWireframe(isOn: boolean): void {
    this.isWireframe = isOn;
    this.light();
  }

  /** Between the lamps it is so dark that their light alone counts; in a blackout the rig is just seen. */
  private light(): void {
    const { ambient } = this.inputs.room;
    if (this.isWireframe) ambient.value.setScalar(1.2);
    else if (this.isStudio) ambient.value.setScalar(0.03);
    else ambient.value.set(0.012, 0.012, 0.015);
  }

  /** Where the middle of the stage is. To be followed by `showLamps`. */
  centre(middle: Vector3): void {
    this.inputs.view.middle.value.copy(middle);
    this.writer.middle = middle;
  }

  showLamps(bodies: readonly Body[], sources: readonly BeamSource[]): void {
    this.bodies.show(bodies);
    this.writer.follow(sources);
  }

  /** In pixels of the picture, which the canvas may show larger. */
  resize(width: number, height: number): void {
    this.width = Math.max(1, Math.round(width));
    this.height = Math.max(1, Math.round(height));
    this.pipeline?.resize(this.width, this.height);
  }

  /** Seconds; `frame` is how long the last picture was there. */
  draw(lamps: LampRows, camera: PerspectiveCamera, now: number, frame: number): void {
    const { beams, room, exposure } = this.inputs;
    if (!this.isSoftware) this.renderer.info.reset();
    this.writer.coverage = beams.gobos.coverage;
    const started = performance.now();
    this.writer.write(lamps.values, lamps.cells, now, frame);
    this.writeTime = performance.now() - started;
    this.bodies.update(lamps.values);
    beams.rows.show(this.writer.beams);
    beams.cells.show(lamps.cells);
    // Small enough to be exact on the card; the jump once an hour is one of smoke.
    beams.time.value = now % 3600;
    for (const [field, { value }] of room.bounce.entries()) {
      value.fromArray(this.writer.bounce, field * 4).multiplyScalar(floorReflection);
    }
    const { light, fading } = workLights[this.isStudio ? 'studio' : 'stage'];
    room.work.value = this.isWireframe ? 0 : light / (1 + fading * this.writer.power);
    exposure.blackout.value = this.isStudio || this.isWireframe ? 0 : 1 / (1 + 20 * this.writer.power);
    showEdges(this.scene, this.isWireframe);
    const { beams: showsBeams = true, grid: showsGrid = false } = this.settings ?? {};
    this.pipeline?.render(this.scene, camera, { beams: this.writer.count, showsBeams, showsGrid });
    if (!this.isSoftware) this.present();
    this.fence.set();
  }

  /**
   * Puts the picture on the canvas. Without a graphics card the whole page stops until all is drawn that a canvas shows,
   * so there it is done only when next to nothing is left to draw. Answers whether there was a picture.
   */
  present(): boolean {
    const { renderer, pipeline } = this;
    if (!pipeline?.hasPicture) return false;
    // The figures are asked for before this happens, and count the last one.
    if (this.isSoftware) renderer.info.reset();
    const { width, height } = renderer.domElement;
    // The old picture stays until this one is there.
    if (width !== this.width || height !== this.height) renderer.setSize(this.width, this.height, false);
    pipeline.present();
    return true;
  }

  /** Draws on a canvas that isn't on the page yet, which would wait for it. Answers whether there was a picture. */
  rehearse(): boolean {
    const hasPicture = this.present();
    this.fence.set();
    return hasPicture;
  }

  /** The graphics card has finished the last picture. */
  get isDone(): boolean {
    return this.fence.isPassed;
  }

  /** Some light is another a moment later, with the very same values. */
  get isMoving(): boolean {
    return this.writer.isMoving;
  }

  /** Light shows how the smoke drifts. */
  get isSmoking(): boolean {
    return this.writer.count > 0 && this.settings?.haze === true && this.settings.beams;
  }

  get figures(): Omit<Figures, 'values' | 'cpu'> {
    const { drawCalls, triangles } = this.renderer.info.render;
    const { beams } = this.inputs;
    return {
      way: 'isWebGPUBackend' in this.renderer.backend ? 'WebGPU' : 'WebGL 2',
      quality: this.quality ?? '',
      width: this.width,
      height: this.height,
      draws: drawCalls,
      triangles,
      lamps: this.bodies.count,
      beams: this.writer.count,
      targets: this.pipeline?.targets.bytes ?? 0,
      upload: beams.rows.bytes + beams.cells.bytes + this.bodies.bytes,
    };
  }

  /** How many beams lie behind a pixel, in the mean: what the picture costs the graphics card. */
  async countLayers(): Promise<number> {
    const [width, height] = [160, 90];
    const target = new RenderTarget(width, height, { type: HalfFloatType, depthBuffer: false });
    this.pipeline?.count(target);
    const pixels = (await this.renderer.readRenderTargetPixelsAsync(target, 0, 0, width, height)) as Uint16Array;
    target.dispose();
    let sum = 0;
    for (let pixel = 0; pixel < width * height; pixel++) sum += DataUtils.fromHalfFloat(pixels[pixel * 4] ?? 0);
    return sum / (width * height);
  }

  dispose(): void {
    this.isDisposed = true;
    // A shader that is half built can't be taken away, and a lost device may never have it ready.
    setTimeout(this.endBuilding, longestShader);
    void this.building.then(() => this.release());
  }

  private release(): void {
    for (const { pipeline } of this.pipelines.values()) pipeline.dispose();
    this.bodies.dispose();
    this.inputs.beams.dispose();
    this.inputs.exposure.dispose();
    const context = this.renderer.getContext();
    this.renderer.dispose();
    // A browser keeps only a few of these, and doesn't know that this one is done.
    if (context instanceof WebGL2RenderingContext) context.getExtension('WEBGL_lose_context')?.loseContext();
  }
}

function isSoftware(renderer: WebGPURenderer): boolean {
  const context: unknown = renderer.getContext();
  if (!(context instanceof WebGL2RenderingContext)) return false;
  const names = context.getExtension('WEBGL_debug_renderer_info');
  return names !== null && /swiftshader|llvmpipe|software/i.test(context.getParameter(names.UNMASKED_RENDERER_WEBGL));
}

/** Things of the set may be drawn as edges by themselves. */
function showEdges(scene: Scene, isOn: boolean): void {
  for (const part of scene.children) if (part.name === houseName) part.visible = !isOn;
  scene.traverse((object) => {
    const { material, userData } = object as Mesh;
    if (material) Object.assign(material, { wireframe: isOn || userData.isWireframe === true });
  });
}
