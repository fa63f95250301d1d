import type { Fixture } from '../records/patch';
import type { RigDrawingSettings } from '../records/rig-drawings';
import type { FreePlaces } from './free-places';
import { addressesOf } from './labels';
import { type Box, drawText, inkColour, mm } from './svg';

/** A lamp with what it covers of the paper. */
export interface DrawnLamp {
  fixture: Fixture;
  outline: Box;
}

/** Where a number may stand: so far across and down from its lamp. */
const sides = {
  beside: [
    [1, 0],
    [-1, 0],
    [0, 1],
    [0, -1],
    [0, -2],
    [0, 2],
    [0, -3],
    [0, 3],
  ],
  /** From the front lamps hang one behind the other. */
  under: [
    [0, 1],
    [0, 2],
    [0, -1],
    [1, 0],
    [-1, 0],
  ],
  /** On the plan of the whole rig the lamps of a boom lie on each other: their numbers stand in a column. */
  stacked: [1, -1].flatMap((way) => Array.from({ length: 12 }, (_, index) => [0, way * (index + 1)] as const)),
} as const;

const gap = 0.4;

const fontSizeOf = (labelSizeMm: number) => Math.max(1, labelSizeMm * 0.8);

/** What a number takes over or under its lamp. */
export const lampNumberHeight = (labelSizeMm: number) => 0.8 * fontSizeOf(labelSizeMm) + 3 * gap;

/** The number of each lamp right at the lamp; none where it would cover something. */
export function drawLampNumbers(
  lamps: readonly DrawnLamp[],
  where: keyof typeof sides,
  {
    showFixtureId,
    showAddress,
    labelSizeMm,
  }: Pick<RigDrawingSettings, 'showFixtureId' | 'showAddress' | 'labelSizeMm'>,
  places: FreePlaces,
  withAddress = false,
): string {
  const fontSize = fontSizeOf(labelSizeMm);
  const size = ` style="font-size:${mm(fontSize)}px"`;
  const grounds: string[] = [];
  const ways: string[] = [];
  // In a row of lamps a number that is farther off could be that of another one.
  const wayTo = (lamp: Box, number: Box) => (where === 'beside' ? wayBetween(lamp, number) : undefined);
  const numbers = lamps.map(({ fixture, outline }) => {
    const addresses = withAddress && showAddress && addressesOf(fixture).join(' + ');
    const words = [showFixtureId && `#${fixture.fixtureNumber}`, addresses];
    const text = words.filter(Boolean).join(' ');
    // Where lamps hang close, the bare number may still find its place.
    for (const shown of [text, text.replace('#', '')]) {
      const width = 0.68 * fontSize * shown.length;
      const box = boxesAround(outline, width, 0.8 * fontSize, sides[where]).find((place) => {
        const way = wayTo(outline, place);
        return places.isFree(place) && (!way || places.isFree(way));
      });
      if (!box || !shown) continue;
      places.take(box);
      const way = wayTo(outline, box);
      if (way) {
        places.take(way);
        ways.push(`M${mm(way.x + way.width / 2)} ${mm(way.y)}v${mm(way.height)}`);
      }
      // No wider than what was free: it would cut into the next lamp.
      grounds.push(`M${mm(box.x)} ${mm(box.y)}h${mm(width)}v${mm(box.height + 0.2)}h${mm(-width)}z`);
      return drawText(box.x, box.y + box.height, 'lamp-number', shown, size);
    }
    return '';
  });
  // One piece of paper under all of them: rims around so many letters would take a page its time.
  const lines = ways.length > 0 ? `<path d="${ways.join('')}" stroke="${inkColour}" stroke-width=".18"/>` : '';
  return `<g class="lamp-numbers"><path d="${grounds.join('')}" fill="#fff"/>${lines}${numbers.join('')}</g>`;
}

/** The room of a line from a lamp to a number over or under it; nothing when they stand side by side. */
function wayBetween(lamp: Box, number: Box): Box | undefined {
  const y = Math.min(lamp.y + lamp.height, number.y + number.height);
  const height = Math.max(lamp.y, number.y) - y;
  return height > 2 * gap ? { x: lamp.x + lamp.width / 2 - 0.1, y, width: 0.2, height } : undefined;
}

const boxesAround = (lamp: Box, width: number, height: number, places: readonly (readonly [number, number])[]): Box[] =>
  places.map(([across, down]) => ({
    x: lamp.x + (lamp.width - width) / 2 + across * ((lamp.width + width) / 2 + gap),
    y:
      lamp.y +
      (lamp.height - height) / 2 +
      Math.sign(down) * (lamp.height / 2 + (Math.abs(down) - 0.5) * (height + 2 * gap)),
    ...{ width, height },
  }));
