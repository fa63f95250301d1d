import { channelValueSource, describeDmxChannelSource } from '../../../domain/engine/channel-description';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useFrame } from './use-frame';

const MOST_NAMED = 3;

/** Why a channel has the value that it has. */
export function ChannelDetails({ universe, channel }: { universe: number; channel: number | undefined }) {
  const app = useApp();
  const { frame } = useFrame(universe);
  if (channel === undefined) {
    return <p className="output-details caption">Press a channel to see what drives it.</p>;
  }
  const source = frame.sources[channel];
  const value = frame.channels[channel - 1] ?? 0;
  const { fixtureLine, attributeLine, sourceLine } = describeDmxChannelSource(app.show.getState().show, source, value);
  const isProgrammed = source && channelValueSource(source).valueSource === 'Programmer';
  return (
    <div className="output-details is-open" aria-live="polite">
      <b>{`Channel ${channel}`}</b>
      <span className="fixture">{fixtureLine}</span>
      <span>{attributeLine}</span>
      <span className={isProgrammed ? 'is-programmed' : undefined}>{sourceLine}</span>
      <OtherListeners universe={universe} channel={channel} fixtureId={source?.fixtureId} />
    </div>
  );
}

interface OtherListenersProps {
  universe: number;
  channel: number;
  /** The fixture that the value is meant for. */
  fixtureId: string | undefined;
}

/** The value moves these fixtures too, whatever it means to them. */
function OtherListeners({ universe, channel, fixtureId }: OtherListenersProps) {
  const app = useApp();
  const conflicts = useSlice(app.output, ({ displayed }) => displayed.engine.conflicts);
  const fixtures = byId(useSlice(app.show, ({ show }) => show.fixtures));
  const listeners = conflicts
    .filter((conflict) => conflict.universe === universe && conflict.start <= channel && channel <= conflict.end)
    .flatMap((conflict) => [conflict.fixtureId, conflict.otherFixtureId]);
  const names = [...new Set(listeners)].flatMap((id) => {
    const fixture = id === fixtureId ? undefined : fixtures.get(id);
    return fixture ? `${fixture.fixtureNumber} ${fixture.name}` : [];
  });
  if (names.length === 0) return null;
  const more = names.length > MOST_NAMED ? ` and ${names.length - MOST_NAMED} more` : '';
  return <span className="is-shared">{`Also moves ${names.slice(0, MOST_NAMED).join(', ')}${more}`}</span>;
}
