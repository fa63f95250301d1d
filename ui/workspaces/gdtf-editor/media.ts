/*
 * Finds, stores and removes the pictures, models and drawings that nodes name in their attributes.
 * The assets map a path in the archive to base64 text, while attributes mostly hold a bare name,
 * so much of the work is matching the two without regard to folder, ending or case. The check
 * functions throw a message for people and are meant to run before the file is read; the set
 * functions take its data and don't check again. Set and remove functions change the asset and the
 * attribute together and return the resulting document.
 */
import { ownValue } from '../../../domain/core/maps';
import { freeName } from '../../../domain/core/text';
import { setAsset } from '../../../domain/gdtf-document/archive';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf } from '../../../domain/gdtf-document/tree';

// The pictures and models of a fixture. Attributes name them, and the folder says what they are.

type Assets = GdtfDocument['assets'];

/**
 * Without a slash, lastIndexOf gives -1 and the whole path is returned.
 */
export const lastSegment = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/**
 * Only the last ending goes, so "gobo.v2.png" becomes "gobo.v2". A dot in a folder name is left
 * alone, because the ending must not contain a slash.
 */
const withoutExtension = (path: string) => path.replace(/\.[^./]*$/, '');

/** By this a file and an attribute that means it are alike. */
const assetNameKey = (path = ''): string => withoutExtension(lastSegment(path)).trim().toLowerCase();

/**
 * PNG is not listed, since assetUrl takes it for every ending that isn't found here.
 */
const imageTypes: Readonly<Record<string, string>> = {
  svg: 'image/svg+xml',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
};

export const extensionOf = (path: string) => /\.([^./]*)$/.exec(path)?.[1]?.toLowerCase() ?? '';

/** For an image element. */
export const assetUrl = (assets: Assets, path: string): string =>
  `data:${imageTypes[extensionOf(path)] ?? 'image/png'};base64,${ownValue(assets, path) ?? ''}`;

/** As text, for drawings. */
export function readDrawing(assets: Assets, path: string | undefined): string {
  const data = path === undefined ? undefined : ownValue(assets, path);
  try {
    // atob gives one character per byte. Those codes are put back into bytes and then decoded as
    // UTF-8, or letters beyond ASCII would come out wrong.
    return data === undefined ? '' : new TextDecoder().decode(Uint8Array.from(atob(data), (own) => own.charCodeAt(0)));
  } catch {
    // Broken base64 makes atob throw; the drawing then counts as empty.
    return '';
  }
}

const imageAttributes = new Set(['Thumbnail', 'MediaFileName', 'SVGFront', 'SVGSide']);
const isImage = (path: string) => /\.(png|jpe?g|webp|gif|svg)$/i.test(path);

/** Only these two are seen by every console, which reads no other format. */
const isPngOnly = (attribute: string) => attribute === 'Thumbnail' || attribute === 'MediaFileName';

/**
 * The thumbnail of the fixture type is left out, because it has functions of its own further down,
 * for a photo and a drawing under one name.
 */
export const namesImage = ({ tag }: GdtfNode, attribute: string) =>
  imageAttributes.has(attribute) && !(tag === 'FixtureType' && attribute === 'Thumbnail');

