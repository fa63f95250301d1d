import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef } from 'react';
import { useApp } from '../../app/context';

/**
 * For a key that acts only while it is held, by a pointer or by the keyboard. Whatever takes the hand off it lets go, also
 * when the key itself disappears. While a mode is on nothing is held: the key is clicked, and its `onClick` serves the mode.
 */
export function useHold(onChange: (isHeld: boolean) => void) {
  const app = useApp();
  const isHeld = useRef(false);
  /** The press that ends in a click has been a hold. A mode that came on meanwhile must not take it for its own. */
  const wasHold = useRef(false);
  const hasMode = () => app.modes.getState().globalMode !== 'none';
  const change = (next: boolean) => {
    if (next === isHeld.current) return;
    isHeld.current = next;
    onChange(next);
  };
  const latest = useRef(change);
  latest.current = change;
  useEffect(() => () => latest.current(false), []);

  const press = () => {
    wasHold.current = !hasMode();
    if (wasHold.current) change(true);
  };
  const letGo = () => change(false);
  const isPress = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';
  return {
    onPointerDown: ({ button }: PointerEvent) => button === 0 && press(),
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onPointerLeave: letGo,
    onKeyDown: (event: KeyboardEvent) => !event.repeat && isPress(event) && press(),
    onKeyUp: (event: KeyboardEvent) => isPress(event) && change(false),
    onBlur: letGo,
    onClickCapture(event: MouseEvent) {
      if (wasHold.current && hasMode()) event.stopPropagation();
      // Enter clicks again and again while it is down.
      wasHold.current = isHeld.current;
    },
  };
}
