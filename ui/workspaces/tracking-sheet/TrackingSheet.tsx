/*
 * Lets the operator pick a cue list and one of its cues, and hands both to SheetTable. Sheet keeps
 * the ids of the chosen and the edited step and works out the index from them at each drawing, or
 * from the list itself when neither is found. The cue field and the table's way to an origin set
 * the same chosen id, so the field shows where the table went.
 */
import { useState } from 'react';
import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { cueListStepLabel } from '../../../domain/cues/transport';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { EmptyState, Field, Select } from '../../shared';
import { selectCueList, useShownCueList } from '../cue-lists/use-shown-list';
import { Legend } from './Legend';
import { SheetTable } from './SheetTable';
import './tracking-sheet.css';

/** Why is this lamp on? For one cue of a list: which values it brings, and from which cue the others come. */
export default function TrackingSheet() {
  const cueList = useShownCueList();
  if (!cueList) {
    return <EmptyState title="No cue lists" body="Create a cue list to inspect its tracked values." />;
  }
  // The key makes a new Sheet for another list, which drops the step ids that belong to the old
  // one.
  return <Sheet key={cueList.id} cueList={cueList} />;
}

function Sheet({ cueList }: { cueList: CueList }) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  // An id and not a place, so the choice holds when steps are added or removed before it.
  const [chosenId, choose] = useState<string>();
  // Set while a field in the sheet has the focus, and cleared when the focus goes to something
  // else in it or leaves it. A blur towards another element inside is left to the focus event that
  // follows.
  const [editedId, edit] = useState<string>();
  const { steps } = cueList;
  // Until a cue is chosen, the sheet goes along with the list, but never while somebody writes in it.
  const places = [chosenId, editedId].map((wanted) => steps.findIndex(({ id }) => id === wanted));
  // The chosen step wins over the edited one: [-1, 4] gives 4. An id that is no longer in the list
  // gives -1 as well, so after a deletion the sheet follows the list again.
  const index = places.find((place) => place >= 0) ?? currentStepIndex(cueList);
  // Undefined for a list without steps. The cue field is then left out, and a message stands in
  // place of the table.
  const step = steps[index];
  return (
    <section
      aria-label="Tracking Sheet"
      className="tracking"
      onFocus={({ target }) => edit(target.matches('input, select, option') ? step?.id : undefined)}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || edit(undefined)}
    >
      <div className="toolbar">
        <Field label="Cue List">
          <Select
            isOneOfMany
            value={cueList.id}
            options={cueLists.map(({ id, number, name }) => ({ value: id, label: `${number} ${name}` }))}
            onChange={(id) => selectCueList(app, id)}
          />
        </Field>
        {step && (
          <Field label="Cue">
            <Select
              isOneOfMany
              value={step.id}
              options={steps.map((other) => ({ value: other.id, label: cueListStepLabel(other) }))}
              onChange={choose}
            />
          </Field>
        )}
        <Legend />
      </div>
      {step ? (
        <SheetTable cueList={cueList} index={index} onShowStep={choose} />
      ) : (
        <EmptyState title="No cue-list steps" body="Record a step into this cue list to populate the Tracking Sheet." />
      )}
    </section>
  );
}
