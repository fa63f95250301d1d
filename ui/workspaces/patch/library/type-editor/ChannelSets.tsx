/*
 * Edits the named ranges of an attribute that has no separate channel functions, and supplies the
 * props type and the pair of physical fields that the neighbouring editors share. An edit goes
 * with the place of its range to a helper of edit-functions, and the attribute that comes back is
 * handed to onChange. Two of the keys lead away from this view: as soon as the attribute carries
 * channelFunctions, AttributeDetails draws the ChannelFunctions editor in its stead.
 */
import { Plus, X } from 'lucide-react';
import { useRef } from 'react';
import { dmxMaximumValue } from '../../../../../domain/fixtures/channel-functions';
import {
  addAttributeChannelFunction,
  addAttributeChannelSet,
  type ChannelSetChange,
  convertChannelSetsToFunctions,
  removeAttributeChannelSet,
  updateAttributeChannelSet,
} from '../../../../../domain/fixtures/edit-functions';
import type { Attribute } from '../../../../../domain/records/fixture-types';
import { NumberField, OptionalNumberField, TextField } from '../../../../fields';
import { Field, IconKey, Key } from '../../../../shared';
import { DmxRangeBar, dmxRangeColour } from './DmxRangeBar';
import { focusLine } from './focus-line';

/**
 * The contract of the parts that edit an attribute: they get it whole and give back a whole new
 * one, never a fragment. The caller can thus store the result without knowing which part made it.
 */
export interface AttributePartProps {
  attribute: Attribute;
  onChange(attribute: Attribute): void;
}

/** The named ranges of an attribute that does one thing. */
export function ChannelSets({ attribute, onChange }: AttributePartProps) {
  // Searched by focusLine when a range in the bar is pressed; the lines inside carry their place
  // in data-line.
  const list = useRef<HTMLDivElement>(null);
  // With no sets the bar and the key that turns sets into functions are left out, while the keys
  // for adding remain.
  const sets = attribute.gdtf?.channelSets ?? [];
  const highest = dmxMaximumValue(attribute);
  return (
    <>
      <header>
        <div className="details-title">
          <h4>Channel sets</h4>
        </div>
        {sets.length > 0 && (
          <Key look="quiet" onClick={() => onChange(convertChannelSetsToFunctions(attribute))}>
            Edit as functions
          </Key>
        )}
        <Key icon={Plus} onClick={() => onChange(addAttributeChannelFunction(attribute))}>
          Function
        </Key>
        <Key icon={Plus} onClick={() => onChange(addAttributeChannelSet(attribute))}>
          Range
        </Key>
      </header>
      {sets.length > 0 && (
        <DmxRangeBar ranges={sets} highest={highest} onPress={(place) => focusLine(list.current, place)} />
      )}
      <div ref={list}>
        {sets.map((set, place) => {
          // Binds the range by its index in channelSets. The list must therefore stay in stored
          // order, as a sorted copy would send changes to the wrong range.
          const change = (fields: ChannelSetChange) => onChange(updateAttributeChannelSet(attribute, place, fields));
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat, and places are what the changes go by
            <div key={place} className="dmx-function dmx-set" data-line={place} style={dmxRangeColour(place)}>
              <Field label="Range Name">
                <TextField value={set.label} onCommit={(label) => change({ label })} />
              </Field>
              <Field label="From">
                <NumberField
                  value={set.dmxFrom}
                  integer
                  min={0}
                  max={highest}
                  onCommit={(dmxFrom) => change({ dmxFrom })}
                />
              </Field>
              <Field label="To">
                <NumberField value={set.dmxTo} integer min={0} max={highest} onCommit={(dmxTo) => change({ dmxTo })} />
              </Field>
              <PhysicalRange placeholder="Inherit" range={set} onChange={change} />
              <IconKey
                icon={X}
                look="quiet"
                label={`Remove ${set.label} range`}
                onClick={() => onChange(removeAttributeChannelSet(attribute, place))}
              />
            </div>
          );
        })}
      </div>
    </>
  );
}

interface PhysicalRangeProps {
  /**
   * Just the two ends are asked for, so the details of an attribute, a channel function and a
   * channel set all fit. Either end may be missing.
   */
  range: { physicalFrom?: number; physicalTo?: number };
  /**
   * Shown for an end without a value. Channel sets pass "Inherit"; the attribute and its functions
   * pass nothing.
   */
  placeholder?: string;
  /**
   * Gets one end at a time, so the receiver has to merge it into what it holds. Taking the change
   * as the whole range would lose the other end.
   */
  onChange(change: { physicalFrom?: number; physicalTo?: number }): void;
}

/** What the ends of a range mean in the unit of the attribute. */
export function PhysicalRange({ range, placeholder, onChange }: PhysicalRangeProps) {
  return (
    <>
      <Field label="Physical From">
        <OptionalNumberField
          step="any"
          placeholder={placeholder}
          value={range.physicalFrom}
          onCommit={(physicalFrom) => onChange({ physicalFrom })}
        />
      </Field>
      <Field label="Physical To">
        <OptionalNumberField
          step="any"
          placeholder={placeholder}
          value={range.physicalTo}
          onCommit={(physicalTo) => onChange({ physicalTo })}
        />
      </Field>
    </>
  );
}
