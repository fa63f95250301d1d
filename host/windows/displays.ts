import type { DisplayRecord } from '../bridge/channels';
import type { Display, Rect } from '../shell/types';

export function displayDetails(display: Display, index: number): DisplayRecord {
  const { width, height } = display.workArea.width > 0 ? display.workArea : display.bounds;
  return {
    id: display.id,
    label: `Display ${index + 1} (${width} x ${height})`,
    primary: display.primary,
    bounds: display.bounds,
    workArea: display.workArea,
    scaleFactor: display.scaleFactor,
  };
}

/** The display that holds most of a window, else the one nearest to it. */
export function displayMatching(displays: Display[], bounds: Rect): Display | undefined {
  let best: Display | undefined;
  let bestScore = Number.NEGATIVE_INFINITY;
  for (const display of displays) {
    const score = overlap(display.bounds, bounds);
    if (score <= bestScore) continue;
    best = display;
    bestScore = score;
  }
  return best;
}

/** The one asked for; else the one that shows the fewest windows, the first of several. */
export function displayForNewWindow(displays: Display[], windows: Rect[], requestedId?: number): Display | undefined {
  const requested = displays.find((display) => display.id === requestedId);
  if (requested) return requested;
  const matches = windows.map((bounds) => displayMatching(displays, bounds));
  const count = (display: Display) => matches.filter((match) => match === display).length;
  return displays.reduce<Display | undefined>(
    (fewest, display) => (!fewest || count(display) < count(fewest) ? display : fewest),
    undefined,
  );
}

/** A panel window stands in the middle and leaves the desk behind it visible. */
export function panelBounds(workArea: Rect): Rect {
  const width = Math.min(1440, Math.max(760, workArea.width - 120));
  const height = Math.min(900, Math.max(560, workArea.height - 120));
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 2),
    width,
    height,
  };
}

/** The common area, or minus the distance between the middles when there is none. */
function overlap(a: Rect, b: Rect): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  if (width > 0 && height > 0) return width * height;
  return -Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2);
}
