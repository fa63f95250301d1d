/*
 * Renders the logins for outside services; the fixture share is handled here and the AI service in
 * its own card. ShareLoginCard keeps two things apart: login, the last state reported by the
 * share-login commands, and the username and password being typed. It reads the known login when
 * it opens, and saving and clearing both go through run, which replaces login with the result. The
 * badge, the account details and the message are all derived from that one value.
 */
import { type FormEvent, useEffect, useState } from 'react';
import { useApp } from '../../app/context';
import {
  clearShareLogin,
  readShareLogin,
  type ShareLogin,
  saveShareLogin,
  unknownShareLogin,
} from '../../commands/fixture-types/share-login';
import { Badge, Field, Key } from '../../shared';
import { AiLoginCard } from './AiLoginCard';

/** The accounts of outside services. What is typed here goes to the host and is never shown again. */
export function ServiceLogins() {
  return (
    <div className="settings">
      <section aria-labelledby="settings-logins">
        <h3 id="settings-logins">3rd Party Logins</h3>
        <p className="caption">
          Manage credentials stored securely on this computer. Saved passwords and API keys are never displayed.
        </p>
        <ShareLoginCard />
        <AiLoginCard />
      </section>
    </div>
  );
}

function ShareLoginCard() {
  const app = useApp();
  // Starts as the unknown login until the first read returns. Saving and clearing also receive the
  // current value as an argument, and their result takes its place.
  const [login, setLogin] = useState(unknownShareLogin);
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');
  // Serves as both busy flag and status text: while it is not empty, both keys are blocked and it
  // hides the message of the last result.
  const [doing, setDoing] = useState('');

  useEffect(() => {
    // If the card is closed before the read returns, its result is dropped.
    let isOpen = true;
    readShareLogin(app).then((known) => {
      if (!isOpen) return;
      setLogin(known);
      // Somebody may be typing already.
      setUsername((typed) => typed || known.username);
    });
    return () => {
      isOpen = false;
    };
  }, [app]);

  // The result is stored before the check for failure, so its message shows in either case. After
  // a failure the typed name and password stay for another try. After a success the name becomes
  // the one reported back, and the password is removed from the form.
  const run = async (what: string, work: Promise<ShareLogin>) => {
    setDoing(what);
    const done = await work;
    setDoing('');
    setLogin(done);
    if (done.hasFailed) return;
    setUsername(done.username);
    setPassword('');
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    run('Logging in…', saveShareLogin(app, login, username, password));
  };
  const { loggedIn, credentialsSaved, lastLoginAt, message, hasFailed } = login;
  // The badge has three wordings: "Connected" when logged in, otherwise "Saved" if credentials are
  // stored, and "Not logged in" if they are not.
  const saved = credentialsSaved ? 'Saved' : 'Not logged in';
  return (
    <form className="service-login" aria-label="GDTF Share" onSubmit={save}>
      <header>
        <b>GDTF Share</b>
        <Badge tone={loggedIn ? 'live' : 'plain'}>{loggedIn ? 'Connected' : saved}</Badge>
        <p className="caption">Used to browse, import, and update fixture personalities.</p>
      </header>
      <dl>
        <dt>Account</dt>
        <dd>{login.username || 'No account saved'}</dd>
        <dt>Saved credentials</dt>
        <dd>{credentialsSaved ? 'Stored securely' : 'None'}</dd>
        <dt>Last login</dt>
        <dd>{lastLoginAt ? new Date(lastLoginAt).toLocaleString() : 'Not available'}</dd>
      </dl>
      <div className="service-fields">
        <Field label="Username">
          <input
            autoComplete="username"
            value={username}
            onChange={({ currentTarget }) => setUsername(currentTarget.value)}
          />
        </Field>
        <Field label="Password">
          <input
            type="password"
            autoComplete="current-password"
            placeholder={credentialsSaved ? 'Stored securely' : 'Password'}
            value={password}
            onChange={({ currentTarget }) => setPassword(currentTarget.value)}
          />
        </Field>
        <Key type="submit" look="primary" disabled={doing !== '' || !username.trim() || !password}>
          Login & Save
        </Key>
        <Key
          disabled={doing !== '' || !(credentialsSaved || loggedIn)}
          onClick={() => run('Clearing the login…', clearShareLogin(app, login))}
        >
          Clear Saved Login
        </Key>
      </div>
      <p role="status" className={hasFailed && !doing ? 'field-error' : undefined}>
        {doing || message}
      </p>
    </form>
  );
}
