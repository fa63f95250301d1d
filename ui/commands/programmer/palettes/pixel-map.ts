import type { PixelMapperSnapshot } from '../../../../domain/pixel-mapper/records';
import type { App } from '../../../app/app';
import { updateShow, updateShowRuntime } from '../../../app/show-changes';
import { showPixelMap } from '../include';
import { runFrames } from './frames';

/** Fades the pixel mapper to a stored look. */
export function fadeInPixelMap(app: App, look: PixelMapperSnapshot, fade: number): void {
  updateShow(app, (show) => showPixelMap(show, look, fade > 0 ? 0 : 1), undefined, { history: false });
  if (fade > 0) fadeOpacity(app, 0, 1, fade);
}

/** Fades the pixel mapper out and switches it off. */
export function fadeOutPixelMap(app: App, name: string, fade: number): void {
  const switchOff = () =>
    updateShow(
      app,
      (show) => Object.assign(show.pixelMapper, { enabled: false, masterOpacity: 1 }),
      `Release ${name} pixel map`,
      {
        history: false,
      },
    );
  const { enabled, masterOpacity } = app.show.getState().show.pixelMapper;
  if (fade > 0 && enabled) fadeOpacity(app, masterOpacity, 0, fade, switchOff);
  else switchOff();
}

function fadeOpacity(app: App, from: number, to: number, fade: number, onDone = () => {}): void {
  app.fades.pixelMap = runFrames(app.clock, (seconds) => {
    const progress = Math.min(1, seconds / fade);
    updateShowRuntime(app, ({ pixelMapper }) => {
      pixelMapper.masterOpacity = from + (to - from) * progress;
    });
    if (progress < 1) return false;
    app.fades.pixelMap = null;
    onDone();
    return true;
  });
}
