import type { PageTransport } from '../../shell/types';
import {
  closeSnapshot,
  events,
  type KestraneBridge,
  notices,
  type RequestRow,
  requests,
  type SharedStateOnTheWire,
} from '../channels';
import { packSharedState, unpackSharedState } from './shared-state';

declare global {
  interface Window {
    kestrane?: KestraneBridge;
  }
}

/** Runs in every page before the page's own code and gives it its only way to the host. */
export default function preload(transport: PageTransport): void {
  const bridge = createBridge(transport);
  Object.defineProperty(window, 'kestrane', { value: bridge, enumerable: true });
  // The page's own handling of the click goes on untouched.
  addEventListener('contextmenu', (event) => {
    bridge.showContextMenu({ x: Math.trunc(event.clientX), y: Math.trunc(event.clientY) }).catch(() => {});
  });
}

type Method = (...args: never[]) => unknown;

export function createBridge(transport: PageTransport): KestraneBridge {
  // Bytes are JSON already.
  const json = (value: unknown) => (value instanceof Uint8Array ? value : transport.json(value));
  const argumentsFor = (row: RequestRow, args: unknown[]) => (row.document ? [json(args[0]), ...args.slice(1)] : args);

  const methods: Record<string, Method> = {
    openPort: () => transport.openPort(),
    onPrepareToClose: (listener: () => { show?: unknown } | Promise<{ show?: unknown }>) =>
      transport.on(closeSnapshot.request, async (requestId) => {
        const answer = (fields: object) => transport.notify(closeSnapshot.answer, [{ requestId, ...fields }]);
        try {
          const snapshot = await listener();
          answer({ ok: true, snapshot: snapshot && { ...snapshot, show: json(snapshot.show) } });
        } catch (error) {
          answer({ ok: false, error: error instanceof Error ? error.message : String(error) });
        }
      }),
  };
  for (const [name, row] of Object.entries<RequestRow>(requests)) {
    methods[name] = (...args: unknown[]) => transport.invoke(row.channel, argumentsFor(row, args));
  }
  for (const [name, row] of Object.entries<RequestRow>(notices)) {
    methods[name] = (...args: unknown[]) => transport.notify(row.channel, args);
  }
  for (const [name, row] of Object.entries(events)) {
    methods[name] = (listener: (payload: unknown) => void) => transport.on(row.channel, listener);
  }

  methods.publishSharedAppState = (patch: unknown) =>
    transport.invoke(requests.publishSharedAppState.channel, [packSharedState(patch, json)]);
  methods.getSharedAppState = async () => {
    const answer = (await transport.invoke(requests.getSharedAppState.channel, [])) as {
      revision: number;
      state: SharedStateOnTheWire | null;
    };
    return { ...answer, state: unpackSharedState(answer.state) };
  };
  methods.setShowDirtyState = (dirty: unknown) => transport.notify(notices.setShowDirtyState.channel, [Boolean(dirty)]);
  return Object.freeze(methods) as unknown as KestraneBridge;
}
