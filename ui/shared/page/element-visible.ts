import { useEffect, useState } from 'react';

/** Whether the element is on screen. What moves by itself stops drawing while it is not. */
export function useElementVisible(element: Element | null | undefined): boolean {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    if (!element) return;
    let intersects = false;
    const tell = () => setVisible(intersects && !document.hidden);
    const observer = new IntersectionObserver((entries) => {
      const latest = entries.at(-1);
      if (!latest) return;
      const { width, height } = latest.intersectionRect;
      intersects = latest.isIntersecting && width > 0 && height > 0;
      tell();
    });
    observer.observe(element);
    document.addEventListener('visibilitychange', tell);
    return () => {
      observer.disconnect();
      document.removeEventListener('visibilitychange', tell);
      setVisible(false);
    };
  }, [element]);
  return visible;
}
