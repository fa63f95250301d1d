import type { Fixture } from '../patch/records';
import type { RigDrawingSettings } from './records';
import { type Box, drawBox, drawLine, drawText, inkColour, mm } from './svg';
import { countLetters, wrapText } from './text-fit';

// A rigger scans numbers first and reads what belongs to one then: its number is white on black, its address heavy.

export interface LabelLine {
  role: 'number' | 'name' | 'address' | 'supply';
  text: string;
}

export function fixtureLabelLines(
  fixture: Pick<Fixture, 'fixtureNumber' | 'name' | 'universe' | 'address' | 'powerCircuit' | 'powerConnector'>,
  settings: Pick<RigDrawingSettings, 'showFixtureId' | 'showAddress' | 'showPower'>,
  powerSourceName?: string,
  powerSourceConnector?: string,
): LabelLine[] {
  const lines: LabelLine[] = [];
  if (settings.showFixtureId) lines.push({ role: 'number', text: `#${fixture.fixtureNumber}` });
  lines.push({ role: 'name', text: fixture.name });
  if (settings.showAddress) lines.push({ role: 'address', text: `U${fixture.universe}/${fixture.address}` });
  if (settings.showPower) {
    const circuit = powerSourceName || fixture.powerCircuit;
    const connector = fixture.powerConnector || powerSourceConnector;
    if (circuit) lines.push({ role: 'supply', text: `Power: ${circuit}` });
    if (connector) lines.push({ role: 'supply', text: connector });
  }
  return lines;
}

export function boxesOverlap(a: Box, b: Box, margin: number): boolean {
  return (
    a.x < b.x + b.width + margin &&
    a.x + a.width + margin > b.x &&
    a.y < b.y + b.height + margin &&
    a.y + a.height + margin > b.y
  );
}

type PlaceLabel = (
  anchorX: number,
  anchorY: number,
  width: number,
  height: number,
  symbolSize: number,
  area: Box,
  placed: readonly Box[],
) => Box;

/** The nearest free place under the lamp; the lowest one when none is free. */
export const placeLabelBelow: PlaceLabel = (x, y, width, height, symbolSize, area, placed) => {
  const gap = Math.max(0.75, 0.14 * symbolSize);
  const lowest = area.y + area.height - height - 1;
  const first = Math.max(area.y + 1, y + 0.58 * symbolSize + gap);
  const places = placesBetween(first, lowest, height + gap).map((top) => Math.min(lowest, top));
  const left = withinArea(x, width, area);
  return firstFree({ x: left, width, height }, places, placed, gap, Math.max(area.y + 1, lowest));
};

/** The same over the lamp. */
export const placeLabelAbove: PlaceLabel = (x, y, width, height, symbolSize, area, placed) => {
  const gap = Math.max(0.65, 0.12 * symbolSize);
  const highest = area.y + 1;
  const first = Math.min(area.y + area.height - height - 1, y - 0.58 * symbolSize - gap - height);
  const places = placesBetween(first, highest, height + gap).map((top) => Math.max(highest, top));
  return firstFree({ x: withinArea(x, width, area), width, height }, places, placed, gap, highest);
};

const withinArea = (x: number, width: number, area: Box) =>
  Math.max(area.x + 1, Math.min(area.x + area.width - width - 1, x - width / 2));

function placesBetween(first: number, last: number, step: number): number[] {
  const way = last < first ? -1 : 1;
  const room = Math.abs(last - first);
  return Array.from({ length: Math.max(1, Math.floor(room / step) + 1) }, (_, index) => first + way * index * step);
}

function firstFree(
  label: Omit<Box, 'y'>,
  places: readonly number[],
  placed: readonly Box[],
  gap: number,
  last: number,
): Box {
  const box = { ...label, y: last };
  for (const y of places) {
    box.y = y;
    if (!placed.some((other) => boxesOverlap(box, other, 0.55 * gap))) return box;
  }
  return { ...box, y: last };
}

const asideGap = 0.75;

