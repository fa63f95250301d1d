import { groupBy } from '../core/maps';
import type { Fixture } from '../records/patch';
import type { MvrScene, SceneObject } from '../records/scene';

// How the scene is listed: by layer, and there by class. Ids that the scene doesn't define count like none.

interface ClassGroup {
  /** Absent for what has no class. */
  id?: string;
  name: string;
  objects: SceneObject[];
  fixtures: Fixture[];
}

export interface LayerGroup {
  /** Absent for the default layer. */
  id?: string;
  name: string;
  classes: ClassGroup[];
}

export function buildLayerClassTree(
  objects: readonly SceneObject[],
  layers: MvrScene['layers'] = [],
  classes: MvrScene['classes'] = [],
  fixtures: readonly Fixture[] = [],
): LayerGroup[] {
  const known = { layers: new Set(layers.map(({ id }) => id)), classes: new Set(classes.map(({ id }) => id)) };
  const sort = <T extends Pick<SceneObject, 'layerId' | 'classId'>>(items: readonly T[]) => {
    const byLayer = groupBy(items, ({ layerId }) => (layerId && known.layers.has(layerId) ? layerId : undefined));
    return new Map(
      [...byLayer].map(([layerId, own]) => [
        layerId,
        groupBy(own, ({ classId }) => (classId && known.classes.has(classId) ? classId : undefined)),
      ]),
    );
  };
  const [sortedObjects, sortedFixtures] = [sort(objects), sort(fixtures)];
  return [{ id: undefined, name: 'Default layer' }, ...layers]
    .map(({ id, name }) => ({
      id,
      name,
      classes: [{ id: undefined, name: 'No class' }, ...classes]
        .map((entry) => ({
          id: entry.id,
          name: entry.name,
          objects: sortedObjects.get(id)?.get(entry.id) ?? [],
          fixtures: sortedFixtures.get(id)?.get(entry.id) ?? [],
        }))
        .filter((group) => group.objects.length + group.fixtures.length > 0),
    }))
    .filter((layer) => layer.id !== undefined || layer.classes.length > 0 || layers.length === 0);
}

/** How many of the others each object is grouped under, one under the other. */
export function sceneObjectDepths(objects: readonly SceneObject[]): Map<string, number> {
  const parents = new Map(objects.map(({ id, parentId }) => [id, parentId]));
  return new Map(
    objects.map(({ id }) => {
      const seen = new Set([id]);
      let parent = parents.get(id);
      while (parent !== undefined && parents.has(parent) && !seen.has(parent)) {
        seen.add(parent);
        parent = parents.get(parent);
      }
      return [id, seen.size - 1];
    }),
  );
}
