import { messageOf } from '../../../domain/core/text';
import { type DmxSendResult, FRAME_CHANNEL } from '../../../domain/output/frame-message';
import { FramePort } from '../../../domain/output/frame-port';
import { events, type KestraneBridge, notices, prepareToClose, requests } from '../../../host/bridge/channels';
import { installBridgeMidiAccess } from './midi-access';
import { isTabletBuild, type TabletPlugin } from './plugin';

/** Gives the page of a tablet its `kestrane` object. On the desktop the host has put it there already. */
export async function installIpadBridge(): Promise<void> {
  if (!isTabletBuild()) return;
  const native = window.nativeApp?.plugins.Kestrane;
  if (!native) throw new Error('The native app does not offer its plugin.');
  document.documentElement.classList.add('platform-ipad');
  window.kestrane = createTabletBridge(native);
  installBridgeMidiAccess(native);
}

type Listener = (payload: unknown) => void;

/** The native app can't look at the channels of an audio input, gives files only as text, and has one window. */
const unknownToTablets = new Set([
  'hasUnsavedShowChanges',
  'inspectAudioInputChannels',
  'offerAudioAsset',
  'sendDmxFrames',
]);

export function createTabletBridge(plugin: TabletPlugin): KestraneBridge {
  const listeners = new Map<string, Set<Listener>>();
  plugin.addListener('event', ({ channel, payload }) => {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
  });
  const on = (channel: string) => (listener: Listener) => {
    const known = listeners.get(channel) ?? new Set();
    listeners.set(channel, known.add(listener));
    return () => void known.delete(listener);
  };
  const invoke = (channel: string, args: unknown[]) => plugin.invoke({ channel, args });

  // The app reads plain JSON, and no bytes.
  const light = new FramePort(async (frames, routes) => {
    const written = frames.map(({ universe, channels }) => ({ universe, channels: Array.from(channels) }));
    return (await invoke(requests.sendRoutedDmx.channel, [written, routes])) as DmxSendResult;
  });

  const methods: Record<string, unknown> = {
    onPrepareToClose: (callback: () => unknown) =>
      on(prepareToClose.channel)(async () => {
        // The app closes whatever comes of this.
        try {
          const snapshot = (await callback()) as { show?: unknown } | null;
          await invoke(requests.saveAutosaveShow.channel, [snapshot?.show]);
        } catch {}
      }),
    openPort() {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = async ({ data: { channel, args, id } }) => {
        const answering = channel === FRAME_CHANNEL ? light.receive(args[0]) : invoke(channel, args);
        const answer = await answering.then(
          (result) => ({ id, result }),
          (error: unknown) => ({ id, error: messageOf(error) }),
        );
        if (id !== undefined) port1.postMessage(answer);
      };
      return port2;
    },
  };
  for (const [name, { channel }] of Object.entries({ ...requests, ...notices })) {
    if (!unknownToTablets.has(name)) methods[name] = (...args: unknown[]) => invoke(channel, args);
  }
  // The app has nobody who could write the question.
  methods.generateMacroWithAi = async (request: object) => {
    const { macroAiMessages } = await import('../../../domain/macros/drafts/messages');
    return invoke(requests.generateMacroWithAi.channel, [{ ...request, messages: macroAiMessages(request) }]);
  };
  for (const [name, { channel }] of Object.entries(events)) methods[name] = on(channel);
  return methods as unknown as KestraneBridge;
}
