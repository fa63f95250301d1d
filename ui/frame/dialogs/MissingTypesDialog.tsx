import { CloudDownload } from 'lucide-react';
import type { PersonalityReference } from '../../../domain/records/fixture-types';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { dismissMissingTypes, fetchMissingTypes, missingTypes } from '../../commands/fixture-types/missing-types';
import { Dialog, Key, Notice } from '../../shared';
import './files.css';

/** The show that was opened has lamps that this computer doesn't know. */
export function MissingTypesDialog({ subject: types }: { subject: readonly PersonalityReference[] }) {
  const app = useApp();
  const name = useSlice(app.show, ({ show }) => show.name);
  const { problems, isFetching } = useSlice(missingTypes(app), (state) => state);
  const canFetch = app.bridge?.downloadGdtfShareRevision && types.some(({ sourceRevisionId }) => sourceRevisionId);
  const close = () => dismissMissingTypes(app);
  return (
    <Dialog
      className="missing-types"
      title="Missing fixture personalities"
      subtitle={name}
      onClose={close}
      actions={
        <>
          <Key onClick={close}>Continue without restoring</Key>
          <Key
            look="primary"
            icon={CloudDownload}
            disabled={isFetching || !canFetch}
            onClick={() => fetchMissingTypes(app)}
          >
            {isFetching ? 'Restoring personalities...' : 'Fetch from GDTF Share'}
          </Key>
        </>
      }
    >
      <Notice tone="error">
        {`${types.length} fixture personalities are unavailable on this computer. Affected fixtures cannot be controlled correctly until their personalities are restored.`}
      </Notice>
      <ul>
        {types.map(({ id, manufacturer, model, mode, sourceRevisionId }) => (
          <li key={id}>
            <b>{`${manufacturer} ${model} ${mode}`}</b>
            <span className="caption">
              {sourceRevisionId
                ? `GDTF Share revision ${sourceRevisionId}`
                : 'No GDTF Share reference. Import the original GDTF file or open a packaged show.'}
            </span>
            {problems.has(id) && <span className="field-error">{problems.get(id)}</span>}
          </li>
        ))}
      </ul>
      <p className="caption">
        Downloads use the saved revisions and modes. If sign-in is required, connect your GDTF Share account in Settings
        and try again.
      </p>
    </Dialog>
  );
}
