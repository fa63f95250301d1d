import { int, ivec2, texture, textureLoad } from 'three/tsl';
import { DataTexture, FloatType, type Node, RGBAFormat } from 'three/webgpu';
import type { Vec4 } from './nodes';

/** A table of numbers on the graphics card. It may grow while shaders read it. */
export class NumberTable {
  private table: DataTexture;
  private readonly node;

  constructor(private readonly texels: number) {
    this.table = this.create(new Float32Array(texels * 4));
    this.node = texture(this.table);
  }

  /** What the next picture reads. While it is the same array, only its numbers go to the card. */
  show(numbers: Float32Array): void {
    if (this.table.image.data !== numbers) {
      this.table.dispose();
      this.table = this.create(numbers);
      this.node.value = this.table;
    }
    this.table.needsUpdate = true;
  }

  get bytes(): number {
    return this.table.image.data?.byteLength ?? 0;
  }

  at(texel: number | Node<'int'>, row: Node<'int'>): Vec4 {
    return textureLoad(this.node, ivec2(typeof texel === 'number' ? int(texel) : texel, row), int(0));
  }

  dispose(): void {
    this.table.dispose();
  }

  private create(numbers: Float32Array): DataTexture {
    const rows = Math.max(1, numbers.length / 4 / this.texels);
    return new DataTexture(numbers as Float32Array<ArrayBuffer>, this.texels, rows, RGBAFormat, FloatType);
  }
}
