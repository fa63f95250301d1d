/*
 * Listens on the whole document while the calling component is mounted, and calls the newest close
 * callback. The listeners stay in place between renders, as the callback is reached through a ref.
 */
import { useEffect, useRef } from 'react';

/** A press beside the dialog closes it, and Escape where nothing is lost by that. */
export function useWayOut(onClose: () => void, withEscape = true): void {
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const press = ({ target }: PointerEvent) => {
      // Only the layer element itself matches; a press on something inside it has another target
      // and closes nothing.
      if (target instanceof Element && target.matches('[data-dialog-layer]')) close.current();
    };
    const key = (event: KeyboardEvent) => {
      // An Escape that an inner control has already handled by preventing its default leaves the
      // dialog open.
      if (event.key === 'Escape' && !event.defaultPrevented) close.current();
    };
    document.addEventListener('pointerdown', press);
    if (withEscape) document.addEventListener('keydown', key);
    return () => {
      document.removeEventListener('pointerdown', press);
      document.removeEventListener('keydown', key);
    };
  }, [withEscape]);
}
