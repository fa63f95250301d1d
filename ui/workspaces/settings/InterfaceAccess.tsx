/*
 * Renders the form that sets, changes or removes the admin PIN and locks the interface at once.
 * Typed digits live in one pins object, which save hands to saveAdminPin, while removal passes on
 * just the current PIN. Both go through run, which blocks their keys while the work is under way
 * and then shows its message. The field for the current PIN, Remove and Lock appear once the
 * window store holds a PIN.
 */
import { type FormEvent, useState } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { lockInterface, type Outcome, removeAdminPin, saveAdminPin } from '../../commands/lock/access';
import { Field, Key } from '../../shared';

const empty = { current: '', next: '', confirmation: '' };

/** The PIN with which this computer starts in limited mode. */
export function InterfaceAccess() {
  const app = useApp();
  const hasPin = useSlice(app.window, (state) => state.adminPin !== null);
  const [pins, setPins] = useState(empty);
  // Undefined until the first save or removal has finished, so the status line starts empty and
  // without the error style.
  const [outcome, setOutcome] = useState<Outcome>();
  const [busy, setBusy] = useState(false);

  const run = async (work: Promise<Outcome>) => {
    setBusy(true);
    const done = await work;
    setBusy(false);
    setOutcome(done);
    // The fields are emptied only on success; after a refusal the typed values stay and can be
    // corrected.
    if (done.ok) setPins(empty);
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    run(saveAdminPin(app, pins));
  };
  // Called as a plain function, not used as a component. A component defined in here would be a
  // new type on each render, so React would remount the input and it would lose focus at every
  // keystroke.
  const pinField = (label: string, name: keyof typeof empty) => (
    <Field label={label}>
      <input
        type="password"
        inputMode="numeric"
        autoComplete="off"
        value={pins[name]}
        onChange={({ currentTarget: { value } }) => setPins((before) => ({ ...before, [name]: value }))}
      />
    </Field>
  );

  return (
    <section aria-labelledby="settings-access">
      <h3 id="settings-access">Interface Access</h3>
      <p className="caption">Set an admin PIN to start in limited mode. Keep a record of the PIN.</p>
      <form className="pin-settings" onSubmit={save}>
        {hasPin && pinField('Current PIN', 'current')}
        {pinField('New admin PIN', 'next')}
        {pinField('Confirm PIN', 'confirmation')}
        <Key type="submit" look="primary" disabled={busy}>
          Save PIN
        </Key>
        {hasPin && (
          <>
            <Key disabled={busy} onClick={() => run(removeAdminPin(app, pins.current))}>
              Remove PIN
            </Key>
            <Key onClick={() => lockInterface(app)}>Lock now</Key>
          </>
        )}
      </form>
      <p role="status" className={outcome && !outcome.ok ? 'field-error' : undefined}>
        {outcome?.message}
      </p>
    </section>
  );
}
