import { type PointerEvent, useEffect, useId, useRef } from 'react';
import { clampPercent } from '../../../domain/core/numbers';
import {
  type BladeGrip,
  bladePolygon,
  dragBlade,
  type Frame,
  frameDegrees,
  framingSides,
  gripBlade,
} from '../../../domain/programmer/framing';
import { useApp } from '../../app/context';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { whileDragging } from '../../commands/programmer/values';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import type { FramingChange, FramingControl } from './FramingShutterControl';

interface FramingPreviewProps {
  frame: Frame<FramingControl>;
  onChange(changes: readonly FramingChange[], options?: ProgrammerChangeOptions): void;
}

interface Drag {
  pointerId: number;
  grip: BladeGrip;
  hasChanged: boolean;
  cancelFrame?: () => void;
}

const label = 'Framing shutter drag';

/** The light between its blades. They are dragged where they are seen. */
export function FramingPreview({ frame, onChange }: FramingPreviewProps) {
  const { clock } = useApp();
  const clip = useId();
  const drag = useRef<Drag | null>(null);
  useEffect(() => () => drag.current?.cancelFrame?.(), []);

  // The blades as they stand when a picture of the drag is drawn.
  const latest = useRef({ frame, onChange });
  latest.current = { frame, onChange };
  const apply = (board: Element, x: number, y: number) => {
    const now = drag.current;
    const moved = now ? dragBlade(latest.current.frame, now.grip, pointOn(board, x, y)) : [];
    if (!now || moved.length === 0) return;
    // The programmer's own undo stops where the drag began.
    latest.current.onChange(moved, { ...(now.hasChanged && whileDragging), label });
    now.hasChanged = true;
  };
  const press = (event: PointerEvent) => {
    if (!event.isPrimary || event.button !== 0) return;
    const { currentTarget, clientX: x, clientY: y, pointerId } = event;
    const grip = gripBlade(frame, pointOn(currentTarget, x, y));
    if (!grip) return;
    setPointerCaptureSafely(currentTarget, pointerId);
    drag.current = { pointerId, grip, hasChanged: false };
    apply(currentTarget, x, y);
  };
  const move = ({ pointerId, currentTarget, clientX: x, clientY: y }: PointerEvent) => {
    const now = drag.current;
    if (now?.pointerId !== pointerId) return;
    // Only the last place before a picture is drawn counts.
    now.cancelFrame?.();
    now.cancelFrame = clock.frame(() => {
      now.cancelFrame = undefined;
      apply(currentTarget, x, y);
    });
  };
  const end = (event: PointerEvent, applies: boolean) => {
    const now = drag.current;
    if (now?.pointerId !== event.pointerId) return;
    now.cancelFrame?.();
    if (applies) apply(event.currentTarget, event.clientX, event.clientY);
    drag.current = null;
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
  };
  return (
    <svg
      className="framing-preview"
      viewBox="0 0 100 100"
      role="img"
      aria-label="Framing shutter preview"
      data-touch-drag-scroll-ignore="true"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={(event) => end(event, true)}
      onPointerCancel={(event) => end(event, false)}
    >
      <clipPath id={clip}>
        <rect x="5" y="5" width="90" height="90" rx="9" />
      </clipPath>
      <rect className="stage" x="5" y="5" width="90" height="90" rx="9" />
      <g clipPath={`url(#${clip})`}>
        <g transform={`rotate(${frameDegrees(frame)} 50 50)`}>
          <rect className="aperture" x="18" y="18" width="64" height="64" rx="4" />
          {framingSides.map((side) => {
            const blades = frame.sides.get(side);
            return blades && <polygon key={side} points={bladePolygon(side, blades)} />;
          })}
          <rect className="outline" x="18" y="18" width="64" height="64" rx="4" />
        </g>
      </g>
    </svg>
  );
}

/** In percent of the drawing. */
function pointOn(board: Element, x: number, y: number) {
  const { left, top, width, height } = board.getBoundingClientRect();
  return { x: clampPercent(((x - left) / width) * 100), y: clampPercent(((y - top) / height) * 100) };
}
