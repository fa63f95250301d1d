/** Half of a handle, in pixels. */
const HANDLE = 17;
/** Pixels after which a finger slides and doesn't scroll. */
const SLIP = 6;

interface Drag {
  x: number;
  /** Null until the finger slides. */
  value: number | null;
}

/**
 * WebKit on phones moves a slider only when the finger goes down on its handle. From beside it, the handle goes along with
 * the finger here. Other browsers put it under the finger at once, and then it is theirs.
 */
export function dragSliders(page: Document): void {
  const drags = new Map<Element, Drag>();
  const end = ({ target }: Event) => void drags.delete(target as Element);

  page.addEventListener('pointerdown', ({ target, pointerType, clientX: x }) => {
    if (pointerType === 'mouse' || !isSlider(target)) return;
    const { left, width } = target.getBoundingClientRect();
    const share = (target.valueAsNumber - Number(target.min)) / (Number(target.max) - Number(target.min));
    if (Math.abs(x - left - HANDLE - (width - 2 * HANDLE) * share) > HANDLE) drags.set(target, { x, value: null });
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
    target.dispatchEvent(new Event('input', { bubbles: true }));
  });
  page.addEventListener('input', (event) => event.isTrusted && end(event));
  for (const type of ['pointerup', 'pointercancel']) page.addEventListener(type, end);
}

const isSlider = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'range';
