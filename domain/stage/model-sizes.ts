import type { Dimensions, SceneObject } from '../records/scene';

const size = (width: number, height: number, depth: number): Dimensions => ({ width, height, depth });

/** How large the scenery is that comes with the desk. Its files are in units of their own. */
export const sceneModelDimensions: ReadonlyMap<string, Dimensions> = new Map([
  ['performer', size(0.75, 1.75, 0.45)],
  ['singer', size(0.75, 1.75, 0.45)],
  ['guitarist', size(0.75, 1.75, 0.45)],
  ['bass-player', size(0.75, 1.75, 0.45)],
  ['drummer', size(0.8, 1.45, 0.8)],
  ['keyboard-player', size(0.8, 1.75, 0.7)],
  ['microphone', size(0.25, 1.6, 0.3)],
  ['drum-kit', size(1.5, 1.2, 1.2)],
  ['bass-guitar', size(0.42, 1.2, 0.12)],
  ['guitar', size(0.42, 1, 0.12)],
  ['keyboard', size(1.2, 0.95, 0.5)],
  ['midi-controller', size(1.1, 0.16, 0.55)],
  ['guitar-amp', size(0.65, 0.6, 0.35)],
  ['bass-amp', size(0.8, 0.9, 0.42)],
  ['speaker', size(0.55, 0.7, 0.4)],
  ['lighting-desk', size(1.6, 1.1, 0.8)],
  ['barrier', size(2.5, 1.1, 0.1)],
]);

const byLength = [...sceneModelDimensions.keys()].sort((a, b) => b.length - a.length);

/** The size of an object that was made from this scenery; nothing for others. */
export function findSceneModelDimensions(object: Pick<SceneObject, 'name' | 'notes' | 'sourceFile'>) {
  const file = (object.sourceFile ?? '').toLowerCase();
  const isOurs = object.notes?.includes('Bundled low-poly scene model') || file.startsWith('kestrane-');
  if (!isOurs) return undefined;
  const slug = object.name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return sceneModelDimensions.get(byLength.find((key) => file.includes(`kestrane-${key}-`)) ?? slug);
}
