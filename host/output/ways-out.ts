import { findNetwork } from '../../domain/output/networks';
import { defaultWays, findInterface, interfaceName, isClosedInterface } from '../../domain/output/routes';
import { broadcastAddress, isArtnetBroadcast } from '../../domain/output/universes';
import type { NetworkInterface, OutputRoute } from '../../domain/records/output';
import type { Clock } from '../clock';
import type { listNetworkInterfaces } from './network-interfaces';

const LOOK_EVERY = 1000;
/** While something is missing: light goes on as soon as its cable is back. */
const LOOK_AGAIN = 200;

/** Packets that stay on this computer, or get lost because the network of their destination is gone. */
export class NoNetworkError extends Error {
  constructor(
    message: string,
    /** Ids of the interfaces that are gone, where the route names none. */
    readonly lostInterfaces?: readonly string[],
    /** Whether the light goes on by others. */
    readonly goesOn = false,
  ) {
    super(message);
  }
}

type Way = Pick<OutputRoute, 'networkInterface' | 'closedInterfaces'>;

interface Obstacle {
  error: NoNetworkError;
  /** Another way may lead there, as it does to any address behind a router. */
  mayArrive: boolean;
}

interface WaysToAll {
  /** The own addresses of the networks that the light goes to, and nothing for the one that the system chooses. */
  from?: (string | undefined)[];
  obstacle?: Obstacle | undefined;
}

/**
 * Through which networks this computer can be left now. The system doesn't say: it takes packets for an interface whose
 * cable is out, and once that has lost its address too, it hands them to the router of another one.
 */
export class WaysOut {
  private present: readonly NetworkInterface[] = [];
  private lookAt = 0;
  /** In whose network each destination lies, or lay when it could last be reached: of those used since the last look. */
  private homes = new Map<string, NetworkInterface | undefined>();
  private homesBefore = this.homes;
  /** From where the system sends what is for everybody. */
  private addressForAll = '';
  /** By which interfaces light for everybody has left where its route named none, under their names. */
  private readonly used = new Map<string, NetworkInterface>();
  /** What was found since the last look, under the names of the closed interfaces. */
  private readonly defaults = new Map<string, WaysToAll>();

  constructor(
    private readonly listInterfaces: typeof listNetworkInterfaces,
    private readonly findOwnAddress: () => Promise<string>,
    private readonly clock: Clock,
  ) {}

  /** To be called before each frame. */
  look(): void {
    const now = this.clock.now();
    if (now < this.lookAt) return;
    this.lookAt = now + LOOK_EVERY;
    this.present = this.listInterfaces();
    this.homesBefore = this.homes;
    this.homes = new Map();
    this.defaults.clear();
    const remember = (address: string) => {
      if (address !== this.addressForAll) this.defaults.clear();
      this.addressForAll = address;
    };
    this.findOwnAddress().then(remember, () => remember(''));
  }

  /**
   * The system sends what is for everybody only to the network that leads to the internet, and the lamps hang on another
   * one: so it goes to each of them. Light for a network that was chosen must not leave through another one.
   */
  toAll({ networkInterface: chosen, closedInterfaces: closed = [] }: Way): WaysToAll {
    if (isChosen(chosen)) {
      const found = findInterface(chosen, this.present);
      if (!found) throw this.missing(`${interfaceName(chosen)} is not connected`);
      return { from: [found.address] };
    }
    const key = closed.join('\n');
    const ways = this.defaults.get(key) ?? this.findDefault(closed);
    this.defaults.set(key, ways);
    return ways;
  }

