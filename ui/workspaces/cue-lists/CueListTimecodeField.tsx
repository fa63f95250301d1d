import { useLayoutEffect, useRef, useState } from 'react';
import { formatTimecodeText, parseTimecodeInput } from '../../../domain/core/timecode';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { cueListTime } from '../../commands/audio/timeline';
import { useListTime } from './use-list-time';

interface CueListTimecodeFieldProps {
  cueList: CueList;
  /** With it the position can be typed. */
  onCommit?(seconds: number): void;
}

/** Where the clock of a cue list stands. It moves without React, and only while somebody can see it. */
export function CueListTimecodeField({ cueList, onCommit }: CueListTimecodeFieldProps) {
  const app = useApp();
  const [element, setElement] = useState<HTMLElement | null>(null);
  const { timecodeFrameRate } = cueList;
  const read = () => formatTimecodeText(cueListTime(app, cueList), timecodeFrameRate);
  const isMoving = useListTime(cueList, element, (seconds) => {
    const text = formatTimecodeText(seconds, timecodeFrameRate);
    if (!(element instanceof HTMLInputElement)) element?.replaceChildren(text);
    else if (document.activeElement !== element) element.value = text;
  });

  // Whether it can be seen is known a moment later, and what stands beside it would move then.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first picture needs it
  useLayoutEffect(() => {
    if (!onCommit) element?.replaceChildren(read());
  }, [element]);

  if (onCommit) {
    return <TimecodeInput onElement={setElement} frameRate={timecodeFrameRate} read={read} onCommit={onCommit} />;
  }
  return (
    <span className="timecode-display">
      TC <span ref={setElement} className="timecode" /> {isMoving ? 'running' : 'stopped'}
    </span>
  );
}

interface TimecodeInputProps {
  frameRate: number;
  read(): string;
  onElement(element: HTMLElement | null): void;
  onCommit(seconds: number): void;
}

function TimecodeInput({ frameRate, read, onElement, onCommit }: TimecodeInputProps) {
  const before = useRef('');
  return (
    <input
      ref={onElement}
      type="text"
      inputMode="numeric"
      className="input timecode"
      aria-label="Current TC"
      defaultValue={read()}
      onFocus={(event) => {
        before.current = event.currentTarget.value;
      }}
      onBlur={({ currentTarget: field }) => {
        const seconds = field.value === before.current ? null : parseTimecodeInput(field.value, frameRate);
        if (seconds !== null) onCommit(seconds);
        field.value = seconds === null ? read() : formatTimecodeText(seconds, frameRate);
      }}
      onKeyDown={({ key, currentTarget: field }) => {
        if (key === 'Escape') field.value = before.current;
        if (key === 'Escape' || key === 'Enter') field.blur();
      }}
    />
  );
}
