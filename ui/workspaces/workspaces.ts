/*
 * Holds the table of workspaces, with what can be shown of each before its code is loaded, and
 * derives from it the lists that panels and the sidebar offer. The table is typed by PanelKind, so
 * a new kind does not compile without a row here. Lookups by plain string go through a map made
 * from the table, while titles and order come from the panel kinds.
 */
import {
  Activity,
  BookOpen,
  Cable,
  FileSpreadsheet,
  Grid3x3,
  Image,
  Layers,
  LayoutGrid,
  Lightbulb,
  ListTree,
  type LucideIcon,
  Music,
  Paintbrush,
  Palette,
  Settings,
  SlidersVertical,
  Sparkles,
  SquarePlay,
} from 'lucide-react';
import { panelTitles, workspaceIds } from '../../domain/layout/panel-kinds';
import type { PanelKind } from '../../domain/records/layout';
import type { Workspace } from './workspace';

/**
 * Every workspace that the drawer, a panel or a window of its own can show. Titles and the sidebar's order stand in
 * `domain/layout/panel-kinds`, because panels are stored with them.
 */
export const workspaces: Readonly<Record<PanelKind, Workspace>> = {
  views: { icon: Layers, whileLocked: true, load: () => import('./views') },
  fixtures: {
    icon: Lightbulb,
    subtitle: 'Compact fixture selection with drag range selection for busking.',
    whileLocked: true,
    // The import runs only when load is called, and the path is written out because the bundler
    // has to read it from the source. The Vite config also goes by these dynamic imports when it
    // gathers the workspaces into one file: a folder that the page imports statically would land
    // in the page's file instead.
    load: () => import('./fixtures'),
  },
  groups: {
    icon: LayoutGrid,
    subtitle: 'Groups store fixture selection only, keeping programming values separate.',
    whileLocked: true,
    // Calling load again does no harm: a module that has been imported once is not run a second
    // time.
    load: () => import('./groups'),
  },
  programmer: {
    icon: SlidersVertical,
    subtitle:
      'Select a bank, adjust the virtual wheels, enter exact values, recall personality presets, or fan values across selected fixtures.',
    load: () => import('./programmer'),
  },
  palettes: {
    icon: Palette,
    subtitle: 'Record and recall reusable attribute values. Each palette panel can focus on a different palette type.',
    whileLocked: true,
    load: () => import('./palettes'),
  },
  playbacks: { icon: SquarePlay, whileLocked: true, load: () => import('./playbacks') },
  executors: {
    icon: Grid3x3,
    subtitle: 'Trigger existing playbacks or record the programmer directly to an executor slot.',
    whileLocked: true,
    load: () => import('./executors'),
  },
  'cue-list': { icon: ListTree, load: () => import('./cue-lists') },
  effects: { icon: Activity, load: () => import('./effects') },
  'pixel-mapper': {
    icon: Paintbrush,
    subtitle:
      'Program layered pixel effects. Record the live result from a Pixel Map palette panel or directly to a playback.',
    load: () => import('./pixel-mapper'),
  },
  visualiser: { icon: Image, whileLocked: true, load: () => import('./visualiser') },
  macros: {
    icon: Sparkles,
    subtitle: 'Record actions, build logic, write sandboxed JavaScript, or describe a macro to AI.',
    load: () => import('./macros'),
  },
  'rig-drawings': {
    icon: FileSpreadsheet,
    subtitle:
      'One canonical physical rig for the visualiser, MVR exchange, documentation, power schedules, and print output.',
    load: () => import('./rig-drawings'),
  },
  patch: {
    icon: Cable,
    subtitle: 'Add, repatch, rename, and inspect fixture footprints using universe.address addressing.',
    load: () => import('./patch'),
  },
  'midi-mapping': {
    icon: Music,
    subtitle: 'Map MIDI notes, control changes, and OSC addresses onto the same desk controls.',
    load: () => import('./midi-mapping'),
  },
  settings: {
    icon: Settings,
    subtitle: 'Display, output, and general preferences.',
    load: () => import('./settings'),
  },
  'control-layout': { icon: LayoutGrid, whileLocked: true, load: () => import('./control-layout') },
  'tracking-sheet': { icon: BookOpen, load: () => import('./tracking-sheet') },
};

/**
 * A map, not the object itself, because ids can be any string: 'constructor' would find something
 * on a plain object, but finds nothing here. It has to stand above the lists below, which look up
 * their icons as soon as this module runs.
 */
const rows = new Map<string, Workspace>(Object.entries(workspaces));

export const isWorkspace = (id: string): boolean => rows.has(id);

/** Ids come from show files too: one that nobody knows leads to the settings. */
export const workspaceOf = (id: string): Workspace => rows.get(id) ?? workspaces.settings;

/**
 * Order and label follow panelTitles, for the sidebar too, since filtering keeps the order. An id
 * there without a row in the table would get the icon of the settings.
 */
interface WorkspaceTab {
  id: PanelKind;
  label: string;
  icon: LucideIcon;
}

/** Every view that a panel can show. */
export const panelViewTypes: readonly WorkspaceTab[] = [...panelTitles].map(([id, label]) => ({
  id: id as PanelKind,
  label,
  icon: workspaceOf(id).icon,
}));

/** The workspaces of the sidebar, in its order. */
export const workspaceTabs: readonly WorkspaceTab[] = panelViewTypes.filter(({ id }) => workspaceIds.includes(id));
