import { currentIsoTime } from '../../domain/core/ids';
import { finish, letOthersIn, type Steps } from '../../domain/core/steps';
import { withUsedPersonalities } from '../../domain/patch/used-types';
import type { Show } from '../../domain/records/show';
import { markRig, markStaleRigSheets } from '../../domain/rig-drawings/staleness';
import { type ShowSettingKey, type ShowSettingValue, writeShowSetting } from '../../domain/show/settings';
import { syncLayoutShowObjects } from '../../domain/stage/trusses';
import type { App } from './app';
import { drawLater } from './drawing';
import { recordUndoHistory } from './history';
import { preparations } from './preparations';
import { produce, produceInSteps } from './produce';
import { isPartOfEntry, noteRunOn } from './run-on';
import type { ShowChange } from './stores/show';
import { markShowDirty } from './unsaved';

// Everything that changes the show comes through here. A change makes new only the records on its way and leaves all
// others the very same objects: by them the output, the other windows, undo and autosave see what there is to do.

/** Gets the show as if it were its own, and changes what it likes. What it answers is ignored. */
export type ShowRecipe = (show: Show) => unknown;

interface ShowChangeOptions {
  /** False: no undo entry. */
  history?: boolean;
  /** Only the rig drawings change. */
  scope?: 'rig-drawings';
  /** With that scope: the sheets were drawn again by themselves, which is no change of the operator's. */
  runtime?: boolean;
}

/** An edit of the show, which can be undone. The label says in the undo history what was done. */
export function updateShow(app: App, recipe: ShowRecipe, label: string, options?: ShowChangeOptions): void;
export function updateShow(
  app: App,
  recipe: ShowRecipe,
  label: undefined,
  options: ShowChangeOptions & { history: false },
): void;
export function updateShow(
  app: App,
  recipe: ShowRecipe,
  label = '',
  { history = true, scope, runtime = false }: ShowChangeOptions = {},
): void {
  const redrawn = runtime && scope === 'rig-drawings';
  if (!redrawn && history) recordUndoHistory(app, label);
  else if (!redrawn) markShowDirty(app);
  const changed = change(app, recipe);
  setShow(app, finishEdit(app, { ...changed, updatedAt: currentIsoTime() }), scope ?? 'edit');
}

/**
 * An edit that takes long. It is worked out beside what goes on, and then comes at once. Where somebody else has changed
 * the same meanwhile, it is made anew from that.
 */
export async function updateShowInSlices(app: App, recipe: (show: Show) => Steps<void>, label: string): Promise<void> {
  const before = app.show.getState().show;
  const after = await app.clock.inSlices(prepareEdit(app, before, recipe));
  await letOthersIn();
  const { show } = app.show.getState();
  refuseOtherShow(app, before.id);
  // It may come right after a change that the operator made meanwhile, and is none of that.
  recordUndoHistory(app, label, { always: true });
  const fields = (Object.keys(after) as (keyof Show)[]).filter((field) => after[field] !== before[field]);
  if (fields.some((field) => show[field] !== before[field])) {
    updateShow(app, (draft) => finish(recipe(draft)), undefined, { history: false });
    return;
  }
  drawLater();
  const changed = { ...show, ...Object.fromEntries(fields.map((field) => [field, after[field]])) };
  setShow(app, finishEdit(app, { ...changed, updatedAt: currentIsoTime() }), 'edit');
}

/** For what was begun a while ago, and is meant for the show of that moment. */
export function refuseOtherShow(app: App, id: string): void {
  if (app.show.getState().show.id !== id) throw new Error('Another show was opened meanwhile');
}

function* prepareEdit(app: App, show: Show, recipe: (show: Show) => Steps<void>): Steps<Show> {
  const after = yield* produceInSteps(show, recipe);
  yield* markRig(after);
  for (const prepare of preparations(app)) yield* prepare(after);
  return after;
}

/**
 * A change of what runs: playbacks, effects, cue lists, show cues, masters. It has no undo, and undo leaves it alone, but
 * for what is part of an undo entry (`asPartOf`).
 */
export function updateShowRuntime(app: App, recipe: ShowRecipe): void {
  markShowDirty(app);
  const updatedAt = currentIsoTime();
  const before = app.show.getState().show;
  const after = change(app, (show) => {
    show.updatedAt = updatedAt;
    recipe(show);
  });
  noteRunOn(app, before, after);
  setShow(app, after, isPartOfEntry(app) ? 'part' : 'runtime');
}

/** One of the settings that belong to the show. */
export function setShowSetting<Key extends ShowSettingKey>(app: App, key: Key, value: ShowSettingValue<Key>): void {
  const { userSettings } = app.show.getState().show;
  if (userSettings.some((setting) => setting.key === key && Object.is(setting.value, value))) return;
  markShowDirty(app);
  const changed = change(app, (show) => {
    show.updatedAt = currentIsoTime();
    writeShowSetting(show.userSettings, key, value);
  });
  setShow(app, changed, 'edit');
}

/** Shows or hides stage elements. */
export function setSceneObjectsVisible(app: App, ids: readonly string[], visible: boolean): void {
  const wanted = new Set(ids);
  const { show } = app.show.getState();
  if (!show.sceneObjects.some((object) => wanted.has(object.id) && object.visible !== visible)) return;
  markShowDirty(app);
  const changed = change(app, (draft) => {
    for (const [index, { id }] of show.sceneObjects.entries()) {
      const object = wanted.has(id) ? draft.sceneObjects[index] : undefined;
      if (object) object.visible = visible;
    }
    syncLayoutShowObjects(draft);
  });
  setShow(app, markStaleRigSheets({ ...changed, updatedAt: currentIsoTime() }), 'edit');
}

/** The selection of fixtures is part of the show, but choosing something is not an edit. */
export function updateSelection(app: App, recipe: ShowRecipe): void {
  setShow(app, change(app, recipe), 'selection');
}

function setShow(app: App, show: Show, lastChange: ShowChange): void {
  if (show !== app.show.getState().show) app.show.setState({ show, lastChange });
}

function change(app: App, recipe: ShowRecipe): Show {
  return produce(app.show.getState().show, recipe);
}

/** Brings up to date what follows from the rest: the fixture types in use, and the marks of drawings that are old. */
function finishEdit(app: App, show: Show): Show {
  return markStaleRigSheets(withUsedPersonalities(show, app.show.getState().fixtureLibrary));
}
