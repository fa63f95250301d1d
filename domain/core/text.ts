/** Texts and numbers as text; anything else, also what is absent, as an empty text. */
export function toText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

/** The trimmed text, or nothing when it is blank. */
export function optionalTrimmedText(value: unknown): string | undefined {
  return toText(value).trim() || undefined;
}

/** For comparing names of makers, models and modes: letter case and the width of gaps don't count. */
export function normaliseIdentityText(value: unknown): string {
  return toText(value).trim().toLowerCase().replace(/\s+/g, ' ');
}

/** For searching: "Warm_White" and "warm  white" are the same. */
export function normaliseSearchText(text: string): string {
  return normaliseIdentityText(text.replace(/[_-]+/g, ' '));
}

/** For comparing technical names: only a-z and 0-9 count. */
export function normaliseMatchKey(value: unknown): string {
  return toText(value)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '');
}

/** The words of a name, in the singular, so that "Spots" finds "Spot". */
export function nameWords(value: unknown): string[] {
  return trimmedText(value)
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean)
    .map((word) => (word.length > 3 && word.endsWith('s') ? word.slice(0, -1) : word));
}

export function nameMatchKey(value: unknown): string {
  return nameWords(value).join(' ');
}

const specialLabels = new Map([
  ['ltc', 'LTC'],
  ['mtc', 'MTC'],
  ['artnet', 'ArtTimeCode'],
  ['artnet-sacn', 'ArtTimeCode'],
]);

/** "cue-only" reads "Cue Only". */
export function labelFromId(id: string): string {
  return specialLabels.get(id) ?? id.split('-').map(capitalise).join(' ');
}

/** "goboRotate" reads "Gobo Rotate". */
export function labelFromCamelCase(key: string): string {
  return labelFromId(key.replace(/([a-z0-9])([A-Z])/g, '$1-$2'));
}

export function capitalise(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

/** "1 fixture", "2 fixtures". */
export function counted(count: number, one: string, several = `${one}s`): string {
  return `${count} ${count === 1 ? one : several}`;
}

/** The name, or the name with the first free number. The caller takes it. */
export function freeName(name: string, taken: { has(name: string): boolean }, gap: string): string {
  if (!taken.has(name)) return name;
  let number = 2;
  while (taken.has(`${name}${gap}${number}`)) number += 1;
  return `${name}${gap}${number}`;
}

/** "Truss 09" is followed by "Truss 10", or by the first after it that is free; "Door" by "Door copy". */
export function nextName(name: string, taken: { has(name: string): boolean }): string {
  const [, stem = '', digits = ''] = /^(.*?)(\d+)$/s.exec(name) ?? [];
  const numbered = (number: number) => stem + String(number).padStart(digits.length, '0');
  let next = Number(digits) + 1;
  if (!digits || !Number.isSafeInteger(next)) return freeName(`${name} copy`, taken, ' ');
  while (taken.has(numbered(next))) next += 1;
  return numbered(next);
}

/** What a new one is called: "Layout 3" beside two others, or with the next number that none of them has. */
export function newName(what: string, others: readonly { name: string }[]): string {
  return nextName(`${what} ${others.length}`, new Set(others.map(({ name }) => name)));
}

/** "Page 10" comes after "Page 9". */
export const compareNumbered = new Intl.Collator('en', { numeric: true }).compare;

export const twoDigits = (number: number) => String(number).padStart(2, '0');

/** As content or attribute of a document. */
export function escapeXml(text: string): string {
  return text
    .replace(/&/g, '&amp;')
    .replace(/"/g, '&quot;')
    .replace(/'/g, '&#39;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;');
}

/** XML has no place for most control characters, not even escaped. */
export function withoutXmlControls(text: string): string {
  return text.replace(/[^\P{Cc}\t\n\r]|[\p{Cs}\uFFFE\uFFFF]/gu, '');
}

/** What went wrong, whatever was thrown. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Whatever was thrown. */
export const asError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)));
