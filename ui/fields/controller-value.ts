import { type RefCallback, useCallback, useLayoutEffect, useRef } from 'react';

/**
 * A controller that is mapped to a field sends it "kestrane-midi-value". The field takes the number itself and says so
 * by cancelling the event; a field that is disabled or read-only ignores it.
 */
export function useControllerValueInput<Element extends HTMLInputElement>(
  onValue: (value: number) => void,
): RefCallback<Element> {
  const latest = useRef(onValue);
  useLayoutEffect(() => {
    latest.current = onValue;
  });
  return useCallback((element) => {
    if (!element) return;
    const receive = (event: Event) => {
      const value: unknown = (event as CustomEvent<{ value?: unknown } | null>).detail?.value;
      if (typeof value !== 'number' || !Number.isFinite(value)) return;
      event.preventDefault();
      if (!element.disabled && !element.readOnly) latest.current(value);
    };
    element.addEventListener('kestrane-midi-value', receive);
    return () => element.removeEventListener('kestrane-midi-value', receive);
  }, []);
}
