import { useEffect, useRef } from 'react';
import { useApp } from '../../app/context';

/** The field that asks the first question has the hand at once. On a touch screen the keyboard would cover the rest. */
export function useFirstField() {
  const app = useApp();
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (app.page.hasTouchScreen) return undefined;
    // After the dialog itself, which remembers where the hand was.
    const frame = requestAnimationFrame(() => {
      field.current?.focus();
      field.current?.select();
    });
    return () => cancelAnimationFrame(frame);
  }, [app]);
  return field;
}
