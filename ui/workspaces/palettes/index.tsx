import { Palette as PaletteIcon } from 'lucide-react';
import { useMemo } from 'react';
import { isPaletteIdle } from '../../../domain/programmer/recall';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Palette } from '../../../domain/records/palettes';
import { paletteTypes } from '../../../domain/show/items';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useTileGrid } from '../../commands/layout/tile-grid';
import { selectEmptySlot } from '../../commands/modes/items';
import { useModeMarks } from '../../commands/modes/use-marks';
import { runningEffectPaletteIds } from '../../commands/programmer/palettes/press';
import { selectedColourMaster } from '../../commands/programmer/palettes/recall';
import { Choice, EmptyState } from '../../shared';
import { paletteTypeIcons } from '../../shared/tables/attributes';
import { FreeSlot, takesSlots } from '../tiles/FreeSlot';
import { SlotGrid } from '../tiles/SlotGrid';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import { PalettePanelSettings } from './PalettePanelSettings';
import { paletteTypeName } from './palette-types';
import '../tiles/slots.css';
import { PaletteActions } from './PaletteActions';
import { PaletteTile } from './PaletteTile';
import './palettes.css';
import { usePaletteType } from './use-palette-type';

export const workspace: WorkspaceParts = {
  component: PalettesWorkspace,
  panelActions: PaletteActions,
  panelSettings: PalettePanelSettings,
};

/** The recorded palettes of one type, or all of them. */
function PalettesWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const [type, selectType] = usePaletteType(panel);
  const [grid] = useTileGrid('palettes', panel);
  const all = useSlice(app.show, ({ show }) => show.palettes);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const recordedSlot = useSlice(app.modes, (state) => state.recordedSlot);
  const recalledId = useSlice(app.programmer, (state) => state.recalledPaletteId);
  const spreadStartId = useSlice(app.programmer, (state) => state.spreadStartPaletteId);
  const running = useRunningPalettes();
  const marks = useModeMarks('palette');
  const palettes = useMemo(
    () =>
      all
        .filter((palette) => type === 'all' || palette.type === type)
        .sort((a, b) => paletteTypes.indexOf(a.type) - paletteTypes.indexOf(b.type) || a.number - b.number),
    [all, type],
  );
  const idle = useIdlePalettes(palettes);
  const byNumber = useMemo(() => new Map(palettes.map((palette) => [palette.number, palette])), [palettes]);
  const isGapless = type === 'all';
  const switcher = panel
    ? panel.showPaletteSwitcher
      ? (panel.paletteSwitcherTypes ?? paletteTypes)
      : []
    : paletteTypes;

  return (
    <div className="palettes-workspace">
      {(!panel || switcher.length > 0) && (
        <div className="tile-toolbar">
          {switcher.length > 0 && (
            <Choice
              label="Palette type"
              className="palette-switcher"
              tabs={switcher.map((id) => ({
                id,
                label: paletteTypeName(id),
                title: paletteTypeName(id),
                icon: paletteTypeIcons[id],
              }))}
              active={type}
              onSelect={selectType}
            />
          )}
          {!panel && <PaletteActions />}
        </div>
      )}
      {isGapless && palettes.length === 0 && (
        <EmptyState
          icon={PaletteIcon}
          title="No palettes"
          body="Set some values, press Record and choose a slot of one type."
        />
      )}
      <SlotGrid
        key={type}
        rows={isGapless ? 1 : grid.rows}
        columns={grid.columns}
        count={isGapless ? palettes.length : (palettes.at(-1)?.number ?? 0)}
        rowHeight={70}
        lowRowHeight={44}
        fill={panel !== undefined && !isGapless}
        isKey={(place) => (isGapless ? place < palettes.length : byNumber.has(place + 1) || takesSlots(mode))}
      >
        {(place) => {
          const palette = isGapless ? palettes[place] : byNumber.get(place + 1);
          if (palette) {
            const { id, number, effects } = palette;
            return (
              <PaletteTile
                key={id}
                palette={palette}
                recalled={effects.length > 0 ? running.has(id) : id === recalledId}
                idle={mode === 'none' && idle.has(id)}
                isSpreadStart={id === spreadStartId}
                isRecorded={recordedSlot === `palette:${palette.type}:${number}`}
                {...marks(id)}
              />
            );
          }
          return isGapless ? null : (
            <FreeSlot
              key={`slot ${place}`}
              place={place}
              mode={mode}
              onSelect={(slot) => selectEmptySlot(app, 'palette', slot, type)}
            />
          );
        }}
      </SlotGrid>
    </div>
  );
}

/** While fixtures are selected: the palettes that would change nothing on them. */
function useIdlePalettes(palettes: readonly Palette[]): ReadonlySet<string> {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => selectedFixturesInOrder(show));
  const master = useSlice(app.playback, () => selectedColourMaster(app, { type: 'colour' }));
  return useMemo(() => {
    const { show } = app.show.getState();
    const isIdle = (palette: Palette) =>
      !(master && selectedColourMaster(app, palette)) && isPaletteIdle(show, palette, fixtures);
    return new Set(fixtures.length > 0 ? palettes.filter(isIdle).map(({ id }) => id) : []);
  }, [app, palettes, fixtures, master]);
}

/** Effects that end by themselves let go of their palette. */
function useRunningPalettes(): ReadonlySet<string | undefined> {
  const app = useApp();
  const effects = useSlice(app.show, ({ show }) => show.effects);
  const ids = useSlice(app.output, ({ clockNow }) => [...runningEffectPaletteIds(effects, clockNow)].join('\n'));
  return useMemo(() => new Set(ids.split('\n')), [ids]);
}
