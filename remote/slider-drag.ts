/** Half of a handle, in pixels. */
const HANDLE = 17;
/** Pixels after which a finger slides and doesn't scroll. */
const SLIP = 6;

interface Drag {
  x: number;
  /** Where the handle stands. */
  shown: string;
  /** Where it stood when the finger began to slide; null until then. */
  value: number | null;
}

/**
 * Wherever a finger goes down, it takes the handle along, and does nothing when it only scrolls the page. Left to themselves,
 * browsers put the handle under the finger, or begin with a step of some percent, and light would leap.
 */
export function dragSliders(page: Document): void {
  const drags = new Map<Element, Drag>();
  const end = ({ target }: Event) => void drags.delete(target as Element);

  page.addEventListener('pointerdown', ({ target, pointerType, clientX: x }) => {
    if (pointerType === 'mouse' || !isSlider(target)) return;
    drags.set(target, { x, shown: target.value, value: null });
  });
  page.addEventListener('pointermove', ({ target, clientX: x }) => {
    const drag = drags.get(target as Element);
    if (!drag || !isSlider(target)) return;
    if (drag.value === null) {
      if (Math.abs(x - drag.x) >= SLIP) Object.assign(drag, { x, value: target.valueAsNumber });
      return;
    }
    const scale = (Number(target.max) - Number(target.min)) / (target.clientWidth - 2 * HANDLE);
    target.value = String(drag.value + (x - drag.x) * scale);
    drag.shown = target.value;
    target.dispatchEvent(new Event('input', { bubbles: true }));
  });
  const refuse = (event: Event) => {
    const drag = drags.get(event.target as Element);
    if (!drag || !event.isTrusted) return;
    (event.target as HTMLInputElement).value = drag.shown;
    event.stopImmediatePropagation();
  };
  page.addEventListener('input', refuse, true);
  for (const type of ['pointerup', 'pointercancel']) page.addEventListener(type, end);
}

const isSlider = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'range';
