import { Check, ChevronDown, Settings } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { OverlapDirection } from '../../domain/records/palettes';
import { classes } from '../shared/classes';
import { EffectDirectionIcon } from '../shared/EffectDirectionIcon';
import { Icon } from '../shared/Icon';
import { Popover } from '../shared/Popover';

/** An empty value stands for the direction that is set for the whole desk. */
type DirectionValue = OverlapDirection | '';

export const overlapDirectionLabels: Record<OverlapDirection, string> = {
  normal: 'Normal',
  reverse: 'Reverse',
  inward: 'Inward',
  outward: 'Outward',
  random: 'Random',
};
const directions = Object.keys(overlapDirectionLabels) as OverlapDirection[];
const labelOf = (value: DirectionValue) => (value ? overlapDirectionLabels[value] : 'Global');

const MIN_WIDTH = 154;

interface OverlapDirectionSelectProps extends Omit<ComponentProps<'button'>, 'value' | 'onChange' | 'ref'> {
  value: string | undefined;
  onChange(value: DirectionValue): void;
  includeGlobal?: boolean;
  /** Further classes of the block around the key. */
  className?: string;
}

/** The direction in which an overlap or a spread runs across the fixtures. */
export function OverlapDirectionSelect({
  value,
  onChange,
  includeGlobal = false,
  className,
  ...button
}: OverlapDirectionSelectProps) {
  const options: readonly DirectionValue[] = includeGlobal ? ['', ...directions] : directions;
  const selected = Math.max(0, options.indexOf(value as DirectionValue));
  const shown = options[selected] ?? 'normal';
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);

  const choose = (index: number) => {
    const option = options[Math.min(options.length - 1, Math.max(0, Math.round(index)))];
    if (option !== undefined) onChange(option);
  };
  const latestChoose = useRef(choose);
  useEffect(() => {
    latestChoose.current = choose;
  });
  useEffect(() => {
    const receive = (event: Event) => {
      const index: unknown = (event as CustomEvent<{ index?: unknown } | null>).detail?.index;
      if (typeof index === 'number' && Number.isFinite(index)) latestChoose.current(index);
    };
    const element = trigger.current;
    element?.addEventListener('kestrane-midi-select', receive);
    return () => element?.removeEventListener('kestrane-midi-select', receive);
  }, []);

  const step = (event: KeyboardEvent) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!by) return;
    event.preventDefault();
    choose((selected + by + options.length) % options.length);
  };

  return (
    <span className={classes('palette-direction-select', className)}>
      <button
        type="button"
        {...button}
        ref={trigger}
        className={classes('palette-direction-trigger', open && 'active')}
        aria-haspopup="listbox"
        aria-expanded={open}
        data-midi-kind="select"
        data-midi-option-count={options.length}
        data-midi-selected-index={selected}
        onClick={() => setOpen(!open)}
        onKeyDown={step}
      >
        {shown ? <EffectDirectionIcon direction={shown} /> : <Icon of={Settings} small />}
        <span>{labelOf(shown)}</span>
        <Icon of={ChevronDown} small />
      </button>
      {open && (
        <Popover
          trigger={trigger}
          minWidth={MIN_WIDTH}
          onClose={() => setOpen(false)}
          role="listbox"
          aria-label="Overlap direction"
          className="menu palette-direction-menu"
          data-midi-ignore="true"
        >
          {options.map((option, index) => (
            <button
              key={option}
              type="button"
              role="option"
              aria-selected={index === selected}
              onClick={() => {
                onChange(option);
                setOpen(false);
                trigger.current?.focus();
              }}
            >
              {option ? <EffectDirectionIcon direction={option} /> : <Icon of={Settings} small />}
              <span>{labelOf(option)}</span>
              {index === selected && <Icon of={Check} small />}
            </button>
          ))}
        </Popover>
      )}
    </span>
  );
}
