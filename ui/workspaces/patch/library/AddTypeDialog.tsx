/*
 * Offers the ways to add a fixture type, but does no importing itself. Creating one is left to
 * onCreate, while the other keys get onClose as their onChoose. The file keys call it only after a
 * file was handed to its loader, so backing out of the file chooser leaves this dialog open.
 */
import { FilePlus2 } from 'lucide-react';
import { Dialog, EmptyState, Key } from '../../../shared';
import { ImportGdtfKey } from './ImportGdtfKey';
import { ImportManualKey } from './ImportManualKey';
import { ShareKey } from './ShareKey';

/** The ways in which a fixture type comes into the library. */
export function AddTypeDialog({ onCreate, onClose }: { onCreate(): void; onClose(): void }) {
  return (
    <Dialog
      title="Add Fixture Type"
      subtitle="Add a fixture type to the library from a builder or GDTF import."
      onClose={onClose}
      actions={<Key onClick={onClose}>Cancel</Key>}
    >
      <EmptyState
        title="Add to fixture library"
        body="Create a custom fixture type or import a GDTF profile. Nothing is patched into the show from this view."
      />
      <div className="import-keys">
        <Key icon={FilePlus2} onClick={onCreate}>
          Create New Fixture
        </Key>
        <ImportManualKey onChoose={onClose} />
        <ImportGdtfKey onChoose={onClose} />
        <ShareKey onChoose={onClose} />
      </div>
    </Dialog>
  );
}
