import { hexToRgbPercent, type RgbPercent } from '../core/colour';
import { isPercentInChannelFunction } from '../fixtures/channel-functions';
import type { Attribute, ChannelSet } from '../fixtures/records';

/** An attribute's value in percent, as it leaves the console. */
export type ReadPercent = (attribute: Attribute) => number;

const isMaster = ({ key, name }: Attribute) => /master/i.test(`${key} ${name}`);

/**
 * How bright it is, 0 to 100: the brightest of its own dimmers, behind the ones that are masters. What has no dimmer at
 * all is always open.
 */
export function intensityFromDmx(
  attributes: readonly Attribute[],
  read: ReadPercent,
  isMasterDimmer: (attribute: Attribute) => boolean = isMaster,
): number {
  const dimmers = attributes.filter(({ group, channel }) => group === 'intensity' && channel > 0);
  const own = dimmers.filter((attribute) => !isMasterDimmer(attribute)).map(read);
  const masters = dimmers.filter(isMasterDimmer).map(read);
  return masters.reduce((level, master) => (level * master) / 100, own.length > 0 ? Math.max(...own) : 100);
}

/** The colour that a wheel puts into the light. White slots count only where no other wheel has a colour in. */
export function colourFromDmx(attributes: readonly Attribute[], read: ReadPercent): RgbPercent | undefined {
  let white: RgbPercent | undefined;
  for (const attribute of attributes) {
    const sets = colouredSets(attribute);
    if (sets.length === 0) continue;
    const value = read(attribute);
    const set = sets.find((candidate) => isPercentInChannelFunction(attribute, candidate, value));
    if (!set?.colour) continue;
    const colour = hexToRgbPercent(set.colour.hex);
    if (Math.min(colour.red, colour.green, colour.blue) < 97) return colour;
    white ??= colour;
  }
  return white;
}

const known = new WeakMap<Attribute, ChannelSet[]>();

function colouredSets(attribute: Attribute): ChannelSet[] {
  let sets = known.get(attribute);
  if (!sets) {
    const { channelSets = [], channelFunctions = [] } = attribute.gdtf ?? {};
    const all = [...channelSets, ...channelFunctions.flatMap((own) => own.channelSets ?? [])];
    sets = all.filter((set) => /^#?[0-9a-f]{6}$/i.test(set.colour?.hex ?? ''));
    known.set(attribute, sets);
  }
  return sets;
}
