/*
 * Changes how rig drawings look, for the whole set and for single sheets. The master settings lie
 * in the show beside the sheets, and a sheet follows their scene visibility until it gets an
 * override of its own. That override has to exist before a layer or class can be switched for one
 * sheet alone.
 */
import type { RigDrawingSettings, SceneVisibility } from '../../../domain/records/rig-drawings';
import type { SceneObjectKind } from '../../../domain/records/scene';
import { createRigDrawings } from '../../../domain/rig-drawings/drawings';
import { type HiddenIds, toggleHiddenId } from '../../../domain/rig-drawings/visibility';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';

// Nothing is drawn anew here: sheets that a setting changes are marked, and made again when somebody wants them.

export function changeDrawingSettings(
  app: App,
  change: Partial<RigDrawingSettings>,
  label = 'Update drawing settings',
): void {
  // The merge is shallow: a nested value such as sceneVisibility is replaced whole, so a caller
  // that changes part of it must pass all of it.
  updateShow(app, (show) => void Object.assign(show.rigDrawings.settings, change), label);
}

export const resetDrawingSettings = (app: App): void =>
  changeDrawingSettings(app, createRigDrawings().settings, 'Reset rig drawing settings');

export function showObjectCategory(app: App, kind: SceneObjectKind, isShown: boolean): void {
  const { visibleCategories } = app.show.getState().show.rigDrawings.settings;
  const others = [...new Set(visibleCategories)].filter((category) => category !== kind);
  // Sets drop duplicates and keep the order. Showing "stage" when only "scenery" is there gives
  // scenery, stage; hiding "stage" in stage, stage, scenery leaves scenery.
  const next = isShown ? [...new Set([...visibleCategories, kind])] : others;
  changeDrawingSettings(app, { visibleCategories: next }, 'Update drawing visibility');
}

/**
 * Shared by the three edits of hidden layers and classes, so that they are treated alike;
 * changeDrawingSettings passes no such options.
 */
const visibilityChange = { history: false, scope: 'rig-drawings' } as const;

export function toggleMasterVisibility(app: App, field: HiddenIds, id: string, shown: boolean): void {
  updateShow(
    app,
    (show) => toggleHiddenId(show.rigDrawings.settings.sceneVisibility, field, id, shown),
    'Update master drawing visibility',
    visibilityChange,
  );
}

/** Gives a sheet a visibility of its own, which begins like the master's, or takes it away. */
export function followMasterVisibility(app: App, sheetId: string, follows: boolean): void {
  updateShow(
    app,
    ({ rigDrawings }) => {
      const sheet = rigDrawings.sheets.find(({ id }) => id === sheetId);
      if (!sheet) return;
      const { hiddenLayerIds, hiddenClassIds } = rigDrawings.settings.sceneVisibility;
      // Both lists are copied, so that a later switch on the sheet doesn't change the master as
      // well. A sheet that already had an override starts again from the master.
      const own: SceneVisibility = { hiddenLayerIds: [...hiddenLayerIds], hiddenClassIds: [...hiddenClassIds] };
      sheet.sceneVisibilityOverride = follows ? undefined : own;
    },
    follows ? 'Use master sheet visibility' : 'Customise sheet scene visibility',
    visibilityChange,
  );
}

export function toggleSheetVisibility(app: App, sheetId: string, field: HiddenIds, id: string, shown: boolean): void {
  updateShow(
    app,
    ({ rigDrawings }) => {
      const own = rigDrawings.sheets.find((sheet) => sheet.id === sheetId)?.sceneVisibilityOverride;
      // A sheet that follows the master, or is no longer there, has no override, and nothing
      // changes.
      if (own) toggleHiddenId(own, field, id, shown);
    },
    'Update sheet scene visibility',
    visibilityChange,
  );
}
