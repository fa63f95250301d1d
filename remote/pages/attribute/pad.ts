import { clampNumber } from '../../../domain/core/numbers';
import type { Desk } from '../../desk';
import { watchGlide } from '../../gestures';
import type { Screen } from '../../screen';

/** Milliseconds from one position to the next. */
const PERIOD = 55;
/** Milliseconds in which the ring gets to where the lamp was sent. */
const ANSWER_TIME = 500;
/** Pixels that a finger may slip and does nothing. */
const SLIP = 6;
/** Across the ring, which stays whole at the edges of the pad. */
const RING = 22;

/** Fractions. */
interface Aim {
  pan: number;
  tilt: number;
}

interface Drag {
  pad: HTMLElement;
  /** Another finger may move a slider meanwhile. */
  finger: number;
  lamps: readonly string[];
  x: number;
  y: number;
  /** Where the lamp pointed when the finger set off. */
  from?: Aim;
}

/** The pad for pan and tilt: wherever a finger sets off, the lamps move as far as it does. */
export function servePad(page: Document, desk: Desk, screen: Screen): void {
  const isGliding = watchGlide(page);
  let sentAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let drag: Drag | null = null;
  let last: (Aim & Pick<Drag, 'lamps'> & { until: number }) | undefined;
  /** Where the desk knows the finger. */
  let known = { from: { pan: 0, tilt: 0 }, goesOn: false };

  const send = (aim: Aim, lamps: Drag['lamps']) => {
    clearTimeout(timer);
    const wait = sentAt + PERIOD - performance.now();
    const say = () => {
      sentAt = performance.now();
      desk.send({ type: 'position.set', ...aim, ...known }, lamps);
      known = { from: aim, goesOn: true };
    };
    if (wait > 0) timer = setTimeout(say, wait);
    else say();
  };

  const down = ({ target, pointerId: finger, button, clientX: x, clientY: y }: PointerEvent) => {
    const pad = target instanceof Element ? target.closest<HTMLElement>('.pad') : null;
    if (!pad || button !== 0 || isGliding()) return;
    drag = { pad, finger, lamps: desk.lamps, x, y };
    pad.setPointerCapture(finger);
    // Else the pad leaves the page, or shows where the lamps of others point.
    screen.hold('hand', () => desk.isOvertaken());
  };

  /** The finger has left its place. */
  const setOff = (begun: Drag, x: number, y: number): Drag => {
    const { pad, lamps } = begun;
    pad.classList.add('down');
    const { pan, tilt } = last && last.lamps[0] === lamps[0] && performance.now() < last.until ? last : positionOf(pad);
    const from = { pan, tilt };
    known = { from, goesOn: false };
    return { ...begun, x, y, from };
  };

  const move = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => {
    if (!drag?.pad.isConnected || pointerId !== drag.finger) return;
    const { pad, lamps, from } = drag;
    if (from) {
      const { width, height } = pad.getBoundingClientRect();
      const aim = { pan: from.pan + (x - drag.x) / (width - RING), tilt: from.tilt + (y - drag.y) / (height - RING) };
      // The ring is for the first lamp. Where that one meets its end, the others go on.
      const [pan, tilt] = [clampNumber(aim.pan, 0, 1), clampNumber(aim.tilt, 0, 1)];
      last = { pan, tilt, lamps, until: performance.now() + ANSWER_TIME };
      send(aim, lamps);
      // The desk tells no more where they point.
      if (desk.isOvertaken()) ringOf(pad).cssText = `--pan: ${pan * 100}; --tilt: ${tilt * 100}`;
    } else if (Math.hypot(x - drag.x, y - drag.y) >= SLIP) drag = setOff(drag, x, y);
  };

  const up = ({ pointerId }: PointerEvent) => {
    if (pointerId !== drag?.finger) return;
    drag.pad.classList.remove('down');
    ringOf(drag.pad).cssText = '';
    drag = null;
  };

  page.addEventListener('pointerdown', down);
  page.addEventListener('pointermove', move);
  page.addEventListener('pointerup', up);
  page.addEventListener('pointercancel', up);
}

const ringOf = (pad: HTMLElement) => (pad.firstElementChild as HTMLElement).style;

/** Where the ring stands. */
function positionOf({ style }: HTMLElement): Aim {
  const fraction = (name: string) => Number(style.getPropertyValue(name)) / 100;
  return { pan: fraction('--pan'), tilt: fraction('--tilt') };
}
