/*
 * Moves the pixel mapper's master opacity up or down on the app's clock, frame by frame. Both
 * directions share one stepping routine, which leaves a handle in app.fades.pixelMap so that a
 * fade under way can be stopped or finished at once. Fading out ends with one more change, which
 * disables the mapper and puts the opacity back to 1.
 */
import type { PixelMapperSnapshot } from '../../../../domain/records/pixel-mapper';
import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import { asPartOf, presentMoment } from '../../../app/run-on';
import { updateShow, updateShowRuntime } from '../../../app/show-changes';
import { showPixelMap } from '../include';
import { runFrames } from './frames';

/** Fades the pixel mapper to a stored look. */
export function fadeInPixelMap(app: App, look: PixelMapperSnapshot, fade: number): void {
  // With a fade the look goes in at 0, where the first frame picks it up; without one it goes in
  // at 1 and no frames run.
  updateShow(app, (show) => showPixelMap(show, look, fade > 0 ? 0 : 1), undefined, { history: false });
  if (fade > 0) fadeOpacity(app, 0, 1, fade);
}

/** Fades the pixel mapper out and switches it off. */
export function fadeOutPixelMap(app: App, fade: number): void {
  const begunAt = presentMoment(app);
  const switchOff = () =>
    asPartOf(app, begunAt, () =>
      updateShowRuntime(app, (show) => Object.assign(show.pixelMapper, { enabled: false, masterOpacity: 1 })),
    );
  const { enabled, masterOpacity } = app.show.getState().show.pixelMapper;
  if (fade > 0 && enabled) fadeOpacity(app, masterOpacity, 0, fade, switchOff);
  else switchOff();
}

function fadeOpacity(app: App, from: number, to: number, fade: number, onDone = () => {}): void {
  const begunAt = presentMoment(app);
  const step = (seconds: number) => {
    const progress = Math.min(1, seconds / fade);
    const show = ({ pixelMapper }: Show) => {
      pixelMapper.masterOpacity = from + (to - from) * progress;
    };
    asPartOf(app, begunAt, () => updateShowRuntime(app, show));
    if (progress < 1) return false;
    app.fades.pixelMap = null;
    onDone();
    return true;
  };
  const stop = runFrames(app.clock, step);
  const finish = () => {
    stop();
    // A time this large makes progress 1, so the end value is set and onDone runs just as after a
    // full fade.
    step(Number.MAX_SAFE_INTEGER);
  };
  app.fades.pixelMap = { begunAt, stop, finish, isLeaving: to === 0 };
}
