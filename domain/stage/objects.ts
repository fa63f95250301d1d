/*
 * Lists the kinds of scene object with their labels, and turns the stored objects of a show into
 * complete ones. normaliseSceneObjects drops what is no record and hands the rest to
 * normaliseSceneObject, which replaces each field it knows with a checked value or a default. The
 * small guards at the end decide whether stored geometry is kept whole or left out.
 */
import { isRecord } from '../core/maps';
import { identityMatrix, isMatrix } from '../core/matrix';
import { clampNumber, isFiniteNumber, positive } from '../core/numbers';
import { oneOf, optionalText, textOr } from '../core/read';
import { capitalise } from '../core/text';
import type { AssetBounds, Dimensions, SceneObject, SceneObjectKind, Vector3 } from '../records/scene';

/** In the order in which drawings and editors list them. */
export const sceneObjectKinds: readonly SceneObjectKind[] = [
  'stage',
  'floor',
  'truss',
  'pipe',
  'scenery',
  'venue',
  'wall',
  'drape',
  'leg',
  'border',
  'tab',
  'cyc',
  'screen',
  'led-wall',
  'ground-support',
  'door',
  'window',
  'stairs',
  'platform',
  'audience',
  'dance-floor',
  'pit',
  'barrier',
  'custom',
];

/** "ground-support" reads "Ground support". */
export function sceneObjectKindLabel(kind: SceneObjectKind): string {
  // Capitalising alone would not give 'LED'. A string pattern replaces just the first hyphen,
  // which is enough while no kind has two.
  return kind === 'led-wall' ? 'LED wall' : capitalise(kind).replace('-', ' ');
}

const sources = ['mvr', 'glb', 'gltf', '3ds', 'proxy'] as const;
export const assetFormats = ['glb', 'gltf', '3ds'] as const;
const textFields = [
  'placeholderName',
  'planName',
  'sourceFile',
  'warning',
  'parentId',
  'layerId',
  'classId',
  'locationId',
  'notes',
  'colour',
  'material',
  'mvrTag',
  'mvrUuid',
  'preservedXml',
] as const;

/** The stage elements of a loaded show, each one whole. Entries that are no records are dropped. */
export function normaliseSceneObjects(value: unknown): SceneObject[] {
  // Numbering for default ids and names starts after the filter: in [null, {}] the second entry
  // becomes 'show-object-1'.
  return Array.isArray(value) ? value.filter(isRecord).map(normaliseSceneObject) : [];
}

function normaliseSceneObject(stored: Record<string, unknown>, index: number): SceneObject {
  const texts = Object.fromEntries(textFields.map((field) => [field, optionalText(stored[field])]));
  const assetDataUrl = optionalText(stored.assetDataUrl);
  // The order matters: stored comes first so that fields unknown here survive, and the checked
  // values then overwrite theirs, even with undefined. Visibility is lost only by an explicit
  // false, so a missing flag means visible, whereas a missing lock means unlocked.
  return {
    ...stored,
    ...texts,
    id: textOr(stored.id, `show-object-${index + 1}`),
    name: textOr(stored.name, `Show object ${index + 1}`),
    kind: oneOf(sceneObjectKinds, stored.kind, 'scenery'),
    plannedKind: oneOf(sceneObjectKinds, stored.plannedKind, undefined),
    source: oneOf(sources, stored.source, 'proxy'),
    matrix: isMatrix(stored.matrix) ? stored.matrix : identityMatrix(),
    assetFormat: oneOf(assetFormats, stored.assetFormat, undefined),
    assetDataUrl: assetDataUrl?.startsWith('data:') ? assetDataUrl : undefined,
    assetBounds: hasVolume(stored.assetBounds) ? stored.assetBounds : undefined,
    dimensions: isDimensions(stored.dimensions) ? stored.dimensions : undefined,
    visible: stored.visible !== false,
    locked: Boolean(stored.locked),
    drawingVisible: stored.drawingVisible !== false,
    transparency: clampNumber(stored.transparency, 0, 1),
    wireframe: Boolean(stored.wireframe),
    properties: isRecord(stored.properties) ? { ...stored.properties } : undefined,
  };
}

/** What somebody has called it: nothing, perhaps. */
export const givenName = ({ name, placeholderName, planName = '' }: SceneObject): string =>
  name === placeholderName ? planName : name;

/** Whether somebody has chosen what it is. Things from before imports noted it were taken for scenery, or rightly. */
export const hasChosenKind = ({ kind, plannedKind = 'scenery' }: SceneObject): boolean => kind !== plannedKind;

export function isVector(value: unknown): value is Vector3 {
  return isRecord(value) && isFiniteNumber(value.x) && isFiniteNumber(value.y) && isFiniteNumber(value.z);
}

function hasVolume(value: unknown): value is AssetBounds {
  // Both corners must be proven vectors before their coordinates are compared. The comparison is
  // strict on each axis, so a flat box from (0, 0, 0) to (1, 0, 1) is refused, and so is one with
  // its corners swapped.
  if (!isRecord(value) || !isVector(value.min) || !isVector(value.max)) return false;
  return value.max.x > value.min.x && value.max.y > value.min.y && value.max.z > value.min.z;
}

function isDimensions(value: unknown): value is Dimensions {
  return isRecord(value) && [value.width, value.height, value.depth].every(positive);
}
