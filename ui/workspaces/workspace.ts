import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { ControlWindow } from '../../domain/records/layout';

/** `panel` is the one that holds the workspace. Without it the workspace has a whole drawer or window to itself. */
export interface WorkspaceProps {
  panel?: ControlWindow;
}

export interface PanelSettingsProps {
  panel: ControlWindow;
  change(patch: Partial<ControlWindow>): void;
  /** A panel of the screen, not one inside a control layout. */
  isInGrid?: boolean;
}

/**
 * What a workspace brings onto the screen. Each one is a folder `ui/workspaces/<name>/` whose `index.tsx` exports it as
 * `workspace`. Its components get these properties and nothing else: the rest they read from the app, with `useApp()` and
 * slices of its stores, and change with commands whose first argument is the app. What a panel sets for itself they write
 * with `updatePanel`; the grid of tiles comes from `useTileGrid`, whichever place the workspace stands in.
 */
export interface WorkspaceParts {
  /** With `lazy` when it brings much along, so that this comes only when somebody opens it. */
  component: ComponentType<WorkspaceProps>;
  /** For the drawer's header, where it changes with what the workspace shows. It takes the place of the fixed sentence. */
  subtitle?: ComponentType;
  /** Keys at the end of its panel's header. They are not drawn while the interface is locked. */
  panelActions?: ComponentType<{ panel: ControlWindow }>;
  /** The fields that only its panels have, in Edit mode. */
  panelSettings?: ComponentType<PanelSettingsProps>;
}

/** What the desk knows of a workspace before its folder is loaded. */
export interface Workspace {
  icon: LucideIcon;
  /** What it is for, in one sentence: the drawer's header says it. */
  subtitle?: string;
  /** Its panels go on working while the interface is locked. */
  whileLocked?: boolean;
  /** Imports its folder, beside the page's first script. */
  load(): Promise<{ workspace: WorkspaceParts }>;
}
