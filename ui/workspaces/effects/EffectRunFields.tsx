import type { EffectInstance } from '../../../domain/records/effects';
import { NumberDial } from '../../fields';
import { Dial, Select } from '../../shared';
import { runModeOptions, scopeOptions } from './options';

interface EffectRunFieldsProps {
  effect: Pick<EffectInstance, 'runMode' | 'runCount' | 'distributionScope'>;
  onChange(fields: Partial<EffectInstance>): void;
}

/** How often an effect runs, and across what. The dials belong into an element `dials`, alone or among others. */
export function EffectRunFields({ effect, onChange }: EffectRunFieldsProps) {
  const { runMode, runCount, distributionScope = 'fixture' } = effect;
  return (
    <>
      <Dial label="Run" className="run">
        <Select value={runMode} options={runModeOptions} onChange={(next) => onChange({ runMode: next })} />
      </Dial>
      {runMode === 'count' && (
        <NumberDial
          label="Loops"
          integer
          min={1}
          max={9999}
          value={runCount}
          onCommit={(next) => onChange({ runCount: next })}
        />
      )}
      <Dial label="Run across" className="across">
        <Select
          value={distributionScope}
          options={scopeOptions}
          onChange={(next) => onChange({ distributionScope: next })}
        />
      </Dial>
    </>
  );
}
