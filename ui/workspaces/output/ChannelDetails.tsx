import { channelValueSource, describeDmxChannelSource } from '../../../domain/engine/channel-description';
import { useApp } from '../../app/context';
import { useFrame } from './use-frame';

/** Why a channel has the value that it has. */
export function ChannelDetails({ universe, channel }: { universe: number; channel: number | undefined }) {
  const app = useApp();
  const { frame } = useFrame(universe);
  if (channel === undefined) {
    return <p className="output-details caption">Press a channel to see what drives it.</p>;
  }
  const source = frame?.sources[channel];
  const value = frame?.channels[channel - 1] ?? 0;
  const { fixtureLine, attributeLine, sourceLine } = describeDmxChannelSource(app.show.getState().show, source, value);
  const isProgrammed = source && channelValueSource(source).valueSource === 'Programmer';
  return (
    <div className="output-details is-open" aria-live="polite">
      <b>{`Channel ${channel}`}</b>
      <span className="fixture">{fixtureLine}</span>
      <span>{attributeLine}</span>
      <span className={isProgrammed ? 'is-programmed' : undefined}>{sourceLine}</span>
    </div>
  );
}
