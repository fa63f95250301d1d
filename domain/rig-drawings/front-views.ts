import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Dimensions } from '../records/scene';
import { resolveFixtureDimensions } from '../visualiser/fixture-kinds';
import { type Box, drawBox, drawLine, mm } from './svg';
import { classifyFixtureSymbol, type FixtureSymbolClass, type SymbolSize } from './symbols';

// Lamps as they look from the front, for types without a model of their own.

const usualSizes: Partial<Record<FixtureSymbolClass, Dimensions>> = {
  moving: { width: 0.38, height: 0.56, depth: 0.34 },
  'moving-spot': { width: 0.38, height: 0.56, depth: 0.34 },
  'moving-wash': { width: 0.38, height: 0.56, depth: 0.34 },
  hybrid: { width: 0.38, height: 0.56, depth: 0.34 },
  batten: { width: 1.05, height: 0.18, depth: 0.2 },
  strobe: { width: 0.5, height: 0.24, depth: 0.24 },
  blinder: { width: 0.5, height: 0.24, depth: 0.24 },
};
const otherSize: Dimensions = { width: 0.34, height: 0.28, depth: 0.34 };

/** Millimetres, before it is turned. */
export function fixtureElevationSize(
  personality: Personality | undefined,
  fixture: Pick<Fixture, 'typeIcon' | 'manufacturer' | 'model'>,
  mmPerMetre: number,
): SymbolSize {
  const size = personality
    ? resolveFixtureDimensions(personality)
    : (usualSizes[classifyFixtureSymbol(undefined, fixture)] ?? otherSize);
  return { width: Math.max(1.2, size.width * mmPerMetre), height: Math.max(1.2, size.height * mmPerMetre) };
}

/** Centred on the point, and turned about it. */
export function drawFixtureElevation(
  personality: Personality | undefined,
  fixture: Pick<Fixture, 'typeIcon' | 'manufacturer' | 'model'>,
  x: number,
  y: number,
  rotation: number,
  colour: string,
  mmPerMetre: number,
): string {
  const symbol = classifyFixtureSymbol(personality, fixture);
  const { width, height } = fixtureElevationSize(personality, fixture, mmPerMetre);
  const box = { x: x - width / 2, y: y - height / 2, width, height };
  const { kind, pen = '', shapes } = drawBody(symbol, isCompact(personality ?? fixture), box);
  const turned = rotation ? ` transform="rotate(${mm(rotation)} ${mm(x)} ${mm(y)})"` : '';
  return `<g class="fixture-geometry ${kind}" stroke="${colour || '#334155'}"${pen} stroke-linejoin="round"${turned}>${shapes}</g>`;
}

function isCompact({ manufacturer, model }: Pick<Fixture, 'manufacturer' | 'model'>): boolean {
  const name = `${manufacturer} ${model}`.toLowerCase();
  return name.includes('robe') && /robin\s*100/.test(name) && name.includes('ledbeam');
}

interface Body {
  kind: string;
  pen?: string;
  shapes: string;
}

const standardPen = ' stroke-width=".45"';

function drawBody(symbol: FixtureSymbolClass, compact: boolean, box: Box): Body {
  switch (symbol) {
    case 'moving':
    case 'moving-spot':
    case 'moving-wash':
    case 'hybrid':
      return compact
        ? { kind: 'fixture-moving fixture-robin-100', shapes: drawCompactHead(box) }
        : { kind: 'fixture-moving', pen: standardPen, shapes: drawStandingHead(box) };
    case 'batten':
    case 'strobe':
    case 'blinder':
      return { kind: 'fixture-batten', pen: standardPen, shapes: drawBar(symbol, box) };
    default:
      return {
        kind: 'fixture-static',
        pen: `${standardPen} fill="#fff" fill-opacity=".9"`,
        shapes: drawFixedLamp(box),
      };
  }
}

