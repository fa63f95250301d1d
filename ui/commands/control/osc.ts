import { mappedOscValue, readOscValue } from '../../../domain/control/messages';
import type { OscMessage } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { driveMapping } from './apply';
import { controllers } from './controllers';

export function handleOscMessage(app: App, { address, args, remoteAddress, remotePort }: OscMessage): void {
  const value = readOscValue(args);
  if (value === undefined) return;
  controllers(app).setState({ lastMessage: `OSC ${address} ${value} from ${remoteAddress}:${remotePort}` });
  for (const mapping of app.show.getState().show.midiMappings) {
    if (mapping.source !== 'osc' || mapping.oscAddress !== address) continue;
    const mapped = mappedOscValue(mapping, value);
    driveMapping(app, mapping, mapped.value, mapped.pressed);
  }
}

/** Hears what the host receives, and tells it which addresses there are. */
export function followOsc(app: App): (() => void) | undefined {
  const { bridge } = app;
  if (!bridge) return undefined;
  const tell = () => {
    const mappings = app.show.getState().show.midiMappings.filter(({ source }) => source === 'osc');
    const listed = mappings.map(({ oscAddress, targetId, inputMin, inputMax }) => {
      return { address: oscAddress || '/kestrane/control', targetId, inputMin, inputMax };
    });
    const readStatus = async () => {
      const { status } = await bridge.getOscStatus();
      if (status) controllers(app).setState({ oscStatus: status });
    };
    // A host without such a server has no use for them.
    readStatus().catch(() => {});
    bridge.setOscMappings(listed).catch(() => {});
  };
  tell();
  const stops = [
    watch(app.show, ({ show }) => show.midiMappings, tell),
    bridge.onOscMessage((message) => handleOscMessage(app, message)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
