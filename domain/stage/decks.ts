import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds } from './bounds';
import { sceneObjectPlacement } from './location-objects';

// What the stage of a show consists of, and where its edges are.

type Scene = Pick<Show, 'sceneObjects'>;

/** What came with an imported plan, and was not built here. */
export const isOfPlan = ({ mvrTag }: SceneObject) => mvrTag !== undefined;

/** What positions themselves are measured from. */
export const stagesOf = ({ sceneObjects }: Scene) => sceneObjects.filter(({ kind }) => kind === 'stage');

export const floorsOf = ({ sceneObjects }: Scene) => sceneObjects.filter(({ kind }) => kind === 'floor');

/** Only these have edges that run across the stage or down it. */
const hasStraightEdges = (stage: SceneObject) =>
  stage.properties?.shape !== 'circular' &&
  Math.abs(Math.sin((sceneObjectPlacement(stage).rotation / 90) * Math.PI)) < 0.02;

/** Decks stand so close, in metres. */
export const gap = 0.05;

export type Deck = ReturnType<typeof sceneObjectWorldBounds>;

export const decksOf = (stages: readonly SceneObject[]): Deck[] =>
  stages.filter(hasStraightEdges).map(sceneObjectWorldBounds);

/** How far towards the audience a stage reaches; nothing for one without straight edges. */
export function frontOf(stages: readonly SceneObject[]): number | undefined {
  const decks = decksOf(stages);
  return decks.length === 0 ? undefined : wholeStage(decks).front;
}

/** The largest deck with all that touch it: a small stage among the audience has a middle of its own. */
export function wholeStage(decks: readonly Deck[]): { minX: number; maxX: number; front: number } {
  const areaOf = ({ minX, maxX, minZ, maxZ }: Deck) => (maxX - minX) * (maxZ - minZ);
  const touches = (one: Deck, other: Deck) =>
    Math.max(one.minX, other.minX) <= Math.min(one.maxX, other.maxX) + gap &&
    Math.max(one.minZ, other.minZ) <= Math.min(one.maxZ, other.maxZ) + gap;
  const stage = new Set([...decks].sort((one, other) => areaOf(other) - areaOf(one)).slice(0, 1));
  // A set also visits what joins it on the way.
  for (const deck of stage) for (const other of decks) if (touches(deck, other)) stage.add(other);
  const parts = [...stage];
  const minX = Math.min(...parts.map((deck) => deck.minX));
  const maxX = Math.max(...parts.map((deck) => deck.maxX));
  return { minX, maxX, front: frontEdgeOf(parts) };
}

/** Where more than half of the stage's width has ended, seen from the audience: an apron or a catwalk lies before it. */
function frontEdgeOf(decks: readonly Deck[]): number {
  const sides = decks.flatMap(({ minX, maxX }) => [minX, maxX]).sort((a, b) => a - b);
  const strips = sides.slice(1).map((right, index) => {
    const left = sides[index] ?? right;
    const middle = (left + right) / 2;
    const down = decks.filter(({ minX, maxX }) => minX <= middle && maxX >= middle);
    return { width: right - left, front: Math.max(...down.map(({ maxZ }) => maxZ)) };
  });
  strips.sort((one, other) => other.front - one.front);
  const most = 0.51 * strips.reduce((sum, { width }) => sum + width, 0);
  let width = 0;
  for (const strip of strips) {
    width += strip.width;
    if (width >= most) return strip.front;
  }
  return 0;
}
