import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { takeFocus } from './page/take-focus';

const REACHABLE = 'button, input, select, textarea, [href], [tabindex]';

interface DialogBackdropProps extends ComponentProps<'div'> {
  /** Called while no other dialog lies above, and nothing inside needed the key for itself. */
  onEscape?: (() => void) | undefined;
  onPressBeside?: (() => void) | undefined;
}

/** Covers the whole window, so that a dialog lies above every workspace. Its owner decides what closes it. */
export function DialogBackdrop({
  className = 'dialog-backdrop',
  onEscape,
  onPressBeside,
  ...div
}: DialogBackdropProps) {
  const backdrop = useRef<HTMLDivElement>(null);
  const wayOut = useRef(onEscape);
  wayOut.current = onEscape;
  // Asked before a field of the dialog can take the focus for itself.
  const [before] = useState(() => document.activeElement);

  useEffect(() => {
    const here = backdrop.current;
    if (!here) return;
    coverPage(true);
    // The dialog itself, not its first field: that would call the on-screen keyboard before anybody has read a word.
    const giveFocusBack = takeFocus(here, here.querySelector<HTMLElement>('[role="dialog"]') ?? here, before);

    const press = (event: KeyboardEvent) => {
      if (!isOnTop(here)) return;
      if (event.key === 'Escape') leave(event);
      if (event.key === 'Tab') keepInside(event);
    };
    const leave = (event: KeyboardEvent) => {
      // In the open list of a select it only closes the list.
      if (!wayOut.current || event.defaultPrevented || event.target instanceof HTMLOptionElement) return;
      event.preventDefault();
      wayOut.current();
    };
    const keepInside = (event: KeyboardEvent) => {
      const reached = reachable(here);
      const place = reached.indexOf(document.activeElement as HTMLElement);
      const leaves = place < 0 ? event.shiftKey || !here.contains(document.activeElement) : false;
      if (!leaves && place !== (event.shiftKey ? 0 : reached.length - 1)) return;
      event.preventDefault();
      reached.at(event.shiftKey ? -1 : 0)?.focus();
    };
    document.addEventListener('keydown', press);
    return () => {
      document.removeEventListener('keydown', press);
      coverPage(layers().some((layer) => layer !== here));
      giveFocusBack();
    };
  }, [before]);

  return createPortal(
    <div
      tabIndex={-1}
      {...(onPressBeside && {
        onPointerDown: ({ target, currentTarget }) => target === currentTarget && onPressBeside(),
      })}
      {...div}
      ref={backdrop}
      className={className}
      data-dialog-layer=""
    />,
    document.body,
  );
}

const reachable = (layer: Element) =>
  [...layer.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  );

const layers = () => [...document.querySelectorAll('[data-dialog-layer]')];

const isOnTop = (layer: Element) => layers().at(-1) === layer;

/** Lets the page below be drawn more cheaply. A `:has()` would ask for that anew with each row that scrolls by. */
const coverPage = (isCovered: boolean) => document.getElementById('root')?.toggleAttribute('data-covered', isCovered);
