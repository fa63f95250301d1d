import { Check, RotateCcw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { AutosaveCandidate } from '../../../host/bridge/channels';
import { useApp } from '../../app/context';
import { closeRecoveryDialog, restoreRecoveryVersion } from '../../app/files/recovery';
import { useSlice } from '../../app/store';
import type { DialogsState } from '../../app/stores/dialogs';
import { Badge, classes, Dialog, Key } from '../../shared';
import { formatAge, formatByteSize } from '../../shared/format';
import './files.css';

/** The versions of the show that the desk has kept: at the start when one is newer than the file, or at any time. */
export function RecoveryDialog({ subject: recovery }: { subject: NonNullable<DialogsState['recovery']> }) {
  const app = useApp();
  const busy = useSlice(app.dialogs, (state) => state.recoveryBusy);
  const [now, setNow] = useState(() => app.clock.date());
  useEffect(() => app.clock.every(5000, () => setNow(app.clock.date())), [app]);
  if (recovery.candidates.length === 0) return null;
  const isManual = recovery.mode === 'manual';
  const close = () => closeRecoveryDialog(app);
  const newest = recovery.candidates.find(({ valid }) => valid);
  const what = isManual
    ? 'Choose the current autosave or an earlier retained version.'
    : 'Kestrane found changes newer than the last saved show. Choose a recovery version or continue without them.';
  return (
    <Dialog
      className="recovery-dialog"
      title="Recover a show"
      subtitle={`${what} Invalid files are listed but cannot be opened.`}
      // At the start it stays: after that, autosaves go on over what it offers.
      onEscape={isManual ? close : undefined}
      busy={busy}
      actions={
        <Key icon={isManual ? undefined : Check} disabled={busy} onClick={close}>
          {isManual ? 'Close' : 'Continue Without Recovery'}
        </Key>
      }
    >
      <ul className="recovery-versions">
        {recovery.candidates.map((candidate) => (
          <li key={candidate.id} className={classes(!candidate.valid && 'invalid', candidate === newest && 'newest')}>
            <div>
              <b>{candidate.name}</b>
              {candidate === newest && <Badge tone="selected">Newest</Badge>}
              {candidate.savedAt > 0 && <b>{formatAge(now - candidate.savedAt)}</b>}
            </div>
            <span>{describe(candidate)}</span>
            <span className="caption">{describeFile(candidate)}</span>
            <Key
              look={candidate === newest ? 'primary' : undefined}
              icon={RotateCcw}
              disabled={busy || !candidate.valid}
              onClick={() => restoreRecoveryVersion(app, candidate.id)}
            >
              Recover
            </Key>
          </li>
        ))}
      </ul>
    </Dialog>
  );
}

function describe({ current, savedAt, size }: AutosaveCandidate): string {
  const kind = current ? 'Current autosave' : 'Recovery version';
  const date = savedAt ? new Date(savedAt).toLocaleString() : 'Unknown date';
  return `${kind} · ${date} · ${formatByteSize(size)}`;
}

function describeFile({ version, errors }: AutosaveCandidate): string {
  return `Show file v${version ?? '?'} · ${errors.length > 0 ? errors.join('; ') : 'Validated'}`;
}
