import { isSameData, withFields } from '../core/identity';
import { isRecord, ownValue } from '../core/maps';
import { turnedMatrix } from '../core/matrix';
import { normaliseArchivePath } from '../core/paths';
import { snapshot } from '../core/snapshot';
import { finish, type Steps } from '../core/steps';
import { freeName } from '../core/text';
import { childElements, parseXml, writeXml } from '../core/xml';
import { normalisePowerSources } from '../power/sources';
import type { MvrNode, MvrScene, SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { normaliseRigDrawings } from '../rig-drawings/drawings';
import type { PlacedShow } from '../rig-drawings/placed-fixtures';
import { byId } from '../show/show-index';
import { followSceneObjectMoves, sceneObjectMatrices } from '../stage/location-objects';
import { followPieces, type HungRig, hungRig } from '../stage/move-objects';
import { hasChosenKind } from '../stage/objects';
import { fixturePosition3D } from '../stage/placement';
import { activePlacements } from '../stage/shown-layout';
import { defaultTrimHeight, locationLinkKey, syncLayoutShowObjects } from '../stage/trusses';
import { withFoundPositions } from './found-positions';
import { hiddenInWordsOf } from './hidden';
import { hangOnChords, type PlacedRig, placeMvrFixtures, rigAsItHangs } from './place-fixtures';
import { addPositions, freeTurnedTrusses, layPositionsAnew, steelOnLocations } from './positions';
import type { MvrImportResult } from './records';
import { findRenewedSteel } from './renewed-steel';
import { deterministicMvrUuid, identityOf, powerLayerUuid } from './uuid';
import { readUuid } from './xml';

// How a scene file comes into the show. What goes out gets a uuid and comes back with it, so things are the same when
// their uuids are, whatever ids they have.

export type ImportedRig = Pick<MvrImportResult, 'scene' | 'showObjects' | 'fixtures'> &
  Omit<PlacedRig, 'createMissing' | 'fixtures' | 'formerPlan'>;

/** The objects of the former scene that are not in this one. */
export function goneObjects(before: readonly SceneObject[], after: readonly SceneObject[]): SceneObject[] {
  const kept = new Set(after.map(identityOf));
  return before.filter((object) => !kept.has(identityOf(object)));
}

/** The plan takes the place of the show's scene, and its lamps are patched. Changes the show. */
export function* applyMvrRig(show: Show, incoming: ImportedRig): Steps<void> {
  const formerPlan = snapshot(show.mvrScene);
  const known = formerPlan ? inWordsOf(formerPlan, incoming) : incoming;
  const drawn = keepChosenKinds(withoutPowerLayer(known), snapshot(show.sceneObjects));
  const rig = withFoundPositions(drawn, { ...rigAsItHangs(show), mvrScene: formerPlan });
  const { scene } = rig;
  const own = isRecord(scene.kestrane) ? scene.kestrane : undefined;
  show.mvrScene = scene;
  if (Array.isArray(own?.powerSources)) replacePowerSources(show, own.powerSources);
  if (isRecord(own?.drawingSettings)) takeDrawingSettings(show, scene, own.drawingSettings);
  const [former, formerLamps] = [hungRig(show), rigAsItHangs(show)];
  addPositions(show, rig, { plan: formerPlan });
  yield;
  const objects = keepOwnNames(steelOnLocations(rig, snapshot(show.patchLocations)), former, formerPlan);
  replaceSceneObjects(show, former, objects);
  freeTurnedTrusses(show, former);
  layPositionsAnew(show, objects);
  yield;
  yield* placeMvrFixtures(show, { ...rig, createMissing: true, formerPlan }, formerLamps);
}

/** Locations keep the name that the crew has given to them and their steel, so the steel keeps it too. */
function keepOwnNames(objects: SceneObject[], former: HungRig, formerPlan: MvrScene | undefined): SceneObject[] {
  const [before, locations] = [byId(former.sceneObjects), byId(former.patchLocations)];
  const planned = byId(formerPlan?.nodes ?? []);
  return objects.map((object) => {
    const { name } = before.get(object.id) ?? {};
    const isOwn = name === locations.get(object.locationId ?? '')?.name && name !== planned.get(object.id)?.name;
    return name && isOwn ? { ...object, name } : object;
  });
}

/** What somebody has said that a thing is, it is in later plans too. */
function keepChosenKinds(rig: ImportedRig, former: readonly SceneObject[]): ImportedRig {
  const chosen = new Map(former.filter(hasChosenKind).map((object) => [identityOf(object), object]));
  const showObjects = rig.showObjects.map((object) => {
    const own = chosen.get(identityOf(object));
    // Things without a uuid are numbered in each file anew.
    const isSame = own && (object.mvrUuid || own.preservedXml === object.preservedXml);
    return isSame ? withFields(object, { kind: own.kind }) : object;
  });
  return { ...rig, showObjects };
}

/** The plan joins what is there: only what comes again takes the place of what it was. Changes the show. */
export function* addMvrGeometry(show: Show, given: ImportedRig): Steps<void> {
  const incoming = keepChosenKinds(withoutPowerLayer(given), snapshot(show.sceneObjects));
  const before = snapshot(show.mvrScene);
  const rig = before ? inWordsOf(before, incoming) : incoming;
  const { scene } = rig;
  show.mvrScene = before ? joinScenes(before, scene) : scene;
  const sources = isRecord(scene.kestrane) ? normalisePowerSources(scene.kestrane.powerSources) : [];
  const known = new Set(snapshot(show.powerSources).map(identityOf));
  show.powerSources.push(...sources.filter((source) => !known.has(identityOf(source))));
  const [former, formerLamps] = [hungRig(show), rigAsItHangs(show)];
  addPositions(show, rig);
  const objects = steelOnLocations(rig, snapshot(show.patchLocations));
  replaceSceneObjects(show, former, joinObjects(former.sceneObjects, objects));
  layPositionsAnew(show, objects);
  yield;
  yield* placeMvrFixtures(show, { ...rig, createMissing: false }, formerLamps);
}

/**
 * Somebody has said what things of the plan are since the show was as `former`. Positions whose lamps hang on steel among
 * them know it as after an import, and no lamp moves. Changes the show.
 */
export function takeChosenSteel(show: Show, former: PlacedShow): void {
  const [drawn, before] = [snapshot(show.mvrScene), snapshot(show.sceneObjects)];
  if (!drawn) return;
  const [locations, places] = [byId(former.patchLocations), activePlacements(former)];
  // The crew may have hung them elsewhere since the plan came.
  const fixtures = former.fixtures.flatMap(({ id, name, locationId = '' }): MvrNode[] => {
    const [location, place] = [locations.get(locationId), ownValue(places, id)];
    if (!location || !place) return [];
    const matrix = turnedMatrix(fixturePosition3D(place, defaultTrimHeight(location.layoutType)), 0);
    return [{ id, name, tagName: 'Fixture', positionId: location.mvrUuid ?? location.id, matrix }];
  });
  const scene = { ...drawn, nodes: [...drawn.nodes.filter(({ tagName }) => tagName !== 'Fixture'), ...fixtures] };
  const plan = { scene, showObjects: before, fixtures };
  // What has a position stays there, wherever the crew has moved it.
  const objects = steelOnLocations(plan, snapshot(show.patchLocations)).map((object, index) =>
    before[index]?.locationId ? before[index] : object,
  );
  const found = objects.filter((object, index) => object !== before[index]);
  if (found.length === 0) return;
  show.sceneObjects = objects;
  const owners = new Set(found.map(({ locationId }) => locationId));
  const known = new Set(former.patchLocations.filter(({ id }) => owners.has(id)).map(identityOf));
  const positions = scene.positions.filter((position) => known.has(identityOf(position)));
  addPositions(show, { ...plan, scene: { ...scene, positions } });
  layPositionsAnew(show, found);
  const lamps = former.fixtures.filter(({ locationId }) => owners.has(locationId));
  finish(hangOnChords(show, new Set(lamps.map(({ id }) => id)), former, activePlacements(former)));
}

/** The console writes that layer for others. Here it would only be an empty one, unless somebody has put things there. */
function withoutPowerLayer(rig: ImportedRig): ImportedRig {
  const { layers, nodes } = rig.scene;
  const id = layers.find((layer) => deterministicMvrUuid(layer.id) === powerLayerUuid)?.id;
  const isElsewhere = (item: { layerId?: string }) => item.layerId !== id;
  if (id === undefined || !nodes.every((node) => isElsewhere(node) || node.tagName === 'GroupObject')) return rig;
  const scene = { ...rig.scene, layers: layers.filter((layer) => layer.id !== id), nodes: nodes.filter(isElsewhere) };
  return { ...rig, scene };
}

function replacePowerSources(show: Show, sources: unknown): void {
  show.powerSources = normalisePowerSources(sources);
  const ids = new Set(snapshot(show.powerSources).map(({ id }) => id));
  for (const [index, { powerSourceId }] of snapshot(show.fixtures).entries()) {
    const fixture = powerSourceId && !ids.has(powerSourceId) ? show.fixtures[index] : undefined;
    if (fixture) fixture.powerSourceId = undefined;
  }
}

/** Its hidden layers and classes are named as the plan names them. */
function takeDrawingSettings(show: Show, scene: MvrScene, given: Record<string, unknown>): void {
  const { rigDrawings } = show;
  const drawings = snapshot(rigDrawings);
  const { settings } = normaliseRigDrawings({ settings: { ...drawings.settings, ...given } });
  settings.sceneVisibility = hiddenInWordsOf(scene, settings.sceneVisibility);
  if (!isSameData(drawings.settings, settings)) rigDrawings.settings = settings;
}

/** Locations stay with their objects, also when those come back under other ids. */
function replaceSceneObjects(show: Show, former: HungRig, incoming: SceneObject[]): void {
  const objects = [...incoming];
  const matrices = sceneObjectMatrices(show);
  const renewed = findRenewedSteel(former.sceneObjects, incoming);
  for (const [id, newId] of renewed) matrices.set(newId, matrices.get(id) ?? []);
  const before = new Map(snapshot(show.sceneObjects).map((object) => [object.id, object]));
  const ids = new Set(objects.map(({ id }) => id));
  const byIdentity = new Map(objects.map((object) => [identityOf(object), object]));
  const byLocation = new Map(
    objects.flatMap((object) => {
      const link = object.properties?.[locationLinkKey];
      return typeof link === 'string' ? [[deterministicMvrUuid(link), object]] : [];
    }),
  );
  for (const [index, own] of snapshot(show.patchLocations).entries()) {
    const { id, sceneObjectId } = own;
    const location = show.patchLocations[index];
    if (!location || (sceneObjectId && ids.has(sceneObjectId))) continue;
    const former = sceneObjectId ? before.get(sceneObjectId) : undefined;
    const made = byLocation.get(identityOf(own));
    const object = (former && byIdentity.get(identityOf(former))) ?? made;
    if (!object) continue;
    location.sceneObjectId = object.id;
    const matrix = former && matrices.get(former.id);
    if (matrix) matrices.set(object.id, matrix);
    // The truss that was made for the location goes on being that.
    if (object === made && object.properties?.[locationLinkKey] !== id) {
      objects[objects.indexOf(object)] = { ...object, properties: { ...object.properties, [locationLinkKey]: id } };
    }
  }
  show.sceneObjects = objects;
  const sceneObjects = former.sceneObjects.map((object) =>
    withFields(object, { id: renewed.get(object.id) ?? object.id }),
  );
  followPieces(show, { ...former, sceneObjects }, true);
  followSceneObjectMoves(show, matrices);
  syncLayoutShowObjects(show);
}

/** What comes again takes the place of its former self, and what hung on that hangs on it. */
function joinObjects(present: readonly SceneObject[], incoming: readonly SceneObject[]): SceneObject[] {
  const joined = [...present];
  const places = new Map(present.map((object, index) => [identityOf(object), index]));
  const newIds = new Map<string, string>();
  const ids = new Set(present.map(({ id }) => id));
  for (const object of incoming) {
    const place = places.get(identityOf(object));
    const former = place === undefined ? undefined : present[place];
    // Things without a uuid are numbered in each file anew.
    const isOther = former && !object.mvrUuid && former.preservedXml !== object.preservedXml;
    if (place === undefined || !former || isOther) {
      joined.push(isOther ? { ...object, id: freeName(object.id, ids, '.') } : object);
      ids.add(joined.at(-1)?.id ?? '');
      continue;
    }
    joined[place] = isSameData(former, object) ? former : object;
    if (former.id !== object.id) newIds.set(former.id, object.id);
  }
  return newIds.size === 0
    ? joined
    : joined.map((object) => {
        const parentId = newIds.get(object.parentId ?? '');
        return parentId ? { ...object, parentId } : object;
      });
}

/**
 * The rig with its layers, classes and things named as the show names them: a uuid can be written in several ways, and
 * what the crew has hidden, renamed or hung is known by its name. Lamps have names of the show's own.
 */
function inWordsOf({ layers, classes, nodes }: MvrScene, rig: ImportedRig): ImportedRig {
  const { scene } = rig;
  const translate = (own: readonly { id: string }[], others: readonly { id: string }[]) => {
    const known = new Map(own.map((item) => [identityOf(item), item.id]));
    return new Map(others.map((item) => [item.id, known.get(identityOf(item)) ?? item.id]));
  };
  const isThing = ({ tagName }: MvrNode) => tagName !== 'Fixture';
  const layerIds = translate(layers, scene.layers);
  const classIds = translate(classes, scene.classes);
  const thingIds = translate(nodes.filter(isThing), scene.nodes.filter(isThing));
  // One with several models is several objects, with numbers behind its uuid.
  const nameOf = (id: string) =>
    thingIds.get(id) ?? id.replace(/^.+(?=-\d+$)/, (whole) => thingIds.get(whole) ?? whole);
  const sorted = <T extends { layerId?: string; classId?: string }>(item: T): T => {
    const { layerId = '', classId = '' } = item;
    const renamed: { layerId?: string; classId?: string } = {
      layerId: layerIds.get(layerId) ?? item.layerId,
      classId: classIds.get(classId) ?? item.classId,
    };
    return withFields(item, renamed as Partial<T>);
  };
  const rename = <T extends { id: string; parentId?: string; layerId?: string; classId?: string }>(item: T): T => {
    const { id, parentId } = item;
    const renamed = { id: nameOf(id), parentId: parentId && nameOf(parentId) };
    return withFields(sorted(item), renamed as Partial<T>);
  };
  const named = <T extends { id: string }>(items: readonly T[], ids: ReadonlyMap<string, string>) =>
    items.map((item) => withFields(item, { id: ids.get(item.id) ?? item.id } as Partial<T>));
  return {
    ...rig,
    scene: {
      ...scene,
      layers: named(scene.layers, layerIds),
      classes: named(scene.classes, classIds),
      nodes: scene.nodes.map(rename),
    },
    showObjects: rig.showObjects.map((object) =>
      withFields(rename(object), { mvrUuid: object.mvrUuid && nameOf(object.mvrUuid) }),
    ),
    fixtures: rig.fixtures.map(sorted),
  };
}

/** Shapes and the like that only the second plan defines. */
function joinAuxData(present: string | undefined, incoming: string | undefined): string | undefined {
  if (!present || !incoming || present === incoming) return present ?? incoming;
  const [own, other] = [parseXml(present).documentElement, parseXml(incoming).documentElement];
  if (!own || !other) return present;
  const known = new Set(childElements(own).map((element) => deterministicMvrUuid(readUuid(element) ?? '')));
  const missing = childElements(other).filter((element) => !known.has(deterministicMvrUuid(readUuid(element) ?? '')));
  for (const element of missing) own.appendChild(own.ownerDocument?.importNode(element, true) ?? element);
  return missing.length > 0 ? writeXml(own) : present;
}

function joinScenes(present: MvrScene, incoming: MvrScene): MvrScene {
  const missing = <T extends { id: string }>(own: readonly T[], others: readonly T[]) => {
    const known = new Set(own.map(identityOf));
    return others.filter((item) => !known.has(identityOf(item)));
  };
  const incomingNodes = new Map(incoming.nodes.map((node) => [identityOf(node), node]));
  const files = new Map<string, Set<string>>();
  for (const { fileName, dataUrl } of present.assets) {
    const path = normaliseArchivePath(fileName);
    files.set(path, (files.get(path) ?? new Set()).add(dataUrl));
  }
  const assets = incoming.assets.filter(
    ({ fileName, dataUrl }) => !files.get(normaliseArchivePath(fileName))?.has(dataUrl),
  );
  return {
    ...present,
    layers: [...present.layers, ...missing(present.layers, incoming.layers)],
    classes: [...present.classes, ...missing(present.classes, incoming.classes)],
    positions: [...present.positions, ...missing(present.positions, incoming.positions)],
    nodes: [
      ...present.nodes.map((node) => incomingNodes.get(identityOf(node)) ?? node),
      ...missing(present.nodes, incoming.nodes),
    ],
    assets: [...present.assets, ...assets],
    auxDataXml: joinAuxData(present.auxDataXml, incoming.auxDataXml),
  };
}
