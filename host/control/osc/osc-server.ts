/*
 * Runs a UDP socket for OSC, an HTTP service that describes the mappings, and a repeated
 * announcement of both on the network. Packets go from the socket through the parser to
 * `onMessage`, one call for each message. `configure` compares the wanted settings with those in
 * force, stops what must change and starts what is lacking. The parts share `settings`, which also
 * takes up the ports that were really opened, and `error`, which the status shows.
 */
import { isRecord } from '../../../domain/core/maps';
import { clampInteger } from '../../../domain/core/numbers';
import { asList } from '../../../domain/core/read';
import { messageOf } from '../../../domain/core/text';
import type { OscMapping, OscMessage, OscSettings, OscStatus } from '../../bridge/channels';
import { type Clock, systemClock } from '../../clock';
import { listNetworkInterfaces } from '../../output/network-interfaces';
import type { OpenUdpSocket, UdpSocket } from '../../output/udp-socket';
import { oscDefaults } from '../../settings/service-settings';
import { explainPort } from '../port';
import { makeAnnouncement, startAnnouncement } from './announcement';
import { type OscContent, parsePacket } from './packet';
import { describeHost, describeNamespace, type QueryService, startQueryService } from './query-service';

interface OscServerOptions {
  openSocket: OpenUdpSocket;
  clock?: Clock;
  listInterfaces?: typeof listNetworkInterfaces;
}

const LOOPBACK = '127.0.0.1';

/** What it can't change while it runs. */
const FIXED = ['port', 'queryPort', 'lanEnabled', 'oscQueryEnabled', 'oscQueryBroadcast'] as const;

/**
 * Receives OSC messages and describes over OSCQuery where to send them. `configure` and `stop` take their time: whoever
 * calls them waits for one before the next.
 */
export function createOscServer(onMessage: (message: OscMessage) => void, options: OscServerOptions) {
  const { openSocket, clock = systemClock, listInterfaces = listNetworkInterfaces } = options;
  let settings = readSettings({});
  let mappings: OscMapping[] = [];
  let socket: UdpSocket | undefined;
  let query: QueryService | undefined;
  let endAnnouncement: (() => void) | undefined;
  let error = '';

  const listenAddress = () => (settings.lanEnabled ? '0.0.0.0' : LOOPBACK);
  const fail = (reason: unknown) => {
    error = explainPort(reason);
  };

  /** Where others reach this computer. */
  function advertisedAddress(): string {
    // The first address that is not loopback wins. It is looked up at each call, so a changed
    // network shows in the next answer or announcement.
    const outside = settings.lanEnabled ? listInterfaces().find(({ loopback }) => !loopback) : undefined;
    return outside?.address ?? LOOPBACK;
  }

  function receive(packet: Buffer, remoteAddress: string, remotePort: number): void {
    let messages: OscContent[];
    try {
      // Parsing ends before the first message is handed on: a packet that can't be read gives an
      // error in the status and no messages.
      messages = parsePacket(packet);
    } catch (reason) {
      fail(reason);
      return;
    }
    for (const message of messages) onMessage({ ...message, remoteAddress, remotePort });
  }

  /** Starts what is wanted and does not run yet: after a failure, the next call goes on from there. */
  async function start(): Promise<void> {
    // A socket without the query service it should have means that an earlier start failed
    // halfway. Then the socket stays and only the service is tried again.
    if (socket && (query || !settings.oscQueryEnabled)) return;
    if (!socket) {
      socket = await openSocket({ port: settings.port, address: listenAddress(), onPacket: receive, onError: fail });
      // With port 0 the system chooses. The status, the host info and the announcement need the
      // real number.
      settings.port = socket.port;
    }
    if (settings.oscQueryEnabled) {
      query = await startQueryService({
        port: settings.queryPort,
        address: listenAddress(),
        // Functions, not values: mappings and addresses may change while the service runs.
        hostInfo: () => describeHost(advertisedAddress(), settings.port),
        namespace: () => describeNamespace(mappings),
        onError: fail,
      });
      settings.queryPort = query.port;
    }
    error = '';
    // Comes after `error` is cleared, since a failed announcement leaves its own message there.
    if (query && settings.lanEnabled && settings.oscQueryBroadcast) await announce();
  }

  /** Messages arrive without it, so its failure stops nothing. */
  async function announce(): Promise<void> {
    const onError = (reason: unknown) => fail(`OSCQuery broadcast: ${messageOf(reason)}`);
    const packet = () =>
      makeAnnouncement({ address: advertisedAddress(), oscPort: settings.port, queryPort: settings.queryPort });
    endAnnouncement = await startAnnouncement({ openSocket, clock, packet, onError }).catch((reason) => {
      onError(reason);
      return undefined;
    });
  }

  async function stop(): Promise<void> {
    endAnnouncement?.();
    socket?.close();
    await query?.close();
    // Cleared last, so the status says running until the query service has closed. A second stop
    // finds nothing to do.
    endAnnouncement = socket = query = undefined;
  }

  const status = (): OscStatus => ({
    ...settings,
    running: socket !== undefined,
    host: listenAddress(),
    oscQueryUrl: query ? `http://${LOOPBACK}:${settings.queryPort}` : '',
    error,
  });

  return {
    status,
    stop,

    /** Rejects when a port is taken, and the status tells it too. */
    async configure(wanted: OscSettings): Promise<{ ok: true; status: OscStatus }> {
      const next = readSettings(wanted);
      // Port 0 differs from the port that was opened in its place, say 50123, so asking for 0
      // again starts everything anew.
      const restarts = FIXED.some((field) => next[field] !== settings[field]);
      if (restarts || !next.enabled) await stop();
      settings = next;
      if (next.enabled) {
        // The reason goes into the status and also to the caller. What did start keeps running.
        await start().catch((reason) => {
          fail(reason);
          throw reason;
        });
      }
      return { ok: true, status: status() };
    },

    /** What the OSCQuery service describes. */
    setMappings(list: unknown): void {
      // Needs no restart, because the namespace reads this variable when it is asked for.
      mappings = asList(list).filter(isOscMapping);
    },
  };
}

/**
 * Expects the complete settings: a missing field becomes its default, not the value in force.
 * OSCQuery is on unless it is explicitly false, the other flags are off unless set.
 */
function readSettings(stored: OscSettings) {
  return {
    enabled: Boolean(stored.enabled),
    port: readPort(stored.port, oscDefaults.port),
    queryPort: readPort(stored.queryPort, oscDefaults.queryPort),
    lanEnabled: Boolean(stored.lanEnabled),
    oscQueryEnabled: stored.oscQueryEnabled !== false,
    oscQueryBroadcast: Boolean(stored.oscQueryBroadcast),
  };
}

/** 0 is any free one. */
function readPort(value: unknown, fallback: number): number {
  // Other numbers are brought into the range from 1024 to 65535, so 80 becomes 1024.
  return value === 0 ? 0 : clampInteger(value, fallback, 1024, 65535);
}

/**
 * Checks the address alone; the other fields of a mapping are taken as they come.
 */
function isOscMapping(entry: unknown): entry is OscMapping {
  return isRecord(entry) && typeof entry.address === 'string' && entry.address.startsWith('/');
}
