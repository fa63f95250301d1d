/** A mapped cell, in pixels of the screen. */
export interface DrawnCell {
  /** Where its colour begins in the bytes of the picture. */
  pixel: number;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Of its corners. */
  radius: number;
  cos: number;
  sin: number;
  label: string;
}

/**
 * The cells in their colours. It is worked out once which pixel of the screen belongs to which cell; then thousands of
 * them change their colours in every picture as fast as ten.
 */
export class CellSheet {
  private readonly image: ImageData;
  private readonly screen: Uint32Array;
  /** For each pixel the number of its cell from 1, or 0, and how much of it the cell covers, where the opacity stands. */
  private readonly owners: Uint32Array;
  private readonly covers: Uint32Array;
  /** Where the labels are, and how strong. */
  private ink: { places: number[]; strengths: number[] } = { places: [], strengths: [] };
  private cells: readonly DrawnCell[] = [];

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.image = new ImageData(width, height);
    this.screen = new Uint32Array(this.image.data.buffer);
    this.owners = new Uint32Array(width * height);
    this.covers = new Uint32Array(width * height);
  }

  /** `context` is empty, and will be again; it has the look of the labels. */
  place(cells: readonly DrawnCell[], context: CanvasRenderingContext2D): void {
    this.cells = cells;
    this.owners.fill(0);
    this.covers.fill(0);
    for (const [index, cell] of cells.entries()) this.cover(cell, index + 1);
    this.ink = { places: [], strengths: [] };
    const labelled = cells.filter(({ label }) => label);
    if (labelled.length === 0) return;
    for (const { label, x, y } of labelled) context.fillText(label, x, y);
    const { data } = context.getImageData(0, 0, this.width, this.height);
    context.clearRect(0, 0, this.width, this.height);
    for (let place = 0; place < this.owners.length; place++) {
      const strength = data[place * 4 + 3] as number;
      if (strength === 0 || this.owners[place] === 0) continue;
      this.ink.places.push(place);
      this.ink.strengths.push(strength / 255);
    }
  }

  /** Later cells lie over earlier ones. */
  private cover(cell: DrawnCell, owner: number): void {
    const { x, y, cos, sin, radius } = cell;
    const [halfWidth, halfHeight] = [cell.width / 2, cell.height / 2];
    const reachX = Math.abs(cos) * halfWidth + Math.abs(sin) * halfHeight + 1;
    const reachY = Math.abs(sin) * halfWidth + Math.abs(cos) * halfHeight + 1;
    const lastRow = Math.min(this.height - 1, Math.floor(y + reachY));
    const lastColumn = Math.min(this.width - 1, Math.floor(x + reachX));
    for (let row = Math.max(0, Math.floor(y - reachY)); row <= lastRow; row++) {
      for (let column = Math.max(0, Math.floor(x - reachX)); column <= lastColumn; column++) {
        const dx = column + 0.5 - x;
        const dy = row + 0.5 - y;
        const beyondX = Math.abs(dx * cos + dy * sin) - halfWidth + radius;
        const beyondY = Math.abs(dy * cos - dx * sin) - halfHeight + radius;
        const corner = beyondX > 0 && beyondY > 0 ? Math.sqrt(beyondX * beyondX + beyondY * beyondY) : 0;
        // Half a pixel inside the edge it is covered whole, half a pixel outside not at all.
        const inside = 0.5 + radius - (corner || Math.max(beyondX, beyondY));
        if (inside <= 0) continue;
        const place = row * this.width + column;
        const cover = (Math.min(1, inside) * 255) << 24;
        if (inside < 0.5 && this.owners[place] !== 0) continue;
        this.owners[place] = owner;
        this.covers[place] = cover;
      }
    }
  }

  /** `picture` are the bytes that the cells take their colours from. */
  draw(context: CanvasRenderingContext2D, picture: Uint8ClampedArray): void {
    const { cells, owners, covers, screen, ink } = this;
    const colours = new Uint32Array(cells.length + 1);
    const isBright = new Uint8Array(cells.length + 1);
    for (let index = 0; index < cells.length; index++) {
      const { pixel } = cells[index] as DrawnCell;
      const [red, green, blue] = [picture[pixel], picture[pixel + 1], picture[pixel + 2]] as [number, number, number];
      colours[index + 1] = red | (green << 8) | (blue << 16);
      isBright[index + 1] = red + green + blue > 1.5 * 255 ? 1 : 0;
    }
    for (let place = 0; place < screen.length; place++) {
      screen[place] = (colours[owners[place] as number] as number) | (covers[place] as number);
    }
    const { data } = this.image;
    for (let index = 0; index < ink.places.length; index++) {
      const place = ink.places[index] as number;
      const strength = ink.strengths[index] as number;
      const text = isBright[owners[place] as number] ? 17 : 255;
      for (let at = place * 4; at < place * 4 + 3; at++) {
        data[at] = (data[at] as number) * (1 - strength) + text * strength;
      }
    }
    context.putImageData(this.image, 0, 0);
  }
}
