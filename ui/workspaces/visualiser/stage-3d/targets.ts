import {
  DepthTexture,
  FloatType,
  HalfFloatType,
  LinearFilter,
  NearestFilter,
  RedFormat,
  RenderTarget,
  type RenderTargetOptions,
  UnsignedByteType,
} from 'three/webgpu';
import type { Quality } from './quality';
import type { SolidTextures } from './shaders/hull';

/** The pictures that the passes hand to each other. */
export class Targets {
  private readonly sized: { target: RenderTarget; scale: number }[] = [];
  /** Colour and mark, normal and own light, distance. */
  readonly solids = this.add(1, { count: 3, depthBuffer: true, minFilter: NearestFilter, magFilter: NearestFilter });
  /** What lamps throw on the solids. */
  readonly light = this.add(1, { depthBuffer: true });
  readonly haze: RenderTarget;
  readonly mirror?: RenderTarget;
  /** In true brightness. */
  readonly bright = this.add(1);
  /** Each half as large as the one before. */
  readonly glare: RenderTarget[];
  readonly shown = this.add(1, { type: UnsignedByteType });

  constructor({ hazeSize, mirror, glareLevels }: Quality) {
    this.solids.depthTexture = new DepthTexture(1, 1, FloatType);
    this.light.depthTexture = this.solids.depthTexture;
    this.surfaces.depths.format = RedFormat;
    this.surfaces.depths.type = FloatType;
    this.haze = this.add(hazeSize);
    if (mirror) this.mirror = this.add(1 / 8);
    this.glare = Array.from({ length: glareLevels }, (_, level) => this.add(0.5 ** (level + 1)));
  }

  get surfaces(): SolidTextures {
    const [colours, normals, depths] = this.solids.textures;
    if (!colours || !normals || !depths) throw new Error('The picture of the solids has three textures.');
    return { colours, normals, depths };
  }

  resize(width: number, height: number): void {
    for (const { target, scale } of this.sized) {
      target.setSize(Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale)));
    }
  }

  /** On the graphics card. */
  get bytes(): number {
    const bytesPerPixel = (target: RenderTarget) => {
      if (target === this.solids) return 8 + 8 + 4 + 4;
      return target === this.shown ? 4 : 8;
    };
    return this.sized.reduce((sum, { target }) => sum + target.width * target.height * bytesPerPixel(target), 0);
  }

  dispose(): void {
    this.solids.depthTexture?.dispose();
    for (const { target } of this.sized) target.dispose();
  }

  private add(scale: number, options: RenderTargetOptions = {}): RenderTarget {
    const target = new RenderTarget(1, 1, { ...halfFloats, ...options });
    this.sized.push({ target, scale });
    return target;
  }
}

const halfFloats: RenderTargetOptions = {
  type: HalfFloatType,
  depthBuffer: false,
  minFilter: LinearFilter,
  magFilter: LinearFilter,
};
