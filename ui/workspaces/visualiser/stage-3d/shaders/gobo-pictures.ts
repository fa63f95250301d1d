import { int, length, smoothstep, texture, texture3D, uniform, vec3 } from 'three/tsl';
import {
  Data3DTexture,
  DataArrayTexture,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  RedFormat,
  RepeatWrapping,
  RGFormat,
} from 'three/webgpu';
import {
  type GoboTables,
  goboLineAngles,
  goboLineOffsets,
  goboLineSteps,
  goboSize,
} from '../../../../../domain/visualiser/gobo-lines';
import type { Float, Vec2 } from './nodes';

const pictureBytes = goboSize * goboSize;
const lineNumbers = goboLineOffsets * goboLineAngles * goboLineSteps * 2;

/** The gobos on the graphics card, each with the table of light along its lines. */
export class GoboPictures {
  /** Share of light that each lets through; 0 for one that isn't there yet. */
  coverage = new Float32Array(0);
  private pictures = createPictures(1);
  private lines = createLines(1);
  private readonly pictureNode = texture(this.pictures);
  private readonly lineNode = texture3D(this.lines);
  private readonly layers = uniform(1);

  /** Makes room for as many gobos. */
  reserve(count: number): void {
    const layers = Math.ceil(Math.max(1, count) / 8) * 8;
    if (layers <= this.coverage.length) return;
    const pictures = createPictures(layers);
    const lines = createLines(layers);
    if (this.coverage.length > 0) {
      bytesOf(pictures).set(bytesOf(this.pictures));
      numbersOf(lines).set(numbersOf(this.lines));
    }
    const coverage = new Float32Array(layers);
    coverage.set(this.coverage);
    this.dispose();
    this.pictures = pictures;
    this.lines = lines;
    this.coverage = coverage;
    this.pictureNode.value = pictures;
    this.lineNode.value = lines;
    this.layers.value = layers;
  }

  put(layer: number, { picture, lines, coverage }: GoboTables): void {
    this.reserve(layer + 1);
    bytesOf(this.pictures).set(picture, layer * pictureBytes);
    numbersOf(this.lines).set(lines, layer * lineNumbers);
    this.coverage[layer] = Math.max(1e-3, coverage);
    this.pictures.needsUpdate = true;
    this.lines.needsUpdate = true;
  }

  /** The light at a place of the gobo, -1..1 both ways; each level is half as sharp. */
  picture(gobo: Float, place: Vec2, level: Float): Float {
    const light = this.pictureNode.sample(place.mul(0.5).add(0.5)).depth(int(gobo)).level(level).x;
    // Around a gobo that is made smaller there is metal.
    return light.mul(smoothstep(1.02, 1.12, length(place)).oneMinus());
  }

  /** Light along a line up to a point, sharp and out of focus. All are 0..1: distance from the middle, direction, way. */
  lineSum(gobo: Float, offset: Float, direction: Float, along: Float): Vec2 {
    const way = along
      .clamp(0, 1)
      .mul(goboLineSteps - 1)
      .add(0.5)
      .add(gobo.mul(goboLineSteps));
    const place = vec3(offset, direction.add(0.5 / goboLineAngles), way.div(this.layers.mul(goboLineSteps)));
    return this.lineNode.sample(place).level(int(0)).xy;
  }

  dispose(): void {
    this.pictures.dispose();
    this.lines.dispose();
  }
}

const bytesOf = (pictures: DataArrayTexture) => pictures.image.data as Uint8Array;
const numbersOf = (lines: Data3DTexture) => lines.image.data as unknown as Uint16Array;

function createPictures(layers: number): DataArrayTexture {
  const pictures = new DataArrayTexture(new Uint8Array(pictureBytes * layers), goboSize, goboSize, layers);
  pictures.format = RedFormat;
  pictures.minFilter = LinearMipmapLinearFilter;
  pictures.magFilter = LinearFilter;
  pictures.generateMipmaps = true;
  pictures.needsUpdate = true;
  return pictures;
}

function createLines(layers: number): Data3DTexture {
  const numbers = new Uint16Array(lineNumbers * layers);
  const lines = new Data3DTexture(numbers, goboLineOffsets, goboLineAngles, goboLineSteps * layers);
  lines.format = RGFormat;
  lines.type = HalfFloatType;
  lines.minFilter = LinearFilter;
  lines.magFilter = LinearFilter;
  lines.wrapT = RepeatWrapping;
  lines.needsUpdate = true;
  return lines;
}
