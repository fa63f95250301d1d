import { mergeFixtureLibraries } from '../fixtures/library-merge';
import { libraryPersonalityStore } from '../fixtures/media';
import type { Personality } from '../fixtures/records';
import { resolveUsedPersonalities } from '../fixtures/references';
import type { SceneVisibility } from '../rig-drawings/records';
import type { Show } from './records';

/** A step to come back to. Records never change in place, so it costs no more than what changes afterwards. */
export function snapshotShowWithoutTypes(show: Show): Show {
  libraryPersonalityStore.remember(show.personalities);
  return { ...show, personalities: [] };
}

/** Fixture types are edited in the library, not in the show: going back does not undo them. */
export function restoreShowTypes(snapshot: Show, current: Show, library: readonly Personality[] = []): Show {
  libraryPersonalityStore.remember(current.personalities);
  const known = mergeFixtureLibraries(libraryPersonalityStore.values(), library, current.personalities);
  const personalities = resolveUsedPersonalities(snapshot, known);
  libraryPersonalityStore.remember(personalities);
  return { ...snapshot, personalities };
}

/** A copy of the show for changes of its rig drawings alone; everything else stays shared. */
export function cloneRigDrawings(show: Show): Show {
  const { settings, sheets, ...rest } = show.rigDrawings;
  return {
    ...show,
    rigDrawings: {
      ...rest,
      settings: {
        ...settings,
        visibleCategories: [...settings.visibleCategories],
        sceneVisibility: copyVisibility(settings.sceneVisibility),
      },
      sheets: sheets.map((sheet) => ({
        ...sheet,
        ...(sheet.sceneVisibilityOverride && {
          sceneVisibilityOverride: copyVisibility(sheet.sceneVisibilityOverride),
        }),
      })),
    },
  };
}

function copyVisibility({ hiddenLayerIds, hiddenClassIds }: SceneVisibility): SceneVisibility {
  return { hiddenLayerIds: [...hiddenLayerIds], hiddenClassIds: [...hiddenClassIds] };
}
