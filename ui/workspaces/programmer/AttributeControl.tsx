import { ArrowLeftToLine, ArrowRightToLine, X } from 'lucide-react';
import { isPercentInChannelFunction } from '../../../domain/fixtures/channel-functions';
import type { Attribute, AttributePreset } from '../../../domain/fixtures/records';
import { attributeRange } from '../../../domain/programmer/display-colour';
import { useApp } from '../../app/context';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { clearAttribute, moveAttribute, setAttribute } from '../../commands/programmer/attributes';
import { NumberField } from '../../fields';
import { classes, control, IconKey, Key } from '../../shared';
import { formatTenths } from '../../shared/format';
import { FineSlider } from './FineSlider';
import { useAttributeSummary } from './use-editor';
import type { useFan } from './use-fan';

export interface AttributeControlProps {
  attribute: Attribute;
  programmed: boolean;
  fan: ReturnType<typeof useFan>;
}

/** One attribute of all edited fixtures. */
export function AttributeControl({ attribute, programmed, fan }: AttributeControlProps) {
  const app = useApp();
  const { key, name, defaultValue } = attribute;
  const summary = useAttributeSummary(attribute);
  const fanned = fan.shown(key);
  const value = fanned ?? summary.value;
  const { min, max } = attributeRange(attribute);
  const move = (next: number, options?: ProgrammerChangeOptions) => {
    if (!fan.move(key, next, options)) moveAttribute(app, key, next, options);
  };
  const set = (next: number) => {
    if (!fan.move(key, next)) setAttribute(app, key, next);
  };
  const isPosition = key === 'pan' || key === 'tilt';
  const target = (action: 'clear' | 'min' | 'max' | 'centre' | 'reset', label: string) =>
    control(label, 'attribute:<key>:<action>', { key, action });

  return (
    <FineSlider
      value={value}
      min={min}
      max={max}
      programmed={programmed}
      label={`${name} value`}
      attributeKey={key}
      onDrag={move}
    >
      {({ slider, toggle, strip, shown: dragged }) => (
        <section className={classes('attribute', programmed && 'programmed')} aria-label={name}>
          <div className="attribute-head">
            <h3>
              {name}
              {summary.isMixed && fanned === undefined && <small>Mixed</small>}
            </h3>
            {toggle}
            {isPosition && (
              <Key
                look="quiet"
                title={`Centre ${name}`}
                {...target('centre', `Centre ${name}`)}
                onClick={() => set((min + max) / 2)}
              >
                Centre
              </Key>
            )}
            <Key
              look="quiet"
              title={`Reset ${name}`}
              {...target('reset', `Reset ${name}`)}
              onClick={() => set(defaultValue)}
            >
              Reset
            </Key>
            <IconKey
              icon={X}
              look="quiet"
              label={`Clear ${name} from selected fixtures`}
              disabled={!programmed}
              {...target('clear', `Clear ${name}`)}
              onClick={() => clearAttribute(app, key)}
            />
            <NumberField
              value={dragged}
              min={min}
              max={max}
              step="any"
              format={formatTenths}
              aria-label={`${name} exact value`}
              {...control(`${name} exact value`, 'attribute:<key>:value', { key })}
              data-midi-fan-driver={fanned}
              onCommit={(next) => move(next)}
            />
          </div>
          <div className="attribute-slide">
            <IconKey
              icon={ArrowLeftToLine}
              label={`${name} minimum`}
              {...target('min', `${name} minimum`)}
              onClick={() => set(min)}
            />
            {slider}
            <IconKey
              icon={ArrowRightToLine}
              label={`${name} maximum`}
              {...target('max', `${name} maximum`)}
              onClick={() => set(max)}
            />
          </div>
          {strip}
          <Presets attribute={attribute} value={programmed ? value : undefined} onSet={set} />
        </section>
      )}
    </FineSlider>
  );
}

const positionWords = new Set(['min', 'minimum', 'max', 'maximum', 'center', 'centre']);

interface PresetsProps {
  attribute: Attribute;
  /** Only a value of the programmer lights a preset. */
  value: number | undefined;
  onSet(value: number): void;
}

function Presets({ attribute, value, onSet }: PresetsProps) {
  const { key, name, presets = [] } = attribute;
  const isPosition = key === 'pan' || key === 'tilt';
  const offered = presets
    .map((preset) => ({ ...preset, label: preset.label.trim() }))
    .filter(({ label }) => label && !(isPosition && positionWords.has(label.toLowerCase())));
  if (offered.length === 0) return null;
  return (
    <div className="attribute-presets">
      {offered.map((preset) => (
        <Key
          key={`${preset.label} ${preset.value}`}
          aria-pressed={value !== undefined && isWithinPreset(attribute, preset, value)}
          {...control(`${name} ${preset.label}`, 'attribute:<key>:preset:<value>', { key, value: preset.value })}
          onClick={() => onSet(preset.value)}
        >
          {preset.imageUrl && <img src={preset.imageUrl} alt="" draggable={false} />}
          <span>{preset.label}</span>
        </Key>
      ))}
    </div>
  );
}

function isWithinPreset(attribute: Attribute, { label, value: middle }: AttributePreset, value: number): boolean {
  const set = attribute.gdtf?.channelSets?.find((entry) => entry.label.trim() === label);
  if (!set) return Math.abs(value - middle) <= 0.5;
  return [value - 0.5, value, value + 0.5].some((near) => isPercentInChannelFunction(attribute, set, near));
}
