/*
 * Draws the opened part of an attribute line: its GDTF fields on top and, below them, the editor
 * for what the channel does along its range. An attribute that carries channelFunctions gets the
 * ChannelFunctions editor, any other gets ChannelSets. Nothing is kept here: an edit builds a new
 * attribute from the given one and hands it to onChange, and the fields show it once it comes back
 * as a prop.
 */
import { dmxMaximumValue } from '../../../../../domain/fixtures/channel-functions';
import { strobeAttributeUnit } from '../../../../../domain/gdtf/vocabulary';
import type { GdtfAttributeDetails } from '../../../../../domain/records/fixture-types';
import { NumberField } from '../../../../fields';
import { CheckBox, cssVariables, Field, Select } from '../../../../shared';
import { ChannelFunctions } from './ChannelFunctions';
import { type AttributePartProps, ChannelSets, PhysicalRange } from './ChannelSets';
import { GdtfAttributeSelect, PhysicalUnitSelect } from './GdtfAttributeSelect';
import './attribute-details.css';

interface AttributeDetailsProps extends AttributePartProps {
  /** The names of the fixture's parts. */
  geometries: readonly string[];
}

/** What an attribute means to the lamp, and what its channel does along the way. */
export function AttributeDetails({ attribute, geometries, onChange }: AttributeDetailsProps) {
  const { gdtf = {} } = attribute;
  // Serves three ends: the upper limit of both DMX fields, the value shown in DMX To while none is
  // stored, and the width of the digits for the stylesheet. A highest value of 255 gives 3 digits,
  // 65535 gives 5.
  const highest = dmxMaximumValue(attribute);
  // Lays the changed fields over the stored ones, so the other GDTF details survive. A field
  // passed as undefined replaces the stored value, which is how the empty geometry choice clears
  // the geometry.
  const change = (fields: Partial<GdtfAttributeDetails>) => onChange({ ...attribute, gdtf: { ...gdtf, ...fields } });
  const range = { integer: true, min: 0, max: highest };
  return (
    <div className="mode-attribute-details" style={cssVariables({ digits: String(highest).length })}>
      <div className="mode-attribute-fields">
        <GdtfAttributeSelect
          value={gdtf.attributeName}
          onChange={(name) => change({ attributeName: name, unit: strobeAttributeUnit(name ?? '') ?? gdtf.unit })}
        />
        {geometries.length > 0 && (
          <Field label="Geometry" className="geometry-name">
            <Select
              isOneOfMany
              value={gdtf.geometry ?? ''}
              options={[
                { value: '', label: 'Fixture / all emitters' },
                ...geometries.map((name) => ({ value: name, label: name })),
              ]}
              onChange={(name) => change({ geometry: name || undefined })}
            />
          </Field>
        )}
        <Field label="DMX From">
          <NumberField {...range} value={gdtf.dmxFrom ?? 0} onCommit={(dmxFrom) => change({ dmxFrom })} />
        </Field>
        <Field label="DMX To">
          <NumberField {...range} value={gdtf.dmxTo ?? highest} onCommit={(dmxTo) => change({ dmxTo })} />
        </Field>
        <PhysicalRange range={gdtf} onChange={change} />
        <PhysicalUnitSelect value={gdtf.unit} onChange={(unit) => change({ unit })} />
        <CheckBox label="Snap" checked={gdtf.snap ?? false} onChange={(snap) => change({ snap })} />
        <CheckBox label="Fade" checked={gdtf.fade ?? true} onChange={(fade) => change({ fade })} />
      </div>
      {gdtf.channelFunctions ? (
        <ChannelFunctions attribute={attribute} onChange={onChange} />
      ) : (
        <ChannelSets attribute={attribute} onChange={onChange} />
      )}
    </div>
  );
}
