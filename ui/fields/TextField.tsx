import { type ComponentProps, type KeyboardEvent, useCallback, useRef } from 'react';
import { formatTimecodeText, parseTimecodeInput } from '../../domain/core/timecode';
import { useControllerValueInput } from './controller-value';
import { useLiveState } from './live-state';

type InputProps = Omit<ComponentProps<'input'>, 'ref' | 'type' | 'value' | 'defaultValue' | 'onChange'>;

interface TextFieldProps extends InputProps {
  value: string;
  /** Called when an edit is finished and the text is another one. Escape gives the old text back. */
  onCommit(value: string): void;
  /** For names, without which nobody finds a thing again: emptied, the field gives the old text back. */
  required?: boolean;
  onInputRef?(element: HTMLInputElement | null): void;
}

export function TextField({ value, onCommit, ...input }: TextFieldProps) {
  const commit = (text: string) => {
    if (text !== value && (text.trim() || !input.required)) onCommit(text);
  };
  return (
    <EditedText
      {...input}
      display={value}
      onFinish={(typed) => typed !== null && commit(typed)}
      onReceive={(number) => commit(String(number))}
    />
  );
}

interface CommitTextFieldProps extends InputProps {
  value: string;
  onCommit(value: string): void;
  /** Accessible name. */
  label: string;
}

/** A text field for lists and timelines: Escape gives the old text back and stays in the field. */
export function CommitTextField({ value, onCommit, label, ...input }: CommitTextFieldProps) {
  return (
    <EditedText
      aria-label={label}
      {...input}
      staysOnEscape
      display={value}
      onFinish={(typed) => typed !== null && typed !== value && onCommit(typed)}
    />
  );
}

interface TimecodeFieldProps extends InputProps {
  /** Seconds. */
  value: number | undefined;
  frameRate: number;
  /** Called whenever the field is left, also with an unchanged time. */
  onCommit(seconds: number): void;
}

export function TimecodeField({
  value = 0,
  frameRate,
  onCommit,
  className = 'input timecode',
  ...input
}: TimecodeFieldProps) {
  return (
    <EditedText
      inputMode="numeric"
      {...input}
      className={className}
      display={formatTimecodeText(value, frameRate)}
      // The text shows whole frames. A time that nobody typed keeps its exact value.
      onFinish={(typed) => onCommit((typed === null ? null : parseTimecodeInput(typed, frameRate)) ?? value)}
      onReceive={(seconds) => {
        const time = Math.max(0, seconds);
        if (time !== value) onCommit(time);
      }}
    />
  );
}

interface EditedTextProps extends InputProps {
  display: string;
  /** The field was left: with the text, or with null when nothing was typed. Escape does not count. */
  onFinish(typed: string | null): void;
  /** A value from a controller. */
  onReceive?(value: number): void;
  onInputRef?(element: HTMLInputElement | null): void;
  staysOnEscape?: boolean;
}

function EditedText({
  display,
  onFinish,
  onReceive,
  onInputRef,
  staysOnEscape = false,
  className = 'input',
  onBlur,
  onKeyDown,
  ...input
}: EditedTextProps) {
  const [typed, setTyped] = useLiveState<string | null>(null);
  const dropped = useRef(false);
  const bindController = useControllerValueInput((value) => {
    if (!onReceive) return;
    setTyped(null);
    onReceive(value);
  });
  const bind = useCallback(
    (element: HTMLInputElement | null) => {
      onInputRef?.(element);
      const release = bindController(element);
      return () => {
        onInputRef?.(null);
        release?.();
      };
    },
    [onInputRef, bindController],
  );

  const key = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Escape') {
      setTyped(null);
      dropped.current = !staysOnEscape;
    }
    if (event.key === 'Enter' || dropped.current) event.currentTarget.blur();
    onKeyDown?.(event);
  };
  return (
    <input
      {...input}
      ref={bind}
      type="text"
      className={className}
      value={typed.current ?? display}
      onChange={(event) => setTyped(event.currentTarget.value)}
      onBlur={(event) => {
        const text = typed.current;
        setTyped(null);
        if (!dropped.current) onFinish(text);
        dropped.current = false;
        onBlur?.(event);
      }}
      onKeyDown={key}
    />
  );
}
