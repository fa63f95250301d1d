import { useLayoutEffect, useRef, useState } from 'react';

/** A strip with its keys beside the fader, and the gap to the next one. */
const WIDE_STRIP = 98;
/** In less height a fader below its keys would be too short for a hand. */
const LEAST_HEIGHT = 184;

/**
 * Whether so many strips fit beside each other only with their keys above the faders. Free ones count like the others, so
 * that a recording moves nothing.
 */
export function useNarrowStrips(count: number) {
  const area = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: Infinity, height: 0 });
  useLayoutEffect(() => {
    if (!area.current) return undefined;
    const observer = new ResizeObserver(([entry]) => entry && setSize(entry.contentRect));
    observer.observe(area.current);
    return () => observer.disconnect();
  }, []);
  return { area, isNarrow: size.height >= LEAST_HEIGHT && size.width < count * WIDE_STRIP };
}
