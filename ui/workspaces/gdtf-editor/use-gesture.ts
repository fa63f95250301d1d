import { useRef } from 'react';

/** Tells the changes of one pull, or of one held key, from those of the next. Its handlers go to the control. */
export function useGesture() {
  const current = useRef<object>({});
  const begin = () => {
    current.current = {};
  };
  return {
    current,
    handlers: {
      onPointerDown: begin,
      onKeyDown: ({ repeat }: { repeat: boolean }) => {
        if (!repeat) begin();
      },
    },
  };
}
