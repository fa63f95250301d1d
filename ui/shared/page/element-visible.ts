import { useEffect, useState } from 'react';

/** So often it is looked whether a drawer lies over an element, in milliseconds. */
const COVER_PERIOD = 200;

/** In parts of its size: where an element is looked for. */
const SPOTS = [
  [0.5, 0.5],
  [0.05, 0.05],
  [0.95, 0.05],
  [0.05, 0.95],
  [0.95, 0.95],
] as const;

/** An open workspace lies over the panels. */
function isCovered(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return SPOTS.every(([across, down]) => {
    const top = document.elementFromPoint(x + width * across, y + height * down);
    const drawer = top?.closest('.workspace-drawer');
    return drawer && !drawer.contains(element);
  });
}

/** Whether the element can be seen. What moves by itself stops drawing while it can't. */
export function useElementVisible(element: Element | null | undefined): boolean {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    if (!element) return;
    let intersects = false;
    const tell = () => setVisible(intersects && !document.hidden && !isCovered(element));
    const observer = new IntersectionObserver((entries) => {
      const latest = entries.at(-1);
      if (!latest) return;
      const { width, height } = latest.intersectionRect;
      intersects = latest.isIntersecting && width > 0 && height > 0;
      tell();
    });
    observer.observe(element);
    const timer = setInterval(tell, COVER_PERIOD);
    document.addEventListener('visibilitychange', tell);
    return () => {
      observer.disconnect();
      clearInterval(timer);
      document.removeEventListener('visibilitychange', tell);
      setVisible(false);
    };
  }, [element]);
  return visible;
}
