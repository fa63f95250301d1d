import { isOverlapDirection } from '../../../domain/core/order';
import { normaliseCueListColumns } from '../../../domain/cues/columns';
import { defaultViewGrid, normalisePanelGrid, parseGridSettings, parseStoredJson } from '../../../domain/layout/grids';
import { parseControlWindows, parsePaletteLayouts } from '../../../domain/layout/views';
import type { GridSettings, SavedLayout } from '../../../domain/records/layout';
import type { OverlapDirection } from '../../../domain/records/palettes';
import {
  activeEffectsArea,
  cueSettingArea,
  customKeyframesArea,
  layerColumnArea,
  sidebarArea,
  type WidthRange,
} from '../../shared/tables/areas';
import type { LayoutState } from '../stores/layout';
import type { ServicesState } from '../stores/services';
import type { ShowState } from '../stores/show';
import type { TimingState } from '../stores/timing';
import { flag, integer, json, type Setting, seconds, text } from './formats';
import { mavrinDeviceList } from './mavrin-devices';
import { type PageStorage, readText, writeText } from './page-storage';

// What belongs to this computer rather than to a show. Each row names a field of a store and the key under which it is
// kept: read once when the window starts, written whenever it changes.

type Rows<State> = { [Field in keyof State]?: Setting<State[Field]> };

const panelGrid = json('kestrane.controlGridSettings', (stored) =>
  normalisePanelGrid(parseStoredJson(stored), defaultViewGrid),
);

const tiles = (rows: number, columns: number): GridSettings => ({
  rows,
  columns,
  hideEmptySlots: false,
  showTypeFilter: false,
  showSelectionOrder: true,
});

const tileGrid = (key: string, rows: number, columns: number) =>
  json(key, (stored) => parseGridSettings(stored, tiles(rows, columns)));

const width = (key: string, { initial, min, max }: WidthRange) => integer(key, initial, min, max);

export const settings = {
  timing: {
    fadeTime: seconds('kestrane.globalFadeTime', 60),
    fixtureOffset: seconds('kestrane.globalFixtureOffset', 10),
    overlapDirection: text('kestrane.globalOverlapDirection', parseDirection),
  },
  layout: {
    controlGrid: panelGrid,
    windows: json('kestrane.controlWindows', (stored, storage) => parseControlWindows(stored, panelGrid.read(storage))),
    paletteLayouts: json('kestrane.paletteLayouts', parsePaletteLayouts),
    fixtureGrid: tileGrid('kestrane.fixtureGridSettings', 6, 6),
    groupGrid: tileGrid('kestrane.groupGridSettings', 4, 1),
    paletteGrid: tileGrid('kestrane.paletteGridSettings', 4, 4),
    executorGrid: tileGrid('kestrane.executorGridSettings', 3, 4),
    viewsGrid: json('kestrane.viewsGridSettings', readViewsGrid),
    playbacksPerPage: integer('kestrane.playbacksPerPage', 12, 4, 48),
    cueListSidebarVisible: flag('kestrane.cueListSidebarVisible', true),
    trackingSheetVisible: flag('kestrane.cueListTrackingSheetVisible', false),
    cueListColumns: json('kestrane.cueListColumns', (stored) => normaliseCueListColumns(parseStoredJson(stored))),
    sidebarWidth: width('kestrane.sidebarWidth', sidebarArea),
    sidebarCollapsed: flag('kestrane.sidebarCollapsed', false),
    // 0 stands for the default, which depends on the window.
    drawerWidth: integer('kestrane.drawerWidth', 0, 0),
  },
  services: {
    mavrinEnabled: flag('kestrane.mavrin.enabled', false),
    mavrinPort: integer('kestrane.mavrin.port', 31888, 1024, 65535),
    mavrinInterfaceId: text('kestrane.mavrin.interfaceId'),
    mavrinAllowPairing: flag('kestrane.mavrin.allowPairing', true),
    mavrinRequireApproval: flag('kestrane.mavrin.requireApproval', true),
    mavrinDevices: mavrinDeviceList,
  },
  show: {
    // Only written: the show brings its own views along.
    savedLayouts: json('kestrane.savedWindowLayouts', (): SavedLayout[] => []),
  },
} satisfies {
  timing: Rows<TimingState>;
  layout: Rows<LayoutState>;
  services: Rows<ServicesState>;
  show: Rows<ShowState>;
};

type Values<Group> = { [Field in keyof Group]: Group[Field] extends Setting<infer Value> ? Value : never };

type StoredSettings = { [Group in keyof typeof settings]: Values<(typeof settings)[Group]> };

export function readSettings(storage: PageStorage): StoredSettings {
  const readGroup = (rows: Record<string, Setting<unknown>>) =>
    Object.fromEntries(Object.entries(rows).map(([field, setting]) => [field, setting.read(storage)]));
  return Object.fromEntries(
    Object.entries(settings).map(([group, rows]) => [group, readGroup(rows)]),
  ) as unknown as StoredSettings;
}

/** Widths that workspaces keep by themselves. */
export const paneWidths = {
  effectsList: width('kestrane.effects.activeListWidth', activeEffectsArea),
  effectKeyframes: width('kestrane.effects.customKeyframesWidth', customKeyframesArea),
  pixelMapperLayers: width('kestrane.pixelMapper.layerColumnWidth', layerColumnArea),
};

/** One that was pulled narrower in a small window counts only there. */
export const cueSettingWidth: Setting<number> = {
  key: 'kestrane.cueSettingsWidth',
  read(storage) {
    const stored = Number(readText(storage, 'kestrane.cueSettingsWidth') || Number.NaN);
    const { min, initial, max } = cueSettingArea;
    return stored >= min && stored <= max ? stored : initial;
  },
  write: String,
};

function parseDirection(stored: string): OverlapDirection {
  return isOverlapDirection(stored) ? stored : 'normal';
}

/** Two columns were the default once: whoever never chose them gets today's four. */
function readViewsGrid(stored: string | null, storage: PageStorage): GridSettings {
  const grid = parseGridSettings(stored, tiles(3, 4));
  const migrated = 'kestrane.viewsGridSettings.fourColumnDefault.v1';
  if (readText(storage, migrated) === 'true') return grid;
  writeText(storage, migrated, 'true');
  return grid.columns === 2 ? { ...grid, columns: 4 } : grid;
}
