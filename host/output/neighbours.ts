import { readFile } from 'node:fs/promises';
import type { Clock } from '../clock';

const READ_EVERY = 2000;

/** Answers the table in which Linux keeps the nodes of its own networks, one a line; rejects on other systems. */
export type ReadNeighbours = () => Promise<string>;

export const readNeighbours: ReadNeighbours = () => readFile('/proc/net/arp', 'utf8');

/**
 * Linux takes packets for a node that is switched off and says nothing. But it notes that nobody answered when it looked
 * for the node.
 */
export class Neighbours {
  private silent = new Set<string>();
  private unanswered = new Set<string>();
  private nextRead = 0;

  constructor(
    private readonly read: ReadNeighbours,
    private readonly clock: Clock,
  ) {}

  isSilent(address: string): boolean {
    if (this.clock.now() >= this.nextRead) {
      this.nextRead = this.clock.now() + READ_EVERY;
      void this.refresh();
    }
    return this.silent.has(address);
  }

  private async refresh(): Promise<void> {
    const table = await this.read().catch(() => '');
    const lines = table.split('\n').map((line) => line.split(/\s+/));
    const unanswered = lines.filter(([, , flags]) => flags === '0x0').map(([address = '']) => address);
    // One that was looked for just now has had no time to answer.
    this.silent = new Set(unanswered.filter((address) => this.unanswered.has(address)));
    this.unanswered = new Set(unanswered);
  }
}
