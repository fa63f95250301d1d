/*
 * Draws the controls of a preview's lamp, one bank of attributes at a time. The chosen bank, the
 * values and the keys already set live in usePreviewValues. Here the bank's attributes are shared
 * out among a colour picker, a framing control and plain rows, so that none is drawn twice. The
 * controls hand pairs of attribute and value to preview.set, which stores them and passes the
 * resulting output to onChange.
 */
import { useMemo } from 'react';
import { rgbToCmyPercent } from '../../../../../domain/core/colour';
import { attributeFamilyLabels, isColourMixKey } from '../../../../../domain/fixtures/attributes';
import { animationSystemsByImage } from '../../../../../domain/programmer/animation-presets';
import {
  attributeBank,
  attributeBanks,
  isFramingBladeAttribute,
} from '../../../../../domain/programmer/attribute-banks';
import { pureColour } from '../../../../../domain/programmer/attribute-values';
import type { Attribute, Personality } from '../../../../../domain/records/fixture-types';
import { attributeRange } from '../../../../../domain/visualiser/display-colour';
import type { LampOutput } from '../../../../../domain/visualiser/lamp-output';
import { Tabs } from '../../../../shared';
import { attributeFamilyIcons } from '../../../../shared/tables/attributes';
import { mixesColour } from '../../../programmer/ColourControls';
import { ColourPicker } from '../../../programmer/ColourPicker';
import { FramingShutterControl } from '../../../programmer/FramingShutterControl';
import { PreviewAttributeControl } from './PreviewAttributeControl';
import { previewRows } from './preview-rows';
import { usePreviewValues } from './use-preview-values';

interface PersonalityPreviewControlsProps {
  personality: Personality;
  output: LampOutput;
  onChange(output: LampOutput): void;
}

/** Drives the lamp of a preview. No fixture is moved by it, and controllers leave it alone. */
export function PersonalityPreviewControls({ personality, output, onChange }: PersonalityPreviewControlsProps) {
  const preview = usePreviewValues(personality, output, onChange);
  const { attributes, bank, setKeys } = preview;
  const shown = attributes.filter((attribute) => attributeBank(attribute) === bank);
  // The picker appears only in the colour bank, but it takes its channels from the attributes of
  // the whole personality, not just from those shown.
  const hasPicker = bank === 'colour' && mixesColour(attributes);
  const blades = bank === 'beam' ? shown.filter(isFramingBladeAttribute) : [];
  // Leaves out what the picker or the framing control already covers. Without a picker the colour
  // mix attributes stay here as rows of their own, so they can still be reached.
  const rows = shown.filter(
    (attribute) => !(hasPicker && isColourMixKey(attribute.key)) && !blades.includes(attribute),
  );
  // Worked out once for a personality and shared by the rows, not repeated with every move of a
  // slider.
  const animations = useMemo(() => animationSystemsByImage([personality]), [personality]);
  // A plain function, not a component: a component declared in here would be a new type at every
  // render, and React would throw its row away and build it anew, in the middle of a drag too.
  const row = (attribute: Attribute) => (
    <PreviewAttributeControl
      key={attribute.key}
      attribute={attribute}
      value={preview.valueOf(attribute)}
      programmed={setKeys.has(attribute.key)}
      animations={animations}
      onSet={(value) => preview.set([[attribute, value]])}
    />
  );
  return (
    <div className="preview-controls" data-midi-ignore="true">
      <Tabs
        label="Attribute banks"
        tabs={attributeBanks.map((id) => ({
          id,
          label: attributeFamilyLabels[id],
          title: attributeFamilyLabels[id],
          icon: attributeFamilyIcons[id],
          empty: !attributes.some((attribute) => attributeBank(attribute) === id),
        }))}
        active={bank}
        onSelect={preview.choose}
      />
      <div className="preview-rows">
        {hasPicker && (
          <ColourPicker
            channels={attributes
              .filter(({ key }) => isColourMixKey(key))
              .map((attribute) => ({
                key: attribute.key,
                label: attribute.name,
                value: preview.valueOf(attribute),
                ...attributeRange(attribute),
                programmed: setKeys.has(attribute.key),
                onClear: () => preview.set([[attribute, attribute.homeValue]]),
                onChange: (value) => preview.set([[attribute, value]]),
              }))}
            filters={[]}
            onChange={({ red, green, blue }) => {
              // With a red channel the picked red, green and blue are used as they are; without
              // one they are turned into percentages of cyan, magenta and yellow.
              const hasRgb = attributes.some(({ key }) => key === 'red');
              const colour = hasRgb ? { red, green, blue } : rgbToCmyPercent(red, green, blue);
              // The picked colour is spread last, so it wins over pureColour where both name the
              // same key.
              const mix: Record<string, number> = { ...pureColour(attributes), ...colour };
              // Keys for which the fixture has no attribute drop out here.
              const mixed = attributes.filter(({ key }) => Object.hasOwn(mix, key));
              // The channels must go in one call. Each call to set starts from the values of this
              // render, so separate calls for red, green and blue would overwrite one another and
              // only the last would stay.
              preview.set(mixed.map((attribute) => [attribute, mix[attribute.key] ?? 0]));
            }}
          />
        )}
        {blades.length > 0 && (
          <FramingShutterControl
            items={blades.map((attribute) => ({
              attribute,
              value: preview.valueOf(attribute),
              mixed: false,
              range: attributeRange(attribute),
              programmed: setKeys.has(attribute.key),
              onChange: (value) => preview.set([[attribute, value]]),
              // Reset goes to the default value, clear to the home value; an attribute may have
              // two different numbers for them.
              onReset: () => preview.set([[attribute, attribute.defaultValue]]),
              onClear: () => preview.set([[attribute, attribute.homeValue]]),
            }))}
            resetKey={personality.id}
            onChangeMany={(changes) => preview.set(changes.map(({ item, value }) => [item.attribute, value]))}
          />
        )}
        {previewRows(rows).map(({ attribute, spin }) =>
          spin ? (
            <section key={attribute.key} className="preview-wheel">
              <h3>{attribute.name}</h3>
              {row(attribute)}
              {row(spin)}
            </section>
          ) : (
            row(attribute)
          ),
        )}
        {shown.length === 0 && <p className="caption">This fixture has no controls in this bank.</p>}
      </div>
    </div>
  );
}
