/*
 * Shows a store's level as a progress bar without rendering React again for each change: an effect
 * subscribes to the store and writes the percentage into the elements that Progress rendered.
 */
import { useEffect, useRef } from 'react';
import type { Store } from '../../app/store';
import { Progress } from '../../shared';

interface LevelMeterProps<State> {
  label: string;
  store: Store<State>;
  /** 0 to 1. */
  level(state: State): number | undefined;
}

/** The level of an input. It changes ten to thirty times a second, so it is written straight into the page. */
export function LevelMeter<State>({ label, store, level }: LevelMeterProps<State>) {
  const place = useRef<HTMLDivElement>(null);
  const latest = useRef(level);
  // Renewed at each render, so the subscription uses the newest level function without having to
  // subscribe again when a caller passes an inline one.
  latest.current = level;
  useEffect(() => {
    const meter = place.current?.querySelector<HTMLElement>('[role="progressbar"]');
    const figure = meter?.querySelector('b');
    const show = (state: State) => {
      const percent = Math.round((latest.current(state) ?? 0) * 100);
      // Levels that round to the figure already shown are skipped: 0.424 and 0.418 both give 42%,
      // so the second writes nothing.
      if (!meter || !figure || figure.textContent === `${percent}%`) return;
      meter.style.setProperty('--value', String(percent));
      meter.setAttribute('aria-valuenow', String(percent));
      figure.textContent = `${percent}%`;
    };
    show(store.getState());
    return store.subscribe(show);
  }, [store]);
  return (
    <div ref={place} className="level-meter">
      <Progress label={label} value={0} />
    </div>
  );
}
