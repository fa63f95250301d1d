import { X } from 'lucide-react';
import { type PointerEvent, useEffect, useRef } from 'react';
import {
  cmyToRgbPercent,
  hexToRgbPercent,
  hsvToRgbPercent,
  type RgbPercent,
  rgbPercentToHex,
  rgbToHsv,
} from '../../../domain/core/colour';
import { applyColourTemperatureTint, type ColourTemperatureFilter } from '../../../domain/core/colour-temperature';
import { clampNumber } from '../../../domain/core/numbers';
import { useApp } from '../../app/context';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { type MoveOptions, whenTyped } from '../../commands/programmer/attributes';
import { whileDragging } from '../../commands/programmer/values';
import { ColourField, NumberField } from '../../fields';
import { control, cssVariables, IconKey } from '../../shared';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { FineSlider } from './FineSlider';

interface ColourChannel {
  key: string;
  label: string;
  value: number;
  min: number;
  max: number;
  programmed: boolean;
  onClear(): void;
  onChange(value: number, options?: MoveOptions): void;
}

interface ColourPickerProps {
  channels: readonly ColourChannel[];
  /** What lies in the light besides. */
  filters: readonly ColourTemperatureFilter[];
  onChange(colour: RgbPercent, options?: ProgrammerChangeOptions): void;
  /** A hand has taken hold of the colour as it is. Answers with the way to move it on by a difference. */
  onHold?(): ColourPickerProps['onChange'];
}

/** The pad is for the eye, the channels are for the hand. */
export function ColourPicker({ channels, filters, onChange, onHold }: ColourPickerProps) {
  const level = (key: string) => channels.find((channel) => channel.key === key)?.value ?? 0;
  const hasRgb = ['red', 'green', 'blue'].every((key) => channels.some((channel) => channel.key === key));
  const mixed = hasRgb
    ? { red: level('red'), green: level('green'), blue: level('blue') }
    : cmyToRgbPercent(level('cyan'), level('magenta'), level('yellow'));
  const { red, green, blue } = applyColourTemperatureTint(mixed, filters);
  return (
    <section className="colour-picker" aria-label="Colour">
      <div className="colour-choice">
        <ColourPad colour={{ red, green, blue }} onChange={onChange} onHold={onHold} />
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is the control */}
        <label>
          <ColourField
            title="Pick"
            value={rgbPercentToHex(red, green, blue)}
            commitWhilePicking
            onCommit={(hex, goesOn) => onChange(hexToRgbPercent(hex), goesOn ? whileDragging : undefined)}
          />
        </label>
      </div>
      <div className="colour-channels">
        {channels.map((channel) => (
          <ChannelRow key={channel.key} channel={channel} />
        ))}
      </div>
    </section>
  );
}

function ChannelRow({ channel }: { channel: ColourChannel }) {
  const { key, label, value, min, max, programmed, onClear, onChange } = channel;
  return (
    <FineSlider
      value={value}
      min={min}
      max={max}
      programmed={programmed}
      label={`${label} value`}
      attributeKey={key}
      onDrag={onChange}
    >
      {({ slider, shown }) => (
        <div className="colour-channel">
          {label}
          {slider}
          <NumberField
            value={Math.round(shown)}
            integer
            min={min}
            max={max}
            aria-label={`${label} exact value`}
            commitSame
            onCommit={(next) => onChange(next, whenTyped)}
          />
          <IconKey
            icon={X}
            look="quiet"
            label={`Clear ${label}`}
            disabled={!programmed}
            {...control(`Clear ${label}`, 'attribute:<key>:<action>', { key, action: 'clear' })}
            onClick={onClear}
          />
        </div>
      )}
    </FineSlider>
  );
}

interface PadDrag {
  pointerId: number;
  cancelFrame?: () => void;
  /** It began on the mark: lamps go on from the colours that they have. */
  held?: { x: number; y: number; colour: RgbPercent; moveOn: ColourPickerProps['onChange']; hasMoved: boolean };
}

type ColourPadProps = Pick<ColourPickerProps, 'onChange' | 'onHold'> & { colour: RgbPercent };

/** Hue runs across, saturation up; everything that is picked on it is at full. */
function ColourPad({ colour, onChange, onHold }: ColourPadProps) {
  const { clock } = useApp();
  const { hue, saturation, brightness } = rgbToHsv(colour.red, colour.green, colour.blue);
  const drag = useRef<PadDrag | null>(null);
  useEffect(() => () => drag.current?.cancelFrame?.(), []);

  const pick = (pad: HTMLElement, x: number, y: number, options?: ProgrammerChangeOptions) => {
    const box = pad.getBoundingClientRect();
    const held = drag.current?.held;
    if (held) {
      const [across, up] = [(x - held.x) / box.width, (held.y - y) / box.height];
      if (!held.hasMoved && across === 0 && up === 0) return;
      held.moveOn(differenceOnPad(held.colour, across, up), held.hasMoved ? options : undefined);
      held.hasMoved = true;
      return;
    }
    const across = clampNumber((x - box.left) / box.width, 0, 1);
    const down = clampNumber((y - box.top) / box.height, 0, 1);
    onChange(hsvToRgbPercent(across * 360, 100 * (1 - down), 100), options);
  };
  const press = (event: PointerEvent<HTMLElement>) => {
    if (!event.isPrimary || event.button !== 0) return;
    const isOnMark = event.target !== event.currentTarget && brightness > 0;
    const moveOn = isOnMark ? onHold?.() : undefined;
    const held = moveOn && { x: event.clientX, y: event.clientY, colour, moveOn, hasMoved: false };
    drag.current = { pointerId: event.pointerId, held };
    setPointerCaptureSafely(event.currentTarget, event.pointerId);
    pick(event.currentTarget, event.clientX, event.clientY);
  };
  const move = ({ pointerId, currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const now = drag.current;
    if (now?.pointerId !== pointerId) return;
    // Only the last place before a picture is drawn counts.
    now.cancelFrame?.();
    now.cancelFrame = clock.frame(() => {
      now.cancelFrame = undefined;
      pick(currentTarget, clientX, clientY, whileDragging);
    });
  };
  const end = (event: PointerEvent<HTMLElement>, applies: boolean) => {
    const now = drag.current;
    if (now?.pointerId !== event.pointerId) return;
    now.cancelFrame?.();
    if (applies) pick(event.currentTarget, event.clientX, event.clientY, whileDragging);
    drag.current = null;
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
  };
  return (
    <div
      className="colour-pad"
      data-touch-drag-scroll-ignore="true"
      style={cssVariables({ hue: hue / 3.6, saturation })}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={(event) => end(event, true)}
      onPointerCancel={(event) => end(event, false)}
      onLostPointerCapture={(event) => end(event, false)}
    >
      <i />
    </div>
  );
}

/** Shares of the pad to the right and up. */
function differenceOnPad({ red, green, blue }: RgbPercent, across: number, up: number): RgbPercent {
  const { hue, saturation, brightness } = rgbToHsv(red, green, blue);
  const next = hsvToRgbPercent(
    clampNumber(hue + 360 * across, 0, 360),
    clampNumber(saturation + 100 * up, 0, 100),
    brightness,
  );
  return { red: next.red - red, green: next.green - green, blue: next.blue - blue };
}
