// The keys of a view full of pictures are there as soon as those of any other: most of its pictures follow right after.

const AT_ONCE = 40;

const later = new Map<HTMLImageElement, string>();
let shown = 0;
let isAsked = false;

/**
 * For the `ref` of an image, in place of its `src`: React sets that twice, and the browser then loads and draws each
 * picture twice.
 */
export function showPicture(image: HTMLImageElement, url: string): () => void {
  if (image.getAttribute('src') !== url) {
    if (shown < AT_ONCE) image.src = url;
    else later.set(image, url);
    shown += 1;
    // All in one go: whenever some are added, the browser draws their neighbours once more.
    if (!isAsked) requestAnimationFrame(() => requestIdleCallback(showLater, { timeout: 100 }));
    isAsked = true;
  }
  return () => later.delete(image);
}

function showLater(): void {
  isAsked = false;
  shown = 0;
  for (const [image, url] of later) image.src = url;
  later.clear();
}
