import { roundToTenth } from '../../../domain/core/numbers';
import { freeBpm } from '../../../domain/effects/tempo';
import type { EffectInstance, SyncMode } from '../../../domain/records/effects';
import { useApp } from '../../app/context';
import { NumberDial } from '../../fields';
import { Dial, Select } from '../../shared';
import { beatDivisionOptions } from '../../shared/tables/effects';
import { syncModeOptions } from './options';

interface FieldProps {
  effect: EffectInstance;
  onChange(fields: Partial<EffectInstance>): void;
}

/** What gives an effect its beat. Whoever types a tempo wants it to count, so a free effect takes it up. */
export function EffectTempoFields({ effect, onChange }: FieldProps) {
  const isFree = effect.syncMode === 'free';
  return (
    <>
      <SyncField effect={effect} onChange={onChange} />
      <NumberDial
        label="BPM"
        className="short"
        min={1}
        max={400}
        value={isFree ? freeBpm : effect.bpm}
        format={(bpm) => String(roundToTenth(bpm))}
        commitSame={isFree}
        onCommit={(bpm) => onChange(isFree ? { bpm, syncMode: 'bpm' } : { bpm })}
      />
      <TapDivisionField effect={effect} onChange={onChange} />
    </>
  );
}

/** Tap tempo takes the tempo over that was tapped last. */
export function SyncField({ effect, onChange }: FieldProps) {
  const { timing } = useApp();
  const choose = (syncMode: SyncMode) =>
    onChange(syncMode === 'tapTempo' ? { syncMode, bpm: timing.getState().effectBpm } : { syncMode });
  return (
    <Dial label="Sync">
      <Select value={effect.syncMode} options={syncModeOptions} onChange={choose} />
    </Dial>
  );
}

/** Only tapped beats are divided. */
export function TapDivisionField({ effect, onChange }: FieldProps) {
  if (effect.syncMode !== 'tapTempo') return null;
  return (
    <Dial label="Tap division">
      <Select
        value={effect.tapDivision}
        options={beatDivisionOptions}
        onChange={(tapDivision) => onChange({ tapDivision })}
      />
    </Dial>
  );
}
