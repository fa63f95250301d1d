/*
 * Holds the shelf of things that can be put on a stage, and lets it be listed, searched and
 * coloured. Two fixed tables are built while the module loads, so the helpers that fill them must
 * stand above them. libraryEntries joins both tables with the operator's own templates, in that
 * order, and gives each entry a size. findLibraryEntries narrows such a list by text and by the
 * type that entryType works out.
 */
import type { SceneObjectTemplate } from '../records/rig-drawings';
import type { Dimensions, SceneObjectKind } from '../records/scene';
import { sceneModelDimensions } from './model-sizes';
import { sceneObjectKindLabel } from './objects';

// The shelf from which a stage is built: shapes that are drawn from their size, and small models.

const template = (
  kind: SceneObjectKind,
  name: string,
  [width, height, depth]: readonly [number, number, number],
  properties?: Record<string, unknown>,
): SceneObjectTemplate => ({ kind, name, dimensions: { width, height, depth }, properties });

const stage = (shape: string, edgeStyle = 'square') => ({ shape, deckThickness: 0.12, edgeStyle });
/**
 * Without a fabric the key is left out altogether, because spreading undefined adds nothing. The
 * border passes undefined to reach the third argument: 3.5 plus its height of 1.5 comes to 5, the
 * height of the leg.
 */
const cloth = (pleatingPercentage: number, fabric?: string, bottomHeight = 0) => ({
  bottomHeight,
  pleatingPercentage,
  ...(fabric && { fabric }),
});

export const sceneObjectTemplates: readonly SceneObjectTemplate[] = [
  template('stage', 'Rectangular stage', [8, 0.4, 5], stage('rectangular')),
  template('stage', 'Circular stage', [6, 0.4, 6], stage('circular', 'round')),
  template('stage', 'Thrust stage', [8, 0.4, 7], stage('thrust')),
  template('stage', 'Runway', [2, 0.4, 10], stage('runway')),
  template('floor', 'Floor', [10, 0.05, 8]),
  template('platform', 'Stage deck section', [2.44, 0.3, 1.22], { shape: 'rectangular', deckThickness: 0.12 }),
  template('truss', 'Box truss', [4, 0.3, 0.3], { structureType: 'box' }),
  template('truss', 'Ladder truss', [4, 0.3, 0.12], { structureType: 'ladder' }),
  template('ground-support', 'Goalpost', [8, 5, 0.4], { structureType: 'goalpost' }),
  template('ground-support', 'Tower', [0.6, 6, 0.6], { structureType: 'tower' }),
  template('pipe', 'Pipe / bar', [4, 0.08, 0.08]),
  template('wall', 'Wall / scenic flat', [5, 3, 0.15]),
  template('drape', 'Black drape', [5, 4, 0.05], cloth(50, 'velour')),
  template('drape', 'White drape', [5, 4, 0.05], cloth(50, 'muslin')),
  template('drape', 'Sharkstooth gauze', [8, 5, 0.03], cloth(0, 'gauze')),
  template('leg', 'Leg', [1.5, 5, 0.04], cloth(50)),
  template('border', 'Border', [10, 1.5, 0.04], cloth(50, undefined, 3.5)),
  template('cyc', 'Cyclorama', [10, 5, 0.04], cloth(0)),
  template('screen', 'Projection screen', [5, 3, 0.08]),
  template('led-wall', 'LED wall', [6, 3.5, 0.25]),
  template('stairs', 'Stairs', [2, 1, 2]),
  template('platform', 'Platform / riser', [3, 0.6, 2]),
  template('scenery', 'Ramp', [2, 1, 4]),
  template('barrier', 'Safety barrier', [2.5, 1.1, 0.1]),
  template('custom', 'Custom object', [1, 1, 1]),
];

export interface CatalogueModel {
  id: string;
  name: string;
  kind: SceneObjectKind;
  /**
   * Doubles as the type that entryType returns, so the type filter compares with it.
   */
  category: string;
  /** The model's file without its ending; several entries can share one. */
  file: string;
  dimensions: Dimensions;
  author: string;
  licence: string;
}

