import { Lock, LockOpen } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { lockInterface, unlockInterface } from '../../commands/lock/access';
import { verifyAdminPin } from '../../commands/lock/pin-hash';
import { Dialog, Field, IconKey, Key } from '../../shared';

const ATTEMPTS = 5;
const PAUSE_MS = 30_000;

/** Locks and unlocks the console. Where there is no PIN it is not there. */
export function LockKey() {
  const app = useApp();
  const hasPin = useSlice(app.window, (state) => state.adminPin !== null);
  const locked = useSlice(app.window, (state) => state.locked);
  const [asking, setAsking] = useState(false);
  // These outlive the question: closing it gives no new attempts.
  const wrong = useRef({ attempts: 0, waitUntil: 0 });

  if (!hasPin) return null;
  return (
    <>
      <IconKey
        icon={locked ? Lock : LockOpen}
        look="quiet"
        className="lock-key"
        label={locked ? 'Unlock interface' : 'Lock interface'}
        onClick={() => (locked ? setAsking(true) : lockInterface(app))}
      />
      {locked && asking && <PinQuestion wrong={wrong.current} onClose={() => setAsking(false)} />}
    </>
  );
}

interface PinQuestionProps {
  wrong: { attempts: number; waitUntil: number };
  onClose(): void;
}

function PinQuestion({ wrong, onClose }: PinQuestionProps) {
  const app = useApp();
  const [pin, setPin] = useState('');
  const [message, setMessage] = useState('');
  const [checking, setChecking] = useState(false);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const record = app.window.getState().adminPin;
    if (checking || !record) return;
    if (app.clock.now() < wrong.waitUntil) {
      setMessage('Please wait 30 seconds before trying again.');
      return;
    }
    setChecking(true);
    try {
      if (await verifyAdminPin(pin, record)) {
        wrong.attempts = 0;
        onClose();
        unlockInterface(app);
        return;
      }
      setMessage('Incorrect PIN.');
      setPin('');
      wrong.attempts += 1;
      if (wrong.attempts === ATTEMPTS) Object.assign(wrong, { attempts: 0, waitUntil: app.clock.now() + PAUSE_MS });
    } catch {
      setMessage('Unable to verify the PIN. Please try again.');
    }
    setChecking(false);
  };

  return (
    <Dialog title="Admin PIN" closeLabel="Cancel unlock" className="pin-question" onClose={onClose}>
      <form aria-label="Unlock interface" onSubmit={submit}>
        <Field label="Admin PIN" error={message}>
          <input
            type="password"
            inputMode="numeric"
            autoComplete="off"
            autoFocus
            value={pin}
            onChange={(event) => setPin(event.currentTarget.value)}
          />
        </Field>
        <Key type="submit" look="primary" disabled={checking}>
          Unlock
        </Key>
      </form>
    </Dialog>
  );
}
