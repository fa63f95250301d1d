/*
 * Draws one attribute as a row of fields and, when open, its details below. It keeps no state: an
 * edit makes a new attribute and reports it with the id of the entry, and whether the row is open
 * is decided by the parent. The resolution steers the row, as above 8 bits the address splits into
 * a coarse and a fine field. Because the row is memoised, the parent has to pass callbacks that
 * stay the same between draws, or the memo saves nothing.
 */
import { ChevronDown, X } from 'lucide-react';
import { memo, type Ref } from 'react';
import { attributeFamilyOfGroup, attributeGroups } from '../../../../../domain/fixtures/attributes';
import { attributeResolution, type Resolution } from '../../../../../domain/fixtures/channel-functions';
import { attributeGroupOfKey, setAttributeResolution } from '../../../../../domain/fixtures/edit-functions';
import type { EditedAttribute } from '../../../../../domain/fixtures/edit-mode';
import { dmxBreakOf } from '../../../../../domain/fixtures/shared-channels';
import { universeSize } from '../../../../../domain/patch/addresses';
import type { Attribute } from '../../../../../domain/records/fixture-types';
import { NumberField, OptionalNumberField, TextField } from '../../../../fields';
import { classes, cssVariables, Field, IconKey, Select } from '../../../../shared';
import { formatTenths } from '../../../../shared/format';
import { attributeFamilyColour, standardAttributeKeys } from '../../../../shared/tables/attributes';
import { AttributeDetails } from './AttributeDetails';

const resolutions: readonly Resolution[] = [8, 16, 24, 32];
/**
 * Makes choices whose label is the value itself, for the attribute keys. A key outside the
 * standard list is put in front of it by the caller, so that the select can still show what is
 * stored.
 */
const options = (values: readonly string[]) => values.map((value) => ({ value, label: value }));
const groupOptions = attributeGroups.map((group) => ({ value: group, label: group }));
/**
 * Select values are text, so the bits are written as strings here and turned back with Number when
 * one is chosen. The const keeps the literal type of the template.
 */
const resolutionOptions = resolutions.map((bits) => ({ value: `${bits}` as const, label: `${bits} bit` }));

/**
 * Pairs of attribute field and label, drawn in this order, which has to match the percent headings
 * of the list. A new default is written to the home value as well; a new home value leaves the
 * default alone. Setting Default to 50 thus gives 50 for both, and Home can then be moved to 20 by
 * itself.
 */
const percentFields = [
  ['min', 'Min %'],
  ['max', 'Max %'],
  ['defaultValue', 'Default %'],
  ['homeValue', 'Home %'],
  ['locateValue', 'Locate %'],
] as const;

interface AttributeLineProps {
  entry: EditedAttribute;
  /** Among the lines. */
  place: number;
  isOpen: boolean;
  /** The type has several DMX breaks, each with channels of its own. */
  showsBreak: boolean;
  geometries: readonly string[];
  /**
   * Takes the id as an argument, so that one and the same function can serve all lines. A closure
   * made for each line would be new at each draw and defeat the memo.
   */
  onChange(id: number, attribute: Attribute): void;
  onRemove(id: number): void;
  onToggle(id: number): void;
  ref?: Ref<HTMLElement>;
}

/** One attribute of a mode, as the manual of a lamp prints it. Memoised: a change draws only its own line. */
export const AttributeLine = memo(function AttributeLine(props: AttributeLineProps) {
  const { entry, place, isOpen, showsBreak, geometries, onChange, onRemove, onToggle, ref } = props;
  const { id, attribute } = entry;
  // The fine address shown is the first of fineChannels, else fineChannel, else the address after
  // the coarse one: coarse 5 with neither stored shows 6. A commit writes both forms and keeps the
  // further bytes, so [6, 7, 8] with a new 10 becomes [10, 7, 8] and fineChannel 10.
  const { key, name, group, channel, fineChannel, fineChannels } = attribute;
  const resolution = attributeResolution(attribute);
  // Replaces the named fields and keeps the rest. Choosing another attribute key passes name and
  // group along with it, so a name typed earlier is overwritten by the key. A change of resolution
  // does not come through here but through setAttributeResolution, which gets the whole attribute.
  const change = (fields: Partial<Attribute>) => onChange(id, { ...attribute, ...fields });
  // Addresses count from 1 and end at the size of a universe. Coarse and fine fields share these
  // limits.
  const address = { integer: true, min: 1, max: universeSize };
  return (
    <section
      ref={ref}
      className={classes('mode-attribute', isOpen && 'open')}
      aria-label={name}
      data-place={place}
      data-index={place}
      data-attribute={id}
      style={cssVariables({ family: attributeFamilyColour(attributeFamilyOfGroup(group)) })}
    >
      <div className="mode-attribute-line">
        <Field label={resolution > 8 ? 'DMX Coarse' : 'DMX Address'} className="coarse">
          <NumberField {...address} value={channel} onCommit={(next) => change({ channel: next })} />
        </Field>
        {showsBreak && (
          <span className="dmx-break" title={`DMX break ${dmxBreakOf(attribute)}`}>{`B${dmxBreakOf(attribute)}`}</span>
        )}
        {resolution > 8 ? (
          <Field label="DMX Fine">
            <NumberField
              {...address}
              value={fineChannels?.[0] ?? fineChannel ?? channel + 1}
              onCommit={(next) =>
                change({ fineChannel: next, fineChannels: [next, ...(fineChannels?.slice(1) ?? [])] })
              }
            />
          </Field>
        ) : (
          <span />
        )}
        <Field label="Attribute">
          <Select
            isOneOfMany
            value={key}
            options={options(
              standardAttributeKeys.includes(key) ? standardAttributeKeys : [key, ...standardAttributeKeys],
            )}
            onChange={(next) => change({ key: next, name: next, group: attributeGroupOfKey(next) })}
          />
        </Field>
        <Field label="Name" className="attribute-name">
          <TextField value={name} onCommit={(next) => change({ name: next })} />
        </Field>
        <Field label="Type">
          <Select isOneOfMany value={group} options={groupOptions} onChange={(next) => change({ group: next })} />
        </Field>
        <Field label="Resolution">
          <Select
            isOneOfMany
            value={`${resolution}`}
            options={resolutionOptions}
            onChange={(bits) => onChange(id, setAttributeResolution(attribute, Number(bits) as Resolution))}
          />
        </Field>
        {percentFields.map(([field, label]) => (
          <Field key={field} label={label}>
            <NumberField
              step="any"
              value={attribute[field]}
              format={formatTenths}
              onCommit={(value) =>
                change(field === 'defaultValue' ? { defaultValue: value, homeValue: value } : { [field]: value })
              }
            />
          </Field>
        ))}
        <Field label="Highlight %">
          <OptionalNumberField
            step="any"
            placeholder="–"
            format={formatTenths}
            value={attribute.highlightValue}
            onCommit={(highlightValue) => change({ highlightValue })}
          />
        </Field>
        <IconKey
          icon={ChevronDown}
          look="quiet"
          className="more"
          label="Advanced"
          aria-expanded={isOpen}
          onClick={() => onToggle(id)}
        />
        <IconKey icon={X} look="quiet" label="Remove attribute" onClick={() => onRemove(id)} />
      </div>
      {isOpen && (
        <AttributeDetails attribute={attribute} geometries={geometries} onChange={(next) => onChange(id, next)} />
      )}
    </section>
  );
});
