import { bytesToDataUrl } from '../core/bytes';
import { childElements, type XmlElement } from '../core/xml';
import { readZipEntry, type ZipEntry } from '../core/zip';
import type { GdtfModel } from '../records/gdtf';
import { firstDescendant, optionalAttribute } from './xml-values';

/** A picture or 3D model of a fixture file. */
interface GdtfAsset {
  /** As the archive has it. */
  name: string;
  /** The path in lower case, with forward slashes. */
  key: string;
  /** The last part of the path, and the same without its extension. */
  base: string;
  stem: string;
  extension: string;
  url: string;
}

export interface GdtfAssetIndex {
  /** In the order of the archive. */
  assets: GdtfAsset[];
  /** By path, by file name and by file name without extension. */
  lookup: Map<string, GdtfAsset[]>;
}

const imageTypes: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['bmp', 'image/bmp'],
]);

const modelTypes: ReadonlyMap<string, string> = new Map([
  ['3ds', 'application/x-3ds'],
  ['glb', 'model/gltf-binary'],
]);

/** The media type of each ending that counts in a fixture file. */
export const assetTypes: ReadonlyMap<string, string> = new Map([...imageTypes, ...modelTypes]);

/** In the order of preference. */
const photoExtensions = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp'];
const pictureExtensions = [...photoExtensions, 'svg'];

export const extensionOf = (name: string) => /\.([a-z0-9]+)$/.exec(name.toLowerCase())?.[1] ?? '';

function pathParts(name: string) {
  const key = name
    .replaceAll('\\', '/')
    .replace(/^(\.\/|\/)/, '')
    .toLowerCase();
  const base = key.slice(key.lastIndexOf('/') + 1);
  return { key, base, stem: base.replace(/\.[a-z0-9]+$/, '') };
}

export function createAssetIndex(files: readonly { name: string; url: string }[] = []): GdtfAssetIndex {
  const assets = files.map(({ name, url }) => ({ name, url, ...pathParts(name), extension: extensionOf(name) }));
  const lookup = new Map<string, GdtfAsset[]>();
  for (const asset of assets) {
    for (const text of [asset.key, asset.base, asset.stem]) {
      const found = lookup.get(text);
      if (found) found.push(asset);
      else lookup.set(text, [asset]);
    }
  }
  return { assets, lookup };
}

interface Limits {
  each: number;
  /** The first file that would be too much ends the collection. */
  together: number;
}

async function collect(archive: Uint8Array, entries: readonly ZipEntry[], types: typeof imageTypes, limits: Limits) {
  const files: { name: string; url: string }[] = [];
  let total = 0;
  for (const entry of entries) {
    const type = types.get(extensionOf(entry.name));
    if (!type || entry.uncompressedSize > limits.each) continue;
    if (total + entry.uncompressedSize > limits.together) break;
    const bytes = await readZipEntry(archive, entry, limits.each);
    total += bytes.length;
    files.push({ name: entry.name, url: bytesToDataUrl(bytes, type) });
  }
  return createAssetIndex(files);
}

export const collectGdtfImages = (archive: Uint8Array, entries: readonly ZipEntry[]) =>
  collect(archive, entries, imageTypes, { each: 1_500_000, together: 8_000_000 });

export const collectGdtfModels = (archive: Uint8Array, entries: readonly ZipEntry[]) =>
  collect(archive, entries, modelTypes, { each: 8_000_000, together: 24_000_000 });

/** Descriptions name files with or without folder and extension. The fullest match comes first. */
function findCandidates({ lookup }: GdtfAssetIndex, name: string | undefined): GdtfAsset[] {
  if (!name) return [];
  const { key, base, stem } = pathParts(name);
  const found = [key, base, stem].flatMap((text) => lookup.get(text) ?? []);
  return [...new Map(found.toReversed().map((asset) => [asset.key, asset])).values()].reverse();
}

function findImage(images: GdtfAssetIndex, name: string | undefined, extensions: readonly string[]) {
  const candidates = findCandidates(images, name);
  for (const extension of extensions) {
    const found = candidates.find((candidate) => candidate.extension === extension);
    if (found) return found;
  }
  return undefined;
}

/** The picture that a wheel slot or a channel set names, and its name. */
export function findPicture(images: GdtfAssetIndex, element: XmlElement) {
  const imageFileName = findResourceName(element);
  return { imageFileName, imageUrl: findImage(images, imageFileName, pictureExtensions)?.url };
}

export function findModelAsset(models: GdtfAssetIndex, name: string | undefined): Partial<GdtfModel> {
  const candidates = findCandidates(models, name);
  const found = candidates.find(({ extension }) => extension === 'glb') ?? candidates[0];
  if (!found) return {};
  return {
    assetFileName: found.name,
    assetFormat: found.extension === 'glb' ? 'glb' : '3ds',
    assetDataUrl: found.url,
  };
}

const resourceAttributes = ['MediaFileName', 'MediaFile', 'Image', 'ImageFile', 'FileName', 'File', 'Resource'];

/** The format has one way to name a picture, and its files have many. */
function findResourceName(element: XmlElement): string | undefined {
  for (const attribute of resourceAttributes) {
    const name = optionalAttribute(element, attribute);
    if (name) return name;
  }
  if (childElements(element).length === 0) return undefined;
  for (const tag of ['MediaFile', 'Image']) {
    const media = firstDescendant(element, tag);
    const name = media && optionalAttribute(media, 'Name');
    if (name) return name;
  }
  return undefined;
}

/** A picture that nothing names must look like one of the whole fixture. */
const leastScore = 110;

/** How much a file looks like a picture of the whole fixture. */
export function scoreThumbnailCandidate(asset: GdtfAsset, extensions: readonly string[]): number {
  const { key, base } = asset;
  const place = extensions.indexOf(asset.extension);
  let score = place < 0 ? 0 : 100 - place;
  if (base.startsWith('thumbnail')) score += 80;
  else if (base.includes('thumbnail')) score += 65;
  if (base.includes('fixture')) score += 30;
  if (base.includes('symbol')) score += 22;
  if (!key.includes('/')) score += 20;
  if (/(^|\/)(wheels?|gobos?|animations?|prisms?)\//.test(key)) score -= 80;
  if (/gobo|animation|prism|wheel/.test(base)) score -= 25;
  return score - Math.min(20, key.length / 16);
}

function findFixturePicture(images: GdtfAssetIndex, name: string | undefined, extensions: readonly string[]) {
  const named = findImage(images, name, extensions);
  if (named) return named;
  let best: GdtfAsset | undefined;
  let bestScore = leastScore;
  for (const asset of images.assets) {
    if (!extensions.includes(asset.extension)) continue;
    const score = scoreThumbnailCandidate(asset, extensions);
    if (best ? score <= bestScore : score < bestScore) continue;
    best = asset;
    bestScore = score;
  }
  return best;
}

/** The photo of the fixture and its symbol for plans. */
export function findFixturePictures(images: GdtfAssetIndex, fixtureType: XmlElement) {
  const name = optionalAttribute(fixtureType, 'Thumbnail') ?? findResourceName(fixtureType);
  const photo = findFixturePicture(images, name, photoExtensions);
  const symbol = findFixturePicture(images, name, ['svg']);
  return {
    thumbnailFileName: photo?.name,
    thumbnailUrl: photo?.url,
    symbolFileName: symbol?.name,
    symbolUrl: symbol?.url,
  };
}
