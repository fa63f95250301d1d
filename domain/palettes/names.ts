import type { Group, Palette, PaletteType } from '../records/palettes';

/** Hyphens, gaps and letter case don't tell names apart. */
export function normalisePaletteName(name: string): string {
  return name
    .trim()
    .replace(/[-\s]+/g, ' ')
    .toLowerCase();
}

/** The standard dimmer palettes are called "Dimmer 75%", also those that older shows called "75%". */
export function normaliseIntensityName(name: string): string {
  const level = /^(?:dimmer\s+)?(0|25|50|75|100)%$/i.exec(name.trim())?.[1];
  return level === undefined ? name : `Dimmer ${level}%`;
}

/** The same for palettes that are one to the operator. */
export function paletteKey(type: PaletteType, name: string): string {
  return `${type}:${normalisePaletteName(type === 'intensity' ? normaliseIntensityName(name) : name)}`;
}

export function normaliseGroupName(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLowerCase();
}

export function nextFreePaletteNumber(palettes: readonly Palette[], type: PaletteType): number {
  return lowestFree(palettes.filter((palette) => palette.type === type));
}

export function nextFreeGroupNumber(groups: readonly Group[]): number {
  return lowestFree(groups);
}

function lowestFree(items: readonly { number: number }[]): number {
  const taken = new Set(items.map((item) => item.number));
  let number = 1;
  while (taken.has(number)) number++;
  return number;
}
