/*
 * Lets the operator log in to the GDTF Share, search its list of revisions and import one of them.
 * The parts don't pass state to each other: each reads the shared browser store, where the
 * connection, the list, the search text and the selected id live. Logging in, refreshing and
 * importing are commands that take the app, and what comes of them is seen through that store.
 * Only the name and password being typed are kept in a component.
 */
import { Download, RefreshCw, Search } from 'lucide-react';
import { useMemo, useState } from 'react';
import { counted } from '../../../../domain/core/text';
import type { GdtfShareRevision } from '../../../../host/bridge/channels';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { gdtfImport } from '../../../commands/fixture-types/import-gdtf';
import {
  closeShareBrowser,
  importShareRevision,
  loginToShare,
  logoutOfShare,
  refreshShareList,
  shareBrowser,
} from '../../../commands/fixture-types/share-browser';
import { EmptyState, Field, Icon, ItemEditorDialog, Key, Notice } from '../../../shared';
import { formatByteSize, formatUnixDate } from '../../../shared/format';
import { matchesLibrarySearch } from '../../../shared/search';
import { Facts } from './Facts';
import { SHARE_SIGN_UP_URL } from './share-address';
import './library.css';
import './share-browser.css';

/** The online library of fixture files. While a file that came from it is looked at, it waits behind that as it is. */
export function ShareBrowser() {
  const app = useApp();
  const isOpen = useSlice(shareBrowser(app), (state) => state.isOpen);
  // A file name in the GDTF import store means that a file is being read or reviewed, wherever it
  // came from.
  const isWaiting = useSlice(gdtfImport(app), ({ fileName }) => fileName !== null);
  // Returning null takes Login and Revisions down. The search and the selected revision are in the
  // store and are there again afterwards, while a half typed name or password is lost.
  if (!isOpen || isWaiting) return null;
  return (
    <ItemEditorDialog
      title="GDTF Share Browser"
      subtitle="Login, search and import using the official GDTF Share API."
      className="share-browser"
      hideSubmit
      onClose={() => closeShareBrowser(app)}
      onSubmit={(event) => event.preventDefault()}
    >
      <Login />
      <Revisions />
    </ItemEditorDialog>
  );
}

function Login() {
  const app = useApp();
  const { connected, busy, status, problem, username: known } = useSlice(shareBrowser(app), (state) => state);
  // Undefined until the field is first edited, which differs from a field that was emptied.
  const [typed, setTyped] = useState<string>();
  const [password, setPassword] = useState('');
  // The known name fills the field until something is typed. An emptied field is an empty string,
  // which ?? lets stand; with || the known name would jump back in as soon as the last letter was
  // deleted.
  const username = typed ?? known;
  // The name is trimmed for this check only and is sent as typed. A password of spaces counts as
  // one.
  const canLogIn = !busy && username.trim() !== '' && password !== '';
  // Enter in a field comes here without passing the key and its disabled state, so the condition
  // is checked again.
  const login = async () => {
    // The password is emptied only after a login that succeeded; after a failed one it stays in
    // the field for another try.
    if (canLogIn && (await loginToShare(app, username, password))) setPassword('');
  };
  return (
    <section className="share-login">
      <h3>Login</h3>
      {connected ? (
        <div>
          <b>{known || 'Connected'}</b>
          <Key icon={RefreshCw} disabled={busy} onClick={() => refreshShareList(app)}>
            Refresh List
          </Key>
          <Key disabled={busy} onClick={() => logoutOfShare(app)}>
            Logout
          </Key>
        </div>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: Enter in a field does what the key beside it does
        <div onKeyDown={({ key }) => key === 'Enter' && login()}>
          <Field label="Username">
            <input
              autoComplete="username"
              value={username}
              onChange={({ currentTarget }) => setTyped(currentTarget.value)}
            />
          </Field>
          <Field label="Password">
            <input
              type="password"
              autoComplete="current-password"
              value={password}
              onChange={({ currentTarget }) => setPassword(currentTarget.value)}
            />
          </Field>
          <Key look="primary" disabled={!canLogIn} onClick={login}>
            Login
          </Key>
        </div>
      )}
      {!connected && SHARE_SIGN_UP_URL && (
        <p className="caption">
          Need an account? Sign up for a free GDTF Share account at{' '}
          <a href={SHARE_SIGN_UP_URL} target="_blank" rel="noreferrer">
            {new URL(SHARE_SIGN_UP_URL).host}
          </a>
          , then return here and log in with those details.
        </p>
      )}
      {problem ? <Notice tone="error">{problem}</Notice> : <p role="status">{status}</p>}
    </section>
  );
}

