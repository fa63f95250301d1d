import { type KeyboardEvent, memo, useCallback } from 'react';
import { channelValueSource, describeDmxChannelSource } from '../../../domain/engine/channel-description';
import type { ChannelSource } from '../../../domain/records/light';
import { targetFixture } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { classes, cssVariables, DmxChannel } from '../../shared';
import { useFrame } from './use-frame';

interface ChannelGridProps {
  universe: number;
  channel: number | undefined;
  onSelect(channel: number | undefined): void;
}

export function ChannelGrid({ universe, channel, onSelect }: ChannelGridProps) {
  const app = useApp();
  const { frame, conflicts } = useFrame(universe);
  const { show } = app.show.getState();
  const press = useCallback(
    (address: number, isSelected: boolean) => onSelect(isSelected ? undefined : address),
    [onSelect],
  );
  const { channels, sources } = frame;
  let last: string | undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys go from channel to channel
    <div className="output-channels goes-on" onKeyDown={goThroughChannels}>
      {Array.from(channels, (value, index) => {
        const address = index + 1;
        const source = sources[address];
        const fixture = source && targetFixture(show, source.fixtureId);
        const isFirst = fixture !== undefined && fixture.id !== last;
        last = fixture?.id;
        return (
          <Channel
            key={address}
            address={address}
            value={value}
            source={source}
            colour={isFirst ? fixture.typeColour : undefined}
            overlaps={conflicts.some(({ start, end }) => start <= address && address <= end)}
            selected={address === channel}
            onPress={press}
          />
        );
      })}
    </div>
  );
}

interface ChannelProps {
  address: number;
  value: number;
  source: ChannelSource | undefined;
  /** Of the fixture that begins here. */
  colour: string | undefined;
  /** Two fixtures listen to it. */
  overlaps: boolean;
  selected: boolean;
  onPress(address: number, isSelected: boolean): void;
}

/** Drawn anew only when something on this channel is different. */
const Channel = memo(
  function Channel({ address, value, source, colour, overlaps, selected, onPress }: ChannelProps) {
    const app = useApp();
    const { title } = describeDmxChannelSource(app.show.getState().show, source, value);
    return (
      <DmxChannel
        address={address}
        value={value}
        patched={value > 0}
        programmed={source && channelValueSource(source).valueSource === 'Programmer'}
        selected={selected}
        className={classes(colour && 'first', overlaps && 'overlaps')}
        style={cssVariables({ type: colour })}
        title={title}
        aria-label={`Channel ${address}. ${title.replaceAll('\n', '. ')}`}
        aria-pressed={selected}
        onClick={() => onPress(address, selected)}
      />
    );
  },
  ({ source, ...before }, { source: nextSource, ...after }) =>
    hasSameFields(before, after) && (source === nextSource || hasSameFields(source, nextSource)),
);

function hasSameFields(before: object = {}, after: object = {}): boolean {
  const values = new Map(Object.entries(after));
  const fields = Object.entries(before);
  return fields.length === values.size && fields.every(([key, value]) => Object.is(values.get(key), value));
}

function goThroughChannels(event: KeyboardEvent<HTMLElement>): void {
  const cells = [...event.currentTarget.children] as HTMLElement[];
  const at = cells.indexOf(event.target as HTMLElement);
  const columns = getComputedStyle(event.currentTarget).gridTemplateColumns.split(' ').length;
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[event.key];
  if (!step || at < 0) return;
  event.preventDefault();
  cells[at + step]?.focus();
}
