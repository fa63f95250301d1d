import type {
  CustomEffect,
  DistributionScope,
  EffectDirection,
  RunMode,
  SyncMode,
} from '../../../domain/records/effects';
import { overlapDirectionLabels } from '../../fields';

const optionsOf = <Value extends string>(labels: Record<Value, string>) =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }));

export const effectDirectionOptions = optionsOf<EffectDirection>(overlapDirectionLabels);

export const syncModeOptions = optionsOf<SyncMode>({ free: 'Free', bpm: 'BPM', tapTempo: 'Tap tempo' });

export const runModeOptions = optionsOf<RunMode>({
  infinite: 'Loop Infinitely',
  single: 'Single Shot',
  count: 'Loop Count',
});

export const scopeOptions = optionsOf<DistributionScope>({ fixture: 'Fixtures', emitter: 'Emitters' });

export const durationUnitOptions = optionsOf<CustomEffect['durationUnit']>({ seconds: 'Seconds', beats: 'Tap beats' });
