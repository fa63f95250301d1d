import type { Desk } from '../../desk';

/** Milliseconds from one position to the next. */
const PERIOD = 55;

/** The pad for pan and tilt: the lamps go where the finger is. */
export function servePad(page: Document, desk: Desk): void {
  let sentAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pad: Element | null = null;
  /** Another finger may move a slider meanwhile. */
  let finger = 0;

  const send = (pan: number, tilt: number) => {
    clearTimeout(timer);
    const wait = sentAt + PERIOD - performance.now();
    const say = () => {
      sentAt = performance.now();
      desk.send({ type: 'position.set', pan, tilt });
    };
    if (wait > 0) timer = setTimeout(say, wait);
    else say();
  };

  const aim = ({ clientX, clientY, pointerId }: PointerEvent) => {
    // It leaves the page when somebody else clears the selection.
    if (!pad?.isConnected || pointerId !== finger) return;
    const { left, top, width, height } = pad.getBoundingClientRect();
    const part = (distance: number, length: number) => Math.min(1, Math.max(0, distance / length));
    send(part(clientX - left, width), part(clientY - top, height));
  };

  const down = (event: PointerEvent) => {
    const { target, pointerId, button } = event;
    if (button !== 0 || !(target instanceof Element) || !target.matches('.pad')) return;
    pad = target;
    finger = pointerId;
    pad.classList.add('down');
    pad.setPointerCapture(pointerId);
    aim(event);
  };
  const up = ({ pointerId }: PointerEvent) => {
    if (pointerId !== finger) return;
    pad?.classList.remove('down');
    pad = null;
  };

  page.addEventListener('pointerdown', down);
  page.addEventListener('pointermove', (event) => void (event.buttons > 0 && aim(event)));
  page.addEventListener('pointerup', up);
  page.addEventListener('pointercancel', up);
}
