import { cueListStepLabel } from '../../../domain/cues/transport';
import type { SavedLayout } from '../../../domain/records/layout';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import type { ItemKind } from '../../app/stores/modes';
import { includePalette, includePlayback } from '../programmer/include';
import { forgetFixtures, removeFixtures } from './delete/fixtures';
import {
  forgetViews,
  removeCueListSteps,
  removeCueLists,
  removeExecutors,
  removeGroups,
  removeMidiMappings,
  removeOutputDevices,
  removePalettes,
  removePatchLocations,
  removePersonalities,
  removePlaybackPages,
  removePlaybacks,
  removePowerSources,
} from './delete/remove';

/** What the modes read of an item. */
export interface Item {
  id: string;
  name?: string;
  /** The name of a playback. */
  label?: string;
  /** Those of a fixture type. */
  model?: string;
  mode?: string;
  /** Each type of palettes counts for itself. */
  type?: string;
  number?: number;
  fixtureNumber?: number;
  slot?: number;
  pageId?: string;
  handleNumber?: number;
}

/** What can be done with the items of a kind. Where a field is absent, it can't. */
export interface ItemKindRow {
  /** Where they stand: in the show, or among the window's saved views. */
  list?(show: Show, views: SavedLayout[]): Item[];
  /** It has an editor, and this is what Edit mode calls it. The editor itself stands in `ui/workspaces/item-editors.ts`. */
  editor?: string;
  /** It has an editor that is not among those: whoever passes on the press opens it (`edit` in `items.ts`). */
  hasOwnEditor?: boolean;
  /** Loads what one holds into the programmer. */
  include?(app: App, id: string): void;
  /** What changes when one is moved. */
  move?: 'number' | 'slot' | 'handle';
  /** Takes them out of the show, and out of everything in it that names them. Changes the show. */
  remove?(show: Show, ids: ReadonlySet<string>, now: number): void;
  /** Takes them out of what the window remembers beside the show. */
  forget?(app: App, ids: ReadonlySet<string>): void;
}

/** Every kind of item. They are deleted in this order. */
const rows = {
  fixture: {
    list: (show) => show.fixtures,
    editor: 'fixture',
    move: 'number',
    remove: removeFixtures,
    forget: forgetFixtures,
  },
  personality: { list: (show) => show.personalities, remove: removePersonalities },
  group: { list: (show) => show.groups, editor: 'group', move: 'number', remove: removeGroups },
  palette: {
    list: (show) => show.palettes,
    editor: 'palette',
    include: includePalette,
    move: 'number',
    remove: removePalettes,
  },
  playback: {
    list: (show) => show.playbacks,
    editor: 'playback',
    include: includePlayback,
    move: 'handle',
    remove: removePlaybacks,
  },
  'playback-page': { list: (show) => show.playbackPages, remove: removePlaybackPages },
  executor: { list: (show) => show.executors, editor: 'executor', remove: removeExecutors },
  'cue-list': { list: (show) => show.cueLists, remove: removeCueLists },
  // Steps stand in their cue lists, and are named after both.
  'cue-list-step': {
    list: ({ cueLists }) =>
      cueLists.flatMap(({ id, steps }) =>
        steps.map((step) => ({ id: `${id}:${step.id}`, name: `Cue ${cueListStepLabel(step)}` })),
      ),
    hasOwnEditor: true,
    remove: removeCueListSteps,
  },
  layout: { list: (_, views) => views, editor: 'view', move: 'slot', forget: forgetViews },
  'midi-mapping': { list: (show) => show.midiMappings, remove: removeMidiMappings },
  'output-device': { list: (show) => show.outputDevices, editor: 'output device', remove: removeOutputDevices },
  'patch-location': { list: (show) => show.patchLocations, remove: removePatchLocations },
  'power-source': { list: (show) => show.powerSources, remove: removePowerSources },
} satisfies Record<ItemKind, ItemKindRow>;

export const itemKinds: Readonly<Record<ItemKind, ItemKindRow>> = rows;

/** The kinds with an editor. Edit mode acts on nothing else. */
export type ItemEditorTargetKind = {
  [Kind in ItemKind]: (typeof rows)[Kind] extends { editor: string } ? Kind : never;
}[ItemKind];

export type ItemOf<Kind extends ItemKind> = (typeof rows)[Kind] extends {
  list(show: Show, views: SavedLayout[]): (infer Found)[];
}
  ? Found
  : never;

export const hasEditor = (kind: ItemKind): kind is ItemEditorTargetKind => itemKinds[kind].editor !== undefined;
