/*
 * Draws the control of a single attribute in the preview. An attribute with several GDTF channel
 * functions gets the grouped control, any other a slider with keys for both ends, a field for the
 * exact number, a reset and its presets. No value is kept here: the parts report through onSet,
 * and the new value comes back from the parent as a prop.
 */
import { ArrowLeftToLine, ArrowRightToLine, RotateCcw } from 'lucide-react';
import { resetValue } from '../../../../../domain/gdtf/shutters';
import type { Attribute } from '../../../../../domain/records/fixture-types';
import { attributeRange } from '../../../../../domain/visualiser/display-colour';
import { NumberField } from '../../../../fields';
import { classes, IconKey } from '../../../../shared';
import { formatTenths } from '../../../../shared/format';
import type { AnimationSystems } from '../../../programmer/AnimationPresetPreview';
import { FineSlider } from '../../../programmer/FineSlider';
import { GdtfGroupedControl } from '../../../programmer/GdtfGroupedControl';
import { PresetKeys } from '../../../programmer/PresetKeys';

interface PreviewAttributeControlProps {
  attribute: Attribute;
  value: number;
  /** A hand has set it. */
  programmed: boolean;
  animations: AnimationSystems;
  /**
   * Called during a drag as well as at its end, so the lamp can follow the hand.
   */
  onSet(value: number): void;
}

export function PreviewAttributeControl(props: PreviewAttributeControlProps) {
  const { attribute, value, programmed, animations, onSet } = props;
  const { key, name, defaultValue, homeValue, presets = [], gdtf } = attribute;
  const { min, max } = attributeRange(attribute);
  const functions = gdtf?.channelFunctions ?? [];
  // A single function leaves nothing to choose between, so it is drawn as a plain slider, like an
  // attribute without GDTF data.
  if (functions.length > 1) {
    return (
      <GdtfGroupedControl
        attribute={attribute}
        functions={functions}
        value={value}
        isMixed={false}
        programmed={programmed}
        animations={animations}
        onMove={onSet}
        onSet={onSet}
        onReset={() => onSet(resetValue(attribute))}
        onClear={() => onSet(homeValue)}
      />
    );
  }
  // Presets with a blank label get no key. One is active within half a unit of the value, so a
  // preset of 128 matches from 127.5 to 128.5, but only once the attribute has been set; a
  // starting value that happens to match marks nothing.
  const named = presets
    .filter(({ label }) => label.trim())
    .map((preset) => ({ ...preset, isActive: programmed && Math.abs(value - preset.value) <= 0.5 }));
  // FineSlider makes the slider, the toggle and the strip, and the function inside only places
  // them among the other keys.
  return (
    <FineSlider
      value={value}
      min={min}
      max={max}
      programmed={programmed}
      label={`${name} value`}
      attributeKey={key}
      onDrag={onSet}
    >
      {({ slider, toggle, strip, shown }) => (
        <section className={classes('preview-attribute', programmed && 'programmed')} aria-label={name}>
          <h4 title={name}>{name}</h4>
          <IconKey icon={ArrowLeftToLine} look="quiet" label={`${name} minimum`} onClick={() => onSet(min)} />
          {slider}
          <IconKey icon={ArrowRightToLine} look="quiet" label={`${name} maximum`} onClick={() => onSet(max)} />
          <NumberField
            value={shown}
            min={min}
            max={max}
            step="any"
            format={formatTenths}
            aria-label={`${name} exact value`}
            onCommit={onSet}
          />
          {toggle}
          <IconKey icon={RotateCcw} look="quiet" label={`Reset ${name}`} onClick={() => onSet(defaultValue)} />
          {strip}
          <PresetKeys attribute={attribute} presets={named} animations={animations} onSet={onSet} />
        </section>
      )}
    </FineSlider>
  );
}
