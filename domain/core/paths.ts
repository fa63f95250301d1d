// Names of files inside an archive. Programs write them with either slash and in any letter case.

/** By which a file is found, however it is written. */
export const normaliseArchivePath = (path: string) => path.replaceAll('\\', '/').replace(/^\.\//, '').toLowerCase();

/** The last part of the path. */
export const baseName = (path: string) => path.replace(/^.*[/\\]/s, '');

/** Where a file lies that another one in the folder refers to. */
export function resolveArchivePath(folder: string, path: string): string {
  const segments: string[] = [];
  for (const segment of `${folder}/${path}`.replaceAll('\\', '/').split('/')) {
    if (segment === '..') segments.pop();
    else if (segment && segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}

/** A name with a single percent sign is no code. */
export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

const mimeTypes: ReadonlyMap<string, string> = new Map([
  ['glb', 'model/gltf-binary'],
  ['gltf', 'model/gltf+json'],
  ['3ds', 'application/x-3ds'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['webp', 'image/webp'],
  ['gdtf', 'application/zip'],
  ['mvr', 'application/zip'],
  ['zip', 'application/zip'],
]);

/** What follows the last full stop, in lower case. */
export const fileFormat = (name: string) => /\.([^./\\]*)$/.exec(name)?.[1]?.trim().toLowerCase() ?? '';

export const mimeTypeForFile = (name: string) => mimeTypes.get(fileFormat(name)) ?? 'application/octet-stream';

/** The file of a fixture type, as its name is written in the archive. */
export const gdtfFileName = (name: string) => (/\.gdtf$/i.test(name) ? name : `${name}.gdtf`);
