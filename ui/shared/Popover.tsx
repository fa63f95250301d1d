import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal, flushSync } from 'react-dom';
import { belowMenu, cssVariables } from './css-variables';
import { leaveFieldIn } from './page/focus-release';
import { type PopoverPlace, placeBeside, placePopover } from './place-popover';

interface PopoverProps extends ComponentProps<'div'> {
  /** The element that it belongs to; a press on it is none outside. */
  trigger: RefObject<HTMLElement | null>;
  minWidth: number;
  /** Which of its edges stands in line with the trigger's. */
  inLine?: 'left' | 'right';
  /** What it must not cover as long as there is room on one of its sides. */
  beside?: RefObject<HTMLElement | null>;
  onClose(): void;
}

/** Floats above everything beside its trigger, and closes on Escape and on a press elsewhere. */
export function Popover({ trigger, minWidth, inLine, beside, onClose, style, ...div }: PopoverProps) {
  const popover = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<PopoverPlace>();
  const close = useRef(onClose);
  close.current = onClose;

  useLayoutEffect(() => {
    const put = () => {
      const box = trigger.current?.getBoundingClientRect();
      const own = popover.current;
      if (!box || !own) return;
      const size = { width: Math.max(minWidth, own.offsetWidth), height: own.offsetHeight };
      const viewport = { width: innerWidth, height: innerHeight };
      const subject = beside?.current?.getBoundingClientRect();
      setPlace((subject && placeBeside(subject, size, viewport)) ?? placePopover(box, size, viewport, inLine));
    };
    put();
    addEventListener('resize', put);
    addEventListener('scroll', put, true);
    return () => {
      removeEventListener('resize', put);
      removeEventListener('scroll', put, true);
    };
  }, [trigger, minWidth, inLine, beside]);

  useEffect(() => {
    const press = (event: PointerEvent) => {
      const target = event.target as Element;
      const own = popover.current;
      if (trigger.current?.contains(target) || own?.contains(target)) return;
      // Its fields are filled with the on-screen keyboard.
      if (target.closest('.onscreen-keyboard')) return;
      // One that was opened from this one stands after it.
      const other = target.closest('[data-pointer-side]');
      const isInner = other && own && follows(other, own);
      if (isInner) return;
      leaveFieldIn(own);
      close.current();
    };
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      // A dialog closes first that came later, or covers the page to which it belongs.
      const dialog = [...document.querySelectorAll('[data-dialog-layer]')].at(-1);
      const isOnPage = trigger.current?.closest('#root') !== null;
      if (dialog && popover.current && (isOnPage || follows(dialog, popover.current))) return;
      event.stopPropagation();
      // Gone before the focus is: Escape drops what was typed.
      flushSync(() => close.current());
      trigger.current?.focus();
    };
    document.addEventListener('pointerdown', press, true);
    document.addEventListener('keydown', key, true);
    return () => {
      document.removeEventListener('pointerdown', press, true);
      document.removeEventListener('keydown', key, true);
    };
  }, [trigger]);

  const position = place && { left: place.left, top: belowMenu(place.top), minWidth: place.width };
  return createPortal(
    <div
      {...div}
      ref={popover}
      data-pointer-side={place?.side}
      style={{
        position: 'fixed',
        zIndex: 60,
        minWidth,
        ...position,
        ...cssVariables({ pointer: place && `${place.pointer}px` }),
        ...style,
      }}
    />,
    document.body,
  );
}

const follows = (later: Element, earlier: Element) =>
  Boolean(earlier.compareDocumentPosition(later) & Node.DOCUMENT_POSITION_FOLLOWING);
