import { roundToThousandth } from '../core/numbers';
import { type Box, drawBox, drawLine, drawText, inkColour, mm } from './svg';
import { estimateTextWidth } from './text-fit';

const figureSize = 2.2;

/** A ruler at the foot of the drawing, with a step for each half metre. */
export function drawScaleBar(area: Box, mmPerMetre: number, lengthMetres = 1, x = area.x + 8): string {
  const length = Math.max(0, lengthMetres);
  const y = area.y + area.height - 9;
  const pen = ` stroke="${inkColour}" stroke-width=".25"`;
  const ticks = [...Array.from({ length: Math.ceil(2 * length) }, (_, half) => half / 2), length];
  const steps = ticks.slice(1).map((tick, index) => {
    const from = ticks[index] ?? 0;
    const step = { x: x + from * mmPerMetre, y, width: (tick - from) * mmPerMetre, height: 1.8 };
    return drawBox(step, ` fill="${index % 2 ? '#fff' : inkColour}"${pen}`);
  });
  const labelOf = (tick: number, index: number) => {
    const isNamed = index === ticks.length - 1 || (tick > 0 && Number.isInteger(tick));
    return `${roundToThousandth(tick)}${isNamed ? ' m' : ''}`;
  };
  // On a small scale only as many figures are written as there is room for.
  const figureRoom = estimateTextWidth(labelOf(length, ticks.length - 1), figureSize) + 1;
  const every = [1, 2, 4, 10, 20, 40, 100].find((count) => (count / 2) * mmPerMetre >= figureRoom) ?? 200;
  const isWritten = (index: number) =>
    index === ticks.length - 1 || (index % every === 0 && (length - index / 2) * mmPerMetre >= figureRoom);
  const marks = ticks.map((tick, index) => {
    const at = x + tick * mmPerMetre;
    const words = isWritten(index)
      ? drawText(
          at,
          y + 5,
          'scale-figure',
          labelOf(tick, index),
          ` font-size="${figureSize}" font-weight="600" text-anchor="middle"`,
        )
      : '';
    return `${drawLine(at, y - 1, at, y + 2, pen)}${words}`;
  });
  const ground = { x: x - 2, y: y - 2, width: length * mmPerMetre + 4, height: 9 };
  return [
    `<g class="drawing-scale" data-mm-per-metre="${mm(mmPerMetre)}">`,
    drawBox(ground, ' fill="#fff"'),
    ...steps,
    ...marks,
    '</g>',
  ].join('');
}
