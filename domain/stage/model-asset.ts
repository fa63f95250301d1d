import { bytesToDataUrl } from '../core/bytes';
import { createId } from '../core/ids';
import { decodeJson } from '../core/json';
import { identityMatrix } from '../core/matrix';
import { fileFormat, mimeTypeForFile } from '../core/paths';
import { asList, asObject } from '../core/read';
import type { RecordPart } from '../core/record-parts';
import { messageOf } from '../core/text';
import type { SceneObject } from '../records/scene';
import { readAssetBounds } from './bounds';
import { assetFormats } from './objects';

export interface ModelFile {
  name: string;
  size: number;
  read(): Promise<ArrayBuffer>;
}

/** Makes a GLB of a model in another format. */
type ConvertModel = (format: string, bytes: Uint8Array) => Promise<Uint8Array>;

export type ModelReaderReply = RecordPart | 'done' | { error: string };

const largestFile = 150_000_000;
const convertedFormats: readonly string[] = ['obj', 'fbx', 'dae', 'stl', 'ply'];

export const modelFileAccept = [...assetFormats, ...convertedFormats].map((format) => `.${format}`).join(',');

const shown = {
  ...{ kind: 'scenery' as const, visible: true, drawingVisible: true },
  ...{ locked: false, transparency: 0, wireframe: false },
};

/** An object with the model of a file. It takes seconds for the largest: pages leave it to a worker. */
export async function importModelAsset(file: ModelFile, convert: ConvertModel): Promise<SceneObject> {
  if (file.size > largestFile) throw new Error('The selected 3D asset is too large to import safely.');
  const format = fileFormat(file.name);
  const native = assetFormats.find((known) => known === format);
  if (native) return nativeSceneObject(file.name, native, new Uint8Array(await file.read()));
  if (!convertedFormats.includes(format)) {
    throw new Error('Choose a GLB, self-contained glTF, 3DS, OBJ, FBX, Collada (DAE), STL, or PLY file.');
  }
  try {
    return glbSceneObject(file.name, format, await convert(format, new Uint8Array(await file.read())));
  } catch (error) {
    throw new Error(`Could not import ${file.name}. ${messageOf(error) || 'Unknown model decoding error.'}`);
  }
}

/** Scene files can carry it as it is. */
function nativeSceneObject(name: string, format: (typeof assetFormats)[number], bytes: Uint8Array): SceneObject {
  if (format === 'gltf' && refersToFiles(decodeJson(bytes))) {
    throw new Error('This glTF references separate files. Import a self-contained GLB or an MVR archive instead.');
  }
  return {
    ...shown,
    ...{ id: createId('show-object'), name: name.replace(/\.(glb|gltf|3ds)$/i, '') },
    ...{ source: format, sourceFile: name, matrix: identityMatrix(), assetFormat: format },
    assetDataUrl: bytesToDataUrl(bytes, mimeTypeForFile(name)),
    assetBounds: readAssetBounds(bytes, format),
  };
}

function refersToFiles(document: unknown): boolean {
  const { buffers, images } = asObject(document);
  return [...asList(buffers), ...asList(images)].some((entry) => {
    const { uri } = asObject(entry);
    return uri !== undefined && !String(uri).startsWith('data:');
  });
}

function glbSceneObject(fileName: string, format: string, bytes: Uint8Array): SceneObject {
  const id = createId('scene-object');
  const name = fileName.replace(/\.[^.]*$/, '').trim() || 'Imported model';
  return {
    ...{ ...shown, id, name, matrix: identityMatrix() },
    ...{ source: 'glb', assetFormat: 'glb', sourceFile: modelSourceFile(name, id) },
    assetDataUrl: bytesToDataUrl(bytes, 'model/gltf-binary'),
    assetBounds: readAssetBounds(bytes, 'glb'),
    notes: `Imported from ${format.toUpperCase()} and converted to self-contained GLB for MVR export.`,
  };
}

/** The name under which a model made here goes into scene files. */
export function modelSourceFile(name: string, id: string): string {
  const slug = name
    .replace(/[^A-Za-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .toLowerCase();
  return `Kestrane-${slug || 'model'}-${id}.glb`;
}
