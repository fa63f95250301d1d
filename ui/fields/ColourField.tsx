import { useRef } from 'react';
import { cssVariables } from '../shared/css-variables';
import { useLiveState } from './live-state';

const FALLBACK = '#6bb7ff';
const isColour = (text: string) => /^#[0-9a-f]{6}$/i.test(text);

interface ColourFieldProps {
  /** "#rrggbb"; anything else shows as light blue. */
  value: string | undefined;
  /** Called when the field is left with another colour. */
  onCommit(value: string, goesOn?: boolean): void;
  /** Commits every colour on the way as well. All but the first of one choice say that it `goesOn`. */
  commitWhilePicking?: boolean;
  title?: string;
  disabled?: boolean;
}

export function ColourField({ value = '', onCommit, commitWhilePicking = false, title, disabled }: ColourFieldProps) {
  const shown = isColour(value) ? value : FALLBACK;
  const [chosen, setChosen] = useLiveState<string | null>(null);
  const goesOn = useRef(false);
  const colour = chosen.current ?? shown;
  const pick = (picked: string) => {
    if (!commitWhilePicking) return setChosen(picked);
    onCommit(picked, goesOn.current);
    goesOn.current = true;
  };
  return (
    <span className="colour-field" style={cssVariables({ colour })}>
      <input
        type="color"
        className="colour-swatch"
        title={title}
        aria-label={title}
        disabled={disabled}
        value={colour}
        onClick={() => {
          goesOn.current = false;
        }}
        onChange={(event) => pick(event.currentTarget.value)}
        onBlur={() => {
          const picked = chosen.current;
          setChosen(null);
          if (picked && isColour(picked) && picked.toLowerCase() !== shown.toLowerCase()) onCommit(picked);
        }}
      />
      {colour}
    </span>
  );
}
