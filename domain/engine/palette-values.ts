import type { RgbPercent } from '../core/colour';
import { isColourMixKey, isSubtractiveKey } from '../fixtures/attributes';
import { findHueMix, hueMixColour } from '../fixtures/hue';
import { colourFromDmx } from '../fixtures/wheel-light';
import type { CueValue, CueValues } from '../records/cues';
import type { Attribute } from '../records/fixture-types';
import type { Show } from '../records/show';
import { showIndex, targetAttributes } from '../show/show-index';
import { cueValue } from './cue-columns';

/** A value that refers to a palette plays what the palette holds now. */
export function resolvePaletteValue(
  show: Show,
  targetId: string,
  key: string,
  value: Pick<CueValue, 'value' | 'paletteId'>,
): number {
  if (!value.paletteId) return value.value;
  const palette = showIndex(show).palettesById.get(value.paletteId);
  const held = palette && cueValue(palette.values, targetId, key)?.value;
  return Number.isFinite(held) ? (held as number) : value.value;
}

/** The colour that a target gets where no emitters or filters are mixed: from hue and saturation, or from its wheels. */
export function unmixedColour(show: Show, values: CueValues, targetId: string): RgbPercent | undefined {
  const { attributes, read } = heldBy(show, values, targetId);
  const hueMix = findHueMix(attributes);
  return colourFromDmx(attributes, read, hueMix !== undefined) ?? (hueMix && hueMixColour(hueMix, read));
}

/** A ready-made colour that stands in place of the one which a target mixes from lights. */
export function readyColour(show: Show, values: CueValues, targetId: string): RgbPercent | undefined {
  const { attributes, read } = heldBy(show, values, targetId);
  const mixing = attributes.filter(({ key }) => isColourMixKey(key));
  const isOverLights = mixing.length > 0 && !mixing.some(({ key }) => isSubtractiveKey(key));
  return isOverLights ? colourFromDmx(attributes, read, true) : undefined;
}

function heldBy(show: Show, values: CueValues, targetId: string) {
  const held = ({ key }: Attribute) => cueValue(values, targetId, key)?.value;
  const attributes = targetAttributes(show, targetId).filter((attribute) => held(attribute) !== undefined);
  return { attributes, read: (attribute: Attribute) => held(attribute) ?? 0 };
}
