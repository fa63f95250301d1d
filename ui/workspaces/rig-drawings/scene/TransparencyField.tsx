/*
 * Shows a slider from 0 to 1 that keeps its movement to itself until it is let go. While it moves,
 * the local number hides the given value; on release or loss of focus that number is dropped and
 * passed on once.
 */
import { useState } from 'react';
import { Slider } from '../../../shared';

interface TransparencyFieldProps {
  value: number;
  disabled?: boolean;
  onCommit(value: number): void;
}

/** From solid to gone. The way of the slider is one step to undo. */
export function TransparencyField({ value, disabled, onCommit }: TransparencyFieldProps) {
  // Null means not being moved, so 0 stays a valid position.
  const [moved, move] = useState<number | null>(null);
  const shown = moved ?? value;
  // Runs on pointer release and again on blur, which also ends moves made by keyboard. Dragging
  // 0.2 to 0.5 commits 0.5 on release; the later blur finds null and commits nothing.
  const finish = () => {
    move(null);
    if (moved !== null && moved !== value) onCommit(moved);
  };
  return (
    <div className="scene-slide">
      <span>
        Transparency <b>{shown}</b>
      </span>
      <Slider
        aria-label="Transparency"
        min={0}
        max={1}
        step={0.01}
        value={shown}
        disabled={disabled}
        onChange={move}
        onPointerUp={finish}
        onBlur={finish}
      />
    </div>
  );
}
