import { updatePixelLayer } from '../../../domain/pixel-mapper/layer-phase';
import { steadyPixelLayers } from '../../../domain/playback/steady-layers';
import type { PixelMapperLayer } from '../../../domain/records/pixel-mapper';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { produce } from '../../app/produce';
import { updateShow, updateShowRuntime } from '../../app/show-changes';

/**
 * Changes a layer of the live pixel mapper; its pattern goes on from where it stands. Without `history` the change belongs
 * to the undo step before it, but the opacity is played like a fader: undo leaves it alone.
 */
export function updatePixelMapperLayer(
  app: App,
  layerId: string,
  changes: Partial<PixelMapperLayer>,
  { history = true }: { history?: boolean } = {},
): void {
  const { show } = app.show.getState();
  const changed = updatePixelLayer(show, layerId, changes, app.clock.now() / 1000);
  if (changed === show) return;
  const layers = 'offset' in changes ? changed.pixelMapper.layers : steadyLayers(app, changed);
  const layer = layers.find(({ id }) => id === layerId);
  const write = ({ pixelMapper }: Show) => {
    const draft = pixelMapper.layers.find(({ id }) => id === layerId);
    if (draft && layer) Object.assign(draft, layer);
  };
  if (history) updateShow(app, write, 'Update pixel mapper layer');
  else if ('opacity' in changes) updateShowRuntime(app, write);
  else updateShow(app, write, undefined, { history });
}

function steadyLayers(app: App, next: Show): PixelMapperLayer[] {
  const { levels, layerPhaseOffsets: offsets } = app.playback.getState();
  return steadyPixelLayers(app.show.getState().show, next, { levels, offsets, time: app.clock.now() / 1000 });
}

/** The picture goes on from where it is, faster or slower. Without `history` it belongs to the undo step before it. */
export function setPixelMapperTempo(app: App, bpm: number, { history = true } = {}): void {
  const faster = produce(app.show.getState().show, ({ pixelMapper }) => {
    pixelMapper.bpm = bpm;
  });
  const layers = steadyLayers(app, faster);
  const write = ({ pixelMapper }: Show) => Object.assign(pixelMapper, { bpm, layers });
  if (history) updateShow(app, write, 'Set pixel mapper BPM');
  else updateShow(app, write, undefined, { history });
}
