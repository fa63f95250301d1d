import { bytesToDataUrl } from '../../../domain/core/bytes';
import { createId } from '../../../domain/core/ids';
import { messageOf } from '../../../domain/core/text';
import type { SceneObject } from '../../../domain/records/scene';
import { readAssetBounds } from '../../../domain/stage/bounds';
import { addDefaultClasses, defaultClassForKind } from '../../../domain/stage/classes';
import { modelSourceFile } from '../../../domain/stage/model-asset';
import { type CatalogueModel, type LibraryEntry, libraryColour } from '../../../domain/stage/object-library';
import { middleOfFloor } from '../../../domain/stage/stage-of-plan';
import type { App } from '../../app/app';
import { readGdtf } from '../../app/files/gdtf-reader';
import { readModel } from '../../app/files/model-files';
import { selectSceneObject } from '../visualiser/selection';
import { applySceneChange, changeObjects } from './edit';
import { currentSelection, sceneEditor } from './editor';

// What comes onto the stage from the shelf and from single files. One thing at a time.

/** Runs unless something else is on its way. False when nothing came of it. */
async function importing(app: App, failure: string, run: () => Promise<void>): Promise<boolean> {
  const editor = sceneEditor(app);
  if (editor.getState().importing) return false;
  editor.setState({ importing: true });
  try {
    await run();
    return true;
  } catch (error) {
    app.status.say(`${failure}: ${messageOf(error)}`);
    return false;
  } finally {
    editor.setState({ importing: false });
  }
}

const newObject = (
  app: App,
): Pick<SceneObject, 'matrix' | 'visible' | 'drawingVisible' | 'locked' | 'transparency' | 'wireframe'> => ({
  ...{ matrix: middleOfFloor(app.show.getState().show), visible: true, drawingVisible: true },
  ...{ locked: false, transparency: 0, wireframe: false },
});

/** Puts the object onto the current layer and class, or the class of its kind, and selects it. */
function addObject(app: App, object: SceneObject, label: string, category?: string): void {
  const { layerId, classId } = sceneEditor(app).getState();
  const added = {
    ...object,
    layerId: layerId || undefined,
    classId: classId || defaultClassForKind(object.kind, category),
  };
  applySceneChange(
    app,
    (show) => {
      if (added.classId) addDefaultClasses(show);
      show.sceneObjects.push(added);
    },
    label,
  );
  selectSceneObject(app, added.id);
}

export const addLibraryObject = (app: App, entry: LibraryEntry): Promise<boolean> =>
  importing(app, `Could not add ${entry.name}`, async () => {
    const { name, kind, dimensions, model, properties } = entry;
    const id = createId('scene-object');
    const shape: Partial<SceneObject> = model
      ? await loadCatalogueSceneModel(id, model)
      : { source: 'proxy', colour: libraryColour(entry), properties: properties && { ...properties } };
    const own = { id, name, kind, dimensions: { ...dimensions } };
    addObject(app, { source: 'proxy', ...newObject(app), ...shape, ...own }, `Add ${name}`, model?.category);
    app.status.say(`Added ${name}${model ? ' as an embedded GLB model' : ''}`);
  });

const modelFiles = import.meta.glob<string>('../../../assets/models/*.glb', {
  query: '?url',
  import: 'default',
  eager: true,
});

async function loadCatalogueSceneModel(id: string, model: CatalogueModel): Promise<Partial<SceneObject>> {
  const { name, file } = model;
  const answer = await fetch(modelFiles[`../../../assets/models/${file}.glb`] ?? '').catch(() => undefined);
  if (!answer?.ok) throw new Error(`Could not load bundled model ${name}.`);
  const bytes = new Uint8Array(await answer.arrayBuffer());
  return {
    ...{
      source: 'glb',
      assetFormat: 'glb', // By it the model is known again, and gets its size.
      sourceFile: modelSourceFile(model.id, id),
    },
    assetDataUrl: bytesToDataUrl(bytes, 'model/gltf-binary'),
    assetBounds: readAssetBounds(bytes, 'glb'),
    notes: 'Bundled low-poly scene model. Stored as GLB so it is embedded in MVR export.',
  };
}

/** Makes an object from a fixture file or a model. */
export const importSceneModel = (app: App, file: File): Promise<boolean> =>
  importing(app, 'Could not import scene model', async () => {
    addObject(app, await sceneModelFromFile(app, file), `Import ${file.name}`);
    app.status.say(`Imported ${file.name} into the scene`);
  });

const replacedFields = [
  'source',
  'sourceFile',
  'assetFormat',
  'assetDataUrl',
  'assetBounds',
  'warning',
  'notes',
] as const;

/** Gives an object another model, and leaves it where it is. */
export const replaceSceneModel = (app: App, file: File, targetId: string): Promise<boolean> =>
  importing(app, 'Could not replace scene model', async () => {
    const model = await sceneModelFromFile(app, file);
    const target = app.show.getState().show.sceneObjects.find(({ id }) => id === targetId);
    if (!target || target.locked) throw new Error('The selected object could not be replaced.');
    const fields = Object.fromEntries(replacedFields.map((field) => [field, model[field]]));
    const change = (object: SceneObject) =>
      void Object.assign(object, fields, model.dimensions && { dimensions: model.dimensions });
    applySceneChange(app, (show) => changeObjects(show, new Set([targetId]), change), 'Replace scene object model');
    app.status.say(`Replaced the model for ${currentSelection(app).primary?.name ?? 'scene object'}`);
  });

async function sceneModelFromFile(app: App, file: File): Promise<SceneObject> {
  const type = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase();
  if (type === 'gdtf') return gdtfSceneObject(app, file);
  if (type !== 'glb') throw new Error('Choose a GDTF or GLB file.');
  const object = await readModel(app, file);
  return { ...object, sourceFile: `Kestrane-${createId('scene-model')}.glb` };
}

/** The body of a fixture, as a thing on the stage. */
async function gdtfSceneObject(app: App, file: File): Promise<SceneObject> {
  const { manufacturer, name, models } = await readGdtf(app, file);
  const isBody = (model: { name: string }) => Number(/body|base|main/i.test(model.name));
  const [model] = models
    .flatMap((own) => {
      const { name: label = '', width = 0, height = 0, depth = 0, assetDataUrl, assetFormat } = own;
      return assetDataUrl && assetFormat ? [{ name: label, width, height, depth, assetDataUrl, assetFormat }] : [];
    })
    .sort((a, b) => isBody(b) - isBody(a) || b.width * b.height * b.depth - a.width * a.height * a.depth);
  if (!model) throw new Error('This GDTF file does not contain an embedded GLB or 3DS model.');
  const { width, height, depth, assetDataUrl, assetFormat } = model;
  const fixture = [manufacturer, name].filter(Boolean).join(' ') || file.name.replace(/\.gdtf$/i, '');
  return {
    ...newObject(app),
    ...{ id: createId('scene-object'), name: `${fixture} ${model.name}`.trim(), kind: 'custom' },
    ...{ source: assetFormat, assetFormat, assetDataUrl },
    sourceFile: `Kestrane-${createId('gdtf-model')}.${assetFormat}`,
    dimensions: width > 0 && height > 0 && depth > 0 ? { width, height, depth } : undefined,
    ...{ colour: '#64717a', notes: `Imported model from ${file.name}.` },
  };
}
