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
import type { PanelKind } from '../../../domain/layout/records';
import { panelTitles, workspaceIds } from '../../../domain/layout/views';

export const panelIcons: Readonly<Record<PanelKind, LucideIcon>> = {
  views: Layers,
  fixtures: Lightbulb,
  groups: LayoutGrid,
  programmer: SlidersVertical,
  palettes: Palette,
  playbacks: SquarePlay,
  executors: Grid3x3,
  'cue-list': ListTree,
  effects: Activity,
  'pixel-mapper': Paintbrush,
  visualiser: Image,
  macros: Sparkles,
  'rig-drawings': FileSpreadsheet,
  patch: Cable,
  'midi-mapping': Music,
  settings: Settings,
  'control-layout': LayoutGrid,
  'tracking-sheet': BookOpen,
};

export interface WorkspaceTab {
  id: PanelKind;
  label: string;
  icon: LucideIcon;
}

/** Every view that a panel can show. */
export const panelViewTypes: readonly WorkspaceTab[] = [...panelTitles].map(([id, label]) => ({
  id: id as PanelKind,
  label,
  icon: panelIcons[id as PanelKind],
}));

/** The workspaces of the sidebar, in its order. */
export const workspaceTabs: readonly WorkspaceTab[] = panelViewTypes.filter(({ id }) => workspaceIds.includes(id));