/** The free place nearest to the lamp on that side of it, for a label that would cover others straight ahead. */
function placeAside(
  { x: startX, width, height }: Box,
  side: 'above' | 'below',
  lampY: number,
  symbolSize: number,
  area: Box,
  placed: readonly Box[],
): Box | undefined {
  const way = side === 'above' ? -1 : 1;
  const distance = 0.58 * symbolSize + asideGap;
  const first = side === 'above' ? lampY - distance - height : lampY + distance;
  const [top, bottom] = [area.y + 1, area.y + area.height - height - 1];
  const [left, right] = [area.x + 1, area.x + area.width - width - 1];
  let best: Box | undefined;
  let shortest = Number.POSITIVE_INFINITY;
  for (let y = first; y >= top && y <= bottom; y += (way * (height + asideGap)) / 2) {
    for (let step = 1; step * (width / 4) <= area.width; step += 1) {
      for (const x of [startX - (step * width) / 4, startX + (step * width) / 4]) {
        const far = Math.abs(x - startX) + Math.abs(y - first);
        if (x < left || x > right || far >= shortest) continue;
        const box = { x, y, width, height };
        if (placed.some((other) => boxesOverlap(box, other, asideGap / 2))) continue;
        best = box;
        shortest = far;
      }
    }
  }
  return best;
}

interface DrawnLabel {
  box: Box;
  leader: string;
  label: string;
}

const broadLetters = /[WMwm@%]/g;

/** The label of a lamp, with the line that leads to it. `placed` gets its box. */
export function drawFixtureLabel(
  lines: readonly LabelLine[],
  side: 'above' | 'below',
  lamp: { x: number; y: number; width: number; height: number },
  labelSizeMm: number,
  area: Box,
  placed: Box[],
): DrawnLabel {
  const fontSize = Math.max(1, labelSizeMm * 0.8);
  const lineHeight = 1.2 * fontSize;
  const marginX = Math.max(1.5, 0.75 * fontSize);
  const marginY = Math.max(0.4, 0.25 * fontSize);
  const room = Math.min(75, area.width - 4);
  const wrapped = lines.flatMap(({ role, text }) =>
    wrapText(text, room, fontSize).map((line) => ({ role, text: line })),
  );
  const widthOf = (text: string) =>
    (0.65 * countLetters(text) + 0.4 * (text.match(broadLetters)?.length ?? 0)) * fontSize;
  const widest = wrapped.reduce((most, { text }) => Math.max(most, widthOf(text)), 2.5 * fontSize);
  const place = side === 'above' ? placeLabelAbove : placeLabelBelow;
  const height = wrapped.length * lineHeight + 2 * marginY;
  const symbolSize = Math.max(lamp.width, lamp.height);
  const straight = place(lamp.x, lamp.y, widest + 2 * marginX, height, symbolSize, area, placed);
  const box = placed.some((other) => boxesOverlap(straight, other, 0))
    ? (placeAside(straight, side, lamp.y, symbolSize, area, placed) ?? straight)
    : straight;
  placed.push(box);

  const lampEdge = lamp.y + ((side === 'above' ? -1 : 1) * lamp.height) / 2;
  const labelEdge = side === 'above' ? box.y + box.height : box.y;
  const tabs = wrapped.filter(({ role }) => role === 'number');
  const tab = tabs.length > 0 && {
    ...box,
    width: tabs.reduce((most, { text }) => Math.max(most, widthOf(text)), 0) + 2 * marginX,
    height: marginY + (tabs.length * 1.2 + 0.08) * fontSize,
  };
  const texts = wrapped.map(({ role, text }, index) =>
    drawText(
      box.x + marginX,
      box.y + marginY + fontSize + index * lineHeight,
      `fixture-label ${role}`,
      text,
      ` style="font-size:${mm(fontSize)}px"`,
    ),
  );
  return {
    box,
    leader: drawLine(lamp.x, lampEdge, box.x + box.width / 2, labelEdge, ' class="fixture-legend-leader"'),
    label: [
      `<g class="fixture-legend" data-placement="${side}">`,
      drawBox(box, ` class="fixture-legend-box" rx=".5" fill="#fff" stroke="${inkColour}" stroke-width=".18"`),
      tab ? drawBox(tab, ` rx=".5" fill="${inkColour}"`) : '',
      ...texts,
      '</g>',
    ].join(''),
  };
}
