/*
 * Picks by word matching which actions and which parts of the show go to the model along with a
 * prompt. The prompt first becomes a set of action ids. That set, with a few further word tests,
 * then decides which reference parts join those that are sent regardless. The same set also
 * filters the action catalogue and the reference rows, so a new family of actions needs its
 * trigger words here before the model hears of it.
 */
import { type ActionId, actionCatalog } from '../catalogue';
import { actionReferences } from './action-references';
import { type DeskInWords, type ReferencePart, referenceParts } from './references';

/** What a window asks for; the host makes messages of it. */
export interface MacroAiRequest {
  prompt: string;
  /** Those that the model may use. */
  actions: object[];
  /** What of the show they may name. */
  references: Record<string, unknown>;
  /** What the model answered first, and what is wrong with it. */
  previousDraft?: unknown;
  validationErrors?: string[];
}

/** With every request. */
const baseActionIds: readonly ActionId[] = [
  'fixture.select',
  'group.select',
  'programmer.values.set',
  'programmer.clear',
  'fixture.locate',
  'palette.recall',
];

/**
 * The group around the list makes both word boundaries hold for every alternative, so 'step' does
 * not match "stepping" and a plural needs its own form, as in 'macros?'. Without the g flag,
 * test() keeps no position between calls, so one pattern can serve many prompts.
 */
export const words = (list: string) => new RegExp(`\\b(?:${list})\\b`, 'i');

/**
 * The verb and the noun may come in either order but must share a sentence: "Create two groups"
 * matches, while "Select group 1. Record a look" does not, because the gap may not cross a full
 * stop or a line break.
 */
export const asksForGroup =
  /\b(?:add|create|make|record)\b[^.\r\n]*\bgroups?\b|\bgroups?\b[^.\r\n]*\b(?:add|create|make|record)\b/i;
export const asksForPatch = words('patch|patched|patching');

/** An id, or the first part of several. */
const offers: readonly { asked: RegExp; actions: readonly string[] }[] = [
  { asked: asksForGroup, actions: ['group.create'] },
  { asked: asksForPatch, actions: ['fixture.patch'] },
  {
    asked: words('cue|cue\\s*list|cue\\s*stack|sequence|step|follow|go\\s*back|timecode|then|after|wait|fade'),
    actions: ['cueList.'],
  },
  { asked: words('playback|handle|fader|flash|executor|playback\\s*page'), actions: ['playback.'] },
  { asked: words('blackout|freeze|grand\\s*master'), actions: ['output.'] },
  {
    asked: words(
      'effect|shape|phaser|chase|pulse|rainbow|strobe|circle|spiral|wave|waterfall|ballyhoo|sparkle|twinkle',
    ),
    actions: ['effect.'],
  },
  { asked: words('pixel|pixel\\s*mapper|pixel\\s*map|layer'), actions: ['pixelMapper.'] },
  { asked: words('workspace|window|panel|drawer'), actions: ['workspace.open'] },
  {
    asked: words('rename show|rename the show|show name|show property'),
    actions: ['show.name.set', 'show.property.set'],
  },
  { asked: words('macros?'), actions: ['macro.'] },
];

/** The actions that the words of a request call for. */
export function selectAiActionIds(prompt: string): Set<ActionId> {
  // Offers can add only ids that have a reference row; the base ids are in the set either way.
  const known = Object.keys(actionReferences) as ActionId[];
  const ids = new Set(baseActionIds);
  for (const { asked, actions } of offers) {
    // An address is the show's business only when nothing is to be patched.
    const isProperty = actions.includes('show.name.set');
    // "Change the universe of fixture 3" brings in the show property actions, but "Patch 4
    // fixtures at address 1" leaves them out and gets fixture.patch instead.
    const isAddress = isProperty && words('address|universe').test(prompt) && !asksForPatch.test(prompt);
    if (!asked.test(prompt) && !isAddress) continue;
    for (const id of known) if (actions.some((action) => id === action || isWithin(id, action))) ids.add(id);
  }
  return ids;
}

/**
 * Only an entry with a final dot stands for a family: 'cueList.' covers 'cueList.create', whereas
 * 'workspace.open' has to equal the whole id.
 */
const isWithin = (id: string, family: string) => family.endsWith('.') && id.startsWith(family);

const attributeWords = words(
  'attribute|dimmer|intensity|colour|color|red|green|blue|white|amber|uv|cyan|magenta|yellow|pan|tilt|position|zoom|focus|beam|gobo|prism|frost|shutter|strobe|look|lighting',
);
const paletteWords = words('palette|preset|colour|color|gobo|beam|position|focus|intensity');

const always: readonly ReferencePart[] = [
  'schemaVersion',
  'actionReferences',
  'literals',
  'currentShow',
  'currentSelection',
  'fixtures',
  'groups',
  'groupAuthoring',
];

/** Only what the request's words call for: the text that is sent stays small. */
export function selectMacroAiContext(desk: DeskInWords, prompt: string) {
  const actionIds = selectAiActionIds(prompt);
  const has = (family: string) => [...actionIds].some((id) => id === family || isWithin(id, family));
  const cues = has('cueList.');
  const effects = has('effect.');
  // Cues and effects store attribute values, so they bring personalities and palettes even when
  // the prompt names no attribute, as in "chase on group 1".
  const more: readonly (readonly [boolean, readonly ReferencePart[]])[] = [
    [attributeWords.test(prompt) || cues || effects, ['personalities']],
    [paletteWords.test(prompt) || cues || effects, ['palettes']],
    [cues, ['cues', 'cueLists', 'cueListAuthoring']],
    [has('playback.'), ['playbackPages', 'playbacks']],
    [effects, ['effectDefinitions', 'effectAuthoring', 'runningEffects']],
    [has('pixelMapper.'), ['currentPixelMapper']],
    [has('output.'), ['currentOutput']],
    [has('macro.'), ['macros', 'macroRuns']],
    [has('workspace.open'), ['workspaces']],
    [has('fixture.patch'), ['fixtureLibrary', 'patchLocations', 'patchAuthoring']],
    [has('show.property.set'), ['writableShowRoots']],
  ];
  const parts = [...always, ...more.flatMap(([isWanted, names]) => (isWanted ? names : []))];
  const references: Record<string, unknown> = {};
  for (const part of parts) references[part] = shortened(part, desk, { actionIds, effects });
  return { actionIds, references };
}

function shortened(
  part: ReferencePart,
  desk: DeskInWords,
  { actionIds, effects }: { actionIds: ReadonlySet<ActionId>; effects: boolean },
): unknown {
  if (part === 'actionReferences') {
    return Object.fromEntries(Object.entries(actionReferences).filter(([id]) => actionIds.has(id as ActionId)));
  }
  if (part === 'fixtures') {
    return referenceParts.fixtures(desk).map(({ manufacturer, model, mode, ...fixture }) => fixture);
  }
  // Without effects a palette only has to be identified for recall, so its values are dropped; a
  // custom effect takes its colours from them and needs the full entry.
  if (part === 'palettes' && !effects) {
    return desk.show.palettes.map(({ id, number, name, type }) => ({ id, number, name, type }));
  }
  return referenceParts[part](desk);
}

/** The whole request for a macro. */
export function buildMacroAiRequest(desk: DeskInWords, prompt: string): MacroAiRequest {
  const { actionIds, references } = selectMacroAiContext(desk, prompt);
  // Filtering keeps the order of the catalogue, not the order in which the ids were found.
  const actions = actionCatalog
    .filter(({ id }) => actionIds.has(id))
    .map(({ id, title, description, example }) => ({ id, title, description, example }));
  return { prompt, actions, references };
}
