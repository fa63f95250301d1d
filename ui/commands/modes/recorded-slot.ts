import type { App } from '../../app/app';

const PULSE_MS = 700;
const running = new WeakMap<App, () => void>();

/** Lights up the slot that was just recorded: "group:<number>" or "palette:<type>:<number>". */
export function pulseRecordedSlot(app: App, slot: string): void {
  running.get(app)?.();
  app.modes.setState({ recordedSlot: slot });
  running.set(
    app,
    app.clock.after(PULSE_MS, () => app.modes.setState({ recordedSlot: null })),
  );
}
