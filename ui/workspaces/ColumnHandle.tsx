import { useRef, useState } from 'react';
import { useApp } from '../app/context';
import { writeText } from '../app/storage/page-storage';
import { paneWidths } from '../app/storage/settings';
import { ResizeHandle } from '../shared';

interface ColumnHandleProps {
  label: string;
  width: number;
  min: number;
  max: number;
  /** On which edge of its column it stands, as the next element beside it. */
  edge: 'left' | 'right';
  onResize(width: number): void;
}

/**
 * Between two columns of a workspace. In a small window a column is narrower than it was pulled, and then the hand goes on
 * from what it sees.
 */
export function ColumnHandle({ width, edge, onResize, ...handle }: ColumnHandleProps) {
  const unseen = useRef(0);
  const measure = (element: Element) => {
    const column = edge === 'right' ? element.previousElementSibling : element.nextElementSibling;
    unseen.current = column ? width - Math.round(column.getBoundingClientRect().width) : 0;
  };
  return (
    <ResizeHandle
      {...handle}
      className="column-handle"
      edge={edge}
      width={width}
      onPointerDownCapture={(event) => measure(event.currentTarget)}
      onKeyDownCapture={(event) => measure(event.currentTarget)}
      onResize={(wanted) => onResize(wanted - unseen.current)}
    />
  );
}

/** The width that a column was pulled to, which this computer keeps. */
export function usePaneWidth(pane: keyof typeof paneWidths, { min, max }: { min: number; max: number }) {
  const { storage } = useApp();
  const setting = paneWidths[pane];
  const [width, setWidth] = useState(() => setting.read(storage));
  const resize = (wanted: number) => {
    const next = Math.min(max, Math.max(min, Math.round(wanted)));
    setWidth(next);
    writeText(storage, setting.key, setting.write(next));
  };
  return [width, resize] as const;
}
