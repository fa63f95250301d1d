import type { Item } from '../item-kinds';

export const numberOf = (item: Item): number => item.fixtureNumber ?? item.number ?? 0;

export function setNumber(item: Item, number: number): void {
  if (item.fixtureNumber === undefined) item.number = number;
  else item.fixtureNumber = number;
}

/** Where an item stands, in whichever way its kind is moved. Two places are the same when these are. */
export const placeOf = (item: Item): string | number =>
  item.handleNumber === undefined ? (item.slot ?? numberOf(item)) : `${item.pageId}:${item.handleNumber}`;
