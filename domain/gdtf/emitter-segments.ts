import type { Attribute, Segment } from '../fixtures/records';
import { attributeKeyFromName, geometryScopedKey, normalisedWords, spacedGdtfName } from './attribute-names';
import { cellGeometryNames, lastNamePart, normaliseGeometryName } from './geometries';
import type { GdtfGeometry } from './records';

const geometryOf = (attribute: Attribute) => normaliseGeometryName(attribute.gdtf?.geometry);

/** What the file calls the attribute. */
const gdtfNameOf = ({ gdtf, name }: Attribute) => gdtf?.attributeName || gdtf?.originalName || name;

const isLight = (attribute: Attribute) =>
  attribute.group === 'colour' ||
  (attribute.group === 'intensity' && /^dimmer( \d+)?$/.test(normalisedWords(gdtfNameOf(attribute))));

/** Makes cells of the parts that shine by themselves. Nothing comes back for a fixture that has fewer than two. */
export function splitEmitterSegments(
  attributes: readonly Attribute[],
  geometries: readonly GdtfGeometry[],
): { attributes: Attribute[]; segments: Segment[] } | undefined {
  const cellNames = cellGeometryNames(geometries);
  const byGeometry = new Map<string, { geometry: string; attributes: Attribute[] }>();
  for (const attribute of attributes) {
    const name = geometryOf(attribute);
    if (!name || (cellNames.size > 0 && !cellNames.has(lastNamePart(name)))) continue;
    const cell = byGeometry.get(name) ?? { geometry: '', attributes: [] };
    cell.geometry = attribute.gdtf?.geometry?.trim() ?? '';
    cell.attributes.push(attribute);
    byGeometry.set(name, cell);
  }
  const cells = [...byGeometry].filter(([, cell]) => cell.attributes.some(isLight));
  if (cells.length < 2) return undefined;

  const inCells = new Set(cells.map(([name]) => name));
  const shared = attributes.filter((attribute) => !inCells.has(geometryOf(attribute)));
  // A dimmer for all cells keeps its key, or nobody could reach it past that of the first cell.
  const takenKeys = new Set(shared.map(({ key }) => key));
  const takenNames = new Set(shared.map((attribute) => plainNameOf(attribute).toLowerCase()));
  const segments = cells.map(([, cell], index): Segment => {
    const geometryName = spacedGdtfName(cell.geometry);
    return {
      id: `emitter-${index + 1}`,
      name: /pixel|cell|element|emitter|led/i.test(geometryName) ? geometryName : `Emitter ${index + 1}`,
      attributes: cell.attributes.map((attribute) => nameWithinCell(attribute, cell.geometry, takenKeys, takenNames)),
    };
  });
  return { attributes: shared, segments };
}

const plainNameOf = ({ gdtf, name }: Attribute) => spacedGdtfName(gdtf?.attributeName ?? '') || name;

const noKeys: ReadonlySet<string> = new Set();

/** Colours have the same keys in every cell; of anything else the first part alone has the plain key and name. */
function nameWithinCell(
  attribute: Attribute,
  geometry: string,
  takenKeys: Set<string>,
  takenNames: Set<string>,
): Attribute {
  const { attributeName, originalName, functionName } = attribute.gdtf ?? {};
  const words = [attributeName, originalName, functionName, attribute.name].filter(Boolean).join(' ');
  const plainKey = attributeKeyFromName(words, noKeys);
  const plainName = plainNameOf(attribute);
  if (attribute.group === 'colour') return { ...attribute, key: plainKey, name: plainName };

  const key = takenKeys.has(plainKey) ? geometryScopedKey(geometry, attribute, takenKeys) : plainKey;
  takenKeys.add(key);
  const isTaken = takenNames.has(plainName.toLowerCase());
  takenNames.add(plainName.toLowerCase());
  return { ...attribute, key, name: isTaken ? `${plainName} · ${spacedGdtfName(geometry)}` : plainName };
}
