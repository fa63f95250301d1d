/*
 * Finds a pair of channels of which one picks a framing blade and the other moves it, and shows a
 * slider for each of the four blades. A slide sends both values together, the choice before the
 * amount. Without such a pair the card is null.
 */
import type { RemoteAttribute } from '../../../domain/remote/snapshot';
import { type Child, h } from '../../dom/pieces';
import { slider } from '../parts';

/**
 * Takes "Beam Shaper 3" and "beamshaper3" and captures the number. The last word boundary keeps
 * "Beam shaper 12" out.
 */
const SHAPER = /\bbeam\s*shaper\s*([1-4])\b/i;

/** Some lamps have one channel that says which of four blades the other one moves. */
export function findShapers(attributes: readonly RemoteAttribute[]) {
  const setsOf = ({ channelFunctions }: RemoteAttribute) =>
    channelFunctions.flatMap(({ channelSets }) => channelSets.filter(({ label }) => SHAPER.test(label)));
  const chooses = attributes.find((attribute) => setsOf(attribute).length >= 4);
  // The mover has a function whose mode master is the chooser. Without the check for undefined, a
  // function with no master would match when no chooser was found.
  const moves = attributes.find(({ channelFunctions }) =>
    channelFunctions.some(({ modeMasterKey }) => modeMasterKey !== undefined && modeMasterKey === chooses?.key),
  );
  if (!chooses || !moves) return undefined;
  // Keyed by blade number, so a number that comes twice keeps its last value. Four labels with one
  // number repeated leave three entries, and the result is undefined.
  const values = new Map(setsOf(chooses).map(({ label, value }) => [Number(SHAPER.exec(label)?.[1]), value]));
  const shapers = [...values].sort(([a], [b]) => a - b).map(([number, value]) => ({ number, value }));
  return shapers.length === 4 ? { chooses, moves, shapers } : undefined;
}

export function shuttersCard(attributes: readonly RemoteAttribute[]): Child {
  const found = findShapers(attributes);
  if (!found) return null;
  const { chooses, moves, shapers } = found;
  return h(
    'section.card.shutters',
    { key: 'shutters' },
    h('h2', 'Framing Shutters'),
    shapers.map(({ number, value: choice }) =>
      h(
        'label.shutter',
        { key: number },
        `Beam shaper ${number}`,
        slider({
          value: moves.value,
          // The blades share the moving channel, so the four sliders show the same value. Percent
          // become fractions here: a choice of 62.5 is sent as 0.625.
          slide: (value, finger) => [
            { type: 'attribute.set', attribute: chooses.key, value: choice / 100, goesOn: finger?.goesOn },
            { type: 'attribute.set', attribute: moves.key, value: value / 100, goesOn: finger && true },
          ],
        }),
      ),
    ),
  );
}
