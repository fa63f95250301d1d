import {
  type BufferGeometry,
  Mesh,
  type NodeMaterial,
  PerspectiveCamera,
  type RenderTarget,
  Scene,
  type WebGPURenderer,
} from 'three/webgpu';
import type { Fence } from './fence';
import type { Quality } from './quality';
import type { BeamInputs } from './shaders/beam';
import { composeMaterial, type RoomLight } from './shaders/compose';
import { createFillShape } from './shaders/fill';
import { createGrid } from './shaders/grid';
import { createHaloSquares, haloMaterial } from './shaders/halo';
import { countMaterial, createHull, hazeMaterial, surfaceMaterial } from './shaders/hull';
import {
  type Exposure,
  eyeMaterial,
  growMaterial,
  pictureMaterial,
  shrinkMaterial,
  smoothMaterial,
} from './shaders/picture';
import type { ViewUniforms } from './shaders/view';
import { Targets } from './targets';

/** What all qualities share, so that a change of quality keeps the beams and the eye. */
interface PipelineInputs {
  beams: BeamInputs;
  view: ViewUniforms;
  room: RoomLight;
  exposure: Exposure;
}

interface PictureContent {
  /** How many rows of beams are lit. */
  beams: number;
  /** Without them lamps only light what they meet. */
  showsBeams: boolean;
  showsGrid: boolean;
}

/** One step on the way to the picture. */
interface Step {
  /** The canvas when there is none. */
  target?: RenderTarget;
  material: NodeMaterial;
  /** Fills the whole target when there is none. */
  shape?: BufferGeometry;
  /** Draws over what is there. */
  isOver?: boolean;
  /** Asks the depth of the solids. */
  usesDepth?: boolean;
  /** Shows beams themselves, not what they light. */
  isBeam?: boolean;
  isGrid?: boolean;
}

interface Pass extends Step {
  scene: Scene;
}

/**
 * Solids, then the light of all beams on them, then their light in haze, then everything together as the eye sees it.
 * What it costs depends on beams and pixels, not on what stands on the stage.
 */
export class Pipeline {
  readonly targets: Targets;
  private readonly hull = createHull();
  private readonly halos = createHaloSquares();
  private readonly whole = createFillShape();
  private readonly passes: readonly Pass[];
  /** Each shader looks through the uniforms of the view. */
  private readonly camera = new PerspectiveCamera();
  /** The depth is made anew with its first use, and until then nothing is lit. */
  private isFresh = true;

  constructor(
    private readonly renderer: WebGPURenderer,
    private readonly inputs: PipelineInputs,
    quality: Quality,
  ) {
    this.targets = new Targets(quality);
    this.passes = this.createSteps(quality).map((step) => ({ ...step, scene: this.sceneOf(step) }));
  }

  resize(width: number, height: number): void {
    this.targets.resize(width, height);
    this.isFresh = true;
  }

  /** Draws all that the canvas will show; `present` brings it there. */
  render(solids: Scene, camera: PerspectiveCamera, content: PictureContent): void {
    this.inputs.view.look(camera);
    this.hull.instanceCount = content.beams;
    this.halos.instanceCount = content.beams;
    for (const { scene, isBeam, isGrid } of this.passes) {
      scene.visible = !(isBeam && !content.showsBeams) && !(isGrid && !content.showsGrid);
    }
    for (let picture = this.isFresh ? 2 : 1; picture > 0; picture--) {
      this.renderer.setRenderTarget(this.targets.solids);
      this.renderer.render(solids, camera);
      this.drawPasses((target) => target !== undefined);
    }
    this.isFresh = false;
  }

  /** There is a picture of the present size. */
  get hasPicture(): boolean {
    return !this.isFresh;
  }

  /** Puts it on the canvas. */
  present(): void {
    this.drawPasses((target) => target === undefined);
  }

  /**
   * Shaders take long to build: this does it while the page goes on. The card finishes them only when it first draws with
   * them, so a tiny picture follows that nobody sees.
   */
  async prepare(solids: Scene, camera: PerspectiveCamera, fence: Fence, isUnwanted: () => boolean): Promise<void> {
    this.hull.instanceCount = 1;
    this.halos.instanceCount = 1;
    await this.build(this.targets.solids, solids, camera);
    for (const { target = null, scene } of this.passes) {
      if (isUnwanted()) return;
      await this.build(target, scene, this.camera);
    }
    if (isUnwanted()) return;
    this.render(solids, camera, { beams: 1, showsBeams: true, showsGrid: true });
    fence.set();
    await fence.passed();
  }

