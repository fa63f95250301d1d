/** A finger may slip this far, in pixels, and still presses. */
const SLIP = 12;

const KEYS = 'button, a, label, [role="button"]';

interface Finger {
  target: Element;
  /** What stays when the picture on a key is drawn anew. */
  key: Element;
  x: number;
  y: number;
  /** No other one was down while it was. */
  alone: boolean;
}

/**
 * The browser makes a click of a finger only while no other finger is down. At a console one hand holds a fader while the
 * other presses Go, so here each finger presses for itself. The browser also clicks whatever has come up under a finger: a
 * flash that is held while the page of playbacks changes would press the Go of the next one. Answers with the way to stop.
 */
export function installFingerPresses(page: Document): () => void {
  const fingers = new Map<number, Finger>();
  let lifted: Finger | undefined;

  const press = ({ pointerType, pointerId, isPrimary, target, clientX: x, clientY: y }: PointerEvent) => {
    if (pointerType !== 'touch' || !(target instanceof Element)) return;
    // The first finger on the screen. One whose end was never told must not make two presses of the next.
    if (isPrimary) fingers.clear();
    for (const finger of fingers.values()) finger.alone = false;
    fingers.set(pointerId, { target, key: target.closest(KEYS) ?? target, x, y, alone: isPrimary });
  };
  const lift = ({ type, pointerId, clientX, clientY }: PointerEvent) => {
    const finger = fingers.get(pointerId);
    fingers.delete(pointerId);
    lifted = finger;
    if (!finger || finger.alone || type === 'pointercancel') return;
    const { target, x, y } = finger;
    if (Math.hypot(clientX - x, clientY - y) > SLIP) return;
    const click = new MouseEvent('click', {
      bubbles: true,
      cancelable: true,
      composed: true,
      detail: 1,
      clientX,
      clientY,
    });
    // A click comes after all that the lifting does.
    setTimeout(() => target.dispatchEvent(click));
  };

  const click = (event: MouseEvent) => {
    if (!(event instanceof PointerEvent) || event.pointerType !== 'touch' || lifted?.key.isConnected !== false) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  const stop = new AbortController();
  const options = { capture: true, signal: stop.signal };
  page.addEventListener('pointerdown', press, options);
  page.addEventListener('pointerup', lift, options);
  page.addEventListener('pointercancel', lift, options);
  page.addEventListener('click', click, options);
  return () => stop.abort();
}
