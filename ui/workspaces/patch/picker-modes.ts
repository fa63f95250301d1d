import type { Personality } from '../../../domain/records/fixture-types';

export interface PickerFilters {
  /** Anything that is known of a type. */
  search: string;
  manufacturer: string;
  fixtureName: string;
}

/** The fixture types in which every word of every filter occurs, in the order in which they are listed. */
export function pickerModes(library: readonly Personality[], filters: PickerFilters): Personality[] {
  const search = words(filters.search);
  const manufacturer = words(filters.manufacturer);
  const fixtureName = words(filters.fixtureName);
  return library
    .filter((type) => {
      const name = [type.model, type.shortName, type.longName];
      return (
        holdsAll([type.manufacturer, ...name, type.mode, type.sourceRevisionId], search) &&
        holdsAll([type.manufacturer], manufacturer) &&
        holdsAll(name, fixtureName)
      );
    })
    .map((type) => ({ type, name: `${type.manufacturer} ${type.model} ${type.mode}` }))
    .sort((a, b) => inOrder.compare(a.name, b.name))
    .map(({ type }) => type);
}

const inOrder = new Intl.Collator();

const words = (text: string) => text.toLowerCase().split(/\s+/).filter(Boolean);

function holdsAll(texts: readonly unknown[], wanted: readonly string[]): boolean {
  if (wanted.length === 0) return true;
  const text = texts
    .map((part) => part ?? '')
    .join(' ')
    .toLowerCase();
  return wanted.every((word) => text.includes(word));
}

/** For the suggestions of a filter. */
export function libraryManufacturers(library: readonly Personality[]): string[] {
  return [...new Set(library.map(({ manufacturer }) => manufacturer))].filter(Boolean).sort(inOrder.compare);
}
