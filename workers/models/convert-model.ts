import { DOMParser } from '@xmldom/xmldom';
import {
  type BufferGeometry,
  ImageLoader,
  LoadingManager,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Texture,
} from 'three';
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js';
import { ColladaLoader } from 'three/examples/jsm/loaders/ColladaLoader.js';
import { FBXLoader } from 'three/examples/jsm/loaders/FBXLoader.js';
import { OBJLoader } from 'three/examples/jsm/loaders/OBJLoader.js';
import { PLYLoader } from 'three/examples/jsm/loaders/PLYLoader.js';
import { STLLoader } from 'three/examples/jsm/loaders/STLLoader.js';

// Models come in many formats, and scene files carry few. Here, away from the page, each becomes a GLB.

interface PictureLoader {
  manager: LoadingManager;
}

// The loaders read pictures with an element of a page. There is none here.
ImageLoader.prototype.load = function load(
  this: PictureLoader,
  url: string,
  onLoad?: (image: never) => void,
  _onProgress?: unknown,
  onError?: (error: unknown) => void,
) {
  const { manager } = this;
  manager.itemStart(url);
  readPicture(url)
    .then((picture) => onLoad?.(picture as never))
    .catch((error) => {
      onError?.(error);
      manager.itemError(url);
    })
    .finally(() => manager.itemEnd(url));
  return undefined as never;
};

/** Only what lies in the model itself: it may not fetch anything. */
async function readPicture(url: string): Promise<ImageBitmap> {
  if (!/^(blob|data):/.test(url)) throw new Error(`${url} is a file of its own.`);
  return createImageBitmap(await (await fetch(url)).blob());
}

export async function convertModel(format: string, bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const manager = new LoadingManager();
  const pictures = whenIdle(manager);
  const scene = decodeModelFile(format, bytes, manager);
  await pictures();
  dropMissingPictures(scene);
  scene.updateMatrixWorld(true);
  return exportGlb(scene);
}

/** Call what it gives after loading has begun: it waits for the last picture. */
function whenIdle(manager: LoadingManager): () => Promise<void> {
  let started = 0;
  let ended = 0;
  let resolve = () => {};
  const [start, end] = [manager.itemStart, manager.itemEnd];
  manager.itemStart = (url) => {
    started += 1;
    start(url);
  };
  manager.itemEnd = (url) => {
    ended += 1;
    end(url);
    if (ended >= started) resolve();
  };
  return () =>
    new Promise((done) => {
      resolve = done;
      if (ended >= started) done();
    });
}

function decodeModelFile(format: string, bytes: Uint8Array, manager: LoadingManager): Object3D {
  const buffer = new Uint8Array(bytes).buffer;
  const text = () => new TextDecoder().decode(bytes);
  switch (format) {
    case 'obj':
      return new OBJLoader(manager).parse(text());
    case 'fbx':
      return new FBXLoader(manager).parse(buffer, '');
    case 'dae': {
      Object.assign(globalThis, { DOMParser });
      const collada = new ColladaLoader(manager).parse(text(), '');
      if (!collada) throw new Error('The Collada file could not be read.');
      return collada.scene;
    }
    case 'stl':
      return importedMesh(new STLLoader(manager).parse(buffer));
    case 'ply':
      return importedMesh(new PLYLoader(manager).parse(buffer));
    default:
      throw new Error(`Unsupported 3D model format: .${format}`);
  }
}

/** A shape that came without a look. */
function importedMesh(geometry: BufferGeometry): Mesh {
  geometry.computeVertexNormals();
  geometry.computeBoundingBox();
  const mesh = new Mesh(geometry, new MeshStandardMaterial({ color: '#7b8790', roughness: 0.72, metalness: 0.04 }));
  mesh.name = 'Imported mesh';
  return mesh;
}

/** Pictures that are files of their own stay behind, and the model comes in its plain colours. */
function dropMissingPictures(scene: Object3D): void {
  scene.traverse((part) => {
    const { material } = part as Partial<Mesh>;
    for (const own of [material ?? []].flat() as (Material & Record<string, unknown>)[]) {
      for (const [name, value] of Object.entries(own)) {
        if (value instanceof Texture && !value.image) own[name] = null;
      }
    }
  });
}

async function exportGlb(scene: Object3D): Promise<Uint8Array<ArrayBuffer>> {
  const options = { binary: true, onlyVisible: false, truncateDrawRange: true, maxTextureSize: 1024 };
  const glb = await new GLTFExporter().parseAsync(scene, options);
  if (!(glb instanceof ArrayBuffer)) throw new Error('Could not convert this model to GLB.');
  return new Uint8Array(glb);
}
