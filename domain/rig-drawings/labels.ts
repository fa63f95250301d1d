/*
 * Turns a fixture and the settings of a sheet into lines of text, and those into a label that
 * knows its size before it has a place. The text is wrapped and measured once; the size then
 * serves to find a box, and `drawIn` writes the same wrapped lines into that box. It doesn't
 * measure again, so the box has to be as large as the size given out.
 */
import type { Fixture } from '../records/patch';
import type { RigDrawingSettings } from '../records/rig-drawings';
import type { LabelSide } from './label-places';
import { type Box, drawBox, drawText, inkColour, mm } from './svg';
import { countBroadLetters, countCapitals, countLetters, wrapText } from './text-fit';

// A rigger scans numbers first and reads what belongs to one then: its number is white on black, its address heavy.

export interface LabelLine {
  role: 'number' | 'name' | 'address' | 'supply' | 'height';
  text: string;
}

/** "#13 (L1)" for a lamp that the office's own papers call L1. */
export const numberText = ({ fixtureNumber, planId }: Pick<Fixture, 'fixtureNumber' | 'planId'>): string =>
  planId ? `#${fixtureNumber} (${planId})` : `#${fixtureNumber}`;

type Addressed = Pick<Fixture, 'universe' | 'address' | 'dmxBreaks'>;

/** What somebody sets the lamp to: an address for each of its DMX breaks. */
export const addressesOf = (fixture: Addressed): string[] =>
  [fixture, ...Object.values(fixture.dmxBreaks ?? {})].map(({ universe, address }) => `U${universe}/${address}`);

export function fixtureLabelLines(
  fixture: Pick<Fixture, 'fixtureNumber' | 'planId' | 'name' | 'powerCircuit' | 'powerConnector'> & Addressed,
  settings: Pick<RigDrawingSettings, 'showFixtureId' | 'showAddress' | 'showPower'>,
  powerSourceName?: string,
  powerSourceConnector?: string,
): LabelLine[] {
  const lines: LabelLine[] = [];
  // The number has to come first: its black tab is drawn from the top of the box, wherever the
  // line itself stands.
  if (settings.showFixtureId) lines.push({ role: 'number', text: numberText(fixture) });
  lines.push({ role: 'name', text: fixture.name });
  if (settings.showAddress) lines.push({ role: 'address', text: addressesOf(fixture).join(' + ') });
  if (settings.showPower) {
    // An empty text counts as none here. For the circuit the name of the source wins, for the
    // connector what the fixture itself says.
    const circuit = powerSourceName || fixture.powerCircuit;
    const connector = fixture.powerConnector || powerSourceConnector;
    if (circuit) lines.push({ role: 'supply', text: `Power: ${circuit}` });
    if (connector) lines.push({ role: 'supply', text: connector });
  }
  return lines;
}

export interface WrittenLabel {
  size: readonly [width: number, height: number];
  drawIn(box: Box, side: LabelSide): string;
}

/** The label of a lamp before it has its place. */
export function writeFixtureLabel(lines: readonly LabelLine[], labelSizeMm: number, area: Box): WrittenLabel {
  // A label size of 2.5 gives letters of 2, lines of 2.4 and margins of 1.5 and 0.5. Below 1.25
  // the letters stay at 1.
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
    // The second term wins once more than half of the letters are capitals: 10 letters with 8
    // capitals count 7.1 instead of 6.5.
    const usual = Math.max(0.65 * letters, 0.55 * letters + 0.2 * countCapitals(text));
    return (usual + 0.4 * countBroadLetters(text)) * fontSize;
  };
  const widest = wrapped.reduce((most, { text }) => Math.max(most, widthOf(text)), 2.5 * fontSize);
  const tabs = wrapped.filter(({ role }) => role === 'number');
  // A number that wraps has several lines here, and the tab grows with them. It is never wider
  // than the label, as both use the same widths and margins.
  const tabSize = {
    width: tabs.reduce((most, { text }) => Math.max(most, widthOf(text)), 0) + 2 * marginX,
    height: marginY + (tabs.length * 1.2 + 0.08) * fontSize,
  };
  return {
    size: [widest + 2 * marginX, wrapped.length * lineHeight + 2 * marginY],
    // SVG paints in this order: the tab has to follow the white box and precede the texts, or it
    // would be hidden or cover the number.
    drawIn: (box, side) =>
      [
        `<g class="fixture-legend" data-placement="${side}">`,
        drawBox(box, ` class="fixture-legend-box" rx=".5" fill="#fff" stroke="${inkColour}" stroke-width=".18"`),
        tabs.length > 0 ? drawBox({ ...box, ...tabSize }, ` rx=".5" fill="${inkColour}"`) : '',
        ...wrapped.map(({ role, text }, index) =>
          drawText(
            box.x + marginX,
            box.y + marginY + fontSize + index * lineHeight,
            `fixture-label ${role}`,
            text,
            ` style="font-size:${mm(fontSize)}px"`,
          ),
        ),
        '</g>',
      ].join(''),
  };
}
