import { useState } from 'react';
import { formatSecondsAsTimecode, parseTimecodeText } from '../../domain/cues/show-cue-timeline';
import { CommitTextField } from './TextField';

interface ShowCueTimeFieldProps {
  /** Seconds. */
  value: number;
  /** Frames per second. */
  rate: number;
  label: string;
  onCommit(seconds: number): void;
}

/** A time of the song timeline. What can't be read keeps the old time and says how to write it. */
export function ShowCueTimeField({ value, rate, label, onCommit }: ShowCueTimeFieldProps) {
  const [unreadable, setUnreadable] = useState(false);
  const commit = (text: string) => {
    const seconds = parseTimecodeText(text, rate);
    setUnreadable(seconds === undefined);
    if (seconds !== undefined) onCommit(seconds);
  };
  return (
    <div className="show-cue-time-field">
      <CommitTextField
        className="input timecode"
        label={label}
        aria-invalid={unreadable}
        value={formatSecondsAsTimecode(value, rate)}
        onCommit={commit}
      />
      {unreadable && (
        <span role="alert" className="field-error">
          Use HH:MM:SS:FF or seconds.
        </span>
      )}
    </div>
  );
}
