import type { PanelKind } from '../records/layout';

interface PanelRow {
  /** What a panel of it is called at first. */
  title: string;
  /** It is a workspace of the sidebar. `workspace.open`, controllers and macros that a service drafts know these too. */
  inSidebar?: true;
  /** There is a gap before it. */
  beginsGroup?: true;
}

/** Every kind of panel, in the order of the sidebar and of all lists to choose from. */
export const panelKinds: Readonly<Record<PanelKind, PanelRow>> = {
  views: { title: 'Views', inSidebar: true },
  fixtures: { title: 'Fixtures', inSidebar: true },
  groups: { title: 'Groups', inSidebar: true },
  programmer: { title: 'Attribute Editor', inSidebar: true },
  palettes: { title: 'Palettes', inSidebar: true },
  playbacks: { title: 'Playbacks', inSidebar: true, beginsGroup: true },
  executors: { title: 'Executors', inSidebar: true },
  'cue-list': { title: 'Cue Lists', inSidebar: true },
  effects: { title: 'Effects', inSidebar: true, beginsGroup: true },
  'pixel-mapper': { title: 'Pixel Mapper', inSidebar: true },
  visualiser: { title: 'Visualiser', inSidebar: true },
  macros: { title: 'Macros', inSidebar: true },
  'rig-drawings': { title: 'Rig Drawings', inSidebar: true, beginsGroup: true },
  patch: { title: 'Patch', inSidebar: true },
  'midi-mapping': { title: 'Controller Mapping', inSidebar: true },
  settings: { title: 'Settings', inSidebar: true },
  'control-layout': { title: 'Control Layout' },
  'tracking-sheet': { title: 'Tracking Sheet' },
};

const rows = Object.entries(panelKinds);

/** Also for kinds that nobody knows, as files may name them. */
export const panelTitles: ReadonlyMap<string, string> = new Map(rows.map(([id, { title }]) => [id, title]));

/** The workspaces of the sidebar in its order. */
export const workspaceIds: readonly string[] = rows.filter(([, { inSidebar }]) => inSidebar).map(([id]) => id);

/** What the drawer opens: the show's own page and the workspaces. */
export const drawerIds: readonly string[] = ['show', ...workspaceIds];
