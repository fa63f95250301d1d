import { memoised } from '../core/identity';
import { clampNumber } from '../core/numbers';
import { dmxMaximumValue, dmxValuePercent } from '../fixtures/channel-functions';
import { percentToDmx } from '../gdtf/channels';
import type { EffectInstance } from '../records/effects';
import type { Attribute, ChannelSet } from '../records/fixture-types';
import { effectCycleRate } from './phases';

export const shakesGobos = ({ definitionId }: Pick<EffectInstance, 'definitionId'>) => definitionId === 'gobo-shake';

/** The places of a wheel that have a picture, and those in which it shakes by itself. */
const placesOf = memoised(({ gdtf }: Attribute) => {
  const functions = gdtf?.channelFunctions ?? [];
  const withPicture = (isMeant: (isShaking: boolean) => boolean) =>
    functions
      .filter(({ attributeName, label }) => isMeant(/shake/i.test(`${attributeName} ${label}`)))
      .flatMap(({ channelSets = [] }) => channelSets.filter(({ imageFileName }) => imageFileName));
  return { all: withPicture(() => true), shaking: withPicture((isShaking) => isShaking) };
});

/** Files tell in hertz how fast a wheel shakes, or nothing that helps. */
const fastest = 10;

function placeOfSpeed({ physicalFrom = 0, physicalTo = 0 }: ChannelSet, hertz: number): number {
  const [from, to] = Math.max(physicalFrom, physicalTo) > 1 ? [physicalFrom, physicalTo] : [0, fastest];
  return to === from ? 0 : clampNumber((hertz - from) / (to - from), 0, 1);
}

/**
 * Where a wheel shakes the gobo that it shows at this value, in percent. It stays where it is with none in the beam. Nothing
 * for a wheel that can't do it by itself.
 */
export function shakenGobo(
  wheel: Attribute,
  percent: number,
  effect: EffectInstance,
  speedScale = 1,
): number | undefined {
  const { all, shaking } = placesOf(wheel);
  if (shaking.length === 0) return undefined;
  const raw = percentToDmx(percent, dmxMaximumValue(wheel));
  const shown = all.find(({ dmxFrom, dmxTo }) => raw >= dmxFrom && raw <= dmxTo);
  const shake = shown && shaking.find((place) => place.imageFileName === shown.imageFileName);
  if (!shake || effect.pausedAt !== undefined) return percent;
  const share = placeOfSpeed(shake, effectCycleRate(effect, speedScale));
  return dmxValuePercent(Math.round(shake.dmxFrom + share * (shake.dmxTo - shake.dmxFrom)), wheel);
}
