import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';
import { FitText } from './FitText';
import { type Marks, splitMarks } from './marks';

const places = ['Prev', 'Current', 'Next'];

/** Strips side by side. They share their rows, so the faders stand level. */
export function PlaybackRow({ className, ...div }: ComponentProps<'div'>) {
  return <div {...div} className={classes('handle-row', className)} />;
}

interface PlaybackStripProps extends Marks, ComponentProps<'div'> {
  number: number;
  name: string;
  /** One to three keys above the fader. */
  actions: ReactNode;
  /** A `PlaybackFader`. */
  fader: ReactNode;
  /** What the fader gives, in percent; or what draws it, so that the rest of the strip stands still. */
  level: number | ReactElement;
  /**
   * A cue list: its previous, current and next cue. `progress` 0 to 100 of the one that runs; `startsOver` for the one with
   * which the list begins anew.
   */
  cues?: { label: string; steps: readonly { text: string; progress?: number; startsOver?: boolean }[] };
  /** A picture on the key at the foot. It may say enough without number and name. */
  artwork?: ReactNode;
  hideName?: boolean;
  /** The key with number and name at the foot. */
  selectKey?: ComponentProps<'button'> & { [attribute: `data-${string}`]: string | undefined };
}

export function PlaybackStrip({
  number,
  name,
  actions,
  fader,
  level,
  cues,
  artwork,
  hideName = false,
  selectKey,
  className,
  ...props
}: PlaybackStripProps) {
  const [marks, div] = splitMarks(props);
  return (
    <div {...div} className={classes('playback', marks, className)}>
      <div className="actions">{actions}</div>
      <div className="travel">{fader}</div>
      <output>
        <span>{typeof level === 'number' ? `${Math.round(level)}%` : level}</span>
      </output>
      {cues && (
        <section className="cue-window" aria-label={cues.label}>
          {cues.steps.map(({ text, progress, startsOver }, place) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: previous, current, next
              key={place}
              className={classes(progress !== undefined && 'running', startsOver && 'starts-over') || undefined}
              style={cssVariables({ progress })}
              title={`${places[place]}: ${text}`}
            >
              {text}
            </span>
          ))}
        </section>
      )}
      <button type="button" aria-label={`Select ${name}`} {...selectKey} className="label">
        {artwork}
        {!hideName && (
          <>
            <span className="number">{number}</span>
            <FitText>{name}</FitText>
          </>
        )}
      </button>
    </div>
  );
}

/** A handle without a playback is only its number. */
export function EmptyPlayback({ number, className, ...button }: ComponentProps<'button'> & { number: number }) {
  return (
    <button type="button" {...button} className={classes('playback empty', className)}>
      {number}
    </button>
  );
}
