import type { Attribute } from '../fixtures/records';

/** Underscores and blanks, and where a capital follows a small letter or a digit meets a letter. */
const wordGap = /[_\s]+|(?<=[a-z])(?=[A-Z\d])|(?<=[A-Z])(?=\d)|(?<=\d)(?=[A-Za-z])/g;

/** "Gobo1PosRotate" reads "Gobo 1 Pos Rotate". */
export function spacedGdtfName(name: string): string {
  return name.replace(wordGap, ' ').trim();
}

/** For comparing names. */
export function normalisedWords(name: string): string {
  return spacedGdtfName(name).toLowerCase();
}

export function gdtfSlug(name: string): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return slug.slice(0, 72) || 'attribute';
}

/** A key for an attribute that several parts of a fixture have. */
export function geometryScopedKey(geometry: string, attribute: Attribute, takenKeys: ReadonlySet<string>): string {
  const { functionName, attributeName, originalName } = attribute.gdtf ?? {};
  const name = functionName ?? attributeName ?? originalName ?? attribute.name;
  const key = `gdtf-${gdtfSlug(`${geometry} ${name}`)}`;
  if (!takenKeys.has(key)) return key;
  let number = 2;
  while (takenKeys.has(`${key}-${number}`)) number += 1;
  return `${key}-${number}`;
}

/** What a channel does says more than the name of its attribute, unless somebody gave it a name of its own. */
export function gdtfAttributeDisplayName(attribute: Attribute): string {
  const { gdtf, name } = attribute;
  if (!gdtf || (gdtf.channelFunctions?.length ?? 0) > 1) return name;
  const functionName = spacedGdtfName(gdtf.functionName ?? '');
  const attributeName = normalisedWords(gdtf.attributeName ?? '');
  return functionName && attributeName && normalisedWords(name) === attributeName ? functionName : name;
}
