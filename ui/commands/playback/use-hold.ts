import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';

/**
 * For a key that acts only while it is held, by a pointer or by the keyboard. Whatever takes the hand off it lets go, also
 * when the key itself disappears.
 */
export function useHold(onChange: (isHeld: boolean) => void) {
  const isHeld = useRef(false);
  const change = (next: boolean) => {
    if (next === isHeld.current) return;
    isHeld.current = next;
    onChange(next);
  };
  const latest = useRef(change);
  latest.current = change;
  useEffect(() => () => latest.current(false), []);

  const letGo = () => change(false);
  const isPress = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';
  return {
    onPointerDown: ({ button }: PointerEvent) => button === 0 && change(true),
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onPointerLeave: letGo,
    onKeyDown: (event: KeyboardEvent) => !event.repeat && isPress(event) && change(true),
    onKeyUp: (event: KeyboardEvent) => isPress(event) && change(false),
    onBlur: letGo,
  };
}
