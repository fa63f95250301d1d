import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const PULSE_MS = 700;
const pulse = perApp(() => ({ cancel: () => {} }));

/** Lights up the slot that was just recorded: "group:<number>" or "palette:<type>:<number>". */
export function pulseRecordedSlot(app: App, slot: string): void {
  const running = pulse(app);
  running.cancel();
  app.modes.setState({ recordedSlot: slot });
  running.cancel = app.clock.after(PULSE_MS, () => app.modes.setState({ recordedSlot: null }));
}
