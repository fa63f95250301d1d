import type { ComponentType } from 'react';
import type { ControlWindow } from '../../domain/layout/records';

/** `panel` is the one that holds the workspace. Without it the workspace has a whole drawer or window to itself. */
export interface WorkspaceProps {
  panel?: ControlWindow;
}

/**
 * How a workspace comes onto the screen. Each one is a folder `ui/workspaces/<name>/` whose `index.tsx` exports a
 * component with these properties and nothing else: the rest it reads from the app, with `useApp()` and slices of its
 * stores, and changes with commands whose first argument is the app. What a panel sets for itself it writes with
 * `updatePanel`; the grid of tiles comes from `useTileGrid`, whichever place the workspace stands in.
 */
export interface Workspace {
  /** Imported directly, or with `lazy` when it brings much along. Without it the place says that there is nothing yet. */
  component?: ComponentType<WorkspaceProps>;
  /** What it is for, in one sentence: the drawer's header says it. */
  subtitle?: string;
  /** Keys at the end of its panel's header. They are not drawn while the interface is locked. */
  panelActions?: ComponentType<{ panel: ControlWindow }>;
  /** Its panels go on working while the interface is locked. */
  whileLocked?: boolean;
}
