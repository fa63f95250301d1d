import type { Fixture } from '../records/patch';
import type { RigDrawingSettings } from '../records/rig-drawings';
import { boxesOverlap, type LabelSide, placeFixtureLabel } from './label-places';
import { type Box, drawBox, drawLine, drawText, inkColour, mm } from './svg';
import type { SymbolMark } from './symbols';
import { countBroadLetters, countCapitals, countLetters, wrapText } from './text-fit';

// A rigger scans numbers first and reads what belongs to one then: its number is white on black, its address heavy.

export interface LabelLine {
  role: 'number' | 'name' | 'address' | 'supply' | 'height';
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

/** From the edge of the lamp to the nearest edge of its label. */
function drawLeader(box: Box, side: LabelSide, lamp: SymbolMark): string {
  const way = side === 'above' || (side === 'beside' && box.x < lamp.x) ? -1 : 1;
  const look = ' class="fixture-legend-leader"';
  if (side === 'beside') {
    const labelEdge = way > 0 ? box.x : box.x + box.width;
    return drawLine(lamp.x + (way * lamp.width) / 2, lamp.y, labelEdge, box.y + box.height / 2, look);
  }
  const labelEdge = way > 0 ? box.y : box.y + box.height;
  return drawLine(lamp.x, lamp.y + (way * lamp.height) / 2, box.x + box.width / 2, labelEdge, look);
}

export interface DrawnLabel {
  box: Box;
  /** Whether there was no place left that no other label has. */
  isCovering: boolean;
  leader: string;
  label: string;
}

/** The label of a lamp, with the line that leads to it. `placed` gets its box. */
export function drawFixtureLabel(
  lines: readonly LabelLine[],
  side: LabelSide,
  lamp: SymbolMark,
  labelSizeMm: number,
  area: Box,
  placed: Box[],
  otherLamps: readonly Box[] = [],
): DrawnLabel {
  const fontSize = Math.max(1, labelSizeMm * 0.8);
  const lineHeight = 1.2 * fontSize;
  const marginX = Math.max(1.5, 0.75 * fontSize);
  const marginY = Math.max(0.4, 0.25 * fontSize);
  const room = Math.min(75, area.width - 4);
  const wrapped = lines.flatMap(({ role, text }) =>
    wrapText(text, room, fontSize).map((line) => ({ role, text: line })),
  );
  // A text that is mostly capitals needs more room than its letters take on average.
  const widthOf = (text: string) => {
    const letters = countLetters(text);
    const usual = Math.max(0.65 * letters, 0.55 * letters + 0.2 * countCapitals(text));
    return (usual + 0.4 * countBroadLetters(text)) * fontSize;
  };
  const widest = wrapped.reduce((most, { text }) => Math.max(most, widthOf(text)), 2.5 * fontSize);
  const size = [widest + 2 * marginX, wrapped.length * lineHeight + 2 * marginY] as const;
  const box = placeFixtureLabel(side, lamp, size, area, placed, otherLamps);
  const isCovering = placed.some((other) => boxesOverlap(box, other, 0));
  placed.push(box);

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
    isCovering,
    leader: drawLeader(box, side, lamp),
    label: [
      `<g class="fixture-legend" data-placement="${side}">`,
      drawBox(box, ` class="fixture-legend-box" rx=".5" fill="#fff" stroke="${inkColour}" stroke-width=".18"`),
      tab ? drawBox(tab, ` rx=".5" fill="${inkColour}"`) : '',
      ...texts,
      '</g>',
    ].join(''),
  };
}
