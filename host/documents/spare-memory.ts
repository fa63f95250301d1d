/**
 * Keeps the memory of a large show for the next one. Fresh memory comes from the system page by page: that takes longer
 * than copying 100 MB, and it holds up the light.
 */
export class SpareMemory {
  private spare = new ArrayBuffer(0);

  take(size: number): Uint8Array<ArrayBuffer> {
    const { spare } = this;
    this.spare = new ArrayBuffer(0);
    const fits = spare.byteLength >= size && spare.byteLength < 2 * size;
    // Shows grow.
    return new Uint8Array(fits ? spare : new ArrayBuffer(Math.ceil(size * 1.1)), 0, size);
  }

  /** Nobody may read these bytes any more. */
  giveBack({ buffer }: Uint8Array<ArrayBuffer>): void {
    this.spare = buffer;
  }
}
