/*
 * Chooses the editor for a library fixture and joins it to the commands that save and delete. Each
 * save first asks whether something stands in its way; such a reason goes back to the dialog as
 * its message, and nothing is saved.
 */
import { type LibraryFixture, whyNameTaken } from '../../../../../domain/fixtures/library';
import { whyNoRoomForSaved } from '../../../../../domain/patch/room-for-types';
import type { Personality } from '../../../../../domain/records/fixture-types';
import { useApp } from '../../../../app/context';
import { deleteFixtureType, saveFixtureDetails, saveMode } from '../../../../commands/fixture-types/edit-types';
import { FixtureTypeDialog } from './FixtureTypeDialog';
import { PersonalityEditorDialog } from './PersonalityEditorDialog';

/** What is edited of a fixture of the library: one mode, or else what all of them share. */
export interface EditedType {
  fixture: LibraryFixture;
  mode?: Personality;
}

/** The editors stay open when they have saved, and say what was done. */
export default function TypeEditors({ fixture, mode, onClose }: EditedType & { onClose(): void }) {
  const app = useApp();
  // Reads the library at the moment of saving, not when the dialog was opened.
  const taken = (types: readonly Personality[]) => whyNameTaken(app.show.getState().fixtureLibrary, types);
  // The save has already run when this is called, so the status text read here is the one it left.
  const said = (isSaved: boolean) =>
    isSaved ? app.status.store.getState().text : 'A fixture type needs at least one attribute.';
  if (!mode) {
    return (
      <FixtureTypeDialog
        group={fixture}
        onSave={(details) => {
          const { manufacturer, model } = details;
          // Copies that serve the name check only; the save gets the unchanged personalities and
          // the details.
          const renamed = fixture.personalities.map((type) => ({ ...type, manufacturer, model }));
          return taken(renamed) ?? said(saveFixtureDetails(app, fixture.personalities, details));
        }}
        onClose={onClose}
      />
    );
  }
  return (
    <PersonalityEditorDialog
      initialPersonality={mode}
      onSave={(edited) =>
        taken([edited]) ??
        whyNoRoomForSaved(app.show.getState().show, [edited], 'The edited mode') ??
        said(saveMode(app, edited))
      }
      onDelete={async () => {
        // Closes only when the deletion is confirmed by its result; otherwise the editor stays
        // with its draft.
        if (await deleteFixtureType(app, mode.id)) onClose();
      }}
      onClose={onClose}
    />
  );
}
