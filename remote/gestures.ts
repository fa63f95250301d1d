// A phone's browser zooms, bounces and opens menus where a console must not, and some touch screens say they are a mouse.

/** Milliseconds between the two taps that would zoom. */
const DOUBLE_TAP = 350;
/** Pixels from which a mouse that is pressed scrolls. */
const SLIP = 6;
/** Milliseconds in which a click still belongs to the scrolling. */
const CLICK_PAUSE = 450;
/** Milliseconds without a movement after which a page stands still. */
const STILL = 100;

const FIELDS = 'input, select, textarea';
const CONTROLS = `${FIELDS}, button, a, label, summary, .pad, .board`;
/** What has a use of its own for a drag. */
const DRAGGED = `${FIELDS}, .hold, .board, .pad`;

const isOn = (target: EventTarget | null, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

export function tameGestures(page: Document): void {
  for (const name of ['gesturestart', 'gesturechange', 'gestureend']) {
    page.addEventListener(name, (event) => event.preventDefault(), { passive: false });
  }
  page.addEventListener('contextmenu', (event) => {
    if (!isOn(event.target, FIELDS)) event.preventDefault();
  });

  let tappedAt = Number.NEGATIVE_INFINITY;
  const touchEnd = (event: TouchEvent) => {
    const isSecond = event.timeStamp - tappedAt < DOUBLE_TAP;
    tappedAt = event.timeStamp;
    if (isSecond && event.cancelable && !isOn(event.target, CONTROLS)) event.preventDefault();
  };
  page.addEventListener('touchend', touchEnd, { passive: false });

  // A tap beside all controls takes the focus out of a field, which then tells the desk.
  const leaveField = ({ target, button }: PointerEvent) => {
    const { activeElement: focused } = page;
    if (button !== 0 || isOn(target, CONTROLS) || !(focused instanceof HTMLElement)) return;
    if (!focused.contains(target as Node)) focused.blur();
  };
  page.addEventListener('pointerdown', leaveField, true);
  scrollByMouse(page);
}

function scrollByMouse(page: Document): void {
  let drag: { x: number; y: number; across: Element | null; down: Element | null; left: number; top: number } | null =
    null;
  let moved = false;
  let quiet = { until: Number.NEGATIVE_INFINITY, areas: [] as (Element | null)[] };

  const end = () => {
    if (drag && moved) quiet = { until: performance.now() + CLICK_PAUSE, areas: [drag.across, drag.down] };
    drag = null;
  };
  page.addEventListener('pointerdown', ({ target, pointerType, button, clientX: x, clientY: y }) => {
    if (pointerType !== 'mouse' || button !== 0 || !(target instanceof Element) || isOn(target, DRAGGED)) return;
    const across = scrollingArea(target, 'Width', 'overflowX');
    const down = scrollingArea(target, 'Height', 'overflowY');
    moved = false;
    drag = { x, y, across, down, left: across?.scrollLeft ?? 0, top: down?.scrollTop ?? 0 };
  });
  page.addEventListener('pointermove', ({ buttons, clientX, clientY }) => {
    if (!drag) return;
    if (!(buttons & 1)) return end();
    const [x, y] = [clientX - drag.x, clientY - drag.y];
    moved ||= Math.hypot(x, y) >= SLIP;
    if (!moved) return;
    if (drag.across) drag.across.scrollLeft = drag.left - x;
    if (drag.down) drag.down.scrollTop = drag.top - y;
  });
  page.addEventListener('pointerup', end);
  page.addEventListener('pointercancel', end);
  const click = (event: MouseEvent) => {
    if (performance.now() >= quiet.until || !quiet.areas.some((area) => area?.contains(event.target as Node))) return;
    event.preventDefault();
    event.stopPropagation();
  };
  page.addEventListener('click', click, true);
}

/** Says whether the page glides on after a swipe. A finger that comes down then only stops it. */
export function watchGlide(page: Document): () => boolean {
  let isSwipe = false;
  let movedAt = Number.NEGATIVE_INFINITY;
  const isGliding = () => performance.now() - movedAt < STILL;
  const move = () => {
    movedAt = performance.now();
  };
  // So the browser says that the finger scrolls.
  page.addEventListener('pointercancel', () => (isSwipe = true), true);
  page.addEventListener('touchend', () => {
    if (isSwipe) move();
    isSwipe = false;
  });
  page.addEventListener('touchcancel', () => (isSwipe = false));
  page.addEventListener('scroll', () => isGliding() && move(), true);
  return isGliding;
}

/** The nearest one around this place whose content is larger than itself. */
function scrollingArea(place: Element, side: 'Width' | 'Height', overflow: 'overflowX' | 'overflowY'): Element | null {
  for (let at: Element | null = place; at; at = at.parentElement) {
    if (at[`scroll${side}`] > at[`client${side}`] + 1 && /auto|scroll/.test(getComputedStyle(at)[overflow])) return at;
  }
  return null;
}
