/*
 * Shows the effects stored with an item as one section of a Stack and hands back a whole new array
 * on each edit. No state is kept here, so the fields show what the owner passes in. The fields of
 * an effect report partial changes, StoredEffect merges these into a copy of its effect, and the
 * editor puts the copy where the old object stood, found by identity. Removal leaves that object
 * out in the same way.
 */
import { Activity, X } from 'lucide-react';
import { counted } from '../../../domain/core/text';
import { effectDefinitionById } from '../../../domain/effects/library';
import { normaliseEffectParameters } from '../../../domain/effects/parameters';
import type { EffectInstance, EffectParameters } from '../../../domain/records/effects';
import { IconKey } from '../../shared';
import { CustomEffectEditor } from '../effects/CustomEffectEditor';
import { EffectParameterFields } from '../effects/EffectParameterFields';
import { EffectRunFields } from '../effects/EffectRunFields';
import { EffectTempoFields } from '../effects/EffectTempoFields';
import { StackSection } from './Stack';
import './stored-effects.css';

interface StoredEffectsEditorProps {
  effects: readonly EffectInstance[];
  /**
   * Gets the full list in its old order, not just the effect that changed.
   */
  onChange(effects: EffectInstance[]): void;
}

/** The effects that a cue, a palette or a playback starts. */
export function StoredEffectsEditor({ effects, onChange }: StoredEffectsEditorProps) {
  return (
    <StackSection title="Effects" icon={Activity} count={effects.length}>
      {effects.length === 0 && <p className="caption">No effects stored.</p>}
      {effects.map((effect) => (
        <StoredEffect
          key={effect.id}
          effect={effect}
          onChange={(next) => onChange(effects.map((other) => (other === effect ? next : other)))}
          onRemove={() => onChange(effects.filter((other) => other !== effect))}
        />
      ))}
    </StackSection>
  );
}

interface StoredEffectProps {
  effect: EffectInstance;
  onChange(effect: EffectInstance): void;
  onRemove(): void;
}

function StoredEffect({ effect, onChange, onRemove }: StoredEffectProps) {
  const { name, definitionId, fixtureIds, parameters } = effect;
  // Undefined when the lookup finds no definition for the id. The tempo and parameter fields are
  // then left out, while the name, the run fields and the remove key stay.
  const controls = effectDefinitionById(definitionId)?.controls;
  // The spread carries the id over, so as long as the fields leave it alone the section keeps its
  // key, and the name input its focus while someone types.
  const change = (fields: Partial<EffectInstance>) => onChange({ ...effect, ...fields });
  // Parameters are nested, so the old ones are spread in first; a bare partial would drop the
  // others. The merged set is then normalised as a whole, not just the field that changed.
  const changeParameters = (fields: Partial<EffectParameters>) =>
    change({ parameters: normaliseEffectParameters({ ...parameters, ...fields }) });
  return (
    <section className="stored-effect" aria-label={name}>
      <header>
        <input
          className="input"
          aria-label="Effect name"
          value={name}
          onChange={(event) => change({ name: event.currentTarget.value })}
        />
        <span className="caption">{counted(fixtureIds.length, 'fixture')}</span>
        {controls?.includes('speed') && <EffectTempoFields effect={effect} onChange={change} />}
        <IconKey icon={X} look="quiet" label="Remove stored effect" onClick={onRemove} />
      </header>
      <div className="dials">
        <EffectRunFields effect={effect} onChange={change} />
        {controls && <EffectParameterFields parameters={parameters} controls={controls} onChange={changeParameters} />}
      </div>
      {definitionId === 'custom' && <CustomEffectEditor parameters={parameters} onChange={changeParameters} />}
    </section>
  );
}
