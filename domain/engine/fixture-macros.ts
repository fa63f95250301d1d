import { fixtureBreakAddress } from '../fixtures/break-address';
import type { ChannelSource } from '../records/light';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { showIndex } from '../show/show-index';

/** One raw byte of a running fixture macro. */
export interface MacroChannel {
  fixtureId: string;
  universe: number;
  /** 1..512. */
  address: number;
  name: string;
  value: number;
}

export function fixtureMacroChannels(show: Show, programmer: Programmer): MacroChannel[] {
  const { fixturesById } = showIndex(show);
  return Object.entries(programmer.fixtureMacroDmx ?? {}).flatMap(([fixtureId, { name, values }]) => {
    const fixture = fixturesById.get(fixtureId);
    if (!fixture) return [];
    return values.flatMap(({ break: dmxBreak, offset, value }) => {
      const start = fixtureBreakAddress(fixture, dmxBreak);
      const address = start ? start.address + offset - 1 : 0;
      return start && address >= 1 && address <= 512
        ? [{ fixtureId, universe: start.universe, address, name, value }]
        : [];
    });
  });
}

export function macroSource({ fixtureId, name, value }: MacroChannel): ChannelSource {
  return { fixtureId, attribute: 'fixture-macro', source: `Fixture macro: ${name}`, value: (value / 255) * 100 };
}
