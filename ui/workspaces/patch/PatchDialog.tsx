/*
 * Lets the user pick a fixture type on one side and fill in the patch form on the other, then adds
 * the fixtures. The picked type's id lives in the shared patch form store, where the commands and
 * the fields find it too, while the viewed mode and the last problem are local. Submitting runs
 * the add command: success closes the dialog, and failure keeps it open with the status text shown
 * above the fields. Until a type is picked, the submit and deselect keys are hidden and an empty
 * state stands in for the fields.
 */
import { FilePlus2 } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { listUniversesOfMissingTypes } from '../../../domain/patch/used-types';
import type { Personality } from '../../../domain/records/fixture-types';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { addFixtures } from '../../commands/patch/fixtures';
import { patchForm, pickFixtureType } from '../../commands/patch/patch-form';
import { EmptyState, ItemEditorDialog, Key, Notice } from '../../shared';
import { DmxDetails } from './DmxDetails';
import { ImportGdtfKey } from './library/ImportGdtfKey';
import { ImportManualKey } from './library/ImportManualKey';
import { ShareKey } from './library/ShareKey';
import { ModePicker } from './ModePicker';
import { PatchFields } from './PatchFields';

interface PatchDialogProps {
  onClose(): void;
  /** Shows the library instead. */
  onBrowse(): void;
  /** Describes a new fixture, above this dialog. */
  onCreate(): void;
}

/** On the left the fixture types, on the right how many of the chosen one, and where they go. */
export function PatchDialog({ onClose, onBrowse, onCreate }: PatchDialogProps) {
  const app = useApp();
  const library = useSlice(app.show, ({ fixtureLibrary }) => fixtureLibrary);
  const pickedId = useSlice(patchForm(app), ({ personalityId }) => personalityId);
  // Independent of the pick, so the channels of a mode can be looked at without choosing it.
  const [viewed, view] = useState<Personality | null>(null);
  const [problem, setProblem] = useState('');
  // Undefined when the id matches nothing in the library, so a type that leaves the library while
  // it is picked counts as no choice.
  const picked = byId(library).get(pickedId);

  // Without a type this deselects, which is how the cancel key uses it. The problem told of the
  // former choice, so it goes either way.
  const pick = (type?: Personality) => {
    setProblem('');
    pickFixtureType(app, type);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Hiding the submit key doesn't stop the handler from being called, so it checks for itself.
    if (!picked) return;
    // The command's result only tells whether it worked. The reason for a failure is read from the
    // status store straight afterwards, before another message can take its place.
    if (addFixtures(app)) onClose();
    else setProblem(app.status.store.getState().text);
  };
  return (
    <>
      <ItemEditorDialog
        title="Patch Fixtures"
        subtitle="Choose a fixture type and patch location."
        className="patch-dialog"
        submitLabel="Patch Fixtures"
        hideSubmit={!picked}
        cancelLabel="Deselect Fixture"
        hideCancel={!picked}
        footerStart={
          <>
            <Key
              onClick={() => {
                // Browsing leaves this dialog for the library tab, while creating a fixture keeps
                // it open underneath.
                onBrowse();
                onClose();
              }}
            >
              Browse Library
            </Key>
            <Key icon={FilePlus2} onClick={onCreate}>
              Create New Fixture
            </Key>
            {/* They open above this dialog, which then has the new type chosen. */}
            <ImportManualKey />
            <ImportGdtfKey />
            <ShareKey />
          </>
        }
        onCancel={() => pick()}
        closesOnEscape
        onClose={onClose}
        onSubmit={submit}
      >
        <MissingTypes />
        <ModePicker library={library} picked={picked} onPick={pick} onView={view} />
        {picked ? (
          <PatchFields key={picked.id} personality={picked} problem={problem} />
        ) : (
          <EmptyState title="No fixture type chosen" body="Select one from the list, then say how many there are." />
        )}
      </ItemEditorDialog>
      {viewed && <DmxDetails personality={viewed} onClose={() => view(null)} />}
    </>
  );
}

/** New lamps would be put onto the channels of old ones. */
function MissingTypes() {
  const app = useApp();
  // Joined inside the selector, because strings compare by value and a fresh array would differ on
  // each call. Universes 2 and 5 give "2, 5".
  const universes = useSlice(app.show, ({ show, fixtureLibrary }) =>
    listUniversesOfMissingTypes(show, fixtureLibrary).join(', '),
  );
  // An empty list joins to an empty string, so no notice is shown.
  if (!universes) return null;
  return (
    <Notice tone="warning">
      {`Fixture types are missing for lamps in universe ${universes}. Each of these lamps counts as one channel here.`}
    </Notice>
  );
}
