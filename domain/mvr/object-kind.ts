import type { Dimensions, SceneObject, SceneObjectKind } from '../records/scene';

/** Word by word, in the order in which they are tried. Plans come in several languages. */
const namedKinds: readonly [RegExp, SceneObjectKind][] = [
  [/\b(pipe|boom|bar)s?\b/, 'pipe'],
  [/(?<!\p{L})(led|video)[\s_-]*(wall|wand|screen)s?(?!\p{L})/u, 'led-wall'],
  [/\b(drape|curtain|softgood|vorhang)s?\b/, 'drape'],
  [/\b(cyc|cyclorama)s?\b/, 'cyc'],
  [/\b(screen|projection)s?\b/, 'screen'],
  [/\b(stair|step)s?\b/, 'stairs'],
  [/\b(barrier|barricade)s?\b/, 'barrier'],
  [/\bfloors?\b/, 'floor'],
  [
    /(?<!\p{L})(audience|auditorium|seat(s|ing)?|zuschauer(raum|tribüne)?|sitzreihen?|tribünen?|publikum|publi(e)?k|gradins?|gradas|butacas|pubblico|platea|widownia|hlediště|läktare)(?!\p{L})/u,
    'audience',
  ],
  [/\b(stage|deck|platform|riser)+s?\b/, 'stage'],
  [
    /^(b(ü|ue)hnenboden|(toneel|podium|speel)vloer|scengolv|scenegulv|(sol|suelo|pavimento|piso|chão) (del?|do) (scène|escenario|palco(scenico)?))(?!\p{L})/u,
    'stage',
  ],
  // Elsewhere in a name these say where something belongs, such as a "rideau de scène".
  [
    /^((saal|hallen|fu(ß|ss))?boden|sol|(zaal)?vloer|suelo|pavimento|piso|chão|plateia|(hall|salongs)?golv|(hall|sal)?gulv|posadzka|podłoga|podlaha)(?!\p{L})/u,
    'floor',
  ],
  [
    /^((haupt)?b(ü|ue)hne|plateau|scène|podium|podest|prakti(k|c)a(bel|ble|bl)n?s?|tarima|pedana|toneel|escenario|palco|palcoscenico|scena?|estrada|jeviště)(?!\p{L})/u,
    'stage',
  ],
  // In English a scene is something else, with more of a name.
  [/^scene(?=( \d\S*)? sceneobject$)/, 'stage'],
  [/\b(venue|room|building|wall|ceiling)s?\b/, 'venue'],
];

/** Scene files don't say what a thing is; its name often does. */
export function mvrObjectKind(tag: string, name: string): SceneObjectKind {
  if (tag === 'Truss' || tag === 'Support') return 'truss';
  if (tag === 'VideoScreen') return 'screen';
  const text = `${name} ${tag}`.normalize('NFC').trim().toLowerCase();
  return namedKinds.find(([pattern]) => pattern.test(text))?.[1] ?? 'scenery';
}

const objectTags: readonly string[] = ['Truss', 'Support', 'VideoScreen', 'SceneObject'];

/** What a thing is in a scene file. */
export function mvrObjectTag({ mvrTag, kind }: SceneObject): string {
  if (mvrTag && objectTags.includes(mvrTag)) return mvrTag;
  if (kind === 'truss') return 'Truss';
  return kind === 'screen' || kind === 'led-wall' ? 'VideoScreen' : 'SceneObject';
}

const proxySizes: Partial<Record<SceneObjectKind, Dimensions>> = {
  truss: { width: 2, height: 0.3, depth: 0.3 },
  stage: { width: 4, height: 0.25, depth: 3 },
  floor: { width: 10, height: 0.05, depth: 8 },
  venue: { width: 5, height: 3, depth: 0.2 },
};

/** The box that stands for an object without a model. */
export const mvrProxyDimensions = (kind: SceneObjectKind): Dimensions => ({
  ...(proxySizes[kind] ?? { width: 1, height: 1, depth: 1 }),
});
