import { useCallback, useRef } from 'react';
import { useApp } from '../../../app/context';
import {
  selectFixturesInVisualiser,
  selectSceneObject,
  selectSceneObjects,
} from '../../../commands/visualiser/selection';
import type { TreeRow } from './tree-rows';

/** For where they are only listed. */
export const howToMoveFixtures = 'Move fixtures in the Visualiser: choose 3D, then Edit Scene';

interface Modifiers {
  shiftKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
}

/** Chooses rows as lists do: one, one more with Ctrl, all up to one with Shift. */
export function useRowSelection(selectsFixtures: boolean) {
  const app = useApp();
  const objectAnchor = useRef('');
  const fixtureAnchor = useRef('');
  const select = (row: TreeRow, { shiftKey, ctrlKey, metaKey }: Modifiers) => {
    const { sceneObjects, fixtures } = app.show.getState().show;
    const adds = ctrlKey || metaKey;
    if (row.kind === 'object') {
      const { id } = row.object;
      const { selectedSceneObjectIds: selected } = app.programmer.getState();
      const range = shiftKey ? rangeBetween(sceneObjects, objectAnchor.current || selected[0], id) : undefined;
      if (range) return selectSceneObjects(app, range, true);
      objectAnchor.current = id;
      if (adds) selectSceneObjects(app, toggled(selected, id), true);
      else selectSceneObject(app, id);
    } else if (row.kind === 'fixture' && !selectsFixtures) {
      // The fields of an object would seem to be the fixture's.
      selectSceneObject(app, null);
      app.status.say(howToMoveFixtures);
    } else if (row.kind === 'fixture') {
      const { id } = row.fixture;
      const selected = fixtures.filter((fixture) => fixture.selected).map((fixture) => fixture.id);
      const range = shiftKey ? rangeBetween(fixtures, fixtureAnchor.current || selected[0], id) : undefined;
      if (range) return selectFixturesInVisualiser(app, range, { add: adds, keepSceneObjects: true });
      fixtureAnchor.current = id;
      if (adds) selectFixturesInVisualiser(app, toggled(selected, id), { keepSceneObjects: true });
      else selectFixturesInVisualiser(app, [id]);
    }
  };
  return useCallback(select, [app, selectsFixtures]);
}

const toggled = (ids: readonly string[], id: string) =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];

/** All from one to the other in the order of the show; nothing when one of them is gone. */
function rangeBetween(items: readonly { id: string }[], from: string | undefined, to: string): string[] | undefined {
  const places = [from, to].map((id) => items.findIndex((item) => item.id === id)).sort((a, b) => a - b);
  const [first = -1, last = -1] = places;
  return first < 0 ? undefined : items.slice(first, last + 1).map(({ id }) => id);
}
