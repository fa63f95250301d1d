import type { PanelKind } from '../../domain/layout/records';
import { ControlLayoutEditor } from './control-layout/ControlLayoutEditor';
import { CueListActions, CueListsWorkspace } from './cue-lists';
import { ExecutorActions, ExecutorsWorkspace } from './executors';
import { FixturesWorkspace } from './fixtures';
import { FixtureGridSettings } from './fixtures/FixtureGridSettings';
import { GroupActions, GroupsWorkspace } from './groups';
import { PalettesWorkspace } from './palettes';
import { PaletteActions } from './palettes/PaletteActions';
import { PatchWorkspace } from './patch';
import { PlaybackActions, PlaybacksWorkspace } from './playbacks';
import { AttributeEditorWorkspace } from './programmer';
import { EditorActions } from './programmer/EditorActions';
import { SettingsWorkspace } from './settings';
import { ViewsWorkspace } from './views';
import type { Workspace } from './workspace';

/**
 * Every workspace that the drawer, a panel or a window of its own can show. Titles and icons stand with the sidebar's, in
 * `shared/tables/workspaces`. A row without a component is a workspace that does not exist yet.
 */
export const workspaces: Readonly<Record<PanelKind, Workspace>> = {
  views: { component: ViewsWorkspace, whileLocked: true },
  fixtures: {
    component: FixturesWorkspace,
    subtitle: 'Compact fixture selection with drag range selection for busking.',
    panelActions: FixtureGridSettings,
    whileLocked: true,
  },
  groups: {
    component: GroupsWorkspace,
    subtitle: 'Groups store fixture selection only, keeping programming values separate.',
    panelActions: GroupActions,
    whileLocked: true,
  },
  programmer: {
    component: AttributeEditorWorkspace,
    subtitle:
      'Select a bank, adjust the virtual wheels, enter exact values, recall personality presets, or fan values across selected fixtures.',
    panelActions: EditorActions,
  },
  palettes: {
    component: PalettesWorkspace,
    subtitle: 'Record and recall reusable attribute values. Each palette panel can focus on a different palette type.',
    panelActions: PaletteActions,
    whileLocked: true,
  },
  playbacks: { component: PlaybacksWorkspace, panelActions: PlaybackActions, whileLocked: true },
  executors: {
    component: ExecutorsWorkspace,
    subtitle: 'Trigger existing playbacks or record the programmer directly to an executor slot.',
    panelActions: ExecutorActions,
    whileLocked: true,
  },
  'cue-list': { component: CueListsWorkspace, panelActions: CueListActions },
  effects: {},
  'pixel-mapper': {},
  visualiser: { whileLocked: true },
  macros: {},
  'rig-drawings': {},
  patch: {
    component: PatchWorkspace,
    subtitle: 'Add, repatch, rename, and inspect fixture footprints using universe.address addressing.',
  },
  'midi-mapping': {},
  settings: { component: SettingsWorkspace, subtitle: 'Display, output, and general preferences.' },
  'control-layout': { component: ControlLayoutEditor, whileLocked: true },
  'tracking-sheet': {},
};
