import { lookup } from 'node:dns/promises';
import { isIPv4 } from 'node:net';
import type { Clock } from '../clock';

const ASK_AGAIN_AFTER = 30_000;

/** Answers the IPv4 address of a name. */
export type FindAddress = (name: string) => Promise<string>;

export const findAddress: FindAddress = async (name) => (await lookup(name, { family: 4 })).address;

/**
 * The addresses of targets that were given as names. Without a name server a look-up hangs for seconds, so it runs in the
 * background, and one at a time: the system has few threads for them, and files are read and written by the same ones.
 */
export class TargetNames {
  private readonly names = new Map<string, { address?: string; problem: string; askAgainAt: number }>();
  private lookups: Promise<void> = Promise.resolve();

  constructor(
    private readonly find: FindAddress,
    private readonly clock: Clock,
  ) {}

  /** Throws as long as the name has no address. */
  address(target: string): string {
    if (isIPv4(target)) return target;
    const known = this.names.get(target) ?? { problem: `Looking for "${target}" on the network`, askAgainAt: 0 };
    if (known.address) return known.address;
    if (this.clock.now() >= known.askAgainAt) {
      known.askAgainAt = Number.POSITIVE_INFINITY;
      this.names.set(target, known);
      this.lookups = this.lookups.then(async () => {
        try {
          known.address = await this.find(target);
        } catch {
          known.problem = `Nothing on the network is named "${target}"`;
          known.askAgainAt = this.clock.now() + ASK_AGAIN_AFTER;
        }
      });
    }
    throw new Error(known.problem);
  }
}