  private findDefault(closed: readonly string[]): WaysToAll {
    const choice = this.systemsChoice();
    const ways = defaultWays(this.present, choice, closed);
    // Nobody misses a VPN that has ended.
    for (const way of ways) if (way.active && !way.virtual) this.used.set(interfaceName(way.id), way);
    const lost = this.lost(closed, ways.length > 0);
    if (ways.length > 0) {
      // The system follows its own choice when that changes, but would also turn to an interface that is closed.
      const from = ways.map((way) => (way === choice && closed.length === 0 ? undefined : way.address));
      return { from, obstacle: lost && { error: lost, mayArrive: true } };
    }
    const shut = this.present.filter((entry) => isClosedInterface(entry, closed));
    if (shut.length > 0) {
      return { obstacle: { error: lost ?? switchedOff(shut, ', or connect another network'), mayArrive: false } };
    }
    const error = lost ?? (this.isCableOut() ? this.missing(`send ENETDOWN ${broadcastAddress}`) : undefined);
    return { obstacle: error && { error, mayArrive: true } };
  }

  /** What keeps packets from a single address or from everybody in one network. */
  obstacle(address: string, { networkInterface: chosen, closedInterfaces: closed }: Way): Obstacle | undefined {
    const home = this.homeOf(address);
    const isHomeHere = home !== undefined && this.present.includes(home);
    const closedWay = closed && this.closedWay(address, isHomeHere ? home : this.systemsChoice(), closed);
    if (closedWay) return { error: switchedOff([closedWay]), mayArrive: false };
    if (isHomeHere) return undefined;
    const id = isChosen(chosen) ? chosen : home?.id;
    const isGone = id !== undefined && !findInterface(id, this.present);
    const isForMany = isArtnetBroadcast(address);
    if (!home && !isGone && !isForMany) return undefined;
    return {
      error: this.missing(isGone ? `${interfaceName(id)} is not connected` : `send ENETDOWN ${address}`),
      mayArrive: !isForMany || (!home && !isGone),
    };
  }

  /** To be called when something may have changed. */
  lookSoon(): void {
    this.lookAt = Math.min(this.lookAt, this.clock.now() + LOOK_AGAIN);
  }

  /** Names the interfaces that light for everybody left by until they were gone. */
  private lost(closed: readonly string[], goesOn: boolean): NoNetworkError | undefined {
    const gone = [...this.used.values()].filter(
      (entry) => !isClosedInterface(entry, closed) && !findInterface(entry.id, this.present),
    );
    if (gone.length === 0) return undefined;
    this.lookSoon();
    const names = gone.map(({ displayName }) => displayName).join(' and ');
    const ids = gone.map(({ id }) => id);
    return new NoNetworkError(`${names} ${gone.length > 1 ? 'are' : 'is'} not connected`, ids, goesOn);
  }

  /** Whether what is for everybody stays here. The interface keeps its address then, but is no longer listed. */
  private isCableOut(): boolean {
    return this.addressForAll !== '' && this.addressForAll !== '0.0.0.0' && !this.systemsChoice();
  }

  /** The way to an address, if that is closed and no open interface is in the same network. */
  private closedWay(address: string, way: NetworkInterface | undefined, closed: readonly string[]) {
    if (!way || !isClosedInterface(way, closed)) return undefined;
    const open = this.present.filter((entry) => !isClosedInterface(entry, closed));
    return findNetwork(address, open) ? undefined : way;
  }

  private systemsChoice(): NetworkInterface | undefined {
    return this.present.find(({ address }) => address === this.addressForAll);
  }

  private homeOf(address: string): NetworkInterface | undefined {
    let home = this.homes.get(address);
    if (!home && !this.homes.has(address)) {
      home = findNetwork(address, this.present) ?? this.homesBefore.get(address);
      this.homes.set(address, home);
    }
    return home;
  }

  private missing(message: string): NoNetworkError {
    this.lookSoon();
    return new NoNetworkError(message);
  }
}

function switchedOff(interfaces: readonly NetworkInterface[], otherWay = ''): NoNetworkError {
  const names = interfaces.map(({ displayName }) => displayName).join(' or ');
  return new NoNetworkError(`Switch on "Output" for ${names}${otherWay}`);
}

const isChosen = (id: string | undefined): id is string => id?.includes(':') === true;
