import { dataUrlToBytes } from '../core/bytes';
import { baseName, gdtfFileName } from '../core/paths';
import { freeName } from '../core/text';
import type { ZipItem } from '../core/zip';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { buildProxyGlb, proxyModelName } from './proxy';

// Scene files have no folders, so files from different places can want the same name.

export const descriptionName = 'GeneralSceneDescription.xml';

/** All that a scene file is made of. */
export type ExportedShow = Pick<
  Show,
  | 'activeVisualiserLayoutId'
  | 'fixtures'
  | 'mvrScene'
  | 'patchLocations'
  | 'personalities'
  | 'powerSources'
  | 'sceneObjects'
  | 'visualiserLayout'
> & {
  rigDrawings: Pick<Show['rigDrawings'], 'settings'>;
  visualiserLayouts: Pick<Show['visualiserLayouts'][number], 'id' | 'fixtures'>[];
};

export interface ExportFiles {
  items: ZipItem[];
  /** What the file of an object's model is called. */
  modelName(object: SceneObject): string | undefined;
  /** The same for the file of a fixture type, by the type's id. */
  typeName(personalityId: string): string | undefined;
}

/** The files that go with the description. Models and fixture types take their names before what is only kept. */
export function collectExportFiles(show: ExportedShow, toBytes = dataUrlToBytes): ExportFiles {
  const files = new Map<string, { name: string; dataUrl: string }>();
  const take = (path: string, dataUrl: string): string => {
    const wanted = safeName(path);
    const [stem, ending] = splitName(wanted);
    const taken = (name: string) => {
      const file = files.get(name.toLowerCase());
      return name.toLowerCase() in reserved || (file !== undefined && !isSameContent(file.dataUrl, dataUrl));
    };
    const name = taken(wanted) ? freeName(stem, { has: (text) => taken(text + ending) }, '-') + ending : wanted;
    if (!files.has(name.toLowerCase())) files.set(name.toLowerCase(), { name, dataUrl });
    return files.get(name.toLowerCase())?.name ?? name;
  };

  const modelNames = new Map<SceneObject, string>();
  for (const object of show.sceneObjects) {
    const { sourceFile, assetDataUrl } = object;
    if (sourceFile && assetDataUrl) modelNames.set(object, take(sourceFile, assetDataUrl));
  }
  const typeNames = new Map<string, string>();
  for (const { id, sourceFile, metadata } of show.personalities) {
    const archive = metadata?.gdtfArchiveDataUrl;
    if (sourceFile && typeof archive === 'string') typeNames.set(id, take(gdtfFileName(sourceFile), archive));
  }
  // An older copy of a file that is written anyway gives way to it.
  const current = new Set(files.keys());
  for (const { fileName, dataUrl } of show.mvrScene?.assets ?? []) {
    const name = safeName(fileName).toLowerCase();
    if (name && !(name in reserved) && !current.has(name)) take(fileName, dataUrl);
  }

  const items = [...files.values()].flatMap(({ name, dataUrl }) => {
    try {
      return [{ name, data: toBytes(dataUrl) }];
    } catch {
      return [];
    }
  });
  const needsProxy = show.sceneObjects.some(({ sourceFile, assetDataUrl }) => !sourceFile || !assetDataUrl);
  return {
    items: [...(needsProxy ? [{ name: proxyModelName, data: buildProxyGlb() }] : []), ...items],
    modelName: (object) => modelNames.get(object),
    typeName: (id) => typeNames.get(id),
  };
}

const reserved = Object.freeze({ [descriptionName.toLowerCase()]: true, [proxyModelName.toLowerCase()]: true });

/** Two full stops in a row lead out of a folder, so no archive may have them. */
export const safeName = (path: string) => (baseName(path) || path).replace(/\.{2,}/g, '.');

function splitName(name: string): [string, string] {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
}

/** The same bytes may come under another media type. */
function isSameContent(a: string, b: string): boolean {
  if (a === b) return true;
  const [startA, startB] = [a.indexOf(','), b.indexOf(',')];
  return a.length - startA === b.length - startB && a.slice(startA) === b.slice(startB);
}
