/*
 * Puts failed sends into words for the operator: one function rewrites a single error message, the
 * other tells which universes have lost all their routes. Patterns are tried from top to bottom
 * and the first match wins, so the narrow one for multicast addresses has to stand before the
 * general one. The second function passes messages on as it gets them, so they have to be
 * explained beforehand.
 */
import type { RoutesByUniverse } from '../records/output';
import { type DmxSendError, isPartlySent } from './frame-message';

// The system's own words, and what they mean at a console.
const reasons: readonly [RegExp, (place: string) => string][] = [
  // The addresses of everybody say nothing to anybody.
  [/^send (?:ENETUNREACH|ENETDOWN) ((?:22[4-9]|2[3-5]\d)\..+)$/, () => 'No network. Is the cable in?'],
  [/^send (?:ENETUNREACH|ENETDOWN) (.+?)(?::\d+)?$/, (address) => `No network leads to ${address}. Is the cable in?`],
  [/^send (?:EHOSTUNREACH|EHOSTDOWN) (.+?)(?::\d+)?$/, (address) => `${address} can't be reached`],
  [
    /^send EACCES (.+?)(?::\d+)?$/,
    (address) => `${address} is for everybody in its network: switch on Broadcast for this route`,
  ],
  [/^send EPERM (.+?)(?::\d+)?$/, (address) => `A firewall keeps the light from ${address}`],
  [/No such file or directory, cannot open (.+)$/, (port) => `${port} is not plugged in`],
  [/^Opening (.+): File not found$/, (port) => `${port} is not plugged in`],
  [/Permission denied, cannot open (.+)$/, (port) => `This computer doesn't let you use ${port}`],
];

export function explainSendError(message: string): string {
  for (const [pattern, explain] of reasons) {
    const place = pattern.exec(message)?.[1];
    if (place) return explain(place);
  }
  return message.replace(/^Error: /, '');
}

/** Which universes no route carries any more, and why the first one; nothing while each has a route that works. */
export function explainDarkUniverses(errors: readonly DmxSendError[], routes: RoutesByUniverse): string {
  // An error that counts as partly sent doesn't make its route dark. Of two errors for one route,
  // the later message stays.
  const causes = new Map(errors.flatMap((error) => (isPartlySent(error) ? [] : [[error.routeId, error.message]])));
  const used = Object.entries(routes).flatMap(([universe, list]) => {
    const enabled = list.filter((route) => route.enabled);
    const isDark = enabled.every(({ id }) => causes.has(id));
    // `every` is true of an empty list, so the length check keeps universes without an enabled
    // route out of both counts.
    return enabled.length > 0 ? { universe: Number(universe), isDark, cause: causes.get(enabled[0]?.id) } : [];
  });
  const dark = used.filter(({ isDark }) => isDark);
  if (dark.length === 0) return '';
  const numbers = dark.map(({ universe }) => universe);
  return `${dark.length === used.length ? 'Nothing is sent' : notSent(numbers)}: ${dark[0]?.cause}`;
}

/** "Universes 1–3, 7 aren't sent". */
function notSent(universes: readonly number[]): string {
  if (universes.length === 1) return `Universe ${universes[0]} isn't sent`;
  // Needs ascending numbers, which the integer keys of the routes give. 1, 2, 3, 7 has the starts
  // 1, 7 and the ends 3, 7, so both lists pair up by place.
  const starts = universes.filter((universe, place) => universes[place - 1] !== universe - 1);
  const ends = universes.filter((universe, place) => universes[place + 1] !== universe + 1);
  const rows = starts.map((start, place) => (start === ends[place] ? start : `${start}–${ends[place]}`));
  return rows.length > 8 ? `${universes.length} universes aren't sent` : `Universes ${rows.join(', ')} aren't sent`;
}
