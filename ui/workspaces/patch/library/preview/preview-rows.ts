/*
 * Arranges the attributes of a bank into rows, with an animation wheel and its spin in one. Both
 * are recognised by their names and matched by the wheel's number, or without it where there is
 * just one of each. The rows keep the order of the attributes.
 */
import { normaliseMatchKey } from '../../../../../domain/core/text';
import type { Attribute } from '../../../../../domain/records/fixture-types';

interface PreviewRow {
  attribute: Attribute;
  /** What turns the animation wheel that the row is about: both stand together. */
  spin?: Attribute;
}

const namesOf = ({ key, name, gdtf }: Attribute) => [key, name, gdtf?.attributeName, gdtf?.displayName];
const textOf = (attribute: Attribute) => namesOf(attribute).map(normaliseMatchKey).join('');
/**
 * The number as text: "Animation Wheel 2 Spin" gives "2", "Animation Spin" gives undefined.
 */
const wheelNumber = (attribute: Attribute) => /animation(?:wheel|system)(\d+)/.exec(textOf(attribute))?.[1];

/** The attributes of a bank as they are shown. An animation wheel takes its spin along. */
export function previewRows(attributes: readonly Attribute[]): PreviewRow[] {
  const spins = attributes.filter((attribute) => /animation.*spin/i.test(namesOf(attribute).join(' ')));
  // The display name is left out of the test for "spin", so a wheel that mentions it only there
  // still counts as a wheel.
  const wheels = attributes.filter(
    (attribute) => wheelNumber(attribute) && !/spin/i.test(namesOf(attribute).slice(0, 3).join(' ')),
  );
  const isOnlyPair = wheels.length === 1 && spins.length === 1;
  const partnerOf = (wheel: Attribute) =>
    spins.find((spin) => wheelNumber(spin) === wheelNumber(wheel)) ?? (isOnlyPair ? spins[0] : undefined);
  // "Animation Wheel 2 Spin" beside wheels 1 and 3 has no partner, so it stays in the list and can
  // still be used.
  const isWithItsWheel = (attribute: Attribute) =>
    /animation(wheel|system)\d*spin|animationspin/.test(textOf(attribute)) &&
    (isOnlyPair || wheels.some((wheel) => wheelNumber(wheel) === wheelNumber(attribute)));
  return attributes
    .filter((attribute) => !isWithItsWheel(attribute))
    .map((attribute) => ({ attribute, spin: wheels.includes(attribute) ? partnerOf(attribute) : undefined }));
}
