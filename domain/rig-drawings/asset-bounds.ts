import { base64ToBytes, dataUrlToBytes } from '../core/bytes';
import type { AssetBounds, SceneObject } from '../records/scene';
import { readAssetBounds } from '../stage/bounds';

/** The extents of models that nobody has measured yet, by the id of their object. Each file is looked at once. */
export function measureSceneModels(objects: readonly SceneObject[]): Map<string, AssetBounds> {
  const byFile = new Map<string, AssetBounds | undefined>();
  const found = new Map<string, AssetBounds>();
  for (const { id, assetBounds, assetDataUrl, assetFormat } of objects) {
    if (assetBounds || !assetDataUrl || !assetFormat) continue;
    if (!byFile.has(assetDataUrl)) byFile.set(assetDataUrl, measure(assetDataUrl, assetFormat));
    const bounds = byFile.get(assetDataUrl);
    if (bounds) found.set(id, bounds);
  }
  return found;
}

const glbHead = 20;

function measure(dataUrl: string, format: string): AssetBounds | undefined {
  try {
    if (format !== 'glb') return format === 'gltf' ? readAssetBounds(dataUrlToBytes(dataUrl), format) : undefined;
    // Only the description at the beginning says how large it is, and the rest may be a hundred megabytes.
    const start = dataUrl.indexOf(',') + 1;
    const read = (length: number) => base64ToBytes(dataUrl.slice(start, start + Math.ceil(length / 3) * 4));
    const head = read(glbHead + 1);
    const described = new DataView(head.buffer, head.byteOffset).getUint32(12, true);
    return readAssetBounds(read(glbHead + described), format);
  } catch {
    return undefined;
  }
}
