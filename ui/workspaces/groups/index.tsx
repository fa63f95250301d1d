import { Plus } from 'lucide-react';
import { memo, useMemo } from 'react';
import { counted } from '../../../domain/core/text';
import { isGroupFullySelected } from '../../../domain/programmer/selection';
import type { ControlWindow } from '../../../domain/records/layout';
import type { Group } from '../../../domain/records/palettes';
import { baseFixtureId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useTileGrid } from '../../commands/layout/tile-grid';
import { selectEmptySlot } from '../../commands/modes/items';
import { useModeMarks } from '../../commands/modes/use-marks';
import { pressGroup } from '../../commands/programmer/press';
import { recordGroup } from '../../commands/programmer/record/group';
import { ButtonDrawingArtwork, control, IconKey, Key, type Marks, Tile } from '../../shared';
import { FreeSlot, takesSlots } from '../tiles/FreeSlot';
import { GridSettingsKey } from '../tiles/GridSettingsKey';
import { SlotGrid } from '../tiles/SlotGrid';
import { TileGridSettings } from '../tiles/TileGridSettings';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import '../tiles/slots.css';

export const workspace: WorkspaceParts = {
  component: GroupsWorkspace,
  panelActions: GroupActions,
  panelSettings: TileGridSettings,
};

/** Recorded selections by their numbers. */
function GroupsWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const [grid] = useTileGrid('groups', panel);
  const groups = useSlice(app.show, ({ show }) => show.groups);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const recordedSlot = useSlice(app.modes, (state) => state.recordedSlot);
  const marks = useModeMarks('group');
  const byNumber = useMemo(() => new Map(groups.map((group) => [group.number, group])), [groups]);

  return (
    <div className="groups-workspace">
      {!panel && (
        <div className="tile-toolbar">
          <GroupActions />
        </div>
      )}
      <SlotGrid
        rows={grid.rows}
        columns={grid.columns}
        count={Math.max(0, ...byNumber.keys())}
        rowHeight={58}
        lowRowHeight={44}
        fill={panel !== undefined}
        isKey={(place) => byNumber.has(place + 1) || takesSlots(mode)}
      >
        {(place) => {
          const group = byNumber.get(place + 1);
          if (group) {
            const isRecorded = recordedSlot === `group:${group.number}`;
            return <GroupTile key={group.id} group={group} isRecorded={isRecorded} {...marks(group.id)} />;
          }
          return (
            <FreeSlot
              key={`slot ${place}`}
              place={place}
              mode={mode}
              onSelect={(slot) => selectEmptySlot(app, 'group', slot)}
            />
          );
        }}
      </SlotGrid>
    </div>
  );
}

interface GroupTileProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  group: Group;
  isRecorded: boolean;
}

const GroupTile = memo(function GroupTile({ group, isRecorded, ...marks }: GroupTileProps) {
  const app = useApp();
  const isSelected = useSlice(app.show, ({ show }) => isGroupFullySelected(show, group));
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  const { number, name, fixtureIds, buttonDrawingId } = group;
  const count = new Set(fixtureIds.map(baseFixtureId)).size;
  return (
    <Tile
      kind="group"
      number={number}
      name={name}
      selected={isSelected}
      {...marks}
      className={isRecorded ? 'just-recorded' : undefined}
      aria-pressed={isSelected}
      {...control(`Group ${number} ${name}`, 'group:<number>:select', { number })}
      onClick={() => pressGroup(app, group)}
    >
      {buttonDrawingId && <ButtonDrawingArtwork drawings={drawings} drawingId={buttonDrawingId} />}
      <span className="count">{counted(count, 'fixture')}</span>
    </Tile>
  );
});

/** Keys of its panel's header, and of the workspace itself. */
function GroupActions({ panel }: { panel?: ControlWindow }) {
  const app = useApp();
  const [grid, change] = useTileGrid('groups', panel);
  const count = useSlice(app.show, ({ show }) => show.fixtures.filter((fixture) => fixture.selected).length);
  const label = `Record Group (${count} selected)`;
  return (
    <>
      {panel ? (
        <IconKey className="narrow-spare" icon={Plus} look="quiet" label={label} onClick={() => recordGroup(app)} />
      ) : (
        <Key icon={Plus} onClick={() => recordGroup(app)}>
          {label}
        </Key>
      )}
      <GridSettingsKey label="Group grid settings" grid={grid} onChange={change} />
    </>
  );
}
