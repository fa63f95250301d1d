import { useEffect, useRef, useState } from 'react';
import { useApp } from '../../app/context';
import type { MoveOptions } from '../../commands/programmer/attributes';
import { whileDragging } from '../../commands/programmer/values';

const STEP_MS = 1000 / 30;

/** The options are those of a drag, of which only the beginning can be undone. */
export type DragChange = (value: number, options: MoveOptions | undefined) => void;

/**
 * The value of a control while it is dragged. It moves with the hand; what it changes follows at most thirty times a
 * second, and always gets the last value.
 */
export function useSteadyChange(value: number, onChange: DragChange) {
  const { clock } = useApp();
  const [dragged, setDragged] = useState<number | null>(null);
  const change = useRef(onChange);
  change.current = onChange;
  const pending = useRef<number | null>(null);
  const sentAt = useRef(Number.NEGATIVE_INFINITY);
  const hasBegun = useRef(false);
  const cancelTimer = useRef<(() => void) | undefined>(undefined);

  const send = useRef(() => {
    cancelTimer.current?.();
    cancelTimer.current = undefined;
    const next = pending.current;
    if (next === null) return;
    pending.current = null;
    sentAt.current = clock.monotonic();
    change.current(next, hasBegun.current ? whileDragging : undefined);
    hasBegun.current = true;
  }).current;

  // A control that goes away still sends what was on its way.
  useEffect(() => send, [send]);

  return {
    shown: dragged ?? value,
    input(next: number) {
      setDragged(next);
      pending.current = next;
      const wait = sentAt.current + STEP_MS - clock.monotonic();
      if (wait <= 0) send();
      else cancelTimer.current ??= clock.after(wait, send);
    },
    release() {
      send();
      hasBegun.current = false;
      setDragged(null);
    },
  };
}
