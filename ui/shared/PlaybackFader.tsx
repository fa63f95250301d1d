import { type ChangeEvent, memo, type PointerEvent, useRef } from 'react';
import { cssVariables } from './css-variables';
import { gripOffset, levelAt } from './fader-level';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from './page/pointer-capture';

export interface PlaybackFaderProps {
  playbackId: string;
  handleNumber: number;
  label: string;
  /** 0 to 100. */
  value: number;
  onStart(playbackId: string): void;
  onLevel(playbackId: string, level: number): void;
  onCommit(playbackId: string, level: number): void;
}

const MOVING_KEYS = /^(Arrow|Page|Home|End)/;

/** Memoised: while it moves, it alone is drawn again. */
export const PlaybackFader = memo(function PlaybackFader({
  playbackId,
  handleNumber,
  label,
  value,
  onStart,
  onLevel,
  onCommit,
}: PlaybackFaderProps) {
  const drag = useRef<{ pointerId: number; offset: number; lastLevel: number }>(undefined);

  const report = (event: PointerEvent<HTMLInputElement>, offset: number) => {
    const level = levelAt(event.clientY, event.currentTarget.getBoundingClientRect(), offset);
    onLevel(playbackId, level);
    return level;
  };
  const press = (event: PointerEvent<HTMLInputElement>) => {
    if (event.button !== 0 || drag.current) return;
    event.preventDefault();
    const fader = event.currentTarget;
    fader.focus({ preventScroll: true });
    setPointerCaptureSafely(fader, event.pointerId);
    const offset = gripOffset(event.clientY, fader.getBoundingClientRect(), value);
    onStart(playbackId);
    drag.current = { pointerId: event.pointerId, offset, lastLevel: report(event, offset) };
  };
  const move = (event: PointerEvent<HTMLInputElement>) => {
    if (event.pointerId !== drag.current?.pointerId) return;
    event.preventDefault();
    drag.current.lastLevel = report(event, drag.current.offset);
  };
  const end = (fader: HTMLInputElement) => {
    const ended = drag.current;
    if (!ended) return;
    drag.current = undefined;
    onCommit(playbackId, ended.lastLevel);
    releasePointerCaptureSafely(fader, ended.pointerId);
  };
  const endOf = (event: PointerEvent<HTMLInputElement>) => {
    if (event.pointerId === drag.current?.pointerId) end(event.currentTarget);
  };

  return (
    <input
      type="range"
      className="playback-vertical-fader"
      min={0}
      max={100}
      value={value}
      style={cssVariables({ value })}
      aria-label={`${label} level`}
      data-midi-control={`playback-handle:${handleNumber}:level`}
      data-midi-label={`Playback handle ${handleNumber} level`}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={(event) => {
        move(event);
        endOf(event);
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
