import { X } from 'lucide-react';
import { capitalise } from '../../../domain/core/text';
import { effectLibrary } from '../../../domain/effects/library';
import { type EffectShape, effectShape } from '../../../domain/effects/shape';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { EffectCategory, EffectDefinition } from '../../../domain/records/effects';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { startEffect } from '../../commands/effects/start';
import { Badge, control, cssVariables, IconKey } from '../../shared';
import './picker.css';

/** The colour token of each category. */
const families: Readonly<Record<EffectCategory, string>> = {
  custom: 'all',
  dimmer: 'intensity',
  colour: 'colour',
  position: 'position',
  beam: 'beam',
  pixel: 'pixel-map',
};

interface EffectPickerProps {
  onStart(effectId: string): void;
  onClose(): void;
}

/** All effects that can be started on the selected fixtures. It covers the editor, so what runs stays in reach. */
export function EffectPicker({ onStart, onClose }: EffectPickerProps) {
  const app = useApp();
  const selected = useSlice(app.show, ({ show }) => selectedFixturesInOrder(show).length);
  const start = (definitionId: string) => {
    const effectId = startEffect(app, definitionId);
    if (effectId) onStart(effectId);
  };
  return (
    <section className="effect-picker" aria-label="New Effect">
      <header>
        <h3>New Effect</h3>
        <Badge tone={selected > 0 ? 'selected' : 'off'}>{`${selected} selected`}</Badge>
        {selected === 0 && <small>Select fixtures first.</small>}
        <IconKey icon={X} look="quiet" label="Close effect picker" onClick={onClose} />
      </header>
      <div className="tiles goes-on">
        {effectLibrary.map((definition) => (
          <button
            key={definition.id}
            type="button"
            className="tile definition"
            style={cssVariables({ family: `var(--family-${families[definition.category]})` })}
            disabled={selected === 0}
            {...control(`Start ${definition.name}`, 'effect-definition:<id>:start', { id: definition.id })}
            onClick={() => start(definition.id)}
          >
            <small>{capitalise(definition.category)}</small>
            <b>{definition.name}</b>
            <span className="preview">
              <Shape of={definition} />
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}

const shapes = new Map<EffectDefinition, EffectShape>();

function Shape({ of: definition }: { of: EffectDefinition }) {
  const shape = shapes.get(definition) ?? effectShape(definition);
  shapes.set(definition, shape);
  if (shape.kind === 'lamps') {
    return (
      <span className="lamps">
        {shape.colours.map((colour, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a lamp is its place
          <i key={place} style={{ background: colour }} />
        ))}
      </span>
    );
  }
  const isCurve = shape.kind === 'curve';
  const points = shape.points.map(([x, y]) => `${(x * 100).toFixed(1)},${(y * 40).toFixed(1)}`);
  return (
    <svg className="shape" viewBox="-2 -3 104 46" preserveAspectRatio={isCurve ? 'none' : undefined} aria-hidden="true">
      {shape.kind === 'rays' ? (
        <path d={shape.points.map(([x]) => `M50 40L${10 + x * 80} ${4 + (2 * x - 1) ** 2 * 8}`).join('')} />
      ) : (
        <polyline points={points.join(' ')} transform={isCurve ? undefined : 'translate(30) scale(0.4 1)'} />
      )}
    </svg>
  );
}
