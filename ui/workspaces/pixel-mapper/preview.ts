import { PixelPicture } from '../../../domain/pixel-mapper/picture';
import type { PixelMapperCell, PixelMapperLayer, PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { CellSheet, type DrawnCell } from './cell-sheet';

interface PreviewScene {
  layout: PixelMapperLayout;
  /** With the masters on them. */
  layers: readonly PixelMapperLayer[];
  bpm: number;
  /** Seconds. */
  time: number;
  audioLevel: number;
  /** The whole picture behind the cells, or nothing but the cells. */
  showsPicture: boolean;
  selected: ReadonlySet<string>;
  /** Of the fixtures, by id. */
  numbers: ReadonlyMap<string, number>;
}

interface Drawing extends Pick<PreviewScene, 'layout' | 'numbers' | 'selected'> {
  /** Marks the places of the picture that are cells themselves, because these are too small for a shape of their own. */
  cellPlaces: Uint8Array;
}

// Colours that stand in the dark well of the lamps, in both themes.
const wash = { strength: 0.6, colour: [8, 11, 14] } as const;
const gridLine = '#ffffff12';
const edge = '#ffffff59';
const ringColours = { ring: '#fff8ea', around: '#14171a' };

/** Where a place of the canvas is smaller than this, cells that lie side by side would cover each other. */
const smallestCell = 8;
const gap = 4;

/**
 * The moving picture of a layout, in three layers that the browser puts together: the picture itself, a pixel for each
 * place of the layout; the cells in their colours; and the lines, which stand still.
 */
export class PixelPreview {
  private readonly contexts: Record<'picture' | 'cells' | 'lines', CanvasRenderingContext2D>;
  private picture: PixelPicture | undefined;
  private image: ImageData | undefined;
  private drawing: Drawing | undefined;
  private sheet: CellSheet | undefined;

  /** `element` holds three canvases. */
  constructor(private readonly element: HTMLElement) {
    // They are written as bytes, so they are kept in the memory where these are.
    const [picture, cells, lines] = [...element.querySelectorAll('canvas')].map((canvas) =>
      canvas.getContext('2d', { willReadFrequently: true }),
    );
    if (!picture || !cells || !lines) throw new Error('The preview needs three canvases.');
    this.contexts = { picture, cells, lines };
  }

  draw(scene: PreviewScene): void {
    const ratio = window.devicePixelRatio || 1;
    const drawing = this.prepare(scene, ratio);
    const bytes = this.paint(scene);
    this.drawPicture(bytes, drawing.cellPlaces, scene.showsPicture);
    this.sheet?.draw(this.contexts.cells, bytes);
  }

  private paint({ layout, layers, bpm, time, audioLevel }: PreviewScene): Uint8ClampedArray {
    if (this.picture?.width !== layout.width || this.picture.height !== layout.height) {
      this.picture = new PixelPicture(layout);
    }
    this.picture.paint(layers, bpm, time, audioLevel);
    return this.picture.bytes;
  }

  /** Dark behind the cells, so that these stand out. */
  private drawPicture(bytes: Uint8ClampedArray, cellPlaces: Uint8Array, showsPicture: boolean): void {
    const { picture: context } = this.contexts;
    const { width, height } = context.canvas;
    if (this.image?.width !== width || this.image.height !== height) this.image = new ImageData(width, height);
    const { data } = this.image;
    const [red, green, blue] = wash.colour.map((channel) => channel * wash.strength) as [number, number, number];
    const light = 1 - wash.strength;
    for (let place = 0; place < cellPlaces.length; place++) {
      const at = place * 4;
      const isCell = cellPlaces[place] === 1;
      const factor = isCell ? 1 : light;
      data[at] = (bytes[at] as number) * factor + (isCell ? 0 : red);
      data[at + 1] = (bytes[at + 1] as number) * factor + (isCell ? 0 : green);
      data[at + 2] = (bytes[at + 2] as number) * factor + (isCell ? 0 : blue);
      data[at + 3] = isCell || showsPicture ? 255 : 0;
    }
    context.putImageData(this.image, 0, 0);
  }

  /** What changes only with the layout, the selection and the size on the screen. */
  private prepare({ layout, numbers, selected }: PreviewScene, ratio: number): Drawing {
    const { picture, cells: cellCanvas, lines } = this.contexts;
    const width = Math.max(1, Math.round(this.element.clientWidth * ratio));
    const height = Math.max(1, Math.round(this.element.clientHeight * ratio));
    const last = this.drawing;
    const isSameSize = lines.canvas.width === width && lines.canvas.height === height;
    if (isSameSize && last?.layout === layout && last.numbers === numbers && last.selected === selected) return last;

    setSize(picture.canvas, layout.width, layout.height);
    setSize(cellCanvas.canvas, width, height);
    const isDense = Math.min(width / layout.width, height / layout.height) < smallestCell * ratio;
    setLabelLook(cellCanvas, ratio);
    const placed = layout.cells.map((cell) => placeCell(cell, layout, numbers, cellCanvas, ratio));
    const cellPlaces = new Uint8Array(layout.width * layout.height);
    cellCanvas.clearRect(0, 0, width, height);
    if (isDense) {
      for (const { pixel } of placed) cellPlaces[pixel / 4] = 1;
      this.sheet = undefined;
    } else {
      if (this.sheet?.width !== width || this.sheet.height !== height) this.sheet = new CellSheet(width, height);
      this.sheet.place(placed, cellCanvas);
    }
    // Giving it a size clears it.
    Object.assign(lines.canvas, { width, height });
    const isChosen = (_: DrawnCell, place: number) => selected.has(layout.cells[place]?.id ?? '');
    if (!isDense) drawGrid(lines, layout, outlines(placed), ratio);
    drawRings(lines, placed.filter(isChosen), ratio);
    this.drawing = { layout, numbers, selected, cellPlaces };
    return this.drawing;
  }
}

function setLabelLook(context: CanvasRenderingContext2D, ratio: number): void {
  const size = Math.max(10, Math.round(11 * ratio));
  context.font = `650 ${size}px "Encode Sans Variable", "Encode Sans", sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
}

const limit = (place: number, size: number) => Math.min(size - 1, Math.max(0, place));

function setSize(canvas: HTMLCanvasElement, width: number, height: number): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
}

function placeCell(
  cell: PixelMapperCell,
  layout: PixelMapperLayout,
  numbers: PreviewScene['numbers'],
  context: CanvasRenderingContext2D,
  ratio: number,
): DrawnCell {
  const cellWidth = context.canvas.width / layout.width;
  const cellHeight = context.canvas.height / layout.height;
  const column = limit(Math.round(cell.x), layout.width);
  const row = limit(Math.round(cell.y), layout.height);
  const width = Math.max(smallestCell, cellWidth * (cell.scaleX ?? 1) - gap);
  const height = Math.max(smallestCell, cellHeight * (cell.scaleY ?? 1) - gap);
  const angle = ((cell.rotation ?? 0) * Math.PI) / 180;
  const label = `${numbers.get(cell.fixtureId) ?? '?'}.${cell.segment < 0 ? 'W' : cell.segment + 1}`;
  const hasRoom = width > 20 * ratio && height > 12 * ratio && context.measureText(label).width < width + 2 * ratio;
  return {
    pixel: (row * layout.width + column) * 4,
    x: (cell.x + 0.5) * cellWidth,
    y: (cell.y + 0.5) * cellHeight,
    width,
    height,
    radius: Math.min(3 * ratio, width / 4, height / 4),
    cos: Math.cos(angle),
    sin: Math.sin(angle),
    label: hasRoom ? label : '',
  };
}

/** All in one: thousands of single lines would take long. */
function outlines(cells: readonly DrawnCell[]): Path2D {
  const all = new Path2D();
  for (const { x, y, width, height, radius, cos, sin } of cells) {
    const path = new Path2D();
    path.roundRect(-width / 2, -height / 2, width, height, radius);
    all.addPath(path, { a: cos, b: sin, c: -sin, d: cos, e: x, f: y });
  }
  return all;
}

/** It lies behind the cells. */
function drawGrid(
  context: CanvasRenderingContext2D,
  { width: columns, height: rows }: PixelMapperLayout,
  cells: Path2D,
  ratio: number,
): void {
  const { width, height } = context.canvas;
  context.strokeStyle = gridLine;
  context.beginPath();
  for (let column = 0; column <= columns; column++) {
    const x = (column / columns) * width;
    context.moveTo(x, 0);
    context.lineTo(x, height);
  }
  for (let row = 0; row <= rows; row++) {
    const y = (row / rows) * height;
    context.moveTo(0, y);
    context.lineTo(width, y);
  }
  context.stroke();
  context.globalCompositeOperation = 'destination-out';
  context.fill(cells);
  context.globalCompositeOperation = 'source-over';
  context.strokeStyle = edge;
  context.lineWidth = ratio;
  context.stroke(cells);
}

/** The ring of a chosen cell leaves room for the colour inside. */
function drawRings(context: CanvasRenderingContext2D, chosen: readonly DrawnCell[], ratio: number): void {
  if (chosen.length === 0) return;
  const smallest = Math.min(...chosen.map(({ width, height }) => Math.min(width, height)));
  const ring = Math.max(1.5 * ratio, Math.min(3 * ratio, smallest / 10));
  const path = outlines(chosen);
  for (const [colour, thickness] of [
    [ringColours.around, 2 * ring],
    [ringColours.ring, ring],
  ] as const) {
    context.strokeStyle = colour;
    context.lineWidth = thickness;
    context.stroke(path);
  }
}