/**
 * The size is looked up by id, even where the file is shared: 'singer' uses the file 'performer'
 * but needs a size under 'singer'. An id without one becomes a cube of 1.
 */
const model = (
  id: string,
  name: string,
  category: string,
  file = id,
  kind: SceneObjectKind = 'scenery',
): CatalogueModel => ({
  ...{ id, name, kind, category, file },
  dimensions: sceneModelDimensions.get(id) ?? { width: 1, height: 1, depth: 1 },
  ...{ author: 'Kestrane', licence: 'CC0-1.0' },
});

const sceneModelCatalogue: readonly CatalogueModel[] = [
  model('performer', 'Performer', 'Performer'),
  model('singer', 'Singer', 'Performer', 'performer'),
  model('drummer', 'Drummer', 'Performer', 'performer'),
  model('guitarist', 'Guitar Player', 'Performer', 'guitar-player'),
  model('bass-player', 'Bass Player', 'Performer'),
  model('keyboard-player', 'Keyboard Player', 'Performer', 'performer'),
  model('microphone', 'Microphone', 'Production'),
  model('drum-kit', 'Drum Kit', 'Instrument'),
  model('bass-guitar', 'Bass Guitar', 'Instrument'),
  model('guitar', 'Guitar', 'Instrument'),
  model('keyboard', 'Keyboard / Piano', 'Instrument'),
  model('midi-controller', 'MIDI Controller', 'Instrument'),
  model('guitar-amp', 'Guitar Amp', 'Backline'),
  model('bass-amp', 'Bass Amp', 'Backline', 'guitar-amp'),
  model('barrier', 'Crowd Barrier', 'Stage', 'barrier', 'barrier'),
];

export interface LibraryEntry extends SceneObjectTemplate {
  dimensions: Dimensions;
  model?: CatalogueModel;
}

/**
 * A model's category wins over its kind: the crowd barrier counts as 'Stage', while the safety
 * barrier has no model and takes the label of its kind.
 */
export const entryType = ({ kind, model: own }: LibraryEntry): string => own?.category ?? sceneObjectKindLabel(kind);

/** Everything on the shelf, with what the operator has put there. */
export const libraryEntries = (customTemplates: readonly SceneObjectTemplate[]): LibraryEntry[] => [
  ...sceneObjectTemplates.map(withSize),
  ...sceneModelCatalogue.map((own) => ({
    ...{ kind: own.kind, name: own.name, dimensions: { ...own.dimensions }, model: own },
  })),
  ...customTemplates.map(withSize),
];

/**
 * The copy is shallow: dimensions and properties stay the template's own objects, so changing them
 * in place changes the template too.
 */
const withSize = (entry: SceneObjectTemplate): LibraryEntry => ({
  ...entry,
  dimensions: entry.dimensions ?? { width: 1, height: 1, depth: 1 },
});

export function findLibraryEntries(entries: readonly LibraryEntry[], search: string, type: string): LibraryEntry[] {
  const wanted = search.trim().toLowerCase();
  return entries.filter((entry) => {
    // Name, type and kind form one text, so 'ground support' and 'ground-support' both find the
    // tower. The search must occur in it as one run: 'player performer' finds the bass player,
    // 'bass performer' does not. An empty search matches everything.
    const text = `${entry.name} ${entryType(entry)} ${entry.kind}`.toLowerCase();
    return text.includes(wanted) && (type === 'all' || entryType(entry) === type);
  });
}

/** Cloth is dark unless it says otherwise, and the rest has the grey of aluminium. */
export function libraryColour({ name, kind }: Pick<LibraryEntry, 'name' | 'kind'>): string {
  // Comes before the kind, or a 'White drape' would turn out dark. The capital counts, and the
  // kind does not.
  if (name.startsWith('White')) return '#e7e8e8';
  return ['drape', 'leg', 'border', 'tab'].includes(kind) ? '#202329' : '#64717a';
}
