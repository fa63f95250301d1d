interface Entry {
  element: HTMLAudioElement;
  /** The address that it was given last. */
  source: string;
}

const entries = new Map<string, Entry>();

/** One audio element for each key, such as the id of a cue list. It loads only what it is given. */
export function audioElementFor(key: string, source?: string): HTMLAudioElement | undefined {
  if (typeof Audio === 'undefined') return undefined;
  let entry = entries.get(key);
  if (!entry) {
    entry = { element: new Audio(), source: '' };
    entry.element.preload = 'none';
    entries.set(key, entry);
  }
  if (source && source !== entry.source) {
    entry.element.pause();
    entry.element.src = source;
    entry.element.load();
    entry.source = source;
  }
  return entry.element;
}

export function audioElementSource(key: string): string {
  return entries.get(key)?.source ?? '';
}

/** Loading nothing makes the element let go of its media. */
export function releaseAudioElement(key: string): void {
  const element = entries.get(key)?.element;
  if (!element) return;
  element.pause();
  element.removeAttribute('src');
  element.load();
  entries.delete(key);
}
