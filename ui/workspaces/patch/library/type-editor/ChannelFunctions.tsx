/*
 * Edits the functions of an attribute whose channel does several things, with a bar of their
 * ranges above and one line for each. A line reports just the fields that changed; the list adds
 * the place of the function and lets the helpers of edit-functions build the new attribute, which
 * goes up through onChange. Presets nested in a function are addressed by two places, that of the
 * function and their own. Places are the sole identity here, so they have to match the order of
 * channelFunctions.
 */
import { Plus, X } from 'lucide-react';
import { useRef } from 'react';
import { dmxMaximumValue } from '../../../../../domain/fixtures/channel-functions';
import {
  addAttributeChannelFunction,
  type ChannelFunctionChange,
  type ChannelSetChange,
  removeAttributeChannelFunction,
  updateAttributeChannelFunction,
  updateChannelFunctionSet,
} from '../../../../../domain/fixtures/edit-functions';
import { strobeAttributeUnit } from '../../../../../domain/gdtf/vocabulary';
import type { ChannelFunction } from '../../../../../domain/records/fixture-types';
import { NumberField, OptionalNumberField, TextField } from '../../../../fields';
import { Field, IconKey, Key } from '../../../../shared';
import { type AttributePartProps, PhysicalRange } from './ChannelSets';
import { DmxRangeBar, dmxRangeColour } from './DmxRangeBar';
import { focusLine } from './focus-line';
import { GdtfAttributeSelect, PhysicalUnitSelect } from './GdtfAttributeSelect';

/** The functions that share the channel of an attribute. */
export function ChannelFunctions({ attribute, onChange }: AttributePartProps) {
  // The element around the lines. A press on the bar passes it to focusLine with the place of the
  // range, and the lines carry that same place in data-line.
  const list = useRef<HTMLDivElement>(null);
  // The list is used in its stored order and not sorted by DMX value, because the index of a line
  // is what the changes below are applied to.
  const functions = attribute.gdtf?.channelFunctions ?? [];
  // One limit for the bar and for the fields of the functions, taken from the attribute, so a
  // finer channel allows larger values.
  const highest = dmxMaximumValue(attribute);
  return (
    <>
      <header>
        <div className="details-title">
          <h4>Channel functions</h4>
          <p className="caption">Every named DMX function used by the attribute editor</p>
        </div>
        <Key icon={Plus} onClick={() => onChange(addAttributeChannelFunction(attribute))}>
          Function
        </Key>
      </header>
      <DmxRangeBar ranges={functions} highest={highest} onPress={(place) => focusLine(list.current, place)} />
      <div ref={list}>
        {functions.map((channelFunction, place) => (
          <FunctionLine
            // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat, and places are what the changes go by
            key={place}
            place={place}
            highest={highest}
            channelFunction={channelFunction}
            onChange={(change) => onChange(updateAttributeChannelFunction(attribute, place, change))}
            onChangeSet={(set, change) => onChange(updateChannelFunctionSet(attribute, place, set, change))}
            onRemove={() => onChange(removeAttributeChannelFunction(attribute, place))}
          />
        ))}
      </div>
    </>
  );
}

interface FunctionLineProps {
  /**
   * Index in channelFunctions. It also picks the colour, so that a line and its range in the bar
   * can be matched by eye.
   */
  place: number;
  highest: number;
  channelFunction: ChannelFunction;
  /**
   * Takes just the changed fields. Committing a new start, for example, passes dmxFrom alone, and
   * the function at this place keeps its name, its end and its presets out of the line's concern.
   */
  onChange(change: ChannelFunctionChange): void;
  /**
   * Here place is that of the preset within this function. The list puts the place of the function
   * in front before it calls updateChannelFunctionSet.
   */
  onChangeSet(place: number, change: ChannelSetChange): void;
  onRemove(): void;
}

function FunctionLine({ place, highest, channelFunction, onChange, onChangeSet, onRemove }: FunctionLineProps) {
  // A function without channelSets counts as having none, and the block of presets is left out.
  // The unit is needed beside its own field: when another attribute name is chosen,
  // strobeAttributeUnit may name a unit for it, and otherwise the present one is kept.
  const { label, dmxFrom, dmxTo, attributeName, unit, channelSets = [] } = channelFunction;
  // Limits of the function itself: whole values over the full channel, not held to the
  // neighbouring functions.
  const range = { integer: true, min: 0, max: highest };
  // Presets live within their function, so their fields take its range as limits. In a function
  // from 10 to 49 a preset can be entered from 10 to 49, even though the channel goes further.
  // These fields stand without a Field around them, hence the class given here.
  const inside = { integer: true, min: dmxFrom, max: dmxTo, className: 'input' };
  return (
    <div className="dmx-function" data-line={place} style={dmxRangeColour(place)}>
      <Field label="Name">
        <TextField value={label} onCommit={(text) => onChange({ label: text })} />
      </Field>
      <Field label="From">
        <NumberField {...range} value={dmxFrom} onCommit={(value) => onChange({ dmxFrom: value })} />
      </Field>
      <Field label="To">
        <NumberField {...range} value={dmxTo} onCommit={(value) => onChange({ dmxTo: value })} />
      </Field>
      <GdtfAttributeSelect
        value={attributeName}
        onChange={(name) => onChange({ attributeName: name, unit: strobeAttributeUnit(name ?? '') ?? unit })}
      />
      <PhysicalRange range={channelFunction} onChange={onChange} />
      <PhysicalUnitSelect value={unit} onChange={(next) => onChange({ unit: next })} />
      <IconKey icon={X} look="quiet" label={`Remove ${label} function`} onClick={onRemove} />
      {channelSets.length > 0 && (
        <div className="dmx-presets">
          <h5>Presets</h5>
          {channelSets.map((set, index) => {
            // Spoken name for the fields of a preset, which have no visible labels. It counts from
            // 1: the first preset of a function called Open has fields named "Open preset 1 name",
            // "Open preset 1 from" and so on.
            const name = `${label} preset ${index + 1}`;
            // Binds the place of the preset, so that the fields below pass nothing but what
            // changed.
            const change = (fields: ChannelSetChange) => onChangeSet(index, fields);
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat, and places are what the changes go by
              <div key={index}>
                <TextField
                  className="input"
                  aria-label={`${name} name`}
                  value={set.label}
                  onCommit={(text) => change({ label: text })}
                />
                <NumberField
                  {...inside}
                  aria-label={`${name} from`}
                  value={set.dmxFrom}
                  onCommit={(value) => change({ dmxFrom: value })}
                />
                <NumberField
                  {...inside}
                  aria-label={`${name} to`}
                  value={set.dmxTo}
                  onCommit={(value) => change({ dmxTo: value })}
                />
                <span />
                <OptionalNumberField
                  step="any"
                  placeholder="Inherit"
                  aria-label={`${name} physical from`}
                  value={set.physicalFrom}
                  onCommit={(physicalFrom) => change({ physicalFrom })}
                />
                <OptionalNumberField
                  step="any"
                  placeholder="Inherit"
                  aria-label={`${name} physical to`}
                  value={set.physicalTo}
                  onCommit={(physicalTo) => change({ physicalTo })}
                />
              </div>
            );
          })}
        </div>
      )}
    </div>
  );
}
