import { CloneDialog } from './CloneDialog';
import { ExchangeDialog } from './ExchangeDialog';
import { OptionsDialog } from './OptionsDialog';
import './fixture-dialogs.css';

/** What can be done with patched fixtures as wholes. */
export type FixtureDialog =
  { kind: 'options' | 'exchange'; fixtureIds: readonly string[] } | { kind: 'clone'; fixtureId: string };

export function FixtureDialogs({ dialog, onClose }: { dialog: FixtureDialog; onClose(): void }) {
  switch (dialog.kind) {
    case 'options':
      return <OptionsDialog fixtureIds={dialog.fixtureIds} onClose={onClose} />;
    case 'exchange':
      return <ExchangeDialog fixtureIds={dialog.fixtureIds} onClose={onClose} />;
    case 'clone':
      return <CloneDialog fixtureId={dialog.fixtureId} onClose={onClose} />;
  }
}
