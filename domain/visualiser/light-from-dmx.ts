import { hexToRgbPercent, type RgbPercent } from '../core/colour';
import { memoised } from '../core/identity';
import { clampPercent } from '../core/numbers';
import { dmxMaximumValue } from '../fixtures/channel-functions';
import type { Attribute } from '../records/fixture-types';

/** An attribute's value in percent, as it leaves the console. */
export type ReadPercent = (attribute: Attribute) => number;

export const isCalledMaster = ({ key, name }: Attribute) => /master/i.test(`${key} ${name}`);

/**
 * How bright it is, 0 to 100: the brightest of its own dimmers, behind the ones that are masters. What has no dimmer at
 * all is always open.
 */
export function intensityFromDmx(
  attributes: readonly Attribute[],
  read: ReadPercent,
  isMasterDimmer: (attribute: Attribute) => boolean = isCalledMaster,
): number {
  let own: number | undefined;
  let masters = 1;
  for (const attribute of attributes) {
    if (attribute.group !== 'intensity' || attribute.channel <= 0) continue;
    const level = read(attribute);
    if (isMasterDimmer(attribute)) masters *= level / 100;
    else own = Math.max(own ?? 0, level);
  }
  return (own ?? 100) * masters;
}

/** The colour that a wheel puts into the light. White slots count only where no other wheel has a colour in. */
export function colourFromDmx(attributes: readonly Attribute[], read: ReadPercent): RgbPercent | undefined {
  let white: RgbPercent | undefined;
  for (const attribute of attributes) {
    const slots = colouredSlots(attribute);
    if (slots.length === 0) continue;
    const colour = colourAt(slots, clampPercent(read(attribute)));
    if (colour && Math.min(colour.red, colour.green, colour.blue) < 97) return colour;
    white ??= colour;
  }
  return white;
}

/** Half a raw value wider on both sides than the fixture file says, so that a value between two steps has a colour. */
interface ColouredSlot {
  /** Percent. */
  from: number;
  to: number;
  colour: RgbPercent;
}

function colourAt(slots: readonly ColouredSlot[], percent: number): RgbPercent | undefined {
  for (const { from, to, colour } of slots) if (percent >= from && percent < to) return colour;
  return undefined;
}

/** The parts of its channel that put a colour into the light. */
export const colouredSlots = memoised((attribute: Attribute): readonly ColouredSlot[] => {
  const { channelSets = [], channelFunctions = [] } = attribute.gdtf ?? {};
  const step = 100 / dmxMaximumValue(attribute);
  const all = [...channelSets, ...channelFunctions.flatMap((own) => own.channelSets ?? [])];
  return all.flatMap(({ colour, dmxFrom, dmxTo }) => {
    if (!/^#?[0-9a-f]{6}$/i.test(colour?.hex ?? '')) return [];
    const from = (Math.min(dmxFrom, dmxTo) - 0.5) * step;
    const to = (Math.max(dmxFrom, dmxTo) + 0.5) * step;
    return [{ from, to, colour: hexToRgbPercent(colour?.hex ?? '') }];
  });
});
