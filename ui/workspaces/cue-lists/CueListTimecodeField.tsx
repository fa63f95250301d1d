import { useCallback, useEffect, useRef, useState } from 'react';
import { formatTimecodeText, parseTimecodeInput } from '../../../domain/core/timecode';
import { cueListTimecodePosition, hasInternalClock } from '../../../domain/cues/clock';
import type { CueList } from '../../../domain/cues/records';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { audioElementFor } from '../../shared/page/audio-elements';
import { useElementVisible } from '../../shared/page/element-visible';

interface CueListTimecodeFieldProps {
  cueList: CueList;
  /** With it the position can be typed. */
  onCommit?(seconds: number): void;
}

/** Where the clock of a cue list stands. It moves without React, and only while somebody can see it. */
export function CueListTimecodeField({ cueList, onCommit }: CueListTimecodeFieldProps) {
  const app = useApp();
  const [element, setElement] = useState<HTMLElement | null>(null);
  const isVisible = useElementVisible(element);
  const latest = useRef(cueList);
  latest.current = cueList;
  const read = useCallback(() => {
    const list = latest.current;
    return formatTimecodeText(positionOf(app, list), list.timecodeFrameRate);
  }, [app]);

  const { id, timecodeRunning, timecodePausedAt, timecodeStartedAt, timecodeSource, timecodeFrameRate } = cueList;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these moves the clock
  useEffect(() => {
    if (!element || !isVisible) return undefined;
    const show = () => {
      if (!(element instanceof HTMLInputElement)) element.textContent = read();
      else if (document.activeElement !== element) element.value = read();
    };
    let cancel = () => {};
    const run = () => {
      show();
      if (timecodeRunning) cancel = app.clock.frame(run);
    };
    run();
    return () => cancel();
  }, [
    ...[app, element, isVisible, read, id, timecodeRunning, timecodePausedAt, timecodeStartedAt],
    ...[timecodeSource, timecodeFrameRate],
  ]);

  if (onCommit) {
    return <TimecodeInput onElement={setElement} frameRate={timecodeFrameRate} read={read} onCommit={onCommit} />;
  }
  return (
    <span className="timecode-display">
      TC <span ref={setElement} className="timecode" /> {timecodeRunning ? 'running' : 'stopped'}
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

/** The music leads while it plays. */
function positionOf(app: App, cueList: CueList): number {
  const audio = cueList.audioTimeline?.asset && hasInternalClock(cueList) ? audioElementFor(cueList.id) : undefined;
  return audio && !audio.paused ? audio.currentTime : cueListTimecodePosition(cueList, app.clock.now());
}
