import type { Desk } from './desk';
import type { Control, Finger } from './dom/control';
import { controlAt, fillSlider, inHand } from './dom/draw';
import { watchGlide } from './gestures';
import type { Screen } from './screen';

type Field = HTMLInputElement;
const isTyped = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches('input:not([type="range"], [type="checkbox"]), select');
/** Those that keep the hand when their value is told. A list or a colour is chosen, and that is all. */
const isWritten = (target: EventTarget | null): target is Field =>
  isTyped(target) && target.matches('input:not([type="color"])');

/** The same few listeners serve every control of the page. */
export function serveControls(page: Document, desk: Desk, screen: Screen): void {
  /** What each finger has come down on. It acts when the finger is lifted there: a swipe only scrolls. */
  const touched = new Map<number, Element>();
  const isGliding = watchGlide(page);
  /** The click that follows a finger is the same press, also when another control has moved under it meanwhile. */
  let isFinger = false;
  /** The finger has done its work, and nothing is left for a click. */
  let isDone = false;
  let slider: { element: Field; finger: Finger; letGo?(value: number): void } | null = null;
  /** What is being typed is for the lamps at which it was begun, also when a press somewhere else ends it. */
  const begun = new Map<EventTarget | null, readonly string[]>();
  /** The number into which this press brings the hand. */
  let entered: EventTarget | null = null;

  /** The next finger works on what the first one, an open picker or a half-typed number still holds on the screen. */
  const take = () => {
    if (!screen.isInHand) desk.take();
  };

  const begin = ({ target }: Event) => {
    if (!isTyped(target) || inHand.has(target)) return;
    inHand.add(target);
    begun.set(target, desk.lamps);
  };

  const leaveField = () => {
    if (isTyped(page.activeElement)) page.activeElement.blur();
  };

  const letGo = () => {
    desk.letGo();
    for (const element of page.querySelectorAll('.hold.down')) element.classList.remove('down');
    if (slider) {
      inHand.delete(slider.element);
      slider.letGo?.(Number(slider.element.value));
      slider = null;
      screen.request();
    }
    screen.release('hand');
    screen.release('picker');
  };

  const activate = (control: Control) => {
    // What is written comes before what the key does, and may be about to leave the page.
    if (!('commit' in control)) leaveField();
    if ('press' in control) {
      if (control.ask) {
        // Under a question the page hears no finger leave.
        letGo();
        if (!window.confirm(control.ask)) return;
      }
      if (!desk.press(control.press)) return;
      screen.settle();
      control.after?.();
    } else if ('go' in control) {
      desk.flash(control.go);
      desk.letGo();
    } else if ('choose' in control) control.choose();
  };

  const down = ({ target, pointerType, pointerId, button }: PointerEvent) => {
    entered = null;
    isFinger = pointerType !== 'mouse';
    // The banner may go under the finger, and nobody has seen what lies below.
    isDone = target instanceof Element && target.closest('.banner') !== null;
    // It opens anew, though it may have kept the focus since the last time.
    if (begun.has(target) && !isWritten(target)) begun.set(target, desk.lamps);
    const found = controlAt(target);
    if (!found || button !== 0) return;
    const { element, control } = found;
    if ('slide' in control) {
      const field = element as Field;
      slider = { element: field, finger: { from: Number(field.value), goesOn: false }, letGo: control.letGo };
      inHand.add(element);
      screen.hold('hand');
    } else if (isGliding()) {
      return;
    } else if ('flash' in control) {
      element.classList.add('down');
      screen.hold('hand');
      desk.flash(control.flash);
    } else if (isFinger && !('commit' in control)) {
      touched.set(pointerId, element);
      screen.hold('hand');
    }
  };

  const up = ({ pointerId, clientX, clientY }: PointerEvent) => {
    letGo();
    const element = touched.get(pointerId);
    touched.delete(pointerId);
    // The finger may have slipped off.
    const found = controlAt(page.elementFromPoint(clientX, clientY));
    if (!found || found.element !== element) return;
    isDone = true;
    activate(found.control);
  };

  const cancel = ({ pointerId }: PointerEvent) => {
    letGo();
    touched.delete(pointerId);
  };

  /** Else the browser would press with a mouse what stands there now, and a slider would jump. */
  const touchEnd = (event: TouchEvent) => {
    if (!isDone || !event.cancelable) return;
    event.preventDefault();
    isFinger = false;
    leaveField();
  };

  const click = ({ target, detail }: MouseEvent) => {
    // Without a detail it comes from the keyboard.
    const isSamePress = isFinger && detail !== 0;
    isFinger = false;
    // 60 typed over 80 is 60 and not 8060.
    if (target === entered && isWritten(target) && target.type === 'number') target.select();
    entered = null;
    const found = controlAt(target);
    if (found && !isSamePress) activate(found.control);
  };

  const input = (event: Event) => {
    begin(event);
    const { target } = event;
    if (begun.has(target)) {
      // An open one closes when its field leaves the page.
      if (!isWritten(target)) screen.hold('picker', () => desk.isOvertaken());
      else if (screen.isOfLamps) screen.hold('number', () => target === page.activeElement && desk.isOvertaken());
    }
    const found = controlAt(target);
    if (!found || !('slide' in found.control)) return;
    const field = found.element as Field;
    fillSlider(field);
    const value = Number(field.value);
    const finger = slider?.element === field ? slider.finger : undefined;
    for (const command of found.control.slide(value, finger)) desk.send(command);
    if (finger) Object.assign(finger, { from: value, goesOn: true });
    // What the desk shows is a little older than the hand.
    screen.settle();
  };

  const change = (event: Event) => {
    const { target } = event;
    const fixtureIds = begun.get(target);
    begun.delete(target);
    inHand.delete(target as Element);
    screen.release('picker');
    screen.release('number');
    // A field that leaves the page tells what was typed until then, and that may be half a number.
    if (screen.isDrawing) return;
    const found = controlAt(target);
    if (!found || !('commit' in found.control)) return;
    const { value, checked } = found.element as Field;
    const command = found.control.commit(value, checked);
    if (command) desk.send(command, fixtureIds);
    // It shows what was typed until the desk has answered, and then the desk's own value.
    screen.settle();
    // A step with the arrow keys: the hand is still there.
    if (isWritten(target) && target === page.activeElement) begin(event);
  };

  const keyDown = ({ target, key }: KeyboardEvent) => {
    if (key === 'Enter' && isWritten(target)) target.blur();
  };

  const keyUp = ({ target }: KeyboardEvent) => {
    const found = controlAt(target);
    if (!found || !('slide' in found.control) || !found.control.letGo) return;
    found.control.letGo(Number((found.element as Field).value));
    screen.request();
  };

  page.addEventListener('pointerdown', take, true);
  page.addEventListener('keydown', take, true);
  page.addEventListener('pointerdown', down);
  page.addEventListener('pointerup', up, true);
  page.addEventListener('pointercancel', cancel, true);
  page.addEventListener('touchend', touchEnd, { passive: false });
  page.addEventListener('click', click);
  page.addEventListener('input', input);
  page.addEventListener('change', change);
  page.addEventListener('keyup', keyUp);
  page.addEventListener('keydown', keyDown);
  page.addEventListener('focusin', (event) => {
    entered = event.target;
    take();
    begin(event);
  });
  page.addEventListener('focusout', ({ target }) => {
    begun.delete(target);
    screen.release('number');
    if (inHand.delete(target as Element)) screen.request();
  });
  // A call comes in, the phone goes into the pocket.
  page.addEventListener('visibilitychange', () => page.hidden && letGo());
  window.addEventListener('pagehide', letGo);
}
