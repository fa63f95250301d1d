/*
 * Edits the selected scene objects: their fields, kind, rotation, locks and place, and also copies
 * and deletes them. The commands read the selection, build a function that changes the show and
 * pass it to applySceneChange, which lets everything attached follow within the same update. Edits
 * of fields and places spare locked objects. Commands that report something of their own do so
 * after the change, so that their text is the one that stays.
 */
import { createId } from '../../../domain/core/ids';
import { snapshot } from '../../../domain/core/snapshot';
import { counted, nextName } from '../../../domain/core/text';
import { takeChosenSteel } from '../../../domain/mvr/apply';
import { faceAudience } from '../../../domain/mvr/positions';
import type { SceneObject, SceneObjectKind } from '../../../domain/records/scene';
import type { Show } from '../../../domain/records/show';
import { describeRehung } from '../../../domain/rig-drawings/made-room';
import { type Axis, nearestSceneObject, setSceneObjectRotationAxis } from '../../../domain/stage/edit-objects';
import { type Followers, followingObjects, turningPoints } from '../../../domain/stage/move-objects';
import { isRigging } from '../../../domain/stage/steel';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { selectSceneObjects } from '../visualiser/selection';
import { currentSelection, sceneEditor } from './editor';

/**
 * The one way in which the scene changes: locations and what hangs there follow, and it is one step to undo. Stage, floor and
 * seats tell where the audience sits, and trusses have their front there.
 */
export function applySceneChange(
  app: App,
  change: (show: Show) => void,
  label: string,
  chosen: ReadonlySet<string> = new Set(),
): void {
  // Taken before the update, because faceAudience compares the changed show with it.
  const { show: former } = app.show.getState();
  let followers: string | undefined;
  const changeAll = (show: Show) => {
    // Filled in while the update runs the change, so the text can be said only afterwards. The
    // audience comes last, when the objects and their followers have reached their places.
    followers = followersText(followingObjects(show, chosen, change));
    faceAudience(show, former);
  };
  updateShow(app, changeAll, label);
  if (followers) app.status.say(followers);
}

/** Nobody sees it in the fields of the one object that they move. */
export function followersText({ pieces, objects, hoists, lamps, positions }: Followers): string | undefined {
  // One piece and four fixtures on Front truss give "1 other piece and 4 fixtures of Front truss
  // moved along". Counts of zero are left out, and when all are zero there is no text.
  const others = [
    pieces > 0 && counted(pieces, 'other piece'),
    objects > 0 && counted(objects, 'other object'),
    hoists > 0 && counted(hoists, 'hoist'),
    lamps > 0 && counted(lamps, 'fixture'),
  ].filter((other) => other !== false);
  // Up to two positions are named; three or more are given as a number. With none, the part
  // beginning with "of" is dropped.
  const names = positions.length > 2 ? counted(positions.length, 'position') : positions.join(' and ');
  return others.length > 0
    ? `${new Intl.ListFormat('en-GB').format(others)} ${names && `of ${names} `}moved along`
    : undefined;
}

type ObjectChange = (object: SceneObject) => void;

/** Changes these objects of a show that is being changed, and looks at no other. */
export function changeObjects(show: Show, ids: ReadonlySet<string>, change: ObjectChange): void {
  // Ids are read from a snapshot, and only a match is fetched from the show by its index. The
  // change must therefore not add, remove or reorder scene objects, or the indexes no longer fit.
  for (const [index, { id }] of snapshot(show.sceneObjects).entries()) {
    const object = ids.has(id) ? show.sceneObjects[index] : undefined;
    if (object) change(object);
  }
}

const idsOf = (objects: readonly SceneObject[]) => new Set(objects.map(({ id }) => id));

/** Changes all selected objects that aren't locked. */
export function editSelectedSceneObjects(app: App, change: ObjectChange, label = 'Edit scene object'): void {
  const { objects } = currentSelection(app);
  // The unlocked ids serve twice: they say which objects are changed, and they tell
  // applySceneChange which ones were chosen and don't merely follow.
  const free = idsOf(objects.filter(({ locked }) => !locked));
  if (objects.length > 0) applySceneChange(app, (show) => changeObjects(show, free, change), label, free);
}

/** Some offices draw a truss as any other thing: the position on it knows it as soon as somebody says so. */
export function setSceneObjectKind(app: App, kind: SceneObjectKind): void {
  const { show: former } = app.show.getState();
  const free = idsOf(currentSelection(app).objects.filter(({ locked }) => !locked));
  const change = (show: Show) => {
    changeObjects(show, free, (object) => {
      object.kind = kind;
    });
    // Runs after the kinds are set, since it is the new kind that makes the objects rigging, and
    // gets the former show to compare with.
    if (isRigging({ kind })) takeChosenSteel(show, former);
  };
  applySceneChange(app, change, 'Edit scene object', free);
}

