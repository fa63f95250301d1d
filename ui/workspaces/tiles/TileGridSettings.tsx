/*
 * Shows the grid settings of a panel as fields and turns each edit into a change of the panel's
 * own fields.
 */
import { resolveWindowGridSettings } from '../../../domain/layout/grids';
import type { GridSettings } from '../../../domain/records/layout';
import { panelGridFields } from '../../commands/layout/tile-grid';
import type { PanelSettingsProps } from '../workspace';
import { GridFields } from './GridFields';

/** The settings of a panel that shows tiles, for all that have no others. */
export function TileGridSettings(props: PanelSettingsProps) {
  const [grid, change] = usePanelGrid(props);
  return <GridFields {...grid} max={32} onChange={change} />;
}

/**
 * The patch holds only what was edited, so it is laid over the resolved grid and panelGridFields
 * gets a whole one.
 */
export function usePanelGrid({ panel, change }: PanelSettingsProps) {
  const grid = resolveWindowGridSettings(panel);
  return [grid, (patch: Partial<GridSettings>) => change(panelGridFields({ ...grid, ...patch }))] as const;
}
