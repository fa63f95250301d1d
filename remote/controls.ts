import type { MavrinCommand } from '../domain/remote/commands';
import type { Desk, Flash } from './desk';
import { controlAt, fillSlider, inHand } from './dom/draw';
import type { Screen } from './screen';

/** What a control of the page does. */
export type Control =
  /** A key for the desk. Fingers press it as they go down. `ask` is a question to be answered first. */
  | { press: MavrinCommand; ask?: string; after?(): void }
  /** Lit as long as a finger is on it. */
  | { flash: Flash }
  /** A slider, in the percent of its scale. */
  | { slide(value: number): readonly MavrinCommand[]; letGo?(value: number): void }
  /** A field whose text is finished. */
  | { commit(text: string, isChecked: boolean): MavrinCommand | undefined }
  /** Changes only what this phone shows. A fold answers a finger that goes down, the rest one that comes up. */
  | { choose(): void; isFold?: boolean };

type Field = HTMLInputElement;
const isTyped = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches('input:not([type="range"], [type="checkbox"]), select');

/** The same few listeners serve every control of the page. */
export function serveControls(page: Document, desk: Desk, screen: Screen): void {
  /** The one that a finger has pressed: the click that follows is the same press. */
  let touched: Element | null = null;
  let slider: { element: Field; letGo?(value: number): void } | null = null;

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
  };

  const activate = (control: Control) => {
    if ('press' in control) {
      if (control.ask) {
        // Under a question the page hears no finger leave.
        letGo();
        if (!window.confirm(control.ask)) return;
      }
      if (!desk.press(control.press)) return;
      screen.settle();
      control.after?.();
    } else if ('choose' in control) {
      // What is written may be about to leave the page, and the desk has not been told.
      if (isTyped(page.activeElement)) page.activeElement.blur();
      control.choose();
    }
  };

  const down = ({ target, pointerType, button }: PointerEvent) => {
    touched = null;
    const found = controlAt(target);
    if (!found || button !== 0) return;
    const { element, control } = found;
    if ('flash' in control) {
      element.classList.add('down');
      screen.hold('hand');
      desk.flash(control.flash);
    } else if ('slide' in control) {
      slider = { element: element as Field, letGo: control.letGo };
      inHand.add(element);
      screen.hold('hand');
    } else if (pointerType !== 'mouse') {
      touched = element;
      if ('press' in control || ('choose' in control && control.isFold)) activate(control);
    }
  };

  const up = ({ pointerType, clientX, clientY }: PointerEvent) => {
    letGo();
    if (pointerType === 'mouse') return;
    // The finger may have slipped off.
    const found = controlAt(page.elementFromPoint(clientX, clientY));
    if (found?.element !== touched || !found) return;
    if ('choose' in found.control && !found.control.isFold) activate(found.control);
  };

  const click = ({ target, detail }: MouseEvent) => {
    const found = controlAt(target);
    if (!found) return;
    // Without a detail it comes from the keyboard.
    if (found.element === touched && detail !== 0) touched = null;
    else activate(found.control);
  };

  const input = ({ target }: Event) => {
    if (isTyped(target)) inHand.add(target);
    const found = controlAt(target);
    if (!found || !('slide' in found.control)) return;
    const field = found.element as Field;
    fillSlider(field);
    for (const command of found.control.slide(Number(field.value))) desk.send(command);
    // What the desk shows is a little older than the hand.
    screen.settle();
  };

  const change = ({ target }: Event) => {
    inHand.delete(target as Element);
    const found = controlAt(target);
    if (!found || !('commit' in found.control)) return;
    const { value, checked } = found.element as Field;
    const command = found.control.commit(value, checked);
    if (command) desk.send(command);
    // It shows what was typed until the desk has answered, and then the desk's own value.
    screen.settle();
  };

  const keyUp = ({ target }: KeyboardEvent) => {
    const found = controlAt(target);
    if (!found || !('slide' in found.control) || !found.control.letGo) return;
    found.control.letGo(Number((found.element as Field).value));
    screen.request();
  };

  page.addEventListener('pointerdown', down);
  page.addEventListener('pointerup', up, true);
  page.addEventListener('pointercancel', letGo, true);
  page.addEventListener('click', click);
  page.addEventListener('input', input);
  page.addEventListener('change', change);
  page.addEventListener('keyup', keyUp);
  page.addEventListener('focusin', ({ target }) => void (isTyped(target) && inHand.add(target)));
  page.addEventListener('focusout', ({ target }) => {
    if (inHand.delete(target as Element)) screen.request();
  });
  // A call comes in, the phone goes into the pocket.
  page.addEventListener('visibilitychange', () => page.hidden && letGo());
  window.addEventListener('pagehide', letGo);
}