/** Degrees. Whoever turns a piece of a truss turns the truss. */
export function turnSelectedSceneObjects(app: App, axis: Axis, angle: number): void {
  // Worked out once for the whole selection, before anything turns, so that the points don't shift
  // while one piece after another is changed.
  const points = turningPoints(app.show.getState().show, idsOf(currentSelection(app).objects));
  editSelectedSceneObjects(app, (object) => setSceneObjectRotationAxis(object, axis, angle, points.get(object.id)));
}

/** Locks them all; when they all are, unlocks them. */
export function toggleSceneObjectLocks(app: App, objects: readonly SceneObject[], name: string): void {
  if (objects.length === 0) return;
  // A mixed group is locked first: with two of three locked this is true, and the next call,
  // finding all three locked, unlocks them.
  const locked = !objects.every((object) => object.locked);
  setLocks(app, objects, locked, `${locked ? 'Lock' : 'Unlock'} ${name}`);
}

export function toggleSelectedLocks(app: App): void {
  const { objects } = currentSelection(app);
  if (objects.length > 0) setLocks(app, objects, !objects.every(({ locked }) => locked), 'Toggle scene object locks');
}

function setLocks(app: App, objects: readonly SceneObject[], locked: boolean, label: string): void {
  const change = (object: SceneObject) => {
    object.locked = locked;
  };
  // Goes past editSelectedSceneObjects, which skips locked objects and so could never unlock one.
  applySceneChange(app, (show) => changeObjects(show, idsOf(objects), change), label);
}

export function duplicateSelectedSceneObjects(app: App): void {
  const { objects } = currentSelection(app);
  if (objects.length === 0) return;
  const names = new Set(app.show.getState().show.sceneObjects.map(({ name }) => name));
  const copies = objects.map((object): SceneObject => {
    const name = nextName(object.name, names);
    // Each new name is taken at once, so two copies made together can't get the same one.
    names.add(name);
    // The placeholder name follows only where it was the same as the object's name; otherwise the
    // copy has none.
    const placeholderName = object.placeholderName === object.name ? name : undefined;
    // The copy gives up the ids that tie the original to its plan and its location, so these still
    // point to one object. Everything else, the place and the lock included, is taken over.
    const ofPlan = { mvrUuid: undefined, locationId: undefined };
    return { ...object, id: createId('scene-object'), name, placeholderName, ...ofPlan };
  });
  applySceneChange(app, (show) => void show.sceneObjects.push(...copies), 'Duplicate scene objects');
  selectSceneObjects(app, [...idsOf(copies)]);
}

export function deleteSelectedSceneObjects(app: App): void {
  // Kept to compare with the show after deleting, from which the text about rehung things is made.
  const { show: before } = app.show.getState();
  const { objects } = currentSelection(app);
  const removed = idsOf(objects);
  const [first] = objects;
  if (!first) return;
  const change = (show: Show) => {
    const kept = snapshot(show.sceneObjects).filter(({ id }) => !removed.has(id));
    // Children of a deleted object stay in the scene and become free of it, so no parentId points
    // to an object that this removed.
    show.sceneObjects = kept.map((object) =>
      removed.has(object.parentId ?? '') ? { ...object, parentId: undefined } : object,
    );
  };
  applySceneChange(app, change, 'Delete scene objects');
  selectSceneObjects(app, []);
  const deleted = `Deleted ${objects.length === 1 ? first.name : counted(objects.length, 'scene object')}`;
  // Parts without text are dropped, so no stray full stop follows the name when nothing was
  // rehung.
  app.status.say([deleted, describeRehung(before, app.show.getState().show)].filter(Boolean).join('. '));
}

/** Moves the selection onto the nearest other object of the wanted kind. */
export function snapSelectedSceneObjects(app: App): void {
  const { primary } = currentSelection(app);
  if (!primary) return;
  const { snapTarget } = sceneEditor(app).getState();
  // The choice "objects" lets in every kind; any other value must equal the kind.
  const others = app.show
    .getState()
    .show.sceneObjects.filter(({ kind }) => snapTarget === 'objects' || kind === snapTarget);
  const target = nearestSceneObject(primary, others);
  if (!target) {
    const missing = snapTarget === 'objects' ? 'other objects' : snapTarget;
    app.status.say(`No ${missing} available to snap to`);
    return;
  }
  // Elements 12 to 14 of the 16 in the matrix hold the position. Replacing only these and the
  // closing 1 keeps the object's own rotation and scale.
  const origin = target.matrix.slice(12, 15);
  const change = (object: SceneObject) => {
    object.matrix = [...object.matrix.slice(0, 12), ...origin, 1];
  };
  // The target is the one nearest to the primary object, yet every unlocked object of the
  // selection is put on its origin.
  editSelectedSceneObjects(app, change, `Snap scene object to ${target.name}`);
}