  /** How many beams lie behind each pixel, into `target`. */
  count(target: RenderTarget): void {
    const material = countMaterial(this.inputs.beams, this.inputs.view);
    this.renderer.setRenderTarget(target);
    this.renderer.render(this.sceneOf({ material, shape: this.hull }), this.camera);
    this.renderer.setRenderTarget(null);
    material.dispose();
  }

  dispose(): void {
    this.targets.dispose();
    for (const shape of [this.hull, this.halos, this.whole]) shape.dispose();
    for (const { material, shape } of this.passes) {
      material.dispose();
      shape?.dispose();
    }
  }

  private async build(target: RenderTarget | null, scene: Scene, camera: PerspectiveCamera): Promise<void> {
    this.renderer.setRenderTarget(target);
    const built = this.renderer.compileAsync(scene, camera);
    // Others may draw meanwhile.
    this.renderer.setRenderTarget(null);
    await built;
  }

  private drawPasses(isMeant: (target: RenderTarget | undefined) => boolean): void {
    const { renderer } = this;
    for (const { target, scene, isOver, usesDepth } of this.passes) {
      // What is cleared must be, even when nothing comes into it.
      if (!isMeant(target) || (isOver && !scene.visible)) continue;
      renderer.autoClear = !isOver;
      renderer.autoClearDepth = !usesDepth;
      renderer.setRenderTarget(target ?? null);
      renderer.render(scene, this.camera);
    }
    renderer.setRenderTarget(null);
    renderer.autoClear = true;
    renderer.autoClearDepth = true;
  }

  private sceneOf({ shape = this.whole, material }: Step): Scene {
    const mesh = new Mesh(shape, material);
    mesh.frustumCulled = false;
    return new Scene().add(mesh);
  }

  private createSteps({ gobos, shadowSteps, hazeShadowSteps }: Quality): Step[] {
    const { beams, view, room, exposure } = this.inputs;
    const { surfaces, light, haze, mirror, bright, glare, shown } = this.targets;
    const { eye } = exposure;
    const surface = surfaceMaterial(beams, view, surfaces, shadowSteps);
    const hazeLight = hazeMaterial(beams, view, surfaces, { gobos, shadowSteps: hazeShadowSteps });
    const steps: Step[] = [
      { target: light, material: surface, shape: this.hull, usesDepth: true },
      { target: haze, material: hazeLight, shape: this.hull, isBeam: true },
    ];
    if (mirror) {
      const mirrored = hazeMaterial(beams, view, surfaces, { gobos: 'brightness', shadowSteps: 0 }, true);
      steps.push({ target: mirror, material: mirrored, shape: this.hull, isBeam: true });
    }
    steps.push(
      { target: bright, material: composeMaterial(beams, view, room, { solids: surfaces, light, haze, mirror }) },
      {
        target: bright,
        material: haloMaterial(beams, view, surfaces.depths),
        shape: this.halos,
        isOver: true,
        isBeam: true,
      },
    );
    let larger = bright;
    for (const target of glare) {
      steps.push({ target, material: shrinkMaterial(larger.texture, larger === bright) });
      larger = target;
    }
    const smallest = larger.texture;
    for (let level = glare.length - 1; level > 0; level--) {
      const [from, target] = [glare[level], glare[level - 1]];
      if (from && target) steps.push({ target, material: growMaterial(from.texture), isOver: true });
    }
    const sources = {
      light: bright.texture,
      glare: (glare[0] ?? bright).texture,
      eye: eye.texture,
      colours: surfaces.colours,
    };
    steps.push(
      { target: eye, material: eyeMaterial(smallest, exposure), isOver: true },
      { target: shown, material: pictureMaterial(sources, exposure) },
      { material: smoothMaterial(shown.texture) },
      { ...createGrid(view, surfaces.depths), isOver: true, isGrid: true },
    );
    return steps;
  }
}
