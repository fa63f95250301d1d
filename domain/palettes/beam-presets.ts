import type { Attribute } from '../records/fixture-types';
import { type BeamDevice, beamValue } from '../visualiser/beam-ends';
import { lampChannel } from '../visualiser/lamp-functions';

// Zoom, iris, focus and frost as their names promise.

/** With the words of all its names. */
type NamedAttribute = Attribute & { text: string };

const beams: readonly { device: BeamDevice; names: readonly string[] }[] = [
  { device: 'zoom', names: ['Zoom Narrow', 'Zoom Medium', 'Zoom Wide'] },
  { device: 'iris', names: ['Iris Narrow', 'Iris Medium', 'Iris Wide'] },
  { device: 'focus', names: ['Focus Near', 'Focus Mid', 'Focus Far'] },
  { device: 'frost', names: ['No Frost', 'Light Frost', 'Heavy Frost'] },
];

export function beamPresets(attribute: NamedAttribute): { name: string; attribute: string; value: number }[] {
  const beam = beams.find(({ device }) => isDevice(attribute, device));
  if (!beam) return [];
  const { device, names } = beam;
  return names.map((name, step) => ({ name, attribute: attribute.key, value: beamValue(device, attribute, step / 2) }));
}

/** How fast a zoom moves, or what an autofocus aims at, has its word in the name as well. */
function isDevice(attribute: NamedAttribute, device: string): boolean {
  const { text, gdtf } = attribute;
  if (!new RegExp(`\\b${device}\\d*\\b`).test(text)) return false;
  const { functions } = lampChannel(attribute, [attribute]);
  return gdtf?.attributeName
    ? functions.some(({ role }) => role?.device === device) && !text.includes('autofocus')
    : !/\b(time|speed)\b/.test(text);
}
