import { produce } from 'immer';
import { finish } from '../core/steps';
import { writeZipArchive } from '../core/zip';
import type { MvrScene, SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { addMvrGeometry, applyMvrRig } from './apply';
import { prepareMvrFixtureTypes } from './fixture-types';
import type { ReadMvr } from './messages';
import { buildProxyGlb } from './proxy';
import { importMvrFile } from './read';

// For tests: scene files in a few lines, and a show that takes them.

interface TestScene {
  layers?: string;
  aux?: string;
  userData?: string;
  files?: { name: string; data: Uint8Array | string }[];
}

/** A file in which "truss.glb" lies. */
export function testMvr({ layers = '', aux = '', userData = '', files = [] }: TestScene): Uint8Array {
  const text = `<GeneralSceneDescription verMajor="1" verMinor="6" provider="Office"><UserData>${userData}</UserData><Scene>
    <AUXData>${aux}</AUXData><Layers>${layers}</Layers></Scene></GeneralSceneDescription>`;
  return writeZipArchive([
    { name: 'GeneralSceneDescription.xml', data: text },
    { name: 'truss.glb', data: buildProxyGlb() },
    ...files,
  ]);
}

export const testLayer = (children: string, uuid = 'L1', matrix = '') =>
  `<Layer uuid="${uuid}" name="${uuid}">${matrix}<ChildList>${children}</ChildList></Layer>`;

export const at = (x: number, y: number, z: number, axes = '{1,0,0}{0,1,0}{0,0,1}') =>
  `<Matrix>${axes}{${x},${y},${z}}</Matrix>`;

export const model = (fileName: string, matrix = '') => `<Geometry3D fileName="${fileName}">${matrix}</Geometry3D>`;

/** The file of a dimmer whose one mode is "Standard". */
export function testFixtureType(id: string): Uint8Array {
  const channel = '<DMXChannel Offset="1" Geometry="Base"><LogicalChannel Attribute="Dimmer"/></DMXChannel>';
  const mode = `<DMXMode Name="Standard" Geometry="Base"><DMXChannels>${channel}</DMXChannels></DMXMode>`;
  const type = `<FixtureType Name="Spot" Manufacturer="Office" FixtureTypeID="${id}"><Geometries><Geometry Name="Base"/></Geometries><DMXModes>${mode}</DMXModes></FixtureType>`;
  return writeZipArchive([{ name: 'description.xml', data: `<GDTF DataVersion="1.2">${type}</GDTF>` }]);
}

export async function readRig(bytes: Uint8Array, name = 'plan.mvr'): Promise<ReadMvr> {
  const result = await importMvrFile({ name, arrayBuffer: async () => new Uint8Array(bytes).buffer });
  return { ...result, types: await prepareMvrFixtureTypes(result) };
}

export const emptyShow = (change: (show: Show) => void = () => {}): Show =>
  produce(createNewShow(), (show) => {
    Object.assign(show, { fixtures: [], patchLocations: [], sceneObjects: [], groups: [] });
    change(show);
  });

/** The show after the file was imported in place of its scene, or added to it. */
export async function importRig(show: Show, bytes: Uint8Array, how: 'replace' | 'add' = 'replace'): Promise<Show> {
  const rig = await readRig(bytes);
  let number = show.fixtures.length;
  const createId = (prefix: string) => `${prefix}-${++number}`;
  const apply = how === 'add' ? addMvrGeometry : applyMvrRig;
  return produce(show, (draft) => finish(apply(draft, { ...rig, library: [], createId })));
}

const round = (value: unknown): unknown => {
  if (typeof value === 'number') return Math.round(value * 1e4) / 1e4 + 0;
  if (Array.isArray(value)) return value.map(round);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, round(part)]));
};

/** What two programs would have to agree on. */
export function describeRig(show: Show) {
  const nameOf = (items: readonly { id: string; name: string }[] = [], id: string | undefined) =>
    items.find((item) => item.id === id)?.name;
  const { layers, classes } = show.mvrScene ?? ({} as Partial<MvrScene>);
  const placements = show.visualiserLayouts[0]?.fixtures ?? {};
  const describeObject = (object: SceneObject) => [
    ...[object.name, object.kind, object.source, nameOf(layers, object.layerId), nameOf(classes, object.classId)],
    ...[object.matrix, object.source === 'proxy' ? object.dimensions : object.assetDataUrl?.length],
    show.sceneObjects.find(({ id }) => id === object.parentId)?.name,
  ];
  return round({
    layers: layers?.map(({ name }) => name),
    classes: classes?.map(({ name }) => name),
    locations: show.patchLocations.map(({ name, sceneObjectId }) => [name, nameOf(show.sceneObjects, sceneObjectId)]),
    objects: show.sceneObjects.map(describeObject),
    fixtures: show.fixtures.map((fixture) => [
      ...[fixture.fixtureNumber, fixture.name, fixture.model, fixture.mode, fixture.universe, fixture.address],
      ...[nameOf(layers, fixture.layerId), nameOf(classes, fixture.classId)],
      ...[nameOf(show.patchLocations, fixture.locationId), nameOf(show.powerSources, fixture.powerSourceId)],
      ...[
        fixture.powerCircuit,
        fixture.powerBreakout,
        placements[fixture.id]?.position3D,
        placements[fixture.id]?.rotation3D,
      ],
    ]),
    types: show.personalities.map(({ sourceFile, model: name, mode, footprint }) => [
      sourceFile,
      name,
      mode,
      footprint,
    ]),
  });
}
