import { pixelLayerMasterFactor } from '../../../domain/engine/masters';
import { type Pace, pixelLayerOffsets } from '../../../domain/playback/phase-offsets';
import type { App } from '../../app/app';

/**
 * The patterns of the pixel mapper go on from where they are when a speed master changes their speed. It makes no
 * difference who moves it: a hand, a controller, undo, or another window.
 */
export function keepLayerPhases(app: App): () => void {
  const follow = (before: Pace, next: Pace) => {
    if (before.show.id !== next.show.id || !isSpeedChanged(before, next)) return;
    // Of the show only the masters count: a layer that was edited says itself where it goes on.
    const { masters, playbacks } = before.show;
    const now = { show: { ...next.show, masters, playbacks }, levels: before.levels };
    const { layerPhaseOffsets } = app.playback.getState();
    app.playback.setState({
      layerPhaseOffsets: pixelLayerOffsets(now, next, layerPhaseOffsets, app.clock.now() / 1000),
    });
  };
  const stops = [
    app.show.subscribe(({ show }, before) => {
      const { levels } = app.playback.getState();
      if (show !== before.show) follow({ show: before.show, levels }, { show, levels });
    }),
    app.playback.subscribe(({ levels, layerPhaseOffsets }, before) => {
      // Another show begins with new levels and without corrections.
      if (levels === before.levels || layerPhaseOffsets !== before.layerPhaseOffsets) return;
      const { show } = app.show.getState();
      follow({ show, levels: before.levels }, { show, levels });
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function isSpeedChanged(before: Pace, next: Pace): boolean {
  const drivesLayers = ({ show }: Pace) =>
    show.masters.some(({ type, pixelLayerIds }) => type === 'speed' && pixelLayerIds.length > 0);
  if (!drivesLayers(before) && !drivesLayers(next)) return false;
  const speed = ({ show, levels }: Pace, id: string) => pixelLayerMasterFactor(show, levels, id, 'speed');
  return next.show.pixelMapper.layers.some(({ id }) => speed(before, id) !== speed(next, id));
}
