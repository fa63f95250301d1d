/*
 * Lists the show's patch locations as folding rows in which each can be renamed, given another
 * type or length, drawn or deleted, with a key above them to add one. Rows read from the show
 * store and write through commands that take the app and the position's id, so an edit comes back
 * as a new position prop and isn't kept here. The only local state is whether a row is open.
 */
import { Plus, RefreshCw, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { counted } from '../../../../domain/core/text';
import type { PatchLocation } from '../../../../domain/records/patch';
import { locationLengths, patchLocationLayouts } from '../../../../domain/stage/locations';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { generateRigDrawings } from '../../../commands/rig-drawings/generate';
import {
  addRigPosition,
  changeRigPositionType,
  deleteRigPosition,
  renameRigPosition,
  resizeRigPosition,
} from '../../../commands/rig-drawings/positions';
import { CommitSelect, NumberField, TextField } from '../../../fields';
import { Field, IconKey, Key } from '../../../shared';

/**
 * Select options made once, when the module loads. The id 'vertical-boom' gets its label here; the
 * other layouts keep the one they bring.
 */
const types = patchLocationLayouts.map(({ id, label }) => ({
  value: id,
  label: id === 'vertical-boom' ? 'Vertical boom' : label,
}));

/** What the sheets are drawn of. */
export function RigPositions() {
  const app = useApp();
  const positions = useSlice(app.show, ({ show }) => show.patchLocations);
  return (
    <>
      <h3>
        Rig positions
        <IconKey look="quiet" icon={Plus} label="Add rig position" onClick={() => addRigPosition(app)} />
      </h3>
      {positions.map((position) => (
        <RigPosition key={position.id} position={position} isOnly={positions.length < 2} />
      ))}
    </>
  );
}

/**
 * Delete is disabled when isOnly is set, which the list does with fewer than two positions, so the
 * last one can't be removed from here. The other keys and fields work on a single position as
 * well.
 */
function RigPosition({ position, isOnly }: { position: PatchLocation; isOnly: boolean }) {
  const app = useApp();
  const { id, name, layoutType, lengthMeters } = position;
  // Follows the details element through its toggle event, so the browser does the folding and this
  // state only mirrors it. The fields are mounted while the row is open and dropped when it
  // closes, which spares a long list its inputs.
  const [isOpen, open] = useState(false);
  // The selector gives a number and not the filtered array, which would be a new object at every
  // run. Fixtures at A, A and B give 2 for the row of A.
  const count = useSlice(app.show, ({ show }) => show.fixtures.filter(({ locationId }) => locationId === id).length);
  return (
    <details className="rig-position" onToggle={(event) => open(event.currentTarget.open)}>
      <summary className="folds">
        <b>{name}</b>
        <span className="rig-position-count">{counted(count, 'fixture')}</span>
      </summary>
      {isOpen && (
        <div className="rig-position-fields">
          <Field label="Name">
            <TextField required value={name} onCommit={(text) => renameRigPosition(app, id, text)} />
          </Field>
          <div className="rig-position-pair">
            <Field label="Type">
              <CommitSelect
                value={layoutType}
                options={types}
                onCommit={(type) => changeRigPositionType(app, id, type)}
              />
            </Field>
            <Field label="Length m">
              <NumberField
                value={lengthMeters}
                {...locationLengths}
                step={0.1}
                onCommit={(length) => resizeRigPosition(app, id, length)}
              />
            </Field>
          </div>
          <div className="rig-position-keys">
            <Key icon={RefreshCw} onClick={() => generateRigDrawings(app, { positionIds: [id] })}>
              Generate
            </Key>
            <IconKey
              look="quiet"
              icon={Trash2}
              label={`Delete ${name}`}
              disabled={isOnly}
              onClick={() => void deleteRigPosition(app, id)}
            />
          </div>
        </div>
      )}
    </details>
  );
}
