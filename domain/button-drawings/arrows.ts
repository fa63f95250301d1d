// An arrow in a drawing is a line and two heads. What it looks like stands in its id, so that one that is read again is
// still an arrow.

export const arrowShapes = ['triangle', 'open', 'stealth', 'diamond', 'circle'] as const;
export const lineStyles = ['solid', 'dashed', 'short-dash', 'dotted', 'dash-dot'] as const;

export type ArrowShape = (typeof arrowShapes)[number];
export type LineStyle = (typeof lineStyles)[number];

export interface ArrowLook {
  start: boolean;
  end: boolean;
  arrowShape: ArrowShape;
  lineStyle: LineStyle;
}

const prefix = 'button-drawing-arrow';
const isOne = <Name extends string>(names: readonly Name[], name: string): name is Name => names.includes(name as Name);

/** The suffix tells arrows of the same look apart. */
export function arrowId({ start, end, arrowShape, lineStyle }: ArrowLook, suffix: string): string {
  return [prefix, Number(start), Number(end), arrowShape, lineStyle.replace('-', ''), suffix].join('-');
}

export function readArrowId(id: unknown): (ArrowLook & { suffix: string }) | undefined {
  const [, start, end, rest = ''] = /^button-drawing-arrow-([01])-([01])-(.+)$/.exec(String(id)) ?? [];
  if (!rest) return undefined;
  const heads = { start: start === '1', end: end === '1' };
  const [arrowShape = '', style = '', ...suffix] = rest.split('-');
  const lineStyle = lineStyles.find((name) => name.replace('-', '') === style);
  if (isOne(arrowShapes, arrowShape) && lineStyle && suffix.length > 0) {
    return { ...heads, arrowShape, lineStyle, suffix: suffix.join('-') };
  }
  // Older ones say no more than which heads they have.
  return { ...heads, arrowShape: 'triangle', lineStyle: 'solid', suffix: rest };
}

/** Of a head of size 1 that points to the right, around the end of the line. */
const heads: Record<ArrowShape, readonly (readonly [x: number, y: number])[]> = {
  triangle: [
    [-0.5, -0.48],
    [0.5, 0],
    [-0.5, 0.48],
  ],
  open: [
    [-0.5, -0.48],
    [0.5, 0],
    [-0.5, 0.48],
    [-0.28, 0],
    [-0.5, -0.48],
  ],
  stealth: [
    [-0.5, -0.44],
    [0.5, 0],
    [-0.5, 0.44],
    [-0.08, 0],
  ],
  diamond: [
    [-0.5, 0],
    [0, -0.42],
    [0.5, 0],
    [0, 0.42],
  ],
  circle: Array.from({ length: 16 }, (_, k) => [
    0.48 * Math.cos((k * Math.PI) / 8),
    0.48 * Math.sin((k * Math.PI) / 8),
  ]),
};

export const arrowheadPoints = (shape: ArrowShape, size: number) =>
  heads[shape].map(([x, y]) => ({ x: x * size, y: y * size }));

/** How long a head of size 1 is. */
export const arrowheadLength = (shape: ArrowShape) => (shape === 'circle' ? 0.96 : 1);

/** Dash, gap, and so on, for a line of width 1. */
const dashes: Record<LineStyle, readonly number[]> = {
  solid: [],
  dashed: [3, 1.8],
  'short-dash': [1.5, 1.25],
  dotted: [0.08, 1.6],
  'dash-dot': [3, 1.4, 0.08, 1.4],
};

export function dashPattern(style: LineStyle, width: number): number[] | null {
  return style === 'solid' ? null : dashes[style].map((length) => length * width);
}

/** The style that has such a pattern; none for a pattern from elsewhere. */
export function lineStyleOf(pattern: readonly number[] | null | undefined, width: number): LineStyle | undefined {
  const lengths = pattern ?? [];
  return lineStyles.find(
    (style) =>
      dashes[style].length === lengths.length &&
      dashes[style].every((length, place) => Math.abs(length - (lengths[place] ?? 0) / width) < 0.02),
  );
}
