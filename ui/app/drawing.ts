import { letOthersIn } from '../../domain/core/steps';
import type { Clock } from './clock';
import type { Store } from './store';

// A macro can change the desk thousands of times a second, and drawing takes longer than most of its steps. So what it
// changes without a pause is drawn together, ten times a second.

const DRAW_MS = 100;

let isHeld = false;
let lastDrawn = 0;
let isDue = false;
/** The components that have something new to draw. */
const waiting = new Set<() => void>();

/** To be called before a change that others may follow at once. What it changes is drawn after them. */
export function drawLater(): void {
  if (isHeld) return;
  isHeld = true;
  void letOthersIn().then(() => {
    isHeld = false;
    if (!isDue) setTimeout(draw, Math.max(0, lastDrawn + DRAW_MS - performance.now()));
    isDue = true;
  });
}

const framesDue = new WeakSet<Pick<Clock, 'frame'>>();

/**
 * For what a controller changes. Ten faders say more in a second than a screen can show, so it is drawn with the next
 * picture. What a hand does on the screen meanwhile is drawn at once, as ever: fields lose letters otherwise.
 */
export function drawWithNextFrame(clock: Pick<Clock, 'frame'>, change: () => void): void {
  const wasHeld = isHeld;
  isHeld = true;
  try {
    change();
  } finally {
    isHeld = wasHeld;
  }
  if (framesDue.has(clock)) return;
  framesDue.add(clock);
  clock.frame(() => {
    framesDue.delete(clock);
    draw();
  });
}

function draw(): void {
  isDue = false;
  lastDrawn = performance.now();
  const listeners = [...waiting];
  waiting.clear();
  for (const listener of listeners) listener();
}

const drawn = new WeakMap<object, unknown>();

/** The store as components see it. */
export function forDrawing<State>(store: Store<State>): Store<State> {
  let known = drawn.get(store) as Store<State> | undefined;
  if (!known) {
    known = {
      ...store,
      subscribe(listener) {
        let change: Parameters<typeof listener>;
        const tell = () => listener(...change);
        const stop = store.subscribe((...states) => {
          change = states;
          if (isHeld) waiting.add(tell);
          else tell();
        });
        return () => {
          waiting.delete(tell);
          stop();
        };
      },
    };
    drawn.set(store, known);
  }
  return known;
}
