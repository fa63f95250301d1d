import { ArrowDown, ArrowUp } from 'lucide-react';
import { useState } from 'react';
import {
  type ColumnSetting,
  cueListColumns,
  moveListItem,
  normaliseCueListColumns,
} from '../../../domain/cues/columns';
import { useApp } from '../../app/context';
import { CheckBox, IconKey, ItemEditorDialog, Key } from '../../shared';

const labels = new Map(cueListColumns.map(({ id, label }) => [id, label]));

/** Which columns the cues have, and their order. Nothing changes before Apply. */
export function ConfigureView({ onClose }: { onClose(): void }) {
  const app = useApp();
  const [columns, setColumns] = useState(app.layout.getState().cueListColumns);
  const visible = columns.filter((column) => column.visible).length;
  const show = (id: string, isVisible: boolean) =>
    setColumns(columns.map((column): ColumnSetting => (column.id === id ? { id, visible: isVisible } : column)));
  return (
    <ItemEditorDialog
      title="Configure View"
      subtitle="Choose visible columns and their order. Cue action buttons stay at the right. This view is saved on this device."
      submitLabel="Apply"
      className="view-columns"
      footerStart={<Key onClick={() => setColumns(normaliseCueListColumns(undefined))}>Reset defaults</Key>}
      onClose={onClose}
      onSubmit={(event) => {
        event.preventDefault();
        app.layout.setState({ cueListColumns: normaliseCueListColumns(columns) });
        onClose();
      }}
    >
      {columns.map((column, place) => {
        const label = labels.get(column.id) ?? column.id;
        return (
          <div key={column.id} className="view-column">
            <CheckBox
              label={column.id === 'timecode' ? `${label} (always in timecode mode)` : label}
              checked={column.visible}
              disabled={column.visible && visible === 1}
              onChange={(isVisible) => show(column.id, isVisible)}
            />
            <IconKey
              icon={ArrowUp}
              look="quiet"
              label={`Move ${label} up`}
              disabled={place === 0}
              onClick={() => setColumns(moveListItem(columns, column.id, -1))}
            />
            <IconKey
              icon={ArrowDown}
              look="quiet"
              label={`Move ${label} down`}
              disabled={place === columns.length - 1}
              onClick={() => setColumns(moveListItem(columns, column.id, 1))}
            />
          </div>
        );
      })}
    </ItemEditorDialog>
  );
}
