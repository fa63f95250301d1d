import { memo } from 'react';
import { playbackLevel } from '../../../domain/engine/playbacks';
import { playbackName } from '../../../domain/playback/contents';
import { executorName, executorPlayback } from '../../../domain/playback/executors';
import { readLevel } from '../../../domain/playback/master-levels';
import type { ControlWindow } from '../../../domain/records/layout';
import type { Executor, Playback } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useTileGrid } from '../../commands/layout/tile-grid';
import { useModeMarks } from '../../commands/modes/use-marks';
import { fireExecutor, pressFlashExecutor } from '../../commands/playback/executors';
import { useHold } from '../../commands/playback/use-hold';
import { ButtonDrawingArtwork, control, EmptySlotCell, type Marks, Tile } from '../../shared';
import { GridSettingsKey } from '../tiles/GridSettingsKey';
import { SlotGrid } from '../tiles/SlotGrid';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import '../tiles/slots.css';
import './executors.css';

export const workspace: WorkspaceParts = {
  component: ExecutorsWorkspace,
  panelActions: ExecutorActions,
  panelSettings: TileGridSettings,
};

const ROW_HEIGHT = 72;

/** The modes that can use a free slot. */
const slotModes = ['record', 'edit'] as const;

/** Numbered keys, each of which plays a playback in its own way. */
function ExecutorsWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const [grid] = useTileGrid('executors', panel);
  const executors = useSlice(app.show, ({ show }) => show.executors);
  const playbacks = useSlice(app.show, ({ show }) => show.playbacks);
  const globalMode = useSlice(app.modes, (state) => state.globalMode);
  const mode = slotModes.find((one) => one === globalMode);
  const isTarget = mode !== undefined || globalMode === 'delete';
  const marks = useModeMarks('executor');
  const highest = Math.max(0, ...executors.map(({ number }) => number));
  /** What a slot shows; one without a playback in use is free. */
  const inSlot = (place: number) => {
    const executor = executors.find(({ number }) => number === place + 1);
    const playback = executorPlayback({ playbacks }, executor);
    return executor && playback ? { executor, playback } : undefined;
  };

  return (
    <div className="executors-workspace">
      {!panel && (
        <div className="tile-toolbar">
          <ExecutorActions />
        </div>
      )}
      <SlotGrid
        rows={grid.rows}
        columns={grid.columns}
        count={highest}
        rowHeight={ROW_HEIGHT}
        fill={panel !== undefined}
        isKey={(place) => mode !== undefined || inSlot(place) !== undefined}
      >
        {(place) => {
          const number = place + 1;
          const taken = inSlot(place);
          if (taken) {
            const { id } = taken.executor;
            return <ExecutorTile key={id} {...taken} target={isTarget} deleteMarked={marks(id).deleteMarked} />;
          }
          return (
            <EmptySlotCell
              key={`slot ${place}`}
              slot={number}
              interactive={mode !== undefined}
              mode={mode ?? 'none'}
              {...control(`Executor ${number}`, 'executor:<number>:fire', { number })}
              onSelect={() => fireExecutor(app, number)}
            />
          );
        }}
      </SlotGrid>
    </div>
  );
}

const actionWords: Record<Executor['action'], string> = { flash: 'Flash', 'timed-flash': 'Timed', toggle: 'Toggle' };

interface ExecutorTileProps extends Pick<Marks, 'target' | 'deleteMarked'> {
  executor: Executor;
  playback: Playback;
}

/** Memoised: a level that moves draws the tiles of its playback alone. */
const ExecutorTile = memo(function ExecutorTile({ executor, playback, ...marks }: ExecutorTileProps) {
  const app = useApp();
  const { number, action, buttonDrawingId } = executor;
  const name = useSlice(app.show, ({ show }) => executorName(show, executor));
  const isMacro = playback.assignedType === 'macro';
  const masters = useSlice(app.show, ({ show }) => show.masters);
  const isUp = useSlice(app.playback, ({ levels }) => Math.round(playbackLevel(playback, levels)) > 0);
  const level = useSlice(app.playback, ({ levels }) => Math.round(readLevel({ masters }, playback, levels)));
  const contents = useSlice(app.show, ({ show }) => playbackName(show, playback)) ?? playback.label;
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  const hold = useHold((isHeld) => pressFlashExecutor(app, number, isHeld ? 100 : 0));
  return (
    <Tile
      kind="executor"
      number={number}
      name={name}
      active={isUp}
      {...marks}
      {...control(`Executor ${number} ${name}`, 'executor:<number>:fire', { number })}
      data-touch-drag-scroll-ignore={action === 'flash'}
      {...(action === 'flash' && hold)}
      onClick={() => fireExecutor(app, number)}
    >
      {buttonDrawingId && <ButtonDrawingArtwork drawings={drawings} drawingId={buttonDrawingId} />}
      <span className="count">
        <span>{contents === name ? '' : contents}</span>
        <span>{isMacro ? 'Run' : actionWords[action]}</span>
        {!isMacro && <b>{`${level}%`}</b>}
      </span>
    </Tile>
  );
});

/** The key of its panel's header, and of the workspace itself. */
function ExecutorActions({ panel }: { panel?: ControlWindow }) {
  const [grid, change] = useTileGrid('executors', panel);
  return <GridSettingsKey label="Executor grid settings" grid={grid} onChange={change} />;
}
