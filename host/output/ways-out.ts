import { findNetwork } from '../../domain/output/networks';
import { defaultWays, findInterface, interfaceName, isClosedInterface } from '../../domain/output/routes';
import { isArtnetBroadcast } from '../../domain/output/universes';
import type { NetworkInterface, OutputRoute } from '../../domain/records/output';
import type { Clock } from '../clock';
import type { listNetworkInterfaces } from './network-interfaces';

const LOOK_EVERY = 1000;
/** While something is missing: light goes on as soon as its cable is back. */
const LOOK_AGAIN = 200;

/** Packets that stay on this computer, or get lost because the network of their destination is gone. */
export class NoNetworkError extends Error {}

type Way = Pick<OutputRoute, 'networkInterface' | 'closedInterfaces'>;

interface Obstacle {
  error: NoNetworkError;
  /** Another way may lead there, as it does to any address behind a router. */
  mayArrive: boolean;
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
    const remember = (address: string) => {
      this.addressForAll = address;
    };
    this.findOwnAddress().then(remember, () => remember(''));
  }

  /**
   * The system sends what is for everybody to the network that leads to the internet, and the lamps hang on another one.
   * Nothing where the operator leaves the choice to the system. Light for a network that is gone must not leave through
   * another one, and none through an interface that is switched off.
   */
  ownAddresses({ networkInterface: chosen, closedInterfaces: closed }: Way): string[] | undefined {
    if (isChosen(chosen)) {
      const found = findInterface(chosen, this.present);
      if (!found) throw this.missing(`${interfaceName(chosen)} is not connected`);
      return [found.address];
    }
    if (!closed || this.isCableOut()) return undefined;
    const ways = defaultWays(this.present, this.systemsChoice(), closed);
    const active = this.present.filter((entry) => entry.active);
    if (ways.length === 0 && active.length > 0) throw switchedOff(active, ', or connect another network');
    return ways.length > 0 ? ways.map(({ address }) => address) : undefined;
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

  /** Whether what is for everybody stays here. The interface keeps its address then, but is no longer listed. */
  isCableOut(): boolean {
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
    this.lookAt = Math.min(this.lookAt, this.clock.now() + LOOK_AGAIN);
    return new NoNetworkError(message);
  }
}

function switchedOff(interfaces: readonly NetworkInterface[], otherWay = ''): NoNetworkError {
  const names = interfaces.map(({ displayName }) => displayName).join(' or ');
  return new NoNetworkError(`Switch on "Output" for ${names}${otherWay}`);
}

const isChosen = (id: string | undefined): id is string => id?.includes(':') === true;