/** The path of the picture that the attribute means. */
export function findImageAsset({ assets }: GdtfDocument, attribute: string, value: string): string | undefined {
  if (!imageAttributes.has(attribute) || !value) return undefined;
  const paths = Object.keys(assets).filter(isImage);
  // A path that ends with the very value wins over a looser match. The slash before the value
  // keeps "star.png" from finding "bigstar.png".
  const exact = paths.find((path) => path === value || path.endsWith(`/${value}`));
  if (exact !== undefined) return exact;
  // Only picture endings are removed from the value, so a bare name with a dot, such as "gobo.v2",
  // still finds "wheels/gobo.v2.png".
  const wanted = lastSegment(value).replace(/\.(png|jpe?g|webp|gif|svg)$/i, '');
  return paths.find(
    (path) =>
      withoutExtension(lastSegment(path)).toLowerCase() === wanted.toLowerCase() &&
      (attribute !== 'MediaFileName' || /^wheels\//i.test(path)),
  );
}

/** What is said of a file before it is read. */
export interface ChosenFile {
  name: string;
  type: string;
  size: number;
}

const mostBytes = 50_000_000;

/**
 * A file of exactly 50,000,000 bytes still passes.
 */
function checkSize({ size }: ChosenFile, message: string): void {
  if (size > mostBytes) throw new Error(message);
}

/** Puts a file where another one was, which goes if it had another path. */
function replaceAsset(document: GdtfDocument, former: string | undefined, path: string, data: string): GdtfDocument {
  const cleared = former === undefined || former === path ? document : setAsset(document, former, undefined);
  return setAsset(cleared, path, data);
}

/**
 * An attribute that isn't listed puts its picture at the top of the archive.
 */
const imageFolders: Readonly<Record<string, string>> = {
  MediaFileName: 'wheels/',
  SVGFront: 'models/svg_front/',
  SVGSide: 'models/svg_side/',
};

export function checkImage(attribute: string, file: ChosenFile): void {
  if (!file.type.startsWith('image/')) throw new Error('Choose an image file.');
  // Either the type or the ending is enough to count as PNG.
  if (isPngOnly(attribute) && file.type !== 'image/png' && !file.name.toLowerCase().endsWith('.png')) {
    throw new Error('GDTF fixture thumbnails and wheel images must be PNG files.');
  }
  checkSize(file, 'Choose an image smaller than 50 MB.');
}

export const imageAccept = (attribute: string) => (isPngOnly(attribute) ? '.png,image/png' : 'image/*,.svg');

/** Makers number their gobos: the first of two wheels must not get the picture of the second. */
function freeImageName(document: GdtfDocument, attribute: string, file: ChosenFile, data: string): string {
  // A name is taken only when the picture behind it differs. Choosing the same picture again
  // therefore keeps its name and stores no second copy.
  const isTaken = (name: string) => {
    const path = findImageAsset(document, attribute, name);
    return path !== undefined && ownValue(document.assets, path) !== data;
  };
  return freeName(withoutExtension(lastSegment(file.name)) || 'image', { has: isTaken }, ' ');
}

/**
 * Stores the picture under the name that the attribute already has, or under a free one made from
 * the file's name. With "Stars" linked to wheels/Stars.png, a new file other.png replaces that
 * path and the attribute stays "Stars".
 */
export function setImage(
  document: GdtfDocument,
  node: GdtfNode,
  attribute: string,
  file: ChosenFile,
  data: string,
): GdtfDocument {
  const value = attributeOf(node, attribute);
  const linked = findImageAsset(document, attribute, value);
  const extension = extensionOf(file.name) || 'png';
  const name = value ? withoutExtension(lastSegment(value)) : freeImageName(document, attribute, file, data);
  // A linked picture is replaced in its own folder. The folder table is used only when the
  // attribute finds no picture.
  const base = linked === undefined ? `${imageFolders[attribute] ?? ''}${name}` : withoutExtension(linked);
  const path = `${base}.${extension}`;
  const stored = replaceAsset(document, linked, path, data);
  // The PNG attributes hold the bare name, without folder or ending. For the others only the asset
  // changes.
  return isPngOnly(attribute)
    ? setNodeAttribute(stored, node.id, attribute, withoutExtension(lastSegment(path)))
    : stored;
}

export function removeImage(document: GdtfDocument, node: GdtfNode, attribute: string): GdtfDocument {
  const linked = findImageAsset(document, attribute, attributeOf(node, attribute));
  // The attribute is cleared even if it points to no picture.
  const without = linked === undefined ? document : setAsset(document, linked, undefined);
  return setNodeAttribute(without, node.id, attribute, undefined);
}

// Models: the bodies themselves, and their drawings from three sides.

const meshFolders = ['gltf', 'gltf_low', 'gltf_high', '3ds'].map((name) => `models/${name}/`);

/**
 * One side from which a model is drawn. The folder has to be in lower case and end with a slash,
 * because isIn compares it with a lowered path.
 */
export interface DrawingView {
  title: string;
  folder: string;
  /** The attributes that say where its insertion point lies. */
  offsets: readonly [x: string, y: string];
}

export const drawingViews: readonly DrawingView[] = [
  { title: 'Top view', folder: 'models/svg/', offsets: ['SVGOffsetX', 'SVGOffsetY'] },
  { title: 'Side view', folder: 'models/svg_side/', offsets: ['SVGSideOffsetX', 'SVGSideOffsetY'] },
  { title: 'Front view', folder: 'models/svg_front/', offsets: ['SVGFrontOffsetX', 'SVGFrontOffsetY'] },
];

/**
 * Files are found by the File attribute or by the model's name. Blank ones are left out, so that a
 * model without a file has no empty key to match.
 */
const modelKeys = (model: GdtfNode) =>
  new Set(['File', 'Name'].map((name) => assetNameKey(attributeOf(model, name))).filter(Boolean));

/**
 * The closing slash of the folder matters: without it "models/gltf" would also accept
 * "models/gltf_low".
 */
const isIn = (path: string, folder: string) => path.toLowerCase().startsWith(folder);

/**
 * There can be several paths, since files with the same name may lie in more than one of the mesh
 * folders.
 */
export function modelMeshes({ assets }: GdtfDocument, model: GdtfNode): string[] {
  const keys = modelKeys(model);
  return Object.keys(assets).filter(
    (path) =>
      meshFolders.some((folder) => isIn(path, folder)) &&
      /\.(glb|gltf|3ds)$/i.test(path) &&
      keys.has(assetNameKey(path)),
  );
}

/**
 * Takes the first drawing that matches, or undefined when this side has none.
 */
export function modelDrawing({ assets }: GdtfDocument, model: GdtfNode, { folder }: DrawingView): string | undefined {
  const keys = modelKeys(model);
  return Object.keys(assets).find(
    (path) => isIn(path, folder) && path.toLowerCase().endsWith('.svg') && keys.has(assetNameKey(path)),
  );
}

/** New files of a model are called like this. */
const modelFileName = (model: GdtfNode, fallback = 'model') =>
  withoutExtension(lastSegment(attributeOf(model, 'File') || attributeOf(model, 'Name') || fallback)) || 'model';

/**
 * The ending decides and not the type, because setMesh also builds the path from the ending.
 */
export function checkMesh(file: ChosenFile): void {
  if (!['glb', 'gltf', '3ds'].includes(extensionOf(file.name))) {
    throw new Error('Choose a GLB, GLTF or 3DS model file.');
  }
  checkSize(file, 'Choose a 3D model smaller than 50 MB.');
}

export function setMesh(
  document: GdtfDocument,
  model: GdtfNode,
  replaced: string | undefined,
  file: ChosenFile,
  data: string,
): GdtfDocument {
  const extension = extensionOf(file.name);
  // A replaced mesh keeps its folder, so a new file for models/gltf_high/base.glb stays in
  // gltf_high. A further mesh goes by its ending to the 3ds or the gltf folder.
  const folder = replaced?.slice(0, replaced.lastIndexOf('/')) ?? `models/${extension === '3ds' ? '3ds' : 'gltf'}`;
  const name = modelFileName(model, file.name);
  const stored = replaceAsset(document, replaced, `${folder}/${name}.${extension}`, data);
  // The asset is named after the model and not after the chosen file, unless the model has neither
  // File nor Name. Writing that name to File keeps the two matched.
  return setNodeAttribute(stored, model.id, 'File', name);
}

export function checkDrawing(file: ChosenFile): void {
  if (!file.name.toLowerCase().endsWith('.svg') && file.type !== 'image/svg+xml') {
    throw new Error('Choose an SVG drawing.');
  }
  checkSize(file, 'Choose an SVG smaller than 50 MB.');
}

export function setDrawing(document: GdtfDocument, model: GdtfNode, view: DrawingView, data: string): GdtfDocument {
  const name = modelFileName(model);
  // The former drawing is looked up before anything changes. It may have been found by the model's
  // name, in which case its path differs and it is removed.
  const stored = replaceAsset(document, modelDrawing(document, model, view), `${view.folder}${name}.svg`, data);
  return setNodeAttribute(stored, model.id, 'File', name);
}

const isOfModels = (path: string) =>
  [...meshFolders, ...drawingViews.map(({ folder }) => folder)].some((own) => isIn(path, own));

/**
 * Meshes and drawings both count, as they share the one name in File.
 */
const hasModelFile = ({ assets }: GdtfDocument, key: string) =>
  Object.keys(assets).some((path) => isOfModels(path) && assetNameKey(path) === key);

/** The name of the files goes with the last of them. */
export function removeMesh(document: GdtfDocument, model: GdtfNode, path: string): GdtfDocument {
  const without = setAsset(document, path, undefined);
  // The rest is searched after the removal, or the file would find itself and the name would never
  // be cleared. If File names something else, it stays.
  const key = assetNameKey(path);
  const isNamed = assetNameKey(attributeOf(model, 'File')) === key;
  return isNamed && !hasModelFile(without, key) ? setNodeAttribute(without, model.id, 'File', undefined) : without;
}

export function removeDrawing(document: GdtfDocument, model: GdtfNode, path: string): GdtfDocument {
  const without = setAsset(document, path, undefined);
  // Another side or a mesh with the same name still needs the File attribute, so it is cleared
  // only when none is left.
  return hasModelFile(without, assetNameKey(modelFileName(model)))
    ? without
    : setNodeAttribute(without, model.id, 'File', undefined);
}

// The fixture as a whole: a photo and a drawing, at the top of the archive and with one name.

export type FixtureImageFormat = 'png' | 'svg';

/**
 * Only paths without a folder count, so a picture in wheels/ is never taken for the fixture's own.
 * The thumbnail "lamp" finds "Lamp.PNG" for the format png.
 */
export function fixtureImage(
  { assets }: GdtfDocument,
  fixtureType: GdtfNode,
  format: FixtureImageFormat,
): string | undefined {
  const key = assetNameKey(attributeOf(fixtureType, 'Thumbnail'));
  if (!key) return undefined;
  return Object.keys(assets).find(
    (path) => !path.includes('/') && path.toLowerCase().endsWith(`.${format}`) && assetNameKey(path) === key,
  );
}

export function checkFixtureImage(format: FixtureImageFormat, file: ChosenFile): void {
  const type = format === 'png' ? 'image/png' : 'image/svg+xml';
  if (file.type !== type && !file.name.toLowerCase().endsWith(`.${format}`)) {
    throw new Error(`Choose a ${format.toUpperCase()} fixture image.`);
  }
  checkSize(file, 'Choose an image smaller than 50 MB.');
}

export function setFixtureImage(
  document: GdtfDocument,
  fixtureType: GdtfNode,
  format: FixtureImageFormat,
  file: ChosenFile,
  data: string,
): GdtfDocument {
  // Some files name the picture with its ending, which both of them then share.
  const stored = lastSegment(attributeOf(fixtureType, 'Thumbnail').trim()).replace(/\.(png|svg)$/i, '');
  // The stored name comes before the name of the new file, so a drawing added to a photo gets the
  // photo's name and one attribute leads to both.
  const name = stored || withoutExtension(file.name).trim() || 'thumbnail';
  const former = fixtureImage(document, fixtureType, format);
  return setNodeAttribute(replaceAsset(document, former, `${name}.${format}`, data), fixtureType.id, 'Thumbnail', name);
}

export function removeFixtureImage(
  document: GdtfDocument,
  fixtureType: GdtfNode,
  format: FixtureImageFormat,
): GdtfDocument {
  const path = fixtureImage(document, fixtureType, format);
  const without = path === undefined ? document : setAsset(document, path, undefined);
  // The attribute stays as long as either format is left, because both are found through it. This
  // has to be asked of the document from which the file is already gone.
  const isNeeded = fixtureImage(without, fixtureType, 'png') ?? fixtureImage(without, fixtureType, 'svg');
  return isNeeded === undefined ? setNodeAttribute(without, fixtureType.id, 'Thumbnail', undefined) : without;
}

// Drawings have units of their own.

export interface DrawingBox {
  /**
   * In the drawing's own units. This and y are the upper left corner, and both may be negative.
   */
  x: number;
  y: number;
  width: number;
  height: number;
}

const usualSize = 1024;

/**
 * parseFloat stops at the unit, so "200mm" counts as 200. A missing, unreadable, zero or negative
 * size becomes 1024.
 */
const quotedNumber = (text: string, name: string) => {
  const value = Number.parseFloat(new RegExp(`${name}=["']([^"']*)`, 'i').exec(text)?.[1] ?? '');
  return Number.isFinite(value) && value > 0 ? value : usualSize;
};

/** Of the fixture's drawing: one with a faulty view box is drawn in the usual one. */
export function drawingBox(text: string): DrawingBox {
  const viewBox = /viewBox\s*=\s*["']([^"']*)["']/i.exec(text)?.[1];
  if (viewBox === undefined) {
    return { x: 0, y: 0, width: quotedNumber(text, 'width'), height: quotedNumber(text, 'height') };
  }
  // Missing numbers get defaults that fail the check below, and a fifth number fails it as well.
  // So "0 0 200" has height 0, and the whole box is replaced by 0, 0, 1024, 1024 instead of
  // mending a part.
  const [x = Number.NaN, y = Number.NaN, width = 0, height = 0, ...others] = viewBox
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const isWhole = others.length === 0 && [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
  return isWhole ? { x, y, width, height } : { x: 0, y: 0, width: usualSize, height: usualSize };
}

/**
 * A percentage for CSS, held between 0 and 100 so that a point outside the box sits at its edge.
 * In a box from -50 with width 200, the point 0 lies at 25%. The size must be above zero, which
 * drawingBox sees to.
 */
const share = (value: number, start: number, size: number) =>
  `${Math.min(100, Math.max(0, ((value - start) / size) * 100))}%`;

/** Where a point of the drawing lies on its picture. */
export const placeInDrawing = (box: DrawingBox, x: number, y: number) => ({
  left: share(x, box.x, box.width),
  top: share(y, box.y, box.height),
});
