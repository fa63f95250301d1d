import { hashText } from '../core/hash';
import { ownValue } from '../core/maps';
import type { Fixture } from '../patch/records';
import type { SceneObject } from '../scene/records';
import type { Show } from '../show/records';
import type { RigSheet } from './records';
import { drawingFixtures, drawingSceneObjects, isWholeRigId, resolveSheetSceneVisibility } from './visibility';

/** Raise it when sheets are drawn differently: every drawn sheet is then out of date. */
const rendererVersion = 3;

const fixtureFields = [
  'id',
  'fixtureNumber',
  'name',
  'personalityId',
  'universe',
  'address',
  'locationId',
  'trussChord',
  'powerConnector',
  'powerSourceId',
  'powerCircuit',
  'powerBreakout',
  'powerLoadAmps',
  'notes',
  'visualiserSettings',
] as const satisfies readonly (keyof Fixture)[];

const objectFields = [
  'id',
  'name',
  'kind',
  'matrix',
  'dimensions',
  'assetBounds',
  'layerId',
  'classId',
  'visible',
  'drawingVisible',
  'colour',
  'wireframe',
  'properties',
] as const satisfies readonly (keyof SceneObject)[];

/** Everything of the show that a sheet is drawn from. */
export function rigSheetSnapshot(show: Show, positionId: string) {
  const wholeRig = isWholeRigId(positionId);
  const fixtures = drawingFixtures(show, wholeRig ? undefined : positionId);
  const placements = activePlacements(show);
  return {
    fixtures: fixtures.map((fixture) => pick(fixture, fixtureFields)),
    layouts: fixtures.flatMap(({ id }) => {
      const placement = ownValue(placements, id);
      return placement ? [[id, placement] as const] : [];
    }),
    position: wholeRig ? undefined : show.patchLocations.find((location) => location.id === positionId),
    positions: wholeRig ? show.patchLocations : undefined,
    sceneObjects: drawingSceneObjects(show, positionId).map((object) => pick(object, objectFields)),
    powerSources: show.powerSources,
    settings: { ...show.rigDrawings.settings, sceneVisibility: resolveSheetSceneVisibility(show, positionId) },
  };
}

export function rigSheetFingerprint(show: Show, positionId: string): string {
  return fnv1a32Base36(JSON.stringify({ rendererVersion, ...rigSheetSnapshot(show, positionId) }));
}

export function fnv1a32Base36(text: string): string {
  return hashText(text).toString(36);
}

/**
 * The show with each sheet marked as stale or not. It is the same show when no mark changes, and what a sheet is drawn
 * from is looked at only when it changed: this runs after every edit.
 */
export function markStaleRigSheets(show: Show): Show {
  const { sheets } = show.rigDrawings;
  const marked = sheets.map((sheet) => {
    const stale = sheet.sourceFingerprint !== rememberedFingerprint(show, sheet);
    return sheet.stale === stale ? sheet : { ...sheet, stale };
  });
  if (marked.every((sheet, index) => sheet === sheets[index])) return show;
  return { ...show, rigDrawings: { ...show.rigDrawings, sheets: marked } };
}

const remembered = new WeakMap<RigSheet, { sources: readonly unknown[]; fingerprint: string }>();

function rememberedFingerprint(show: Show, sheet: RigSheet): string | undefined {
  if (!sheet.sourceFingerprint) return undefined;
  const { fixtures, patchLocations, sceneObjects, mvrScene, powerSources, rigDrawings } = show;
  const drawn = [fixtures, patchLocations, sceneObjects, mvrScene, powerSources, rigDrawings.settings];
  const sources = [...drawn, activePlacements(show)];
  const last = remembered.get(sheet);
  if (last?.sources.every((source, index) => source === sources[index])) return last.fingerprint;
  const fingerprint = rigSheetFingerprint(show, sheet.positionId);
  remembered.set(sheet, { sources, fingerprint });
  return fingerprint;
}

function activePlacements(show: Show) {
  const active = show.visualiserLayouts.find((layout) => layout.id === show.activeVisualiserLayoutId);
  return active?.fixtures ?? show.visualiserLayout;
}

function pick<T extends object, K extends keyof T>(record: T, fields: readonly K[]): Pick<T, K> {
  return Object.fromEntries(fields.map((field) => [field, record[field]])) as Pick<T, K>;
}
