/*
 * Connects the control of one attribute to the programmer. The shown value comes from the fan if
 * it has one, otherwise from the summary of the edited fixtures. Every change is offered to the
 * fan first, and the ordinary command runs only if the fan does not take it. Attributes with
 * several channel functions get the grouped control, the others a plain frame with preset keys.
 */
import { useMemo } from 'react';
import { resetValue } from '../../../domain/gdtf/shutters';
import { NEAR, presetsAt } from '../../../domain/programmer/attribute-presets';
import type { Attribute, ChannelFunction } from '../../../domain/records/fixture-types';
import { attributeRange } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import {
  chooseAttribute,
  type MoveOptions,
  moveAttribute,
  resetAttribute,
  setAttribute,
} from '../../commands/programmer/attributes';
import { control, Key } from '../../shared';
import type { AnimationSystems } from './AnimationPresetPreview';
import { AttributeFrame } from './AttributeFrame';
import { GdtfGroupedControl } from './GdtfGroupedControl';
import { type OfferedPreset, PresetKeys } from './PresetKeys';
import { useAttributeSummaries } from './use-editor';
import type { useFan } from './use-fan';

interface AttributeControlProps {
  attribute: Attribute;
  /** The functions of its channel, where there are several to choose from. */
  functions: readonly ChannelFunction[] | undefined;
  programmed: boolean;
  /** Others are on its channel too. */
  sharesChannel: boolean;
  animations: AnimationSystems;
  fan: ReturnType<typeof useFan>;
}

/**
 * Stands in while there is no summary for the attribute.
 */
const nothing = { value: 0, isMixed: false };

/** One attribute of all edited fixtures. */
export function AttributeControl(props: AttributeControlProps) {
  const { attribute, functions, programmed, sharesChannel, animations, fan } = props;
  const app = useApp();
  const { key, name } = attribute;
  // The memo hands the hook the same one-element list until the attribute changes.
  const [summary = nothing] = useAttributeSummaries(useMemo(() => [attribute], [attribute]));
  const fanned = fan.shown(key);
  // A fan value of 0 counts as well, because only null and undefined fall through to the summary.
  const value = fanned?.value ?? summary.value;
  const { min, max } = attributeRange(attribute);
  // Attributes that share a channel are told apart by range: the one whose range holds the
  // programmed value drives it. NEAR lets a value that lies a trace beyond a limit still count.
  const active = sharesChannel && programmed && value >= min - NEAR && value <= max + NEAR;
  const move = (next: number, options?: MoveOptions) => {
    if (!fan.move(key, next, options)) moveAttribute(app, key, next, options);
  };
  const set = (next: number) => {
    if (!fan.move(key, next)) setAttribute(app, key, next);
  };
  const choose = (next: number) => {
    if (!fan.move(key, next)) chooseAttribute(app, key, next);
  };
  // The fan receives the reset value as an ordinary move; without it the reset has its own
  // command.
  const reset = () => {
    if (!fan.move(key, resetValue(attribute))) resetAttribute(app, key);
  };
  if (functions) {
    // `value` may already be the fan's. Setting goes through `choose` here, while the frame's
    // minimum, maximum and centre keys use `set`.
    const shared = { attribute, functions, value, isMixed: summary.isMixed, programmed, active, animations };
    return <GdtfGroupedControl {...shared} onMove={move} onSet={choose} onReset={reset} />;
  }
  // Only these two get a Centre key, which sets the middle of the range: −270 to 270 gives 0, and
  // 0 to 540 gives 270.
  const isPosition = key === 'pan' || key === 'tilt';
  return (
    <AttributeFrame
      attribute={attribute}
      value={value}
      min={min}
      max={max}
      programmed={programmed}
      active={active}
      isMixed={summary.isMixed}
      label={name}
      fan={fanned}
      onMove={move}
      onSet={set}
      onReset={reset}
      keys={
        isPosition && (
          <Key
            look="quiet"
            title={`Centre ${name}`}
            {...control(`Centre ${name}`, 'attribute:<key>:<action>', { key, action: 'centre' })}
            onClick={() => set((min + max) / 2)}
          >
            Centre
          </Key>
        )
      }
    >
      <PresetKeys
        attribute={attribute}
        presets={offeredPresets(attribute, programmed ? value : undefined)}
        animations={animations}
        onSet={choose}
      />
    </AttributeFrame>
  );
}

/**
 * Preset names that pan and tilt leave out, since the frame already has keys for these places.
 * They are compared in lower case.
 */
const positionWords = new Set(['min', 'minimum', 'max', 'maximum', 'center', 'centre']);

/** Only a value of the programmer lights a preset. */
function offeredPresets(attribute: Attribute, value: number | undefined): OfferedPreset[] {
  const { key, presets = [] } = attribute;
  const isPosition = key === 'pan' || key === 'tilt';
  // The presets are matched by identity below, so the test uses the original preset and not the
  // copy with the trimmed label. Presets whose label is blank after trimming are dropped.
  const active = value === undefined ? [] : presetsAt(attribute, value);
  return presets
    .map((preset) => ({ ...preset, label: preset.label.trim(), isActive: active.includes(preset) }))
    .filter(({ label }) => label && !(isPosition && positionWords.has(label.toLowerCase())));
}
