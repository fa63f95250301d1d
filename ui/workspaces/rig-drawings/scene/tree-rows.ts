/*
 * Flattens layers, their classes and the objects and fixtures within into one ordered list of
 * rows. A layer or class whose key is in the closed set still gives its own row, but nothing below
 * it. The same keys identify the rows and are looked up in that set, so whoever folds a group must
 * store the key exactly as it is built here.
 */
import type { Fixture, PatchLocation } from '../../../../domain/records/patch';
import type { SceneObject } from '../../../../domain/records/scene';
import { byId } from '../../../../domain/show/show-index';
import { type LayerGroup, sceneObjectDepths } from '../../../../domain/stage/tree';

/**
 * The count takes in fixtures, while the objects list leaves them out. A layer with 3 objects and
 * 2 fixtures has a count of 5 and a list of 3.
 */
interface GroupRow {
  kind: 'layer' | 'class';
  key: string;
  name: string;
  isOpen: boolean;
  count: number;
  objects: SceneObject[];
}

export type TreeRow =
  | GroupRow
  | { kind: 'object'; key: string; object: SceneObject; depth: number; location: string | undefined }
  | { kind: 'fixture'; key: string; fixture: Fixture }
  | { kind: 'note'; key: string; text: string };

/** What the list shows, row by row, without what is in closed groups. */
export function treeRows(
  layers: readonly LayerGroup[],
  closed: ReadonlySet<string>,
  locations: readonly PatchLocation[],
): TreeRow[] {
  const rows: TreeRow[] = [];
  // The pieces of a truss mostly have one name.
  const locationOf = ({ name, locationId = '' }: SceneObject) => {
    // An object without a location, or with one that is no longer listed, gets undefined.
    const location = byId(locations).get(locationId)?.name;
    return location === name ? undefined : location;
  };
  for (const layer of layers) {
    const layerKey = `layer ${layer.id ?? ''}`;
    // Gathered before the check for closed, so a folded layer still carries its objects and full
    // count.
    const objects = layer.classes.flatMap((group) => group.objects);
    const fixtureCount = layer.classes.reduce((sum, group) => sum + group.fixtures.length, 0);
    rows.push({
      ...{ kind: 'layer', key: layerKey, name: layer.name || 'Untitled layer', isOpen: !closed.has(layerKey) },
      ...{ count: objects.length + fixtureCount, objects },
    });
    if (closed.has(layerKey)) continue;
    if (layer.classes.length === 0) {
      rows.push({ kind: 'note', key: `${layerKey} empty`, text: 'No objects in this layer.' });
    }
    for (const group of layer.classes) {
      // Holds the layer's key too, because one class can occur under several layers and each
      // occurrence folds by itself.
      const key = `${layerKey} class ${group.id ?? ''}`;
      const count = group.objects.length + group.fixtures.length;
      const name = group.name || 'Untitled class';
      rows.push({ kind: 'class', key, name, isOpen: !closed.has(key), count, objects: group.objects });
      if (closed.has(key)) continue;
      // Worked out within this class's objects alone; one that gets no depth is put at 0.
      const depths = sceneObjectDepths(group.objects);
      for (const object of group.objects) {
        const [depth, location] = [depths.get(object.id) ?? 0, locationOf(object)];
        rows.push({ kind: 'object', key: `object ${object.id}`, object, depth, location });
      }
      for (const fixture of group.fixtures) rows.push({ kind: 'fixture', key: `fixture ${fixture.id}`, fixture });
    }
  }
  return rows;
}
