import { type RefObject, useRef, useState } from 'react';

/**
 * State that can be read back within the same event. The on-screen keyboard and controllers write into a field and leave
 * it in one go, before React has rendered again.
 */
export function useLiveState<Value>(initial: Value): [RefObject<Value>, (next: Value) => void] {
  const live = useRef(initial);
  const [, render] = useState(initial);
  return [
    live,
    (next) => {
      live.current = next;
      render(next);
    },
  ];
}
