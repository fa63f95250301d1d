/*
 * Draws one key for each named place on an attribute's channel and marks those that the caller
 * calls active. A press goes through chosenPresetValue, so what reaches onSet may differ from the
 * value in the key's name. The component keeps no state: the pressed look changes when the caller
 * passes new presets.
 */
import { chosenPresetValue } from '../../../domain/fixtures/channel-functions';
import { rangeName } from '../../../domain/fixtures/wheels';
import { describeAnimationPreset } from '../../../domain/programmer/animation-presets';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { WheelSlotLook } from '../../../domain/records/gdtf';
import { control, cssVariables, Key } from '../../shared';
import { AnimationPresetPreview, type AnimationSystems } from './AnimationPresetPreview';

/** A place on a channel that has a name. */
export interface OfferedPreset extends WheelSlotLook {
  label: string;
  /** Percent. */
  value: number;
  isActive: boolean;
}

interface PresetKeysProps {
  attribute: Attribute;
  label?: string;
  presets: readonly OfferedPreset[];
  animations: AnimationSystems;
  onSet(value: number): void;
}

export function PresetKeys({ attribute, label, presets, animations, onSet }: PresetKeysProps) {
  const { key, name, group } = attribute;
  // An attribute without named places gets no empty, labelled group.
  if (presets.length === 0) return null;
  return (
    <fieldset className="attribute-presets" aria-label={label ?? `${name} presets`}>
      {presets.map((preset) => {
        // A picture takes precedence over the colour: the swatch appears only in the colour group,
        // and only for a preset without an image.
        const { value, imageUrl = '', colour } = preset;
        const text = rangeName(preset);
        // The system named by the preset itself wins over the one found by its picture. With
        // neither, the key gets no movement text.
        const animation = preset.animationSystem ?? animations.get(imageUrl);
        const movement = describeAnimationPreset(text) ?? 'Animation wheel movement preset.';
        return (
          <Key
            key={`${text} ${value}`}
            aria-pressed={preset.isActive}
            {...(animation && { title: `${text}: ${movement}`, 'aria-label': `${text}. ${movement}` })}
            {...control(`${name} ${text}`, 'attribute:<key>:preset:<value>', { key, value })}
            onClick={() => onSet(chosenPresetValue(attribute, value))}
          >
            {imageUrl && <AnimationPresetPreview imageUrl={imageUrl} system={animation} />}
            {group === 'colour' && colour && !imageUrl && (
              <i className="slot-colour" style={cssVariables({ colour: colour.hex })} />
            )}
            <span>{text}</span>
          </Key>
        );
      })}
    </fieldset>
  );
}
