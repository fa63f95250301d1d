import type { PaletteType } from '../../../../domain/palettes/records';
import type { Show } from '../../../../domain/show/records';
import type { ItemKind } from '../../../app/stores/modes';

/** Items that stand on a number of their own, and can give it to another one. */
interface Numbered {
  id: string;
  name: string;
  /** Each type of palettes counts for itself. */
  type?: PaletteType;
  number?: number;
  fixtureNumber?: number;
}

export const numberedLists = {
  fixture: (show: Show): Numbered[] => show.fixtures,
  group: (show: Show): Numbered[] => show.groups,
  palette: (show: Show): Numbered[] => show.palettes,
} satisfies { [Kind in ItemKind]?: (show: Show) => Numbered[] };

export type NumberedKind = keyof typeof numberedLists;

export const isNumberedKind = (kind: ItemKind): kind is NumberedKind => Object.hasOwn(numberedLists, kind);

export const numberOf = (item: Numbered): number => item.fixtureNumber ?? item.number ?? 0;

export function setNumber(item: Numbered, number: number): void {
  if (item.fixtureNumber === undefined) item.number = number;
  else item.fixtureNumber = number;
}
