import { type ChangeEvent, memo, type PointerEvent, useRef } from 'react';
import { cssVariables } from './css-variables';
import { gripOffset, levelAt } from './fader-level';
import { control } from './page/controls';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from './page/pointer-capture';

interface PlaybackFaderProps {
  playbackId: string;
  handleNumber: number;
  label: string;
  /** 0 to 100. */
  value: number;
  onStart(playbackId: string): void;
  onLevel(playbackId: string, level: number): void;
  onCommit(playbackId: string, level: number): void;
  /** While a tap means the playback: only the thumb can be dragged then, and a press elsewhere leaves it alone. */
  onTap?(): void;
}

interface Drag {
  pointerId: number;
  track: DOMRect;
  /** How far from the thumb's centre the hand holds it, unless it pressed elsewhere. */
  offset?: number;
  level: number;
  /** Where it began, as long as it may be a tap. */
  tapAt?: number;
  /** Tells the level, unless it was told already. */
  report(): void;
}

const MOVING_KEYS = /^(Arrow|Page|Home|End)/;

/** A finger that taps moves no further. */
const TAP_PX = 8;

const moved = new Set<Drag>();

/** All fingers report together: with ten of them on ten faders the page is drawn once in a frame. */
function reportInNextFrame(drag: Drag): void {
  if (moved.size === 0) {
    requestAnimationFrame(() => {
      const drags = [...moved];
      moved.clear();
      for (const { report } of drags) report();
    });
  }
  moved.add(drag);
}

/** Keeps the browser from moving the thumb under a finger as well. React listens in a way that cannot. */
function takeTouches(fader: HTMLInputElement) {
  const take = (event: TouchEvent) => event.preventDefault();
  const types = ['touchstart', 'touchmove'] as const;
  for (const type of types) fader.addEventListener(type, take, { passive: false });
  return () => {
    for (const type of types) fader.removeEventListener(type, take);
  };
}

/** Memoised: while it moves, it alone is drawn again. */
export const PlaybackFader = memo(function PlaybackFader({
  playbackId,
  handleNumber,
  label,
  value,
  onStart,
  onLevel,
  onCommit,
  onTap,
}: PlaybackFaderProps) {
  const drag = useRef<Drag>(undefined);

  const start = (fader: HTMLInputElement) => {
    fader.focus({ preventScroll: true });
    onStart(playbackId);
  };
  const press = (event: PointerEvent<HTMLInputElement>) => {
    if (event.button !== 0 || drag.current) return;
    event.preventDefault();
    const { pointerId, clientY, currentTarget: fader } = event;
    setPointerCaptureSafely(fader, pointerId);
    const track = fader.getBoundingClientRect();
    const offset = gripOffset(clientY, track, value);
    const level = onTap ? value : levelAt(clientY, track, offset);
    let reported = level;
    const held: Drag = {
      pointerId,
      track,
      offset,
      level,
      tapAt: onTap && clientY,
      report() {
        if (held.level === reported) return;
        reported = held.level;
        onLevel(playbackId, reported);
      },
    };
    drag.current = held;
    if (onTap) return;
    start(fader);
    onLevel(playbackId, level);
  };
  const move = (event: PointerEvent<HTMLInputElement>) => {
    const held = drag.current;
    if (event.pointerId !== held?.pointerId) return;
    event.preventDefault();
    if (held.tapAt !== undefined) {
      if (Math.abs(event.clientY - held.tapAt) <= TAP_PX) return;
      if (held.offset === undefined) {
        drag.current = undefined;
        return;
      }
      held.tapAt = undefined;
      start(event.currentTarget);
    }
    held.level = levelAt(event.clientY, held.track, held.offset);
    reportInNextFrame(held);
  };
  const end = (fader: HTMLInputElement) => {
    const ended = drag.current;
    if (!ended) return;
    drag.current = undefined;
    if (ended.tapAt === undefined) {
      ended.report();
      onCommit(playbackId, ended.level);
    }
    releasePointerCaptureSafely(fader, ended.pointerId);
  };
  const endOf = (event: PointerEvent<HTMLInputElement>) => {
    if (event.pointerId === drag.current?.pointerId) end(event.currentTarget);
  };

  return (
    <input
      ref={takeTouches}
      type="range"
      className="playback-vertical-fader"
      min={0}
      max={100}
      value={value}
      style={cssVariables({ value })}
      aria-label={`${label} level`}
      {...control(`Playback handle ${handleNumber} level`, 'playback-handle:<number>:level', { number: handleNumber })}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={(event) => {
        move(event);
        const isTap = event.pointerId === drag.current?.pointerId && drag.current.tapAt !== undefined;
        endOf(event);
        if (isTap) onTap?.();
      }}
      onPointerCancel={endOf}
      onLostPointerCapture={endOf}
      onKeyDown={({ key }) => MOVING_KEYS.test(key) && onStart(playbackId)}
      onChange={(event: ChangeEvent<HTMLInputElement>) => {
        if (!drag.current) onLevel(playbackId, event.currentTarget.valueAsNumber);
      }}
      onKeyUp={(event) => onCommit(playbackId, event.currentTarget.valueAsNumber)}
      onBlur={(event) => {
        // A fader stays in the hand while the other hand presses something else.
        if (!drag.current) onCommit(playbackId, event.currentTarget.valueAsNumber);
      }}
    />
  );
});
