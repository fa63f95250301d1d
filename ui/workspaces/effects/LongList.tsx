import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useState } from 'react';
import { rowHeight } from '../../shared';

interface LongListProps<Item> {
  items: readonly Item[];
  /** What a row shows. It may be higher than one line. */
  children(item: Item, place: number): ReactNode;
}

/** A list that scrolls by itself, of which only what is in sight is drawn. */
export function LongList<Item extends { id: string }>({ items, children }: LongListProps<Item>) {
  const [list, setList] = useState<HTMLElement | null>(null);
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => list,
    getItemKey: (place) => items[place]?.id ?? place,
    estimateSize: rowHeight,
    overscan: 8,
  });
  const drawn = rows.getVirtualItems();
  const space = (height: number) => height > 0 && <li aria-hidden="true" style={{ height }} />;
  return (
    <ul ref={setList} className="goes-on">
      {space(drawn[0]?.start ?? 0)}
      {drawn.map(({ index, key }) => {
        const item = items[index];
        return (
          item && (
            <li key={key} ref={rows.measureElement} data-index={index}>
              {children(item, index)}
            </li>
          )
        );
      })}
      {space(rows.getTotalSize() - (drawn.at(-1)?.end ?? 0))}
    </ul>
  );
}