/** Numbers of a path with the letters between them. */
function path(pieces: TemplateStringsArray, ...numbers: number[]): string {
  return pieces.map((piece, index) => piece + (index < numbers.length ? mm(numbers[index] ?? 0) : '')).join('');
}

const ellipse = (x: number, y: number, rx: number, ry: number, look: string) =>
  `<ellipse cx="${mm(x)}" cy="${mm(y)}" rx="${mm(rx)}" ry="${mm(ry)}" ${look}/>`;
const circle = (x: number, y: number, r: number, look: string) =>
  `<circle cx="${mm(x)}" cy="${mm(y)}" r="${mm(r)}" ${look}/>`;

function drawCompactHead({ x: left, y: top, width: w, height: h }: Box): string {
  const x = left + w / 2;
  const [barTop, barHeight, arm] = [top + 0.11 * h, 0.18 * h, 0.34 * w];
  const [headWidth, headHeight, headTop] = [0.58 * w, 0.42 * h, top + 0.55 * h];
  const bend = headTop + 0.18 * headHeight;
  const accent = (side: number) =>
    drawLine(
      x + side * 0.8 * arm,
      barTop + 0.72 * barHeight,
      x + side * 0.8 * arm,
      headTop + 0.28 * headHeight,
      ' stroke="#65717a" stroke-width=".42"',
    );
  const bar = { x: x - 0.47 * w, y: barTop, width: 0.94 * w, height: barHeight };
  const head = { x: x - headWidth / 2, y: headTop, width: headWidth, height: headHeight };
  const yoke = path`M${x - arm} ${barTop + 0.72 * barHeight}V${headTop + 0.35 * headHeight}Q${x - arm} ${bend} ${x - 0.72 * arm} ${bend}H${x + 0.72 * arm}Q${x + arm} ${bend} ${x + arm} ${headTop + 0.35 * headHeight}V${headTop + 0.78 * headHeight}`;
  const lens = headTop + 0.7 * headHeight;
  return [
    drawBox(bar, ' rx="1.2" fill="#252e37" stroke-width=".55"'),
    `<path d="${yoke}" fill="none" stroke="#222b34" stroke-width="${mm(Math.max(1.1, 0.1 * w))}"/>`,
    accent(-1),
    accent(1),
    drawBox(head, ` rx="${mm(0.2 * headWidth)}" fill="#303a43" stroke-width=".55"`),
    ellipse(x, lens, 0.34 * headWidth, 0.16 * headHeight, 'fill="#101820" stroke="#87939c" stroke-width=".48"'),
    ellipse(x, lens, 0.2 * headWidth, 0.09 * headHeight, 'fill="#26343d" stroke="#c0c8ce" stroke-width=".32"'),
  ].join('');
}

