import { Plus } from 'lucide-react';
import { cachedCustomEffect, normaliseCustomEffect } from '../../../domain/effects/custom-effect';
import { createTrack } from '../../../domain/effects/timeline';
import type { CustomEffect, CustomEffectTrack, EffectParameters } from '../../../domain/records/effects';
import { NumberDial } from '../../fields';
import { Dial, Key, Select } from '../../shared';
import { durationUnitOptions } from './options';
import './timeline.css';
import { TrackEditor } from './TrackEditor';

interface CustomEffectEditorProps {
  parameters: Pick<EffectParameters, 'customEffect'>;
  onChange(parameters: { customEffect: CustomEffect }): void;
  /** False where the length of the cycle is set elsewhere. */
  timingControls?: boolean;
}

/** The timeline of a custom effect: one track for each attribute that it moves. */
export function CustomEffectEditor({ parameters, onChange, timingControls = true }: CustomEffectEditorProps) {
  const timeline = cachedCustomEffect(parameters.customEffect);
  const { duration, durationUnit, attributes } = timeline;
  const change = (fields: Partial<CustomEffect>) =>
    onChange({ customEffect: normaliseCustomEffect({ ...timeline, ...fields }) });
  const changeTrack = (id: string, fields: Partial<CustomEffectTrack>) =>
    change({ attributes: attributes.map((track) => (track.id === id ? { ...track, ...fields } : track)) });
  return (
    <section className="timeline-column" aria-label="Custom Timeline">
      <header>
        <h3>Custom Timeline</h3>
        {timingControls && (
          <>
            <NumberDial
              label="Duration"
              min={0.01}
              step={0.01}
              value={duration}
              onCommit={(next) => change({ duration: next })}
            />
            <Dial label="Unit">
              <Select
                value={durationUnit}
                options={durationUnitOptions}
                onChange={(next) => change({ durationUnit: next })}
              />
            </Dial>
          </>
        )}
        <Key icon={Plus} onClick={() => change({ attributes: [...attributes, createTrack()] })}>
          Add Attribute
        </Key>
      </header>
      <div className="tracks goes-on">
        {attributes.map((track) => (
          <TrackEditor
            key={track.id}
            track={track}
            timeline={timeline}
            onChange={(fields) => changeTrack(track.id, fields)}
            onDelete={
              attributes.length > 1
                ? () => change({ attributes: attributes.filter(({ id }) => id !== track.id) })
                : undefined
            }
          />
        ))}
      </div>
    </section>
  );
}
