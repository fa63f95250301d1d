interface Places {
  columns: number;
  rows: number;
  /** Whether there is something to press. Places begin at 0. */
  isKey(place: number): boolean;
}

/** Where an arrow key leads: over the gaps, and up and down to the nearest tile of the next row that has one. */
export function nextTile(from: number, arrow: string, { columns, rows, isKey }: Places): number | undefined {
  const along = { ArrowRight: 1, ArrowLeft: -1 }[arrow];
  if (along) {
    for (let place = from + along; place >= 0 && place < rows * columns; place += along) {
      if (isKey(place)) return place;
    }
  }
  const across = { ArrowDown: 1, ArrowUp: -1 }[arrow];
  if (!across) return undefined;
  const column = from % columns;
  for (let row = Math.floor(from / columns) + across; row >= 0 && row < rows; row += across) {
    const tiles = Array.from({ length: columns }, (_, place) => row * columns + place).filter(isKey);
    const distance = (place: number) => Math.abs((place % columns) - column);
    if (tiles.length > 0) return tiles.reduce((best, tile) => (distance(tile) < distance(best) ? tile : best));
  }
  return undefined;
}