function drawStandingHead({ x: left, y: top, width: w, height: h }: Box): string {
  const x = left + w / 2;
  const [baseHeight, baseWidth] = [0.2 * h, 0.76 * w];
  const [headHeight, headWidth] = [0.39 * h, 0.78 * w];
  const [baseTop, headTop, pivot] = [top + h - baseHeight, top + 0.08 * h, top + 0.57 * h];
  const lens = Math.max(0.55, 0.18 * Math.min(w, headHeight));
  const lensY = headTop + 0.57 * headHeight;
  const shoulder = baseTop + 0.18 * baseHeight;
  const lower = (side: number) =>
    path`M${x + side * 0.34 * baseWidth} ${baseTop + 0.05 * baseHeight}L${x + side * 0.31 * w} ${pivot}`;
  const arm = (side: number) => lower(side) + path`L${x + side * 0.38 * headWidth} ${headTop + 0.7 * headHeight}`;
  const base = path`M${x - baseWidth / 2} ${shoulder}Q${x - baseWidth / 2} ${baseTop} ${x - 0.36 * baseWidth} ${baseTop}H${x + 0.36 * baseWidth}Q${x + baseWidth / 2} ${baseTop} ${x + baseWidth / 2} ${shoulder}L${x + 0.4 * baseWidth} ${baseTop + 0.86 * baseHeight}H${x - 0.4 * baseWidth}Z`;
  const head = path`M${x - headWidth / 2 + 0.4} ${headTop + 0.25 * headHeight}Q${x - headWidth / 2} ${headTop} ${x} ${headTop}Q${x + headWidth / 2} ${headTop} ${x + headWidth / 2 - 0.4} ${headTop + 0.25 * headHeight}L${x + 0.43 * headWidth} ${headTop + 0.82 * headHeight}Q${x} ${headTop + 1.08 * headHeight} ${x - 0.43 * headWidth} ${headTop + 0.82 * headHeight}Z`;
  return [
    ellipse(x, baseTop + 0.92 * baseHeight, 0.5 * baseWidth, Math.max(0.7, 0.18 * baseHeight), 'fill="#111820"'),
    `<path d="${base}" fill="#303a43"/>`,
    `<path d="${arm(-1)}${arm(1)}" fill="none" stroke="#202932" stroke-width="${mm(Math.max(0.7, 0.11 * w))}"/>`,
    `<path d="${lower(-1)}${lower(1)}" fill="none" stroke="#68737d" stroke-width=".32"/>`,
    `<path d="${head}" fill="#39434c"/>`,
    ellipse(x, lensY, 1.18 * lens, 0.9 * lens, 'fill="#101820" stroke="#77838d" stroke-width=".38"'),
    ellipse(x, lensY, 0.64 * lens, 0.49 * lens, 'fill="#17232b" stroke="#aab7bf" stroke-width=".28"'),
    circle(x, lensY, Math.max(0.3, 0.24 * lens), 'fill="#45545f" stroke="none"'),
    circle(x, pivot, Math.max(0.45, 0.07 * w), 'fill="#37434c" stroke="#8d98a0" stroke-width=".3"'),
  ].join('');
}

function drawBar(symbol: 'batten' | 'strobe' | 'blinder', { x: left, y: top, width: w, height: h }: Box): string {
  const y = top + h / 2;
  const body = Math.max(1.2, symbol === 'strobe' ? 0.4 * w : 0.72 * h);
  const across = (from: number, to: number, at: number, look: string) =>
    drawLine(left + from * w, at, left + to * w, at, ` ${look}`);
  const front = {
    batten: () =>
      Array.from({ length: 11 }, (_, cell) =>
        circle(
          left + w * (0.08 + 0.084 * cell),
          y,
          Math.max(0.65, 0.18 * body),
          'fill="#080d12" stroke="#404b55" stroke-width=".28"',
        ),
      ),
    strobe: () =>
      Array.from({ length: 4 }, (_, tube) =>
        across(0.04, 0.96, y - 0.3 * body + 0.2 * body * tube, 'stroke="#9ba6ae" stroke-width=".42"'),
      ),
    blinder: () => [across(0.12, 0.88, y, 'stroke="#626e78" stroke-width=".45"')],
  }[symbol]();
  return [
    drawBox({ x: left, y: y - body / 2, width: w, height: body }, ' rx=".7" fill="#202a33"'),
    across(0.03, 0.97, y - 0.42 * body, 'stroke="#65717a" stroke-width=".3"'),
    ...front,
  ].join('');
}

function drawFixedLamp({ x: left, y: top, width, height }: Box): string {
  const [x, y] = [left + width / 2, top + height / 2];
  const [w, h] = [0.76 * width, 0.8 * height];
  const body = path`M${x - w / 2} ${y + h / 2}V${y - 0.2 * h}Q${x - w / 2} ${y - h / 2} ${x} ${y - h / 2}Q${x + w / 2} ${y - h / 2} ${x + w / 2} ${y - 0.2 * h}V${y + h / 2}Z`;
  return `<path d="${body}"/>${circle(x, y - 0.12 * h, Math.max(0.5, 0.22 * Math.min(w, h)), 'fill="#dbeafe"')}`;
}