/**
 * Each match becomes a button of its own, so the number that is drawn at once has a limit.
 */
const mostShown = 250;

function Revisions() {
  const app = useApp();
  const { connected, revisions, search, selectedId } = useSlice(shareBrowser(app), (state) => state);
  const shown = useMemo(() => {
    const found: GdtfShareRevision[] = [];
    // A loop and not a filter, so the search ends at the 250th match instead of going through the
    // rest of the list. If 1000 revisions match, the first 250 in the order of the list are shown.
    for (const revision of revisions) {
      if (matchesLibrarySearch({ ...revision }, search)) found.push(revision);
      if (found.length === mostShown) break;
    }
    return found;
  }, [revisions, search]);
  // Looked up in the whole list and not in the shown part, so the details stay open when another
  // search hides the selected revision. An id that is no longer in the list gives undefined, and
  // the view asks for a selection.
  const selected = revisions.find(({ rid }) => rid === selectedId);
  return (
    <section className="share-revisions">
      <h3>Search</h3>
      <label className="share-search">
        <Icon of={Search} />
        <input
          className="input"
          type="search"
          aria-label="Search"
          placeholder="Manufacturer, fixture, revision ID, UUID"
          value={search}
          onChange={({ currentTarget }) => shareBrowser(app).setState({ search: currentTarget.value })}
        />
      </label>
      {revisions.length === 0 ? (
        <EmptyState
          title={connected ? 'Loading fixture list' : 'GDTF Share not connected'}
          body={
            connected
              ? 'The list will refresh automatically, or use Refresh List above.'
              : 'Login to load the GDTF Share revision list.'
          }
        />
      ) : (
        <div className="share-results">
          {shown.length === 0 ? (
            <EmptyState
              title="No matches"
              body="Try searching by manufacturer, fixture name, RID, UUID, version or mode name."
            />
          ) : (
            <div role="listbox" aria-label="GDTF Share revisions">
              {shown.map((revision) => (
                <button
                  key={revision.rid}
                  type="button"
                  role="option"
                  aria-selected={revision.rid === selectedId}
                  onClick={() => shareBrowser(app).setState({ selectedId: revision.rid })}
                >
                  <b>{`${revision.manufacturer} ${revision.fixture}`}</b>
                  <span>{describe(revision)}</span>
                </button>
              ))}
            </div>
          )}
          {selected ? (
            <Revision revision={selected} />
          ) : (
            <EmptyState title="No revision selected" body="Select a revision to inspect modes and import it." />
          )}
        </div>
      )}
    </section>
  );
}

/**
 * The second line of a result. With rid 12 and an empty revision text it begins "RID 12 - No
 * revision", so no gap is left between the dashes.
 */
const describe = ({ rid, revision, modes }: GdtfShareRevision) =>
  `RID ${rid} - ${revision || 'No revision'} - ${counted(modes.length, 'mode')}`;

/**
 * Shows the selected revision in full, with the key that imports it. A rating of 4 reads "4.0",
 * while a missing one or 0 becomes an empty text, for which Facts shows a dash.
 */
function Revision({ revision }: { revision: GdtfShareRevision }) {
  const app = useApp();
  // Shared with the keys in Login, so no import can be started from here while another command has
  // the store marked as busy.
  const busy = useSlice(shareBrowser(app), (state) => state.busy);
  return (
    <div className="share-revision">
      <div>
        <Facts
          of={[
            ['RID', String(revision.rid)],
            ['Manufacturer', revision.manufacturer],
            ['Fixture', revision.fixture],
            ['Revision', revision.revision],
            ['Version', revision.version],
            ['Rating', revision.rating ? revision.rating.toFixed(1) : ''],
            ['Size', formatByteSize(revision.filesize)],
            ['Updated', formatUnixDate(revision.lastModified)],
            ['UUID', revision.uuid],
          ]}
        />
        <ul aria-label="Modes">
          {revision.modes.map(({ name, dmxfootprint }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and names may repeat
            <li key={place}>{`${name} ${dmxfootprint}ch`}</li>
          ))}
        </ul>
      </div>
      <Key look="primary" icon={Download} disabled={busy} onClick={() => importShareRevision(app, revision)}>
        Download and Import
      </Key>
    </div>
  );
}
