import { randomUUID } from 'node:crypto';
import { hostname } from 'node:os';
import { explain, replaceFile } from '../files';
import { loadJsonConfig } from '../settings/json-config';
import { listNetworkInterfaces } from './network-interfaces';

/** What tells this computer from one that its settings, or its whole disk, were copied to. */
export interface Computer {
  name: string;
  /** The hardware addresses of its network adapters, as far as these are switched on. */
  adapters: string[];
}

interface StoredSource extends Computer {
  id: string;
}

function thisComputer(): Computer {
  const addresses = listNetworkInterfaces().flatMap(({ active, macAddress }) => (active ? macAddress : []));
  return { name: hostname().split('.', 1)[0] ?? '', adapters: [...new Set(addresses.filter(isFromMaker))] };
}

/** Virtual adapters have made-up addresses, which other computers use too, and some wireless ones change theirs. */
function isFromMaker(address: string): boolean {
  return address !== '00:00:00:00:00:00' && (Number.parseInt(address.slice(0, 2), 16) & 2) === 0;
}

/**
 * The id by which sACN receivers know this installation, made once and kept: 32 hexadecimal digits. Two desks with the same
 * one would be a single source to them, whose light jumps. So a copy of the settings on another computer gets a new one.
 */
export async function loadSourceId(file: string, computer = thisComputer()): Promise<string> {
  const { id, name, adapters } = loadJsonConfig<Partial<Record<keyof StoredSource, unknown>>>(file, {});
  const known = Array.isArray(adapters) ? adapters.map(String) : [];
  const isFound = known.some((address) => computer.adapters.includes(address));
  const isHere = name === computer.name && (isFound || known.length === 0 || computer.adapters.length === 0);
  const isKept = isHere && typeof id === 'string' && /^[0-9a-f]{32}$/.test(id);

  const source: StoredSource = {
    id: isKept ? id : randomUUID().replaceAll('-', ''),
    name: computer.name,
    adapters: [...new Set([...(isKept ? known : []), ...computer.adapters])],
  };
  if (!isKept || source.adapters.length > known.length) {
    await replaceFile(file, JSON.stringify(source)).catch((error) =>
      console.warn('The id of this sACN source could not be kept:', explain(error)),
    );
  }
  return source.id;
}
