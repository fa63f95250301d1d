import { useState } from 'react';
import {
  isPercentInChannelFunction,
  percentWithinChannelFunction,
  percentWithinDmxRange,
} from '../../../domain/fixtures/channel-functions';
import { functionName } from '../../../domain/fixtures/wheels';
import { functionKey, shownFunction, valueOfFunction } from '../../../domain/programmer/function-ranges';
import type { Attribute, ChannelFunction } from '../../../domain/records/fixture-types';
import { control, Key } from '../../shared';
import type { AnimationSystems } from './AnimationPresetPreview';
import { AttributeFrame } from './AttributeFrame';
import { PresetKeys } from './PresetKeys';
import type { DragChange } from './use-steady-change';

interface GdtfGroupedControlProps {
  attribute: Attribute;
  /** Those that are there at present. */
  functions: readonly ChannelFunction[];
  /** Percent of the attribute. */
  value: number;
  isMixed: boolean;
  programmed: boolean;
  /** Of all attributes on its channel, this one drives it. */
  active?: boolean;
  animations: AnimationSystems;
  /** Moves what lies between the fixtures along. */
  onMove: DragChange;
  /** Brings all of them to what the first one does there. */
  onSet(value: number): void;
  onReset(): void;
  /** Takes the value back; without it, from the programmer. */
  onClear?(): void;
}

/** A channel that does several things: first what, then how much of it. */
export function GdtfGroupedControl(props: GdtfGroupedControlProps) {
  const { attribute, functions, value, isMixed, programmed, active, animations, onMove, onSet, onReset, onClear } =
    props;
  const [chosen, choose] = useState<string>();
  const { key, name, gdtf } = attribute;
  const shown = shownFunction(attribute, functions, chosen, value);
  const label = shown?.label ?? name;
  const position = shown ? percentWithinChannelFunction(attribute, shown, value) : value;
  const valueAt = (next: number) => (shown ? percentWithinDmxRange(attribute, shown, next) : next);
  const sets = (shown?.channelSets ?? gdtf?.channelSets ?? [])
    .map((set) => ({ ...set, label: set.label.replace(/\s+/g, ' ').trim() }))
    .filter((set) => set.label)
    .map((set) => ({ ...set, isActive: programmed && isPercentInChannelFunction(attribute, set, value) }));
  return (
    <AttributeFrame
      attribute={attribute}
      value={position}
      min={0}
      max={100}
      programmed={programmed}
      active={active}
      isMixed={isMixed}
      label={label}
      valueLabel={`${label} range value`}
      exactLabel={`${label} exact range value`}
      onMove={(next, options) => onMove(valueAt(next), options)}
      onSet={(next) => onSet(valueAt(next))}
      onReset={onReset}
      onClear={onClear}
      choice={
        <fieldset className="function-ranges" aria-label={`${name} function ranges`}>
          {functions.map((own) => (
            <Key
              key={functionKey(own)}
              latched={own === shown}
              title={`${own.label}: DMX ${own.dmxFrom}–${own.dmxTo}`}
              {...control(`${name} ${own.label}`, 'attribute:<key>:function:<dmxFrom>', { key, dmxFrom: own.dmxFrom })}
              onClick={() => {
                choose(functionKey(own));
                onSet(valueOfFunction(attribute, own, value));
              }}
            >
              {functionName(own, functions)}
            </Key>
          ))}
        </fieldset>
      }
    >
      <PresetKeys
        attribute={attribute}
        label={`${label} presets`}
        presets={sets}
        animations={animations}
        onSet={onSet}
      />
    </AttributeFrame>
  );
}
