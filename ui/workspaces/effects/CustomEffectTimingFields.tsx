import { roundToTenth } from '../../../domain/core/numbers';
import { cachedCustomEffect, normaliseCustomEffect } from '../../../domain/effects/custom-effect';
import type { CustomEffect, EffectInstance, EffectParameters } from '../../../domain/records/effects';
import { NumberDial } from '../../fields';
import { Dial, Select } from '../../shared';
import { effectParameterHelp as help } from '../../shared/tables/effects';
import { EffectRunFields } from './EffectRunFields';
import { SyncField, TapDivisionField } from './EffectTempoFields';
import { effectDirectionOptions } from './options';

const countRows = [
  { key: 'groupSize', label: 'Group Size', max: 128 },
  { key: 'blocks', label: 'Block Size', max: 128 },
  { key: 'wings', label: 'Wings', max: 32 },
] as const;

interface CustomEffectTimingFieldsProps {
  effect: EffectInstance;
  onEffectChange(fields: Partial<EffectInstance>): void;
  onParametersChange(parameters: Partial<EffectParameters>): void;
}

/** How long the timeline of a custom effect takes, how often it runs, and how it spreads. */
export function CustomEffectTimingFields({
  effect,
  onEffectChange,
  onParametersChange,
}: CustomEffectTimingFieldsProps) {
  const { parameters, syncMode } = effect;
  const timeline = cachedCustomEffect(parameters.customEffect);
  const changeTimeline = (fields: Partial<CustomEffect>) =>
    onParametersChange({ customEffect: normaliseCustomEffect({ ...timeline, ...fields }) });
  const changeSync = (fields: Partial<EffectInstance>) => {
    onEffectChange(fields);
    changeTimeline({ durationUnit: fields.syncMode === 'free' ? 'seconds' : 'beats' });
  };
  return (
    <div className="effect-fields">
      <div className="dials">
        <EffectRunFields effect={effect} onChange={onEffectChange} />
        <Dial label="Direction" title={help.direction}>
          <Select
            value={parameters.direction}
            options={effectDirectionOptions}
            onChange={(direction) => onParametersChange({ direction })}
          />
        </Dial>
        <NumberDial
          label="Speed"
          title={help.speed}
          min={0.01}
          max={100}
          step={0.05}
          value={parameters.speed}
          onCommit={(speed) => onParametersChange({ speed })}
        />
        <NumberDial
          label={`Duration (${timeline.durationUnit})`}
          min={0.01}
          step={0.01}
          value={timeline.duration}
          onCommit={(duration) => changeTimeline({ duration })}
        />
        <SyncField effect={effect} onChange={changeSync} />
        {syncMode === 'bpm' && (
          <NumberDial
            label="BPM"
            min={1}
            max={400}
            step={0.1}
            value={effect.bpm}
            format={(bpm) => String(roundToTenth(bpm))}
            onCommit={(bpm) => onEffectChange({ bpm })}
          />
        )}
        <TapDivisionField effect={effect} onChange={onEffectChange} />
        {countRows.map(({ key, label, max }) => (
          <NumberDial
            key={key}
            label={label}
            title={help[key]}
            integer
            min={0}
            max={max}
            value={parameters[key]}
            onCommit={(value) => onParametersChange({ [key]: value })}
          />
        ))}
      </div>
    </div>
  );
}
