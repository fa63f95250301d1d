import { withFields } from '../core/identity';
import { freeName } from '../core/text';
import type { Attribute, Personality } from '../records/fixture-types';
import { geometryScopedKey, hyphenated } from './attribute-names';
import { gdtfImporterVersion } from './fixture-types';
import { cellGeometryNames, lastNamePart, normaliseGeometryName } from './geometries';
import { sortAttributesByChannel } from './scopes';

const firstVersionWithScopedKeys = 16;

/** Early imports gave several attributes one key, and made cells of parts that aren't any. */
export function migrateLegacyGdtfImport(personality: Personality): Personality {
  const { segments, importReport, metadata } = personality;
  if (personality.sourceType !== 'gdtf' || !segments?.length) return personality;
  if (Number(importReport?.importerVersion ?? 0) >= firstVersionWithScopedKeys) return personality;

  const takenKeys = new Set<string>();
  const attributes = personality.attributes.map((attribute) => withOwnKey(attribute, takenKeys));
  const cells = segments.map((segment) => ({
    ...segment,
    attributes: segment.attributes.map((attribute) => withOwnKey(attribute, takenKeys)),
  }));
  const cellAttributes = cells.flatMap((cell) => cell.attributes);
  const cellNames = cellGeometryNames(metadata?.gdtfGeometries);
  const isOutsideCells = ({ gdtf }: Attribute) =>
    Boolean(gdtf?.geometry) && !cellNames.has(lastNamePart(normaliseGeometryName(gdtf?.geometry)));
  if (cellNames.size === 0 || !cellAttributes.some(isOutsideCells))
    return { ...personality, attributes, segments: cells };

  const { segments: _, ...flat } = personality;
  return {
    ...flat,
    attributes: [...attributes, ...cellAttributes],
    ...(importReport && { importReport: { ...importReport, importerVersion: gdtfImporterVersion } }),
  };
}

/** Colours may repeat from cell to cell; any other key is given once. */
function withOwnKey(attribute: Attribute, takenKeys: Set<string>): Attribute {
  const geometry = attribute.gdtf?.geometry;
  if (attribute.group === 'colour') return attribute;
  const key =
    geometry && takenKeys.has(attribute.key) ? geometryScopedKey(geometry, attribute, takenKeys) : attribute.key;
  takenKeys.add(key);
  return withFields(attribute, { key });
}

/** Gives every attribute of a scope (the whole fixture or one cell) a key of its own; the first to have one keeps it. */
export function dedupeAttributeKeys(attributes: readonly Attribute[], scopes: readonly string[]): Attribute[] {
  const taken = new Map<string, Set<string>>();
  const deduped = [...attributes];
  for (const { attribute, index } of sortAttributesByChannel(attributes)) {
    const scope = scopes[index] ?? 'root';
    const keys = taken.get(scope) ?? new Set();
    taken.set(scope, keys);
    const { attributeName, originalName, functionName } = attribute.gdtf ?? {};
    const name = attributeName || originalName || functionName || attribute.name || attribute.key;
    const key = keys.has(attribute.key) ? freeName(`gdtf-${hyphenated(name)}`, keys, '-') : attribute.key;
    keys.add(key);
    deduped[index] = withFields(attribute, { key });
  }
  return deduped;
}
