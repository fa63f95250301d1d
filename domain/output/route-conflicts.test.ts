import { expect, it } from 'vitest';
import type { OutputRoute } from '../records/output';
import { findRouteConflicts } from './route-conflicts';
import { createDefaultUniverses } from './universes';

const everybody = createDefaultUniverses()[0]?.outputRoutes[0] as OutputRoute;
const node = { ...everybody, targetHost: '10.0.0.5', broadcast: false };
const group: OutputRoute = { ...everybody, protocol: 'sacn', targetHost: undefined, broadcast: false, multicast: true };

it.each<[string, OutputRoute, OutputRoute, string | undefined]>([
  ['the same node', node, node, 'Universes 1 and 2 both go to Art-Net universe 0 of 10.0.0.5'],
  ['everybody and a node', everybody, node, 'Universes 1 and 2 both go to Art-Net universe 0 of 10.0.0.5'],
  ['one multicast group', group, group, 'Universes 1 and 2 both go to sACN universe 0'],
  [
    'a group that is named as everybody',
    group,
    { ...everybody, protocol: 'sacn' },
    'Universes 1 and 2 both go to sACN universe 0',
  ],
  ['other universes of a node', node, { ...node, universe: 1 }, undefined],
  ['other nodes', node, { ...node, targetHost: '10.0.0.6' }, undefined],
  ['other protocols', everybody, group, undefined],
  ['other networks', { ...everybody, networkInterface: 'eth0' }, { ...everybody, networkInterface: 'eth1' }, undefined],
])('two universes on %s', (_, first, second, message) => {
  expect(findRouteConflicts({ 1: [first], 2: [second] })[0]?.message).toBe(message);
  expect(findRouteConflicts({ 1: [first, second] })).toEqual([]);
});
