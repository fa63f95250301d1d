import { expect, test, vi } from 'vitest';
import { FRAME_CHANNEL, FrameMessageWriter } from '../../../domain/output/frame-message';
import { type BridgeMidiAccess, createBridgeMidiAccess, installBridgeMidiAccess } from './midi-access';
import type { TabletPlugin } from './plugin';
import { createTabletBridge } from './tablet-bridge';

function fakePlugin(answers: Record<string, unknown> = {}) {
  const sent: unknown[][] = [];
  let tell: (event: { channel: string; payload?: unknown }) => void = () => {};
  const plugin: TabletPlugin = {
    async invoke({ channel, args }) {
      sent.push([channel, ...args]);
      return answers[channel];
    },
    addListener: (_name, listener) => {
      tell = listener;
    },
  };
  return { plugin, sent, tell: (channel: string, payload?: unknown) => tell({ channel, payload }) };
}

const ports = [
  { id: 'in', type: 'input', name: 'Faders' },
  { id: 'out', type: 'output', name: 'Faders' },
];

test('MIDI ports come and go, and receive whole messages while they are open', async () => {
  const { plugin, tell } = fakePlugin({ 'midi:connect': { ok: true, ports } });
  const access = await createBridgeMidiAccess(plugin);
  const input = access.inputs.get('in');
  const received: number[][] = [];
  input?.addEventListener('midimessage', ({ data }) => received.push([...data]));
  tell('midi:message', { id: 'in', data: [0x90, 60] });
  tell('midi:message', { id: 'in', data: [100] });
  await input?.close();
  tell('midi:message', { id: 'in', data: [0x90, 60, 0] });
  expect(received).toEqual([[0x90, 60, 100]]);

  const changes = vi.fn();
  access.onstatechange = changes;
  tell('midi:ports', { ports: [ports[1]] });
  expect([access.inputs.size, input?.state, access.outputs.get('out')?.state]).toEqual([
    0,
    'disconnected',
    'connected',
  ]);
  expect(changes).toHaveBeenCalledOnce();
});

test('MIDI is sent at its time, unless the port is closed first', async () => {
  const { plugin, sent, tell } = fakePlugin({ 'midi:connect': { ok: true, ports } });
  const later: (() => void)[] = [];
  const clock = {
    now: () => 1000,
    after(_delay: number, run: () => void) {
      later.push(run);
      return () => void later.splice(later.indexOf(run), 1);
    },
  };
  const output = (await createBridgeMidiAccess(plugin, clock)).outputs.get('out');
  output?.send([0x90, 60, 100]);
  output?.send([0x80, 60, 0], 1200);
  expect(sent.slice(1)).toEqual([['midi:send', 'out', [0x90, 60, 100]]]);
  later.pop()?.();
  expect(sent).toHaveLength(3);
  output?.send([0xf8], 1200);
  await output?.close();
  expect(later).toHaveLength(0);

  expect(() => output?.send([256])).toThrow('Invalid MIDI bytes.');
  tell('midi:ports', { ports: [] });
  expect(() => output?.send([0xf8])).toThrow('MIDI output is disconnected.');
});

test('all who ask for MIDI share one access, and a failed request can be made again', async () => {
  const answers: Record<string, unknown> = {};
  const { plugin, sent } = fakePlugin(answers);
  const page = { navigator: {} as { requestMIDIAccess?(options?: object): Promise<BridgeMidiAccess> } };
  installBridgeMidiAccess(plugin, page);
  const request = (options?: object) => page.navigator.requestMIDIAccess?.(options);
  await expect(request({ sysex: true })).rejects.toThrow('System-exclusive MIDI access is not enabled.');
  await expect(request()).rejects.toThrow('Could not connect MIDI.');
  answers['midi:connect'] = { ok: true };
  expect(await request()).toBe(await request());
  expect(sent).toHaveLength(2);
});

test('the bridge of a tablet asks and hears through the plugin', async () => {
  const { plugin, sent, tell } = fakePlugin({ 'window:open': { ok: true } });
  const bridge = createTabletBridge(plugin);
  expect(await bridge.openWindow(2)).toEqual({ ok: true });
  expect(sent).toEqual([['window:open', 2]]);
  expect('inspectAudioInputChannels' in bridge).toBe(false);

  const heard: unknown[] = [];
  const stop = bridge.onAppCommand((command) => heard.push(['first', command]));
  bridge.onAppCommand((command) => heard.push(['second', command]));
  tell('app:command', 'undo');
  stop();
  tell('app:command', 'redo');
  tell('osc:message', {});
  expect(heard).toEqual([
    ['first', 'undo'],
    ['second', 'undo'],
    ['second', 'redo'],
  ]);

  bridge.onPrepareToClose(() => ({ show: '{}', currentShowPath: '', showName: 'Storm' }));
  tell('app:prepare-close');
  await vi.waitFor(() => expect(sent.at(-1)).toEqual(['show:save-autosave', '{}']));
});

test('light and questions for a macro reach the tablet as its host reads them', async () => {
  const result = { ok: true, sent: 1, skipped: 0, enabled: true, errors: [] };
  const { plugin, sent } = fakePlugin({ 'dmx:send-routed': result });
  const bridge = createTabletBridge(plugin);
  const port = bridge.openPort();
  const routes = { 2: [] };
  const writer = new FrameMessageWriter();
  const frames = [{ universe: 2, channels: new Uint8Array(512).fill(7) }];
  const answers: unknown[] = [];
  port.onmessage = ({ data }) => answers.push(data);
  // The routes come along only once.
  for (const id of [1, 2]) port.postMessage({ channel: FRAME_CHANNEL, args: [writer.write(frames, routes)], id });
  await vi.waitFor(() => expect(answers).toEqual([1, 2].map((id) => ({ id, result }))));
  const call = ['dmx:send-routed', [{ universe: 2, channels: Array(512).fill(7) }], routes];
  expect(sent).toEqual([call, call]);
  port.close();

  await bridge.generateMacroWithAi({ prompt: 'Blackout' });
  expect(sent.at(-1)).toMatchObject(['macro-ai:generate', { prompt: 'Blackout', messages: [{}, { role: 'user' }] }]);
});
