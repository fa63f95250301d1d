import { whenIdle } from './idle';

// The keys of a view full of pictures are there as soon as those of any other: pictures that have been seen lately come
// back as they were, and most of the others follow right after the keys.

const AT_ONCE = 40;
/** Each takes 200 KB, because it is a document of its own. */
const KEPT = 400;

/** Out of sight, by their addresses. The oldest comes first. */
const kept = new Map<string, HTMLImageElement>();
const later = new Map<HTMLImageElement, string>();
let shown = 0;
let isAsked = false;

/** Puts a picture into its place, and answers with the way to take it out again. */
export function showPicture(place: HTMLElement, url: string, label: string): () => void {
  const image = kept.get(url) ?? createPicture(url);
  kept.delete(url);
  image.alt = label;
  place.append(image);
  return () => {
    image.remove();
    if (later.delete(image)) return;
    kept.set(url, image);
    const [oldest] = kept.keys();
    if (kept.size > KEPT && oldest !== undefined) kept.delete(oldest);
  };
}

function createPicture(url: string): HTMLImageElement {
  const image = new Image();
  image.draggable = false;
  if (shown < AT_ONCE) image.src = url;
  else later.set(image, url);
  shown += 1;
  // All in one go: whenever some are added, the browser draws their neighbours once more.
  if (!isAsked) requestAnimationFrame(() => whenIdle(showLater, 100));
  isAsked = true;
  return image;
}

function showLater(): void {
  isAsked = false;
  shown = 0;
  for (const [image, url] of later) image.src = url;
  later.clear();
}
