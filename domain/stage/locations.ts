import { createId } from '../core/ids';
import { clampInteger, clampNumber, isFiniteNumber } from '../core/numbers';
import { asObject, finiteOr } from '../core/read';
import { optionalTrimmedText, trimmedText } from '../core/text';
import type { PatchLayoutType, PatchLocation } from '../records/patch';
import type { Show } from '../records/show';
import { clampDegrees } from './placement';

export const patchLocationLayouts: readonly { id: PatchLayoutType; label: string }[] = [
  { id: 'straight-truss', label: 'Straight truss' },
  { id: 'curve-up', label: 'Curve up' },
  { id: 'curve-down', label: 'Curve down' },
  { id: 'circle-truss', label: 'Circle truss' },
  { id: 'vertical-boom', label: 'Vertical boom / tower' },
  { id: 'upstage-floor', label: 'Upstage floor' },
  { id: 'downstage-floor', label: 'Downstage floor' },
];

export const defaultLocationLength = 10;
/** Metres. A show keeps no others. */
export const locationLengths = { min: 0.1, max: 100 };

export function isPatchLocationLayoutType(value: unknown): value is PatchLayoutType {
  return patchLocationLayouts.some((layout) => layout.id === value);
}

function normalisePatchLocationLayout(value: unknown): PatchLayoutType {
  if (value === 'curved-truss') return 'curve-down';
  return isPatchLocationLayoutType(value) ? value : 'straight-truss';
}

export function createPatchLocation(number = 1): PatchLocation {
  return {
    id: createId('patch-location'),
    name: `Truss ${number}`,
    layoutType: 'straight-truss',
    lengthMeters: defaultLocationLength,
    order: number,
  };
}

/** The locations of a loaded show in their order, each one whole and with an id of its own. */
export function normalisePatchLocations(value: unknown): PatchLocation[] {
  if (!Array.isArray(value) || value.length === 0) return [createPatchLocation()];
  const usedIds = new Set<string>();
  const locations = value.map((entry, index): PatchLocation => {
    const stored = asObject(entry);
    let id = trimmedText(stored.id) ? String(stored.id) : createId('patch-location');
    while (usedIds.has(id)) id = createId('patch-location');
    usedIds.add(id);
    return {
      ...stored,
      id,
      name: trimmedText(stored.name) || `Location ${index + 1}`,
      layoutType: normalisePatchLocationLayout(stored.layoutType),
      lengthMeters: isFiniteNumber(stored.lengthMeters)
        ? clampNumber(stored.lengthMeters, locationLengths.min, locationLengths.max)
        : defaultLocationLength,
      order: clampInteger(stored.order, index + 1),
      sceneObjectId: optionalTrimmedText(stored.sceneObjectId),
      visualiserX: finiteOr(stored.visualiserX, undefined),
      visualiserY: finiteOr(stored.visualiserY, undefined),
      visualiserRotation: isFiniteNumber(stored.visualiserRotation)
        ? clampDegrees(stored.visualiserRotation)
        : undefined,
      stageTurn: finiteOr(stored.stageTurn, undefined),
      slots: Array.isArray(stored.slots) ? stored.slots.map(String) : undefined,
    };
  });
  return locations.sort(byOrder);
}

export function sortedPatchLocations(show: Pick<Show, 'patchLocations'>): PatchLocation[] {
  return [...show.patchLocations].sort(byOrder);
}

function byOrder(a: PatchLocation, b: PatchLocation): number {
  return a.order - b.order || a.name.localeCompare(b.name);
}
