import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { controllableTargetFromElement } from '../../shared/page/controls';
import { chooseLearnTarget, midiLearn } from './learn';

/** What else the browser makes of a press. */
const REST_OF_PRESS = ['touchstart', 'mousedown', 'click'] as const;

/**
 * While the desk learns, a touched control is chosen and does nothing else. With Shift or Ctrl the mouse works it as ever.
 * To be given the window: nothing on the page may hear of the press before. Answers with the way to stop.
 */
export function learnFromScreen(app: App, page: EventTarget): () => void {
  let isTaken = false;
  let ringed: Element | null | undefined;

  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const ring = (element: Element | null | undefined) => {
    ringed?.removeAttribute('data-midi-learning');
    ringed = element;
    ringed?.setAttribute('data-midi-learning', '');
  };
  const press = (event: Event) => {
    const { target, button, pointerType, shiftKey, ctrlKey } = event as PointerEvent;
    isTaken = false;
    if (!midiLearn(app).getState().active || button !== 0 || !(target instanceof Element)) return;
    if (pointerType === 'mouse' && (shiftKey || ctrlKey)) return;
    const control = controllableTargetFromElement(target);
    if (!control) return;
    isTaken = true;
    swallow(event);
    chooseLearnTarget(app, control);
    ring(target.closest('button, input, select, [data-midi-control]'));
  };
  // Also when the message came before the finger was lifted: the control must not act then.
  const goOn = (event: Event) => {
    // A key of the keyboard, or a mapping, presses without a pointer.
    const isPointer = event.type !== 'click' || (event as MouseEvent).detail > 0;
    if (isTaken && isPointer) swallow(event);
  };

  const options = { capture: true, passive: false };
  page.addEventListener('pointerdown', press, options);
  for (const type of REST_OF_PRESS) page.addEventListener(type, goOn, options);
  const stopRing = watch(
    midiLearn(app),
    ({ queue }) => queue[0]?.id,
    (id) => ring(id === undefined ? undefined : app.page.findControl(id)),
  );
  return () => {
    page.removeEventListener('pointerdown', press, options);
    for (const type of REST_OF_PRESS) page.removeEventListener(type, goOn, options);
    stopRing();
    ring(undefined);
  };
}
