import { asObject } from '../core/read';
import type { Fixture } from '../records/patch';
import type { RigSheet, SceneVisibility } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { hiddenTrussLocationIds } from '../stage/trusses';

// Which fixtures and scene objects a sheet shows. The sheet of one position starts with all scenery hidden; those of
// the whole rig follow the master visibility.

export const wholeRigPlanId = 'whole-rig-plan';
export const wholeRigElevationId = 'whole-rig-elevation';

/** Stand for the layer of objects without one, and for the class of those without one. */
export const defaultLayerId = '__kestrane_default_layer__';
const noClassId = '__kestrane_no_class__';

/** Marks the placeholder in a new show, which was never drawn from it. */
const placeholderFingerprint = 'documentation-demo';

type DrawnShow = Pick<Show, 'fixtures' | 'mvrScene' | 'patchLocations' | 'rigDrawings' | 'sceneObjects'>;

export function isWholeRigId(positionId: string): boolean {
  return positionId === wholeRigPlanId || positionId === wholeRigElevationId;
}

export function normaliseSceneVisibility(value: unknown): SceneVisibility {
  const stored = asObject(value);
  return { hiddenLayerIds: distinctTexts(stored.hiddenLayerIds), hiddenClassIds: distinctTexts(stored.hiddenClassIds) };
}

function hideAllSceneVisibility(show: Pick<Show, 'mvrScene' | 'sceneObjects'>): SceneVisibility {
  const { mvrScene, sceneObjects } = show;
  const layers = [...(mvrScene?.layers ?? []).map((layer) => layer.id), ...sceneObjects.map(layerOf)];
  const classes = [...(mvrScene?.classes ?? []).map((entry) => entry.id), ...sceneObjects.map(classOf)];
  return {
    hiddenLayerIds: distinctTexts([defaultLayerId, ...layers]),
    hiddenClassIds: distinctTexts([noClassId, ...classes]),
  };
}

export function resolveSheetSceneVisibility(show: DrawnShow, positionId: string): SceneVisibility {
  const sheet = findSheet(show, positionId);
  if (sheet?.sceneVisibilityOverride) return normaliseSceneVisibility(sheet.sceneVisibilityOverride);
  const followsMaster = positionId === '' || isWholeRigId(positionId) || isDrawn(sheet);
  return followsMaster
    ? normaliseSceneVisibility(show.rigDrawings.settings.sceneVisibility)
    : hideAllSceneVisibility(show);
}

/** What a sheet keeps when it is drawn, so that its scenery stays hidden although it now exists. */
export function sheetVisibilityOverride(show: DrawnShow, positionId: string): SceneVisibility | undefined {
  const sheet = findSheet(show, positionId);
  if (sheet?.sceneVisibilityOverride) return normaliseSceneVisibility(sheet.sceneVisibilityOverride);
  return isWholeRigId(positionId) || isDrawn(sheet) ? undefined : hideAllSceneVisibility(show);
}

export function drawingSceneObjects(show: DrawnShow, positionId = ''): SceneObject[] {
  const { hiddenLayerIds, hiddenClassIds } = resolveSheetSceneVisibility(show, positionId);
  const hidden = { layers: new Set(hiddenLayerIds), classes: new Set(hiddenClassIds) };
  return show.sceneObjects.filter(
    (object) => isOnPaper(show, object) && !hidden.layers.has(layerOf(object)) && !hidden.classes.has(classOf(object)),
  );
}

/** Whether somebody wants to see it on paper, on whichever layer it is. */
export const isOnPaper = (
  { rigDrawings: { settings } }: Pick<DrawnShow, 'rigDrawings'>,
  { visible, drawingVisible, kind }: SceneObject,
) => visible !== false && drawingVisible !== false && settings.visibleCategories.includes(kind);

/** The fixtures of a position, or all of them; none that hang on hidden objects. */
export function drawingFixtures(show: DrawnShow, positionId?: string): Fixture[] {
  const hidden = hiddenTrussLocationIds(show);
  return show.fixtures.filter(
    ({ locationId }) => !(locationId && hidden.has(locationId)) && (!positionId || locationId === positionId),
  );
}

function findSheet(show: DrawnShow, positionId: string): RigSheet | undefined {
  return show.rigDrawings.sheets.find((sheet) => sheet.positionId === positionId);
}

export function isDrawn(sheet: RigSheet | undefined): boolean {
  return sheet !== undefined && sheet.sourceFingerprint !== placeholderFingerprint;
}

function layerOf(object: SceneObject): string {
  return object.layerId || defaultLayerId;
}

function classOf(object: SceneObject): string {
  return object.classId || noClassId;
}

function distinctTexts(value: unknown): string[] {
  return Array.isArray(value) ? [...new Set(value.filter((entry) => typeof entry === 'string'))] : [];
}

interface ClassificationOption {
  id: string;
  name: string;
}

/** The layers and classes that a sheet can show or hide: those of the scene, and others that its objects name. */
export function sceneClassificationOptions({ mvrScene, sceneObjects }: Pick<Show, 'mvrScene' | 'sceneObjects'>): {
  layers: ClassificationOption[];
  classes: ClassificationOption[];
} {
  const options = (
    none: ClassificationOption,
    known: readonly ClassificationOption[] = [],
    used: readonly (string | undefined)[],
    word: string,
  ) => {
    const byId = new Map([none, ...known].map(({ id, name }) => [id, { id, name: name || id }]));
    for (const id of used) if (id && !byId.has(id)) byId.set(id, { id, name: `${word} ${id}` });
    return [...byId.values()];
  };
  return {
    layers: options(
      { id: defaultLayerId, name: 'Default layer' },
      mvrScene?.layers,
      sceneObjects.map(({ layerId }) => layerId),
      'Layer',
    ),
    classes: options(
      { id: noClassId, name: 'No class' },
      mvrScene?.classes,
      sceneObjects.map(({ classId }) => classId),
      'Class',
    ),
  };
}

export type HiddenIds = keyof SceneVisibility;

/** Changes the visibility. */
export function toggleHiddenId(visibility: SceneVisibility, field: HiddenIds, id: string, shown: boolean): void {
  const others = visibility[field].filter((hidden) => hidden !== id);
  visibility[field] = shown ? others : visibility[field].includes(id) ? visibility[field] : [...others, id];
}
