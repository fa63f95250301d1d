import { type ComponentProps, type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { setPointerCaptureSafely } from './page/pointer-capture';

const KEY_STEP = 24;

interface ResizeHandleProps extends Omit<ComponentProps<'div'>, 'onResize'> {
  /** Accessible name. */
  label: string;
  width: number;
  min: number;
  max: number;
  /** Which edge of the area it sits on: away from the area is wider. */
  edge: 'left' | 'right';
  /** The width that the hand asks for. The owner keeps it within its limits. */
  onResize(width: number): void;
}

/** The movable edge of a sidebar, a drawer or a column. The arrow keys move it too. */
export function ResizeHandle({ label, width, min, max, edge, onResize, ...div }: ResizeHandleProps) {
  const drag = useRef<{ pointerId: number; x: number; width: number }>(undefined);
  const outwards = edge === 'right' ? 1 : -1;

  const start = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || drag.current) return;
    event.preventDefault();
    setPointerCaptureSafely(event.currentTarget, event.pointerId);
    drag.current = { pointerId: event.pointerId, x: event.clientX, width };
  };
  const move = (event: PointerEvent) => {
    if (event.pointerId !== drag.current?.pointerId) return;
    onResize(drag.current.width + (event.clientX - drag.current.x) * outwards);
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId === drag.current?.pointerId) drag.current = undefined;
  };
  const key = (event: KeyboardEvent) => {
    const step = { ArrowRight: KEY_STEP, ArrowLeft: -KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    onResize(width + step * outwards);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no rule
    <div
      {...div}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={Math.round(width)}
      tabIndex={0}
      data-touch-drag-scroll-ignore="true"
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
      onKeyDown={key}
    />
  );
}
