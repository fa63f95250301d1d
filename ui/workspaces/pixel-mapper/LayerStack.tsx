import { ChevronRight } from 'lucide-react';
import { pixelGenerators } from '../../../domain/pixel-mapper/layers';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { updatePixelMapperLayer } from '../../commands/pixel-mapper/layers';
import { CheckBox, Icon } from '../../shared';
import { PixelMapperLayerSettings } from './PixelMapperLayerSettings';

const labels = new Map<string, string>(pixelGenerators.map(({ id, label }) => [id, label]));

/** The layers of the live picture, the lowest first. */
export function LayerStack() {
  const app = useApp();
  const layers = useSlice(app.show, ({ show }) => show.pixelMapper.layers);
  return (
    <section className="layer-stack" aria-label="Layers">
      {layers.map((layer, place) => (
        <details key={layer.id} className="layer" open={place === 0}>
          <summary>
            <CheckBox
              aria-label={`${layer.name} enabled`}
              checked={layer.enabled}
              onChange={(enabled) => updatePixelMapperLayer(app, layer.id, { enabled })}
            />
            <b>{layer.name}</b>
            <span>{labels.get(layer.generator) ?? layer.generator}</span>
            <Icon of={ChevronRight} />
          </summary>
          <PixelMapperLayerSettings
            layer={layer}
            onChange={(changes, options) => updatePixelMapperLayer(app, layer.id, changes, options)}
          />
        </details>
      ))}
    </section>
  );
}
