/*
 * Shows the version, a support link and, where the app has a bridge to its host, the controls for
 * updates. The update part draws what the store says of the last check and of the updater, while
 * its buttons start commands whose results come back through that same store.
 */
import { Download, RefreshCw } from 'lucide-react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { checkForUpdates, downloadUpdate, installUpdate } from '../../commands/updates';
import { Key, Progress } from '../../shared';
import { appVersion } from '../../shared/version';
import { SUPPORT_URL } from './support';

export function About() {
  const app = useApp();
  return (
    <div className="settings">
      <section aria-labelledby="settings-about">
        <h3 id="settings-about">About</h3>
        <p>{`Version ${appVersion}`}</p>
        {SUPPORT_URL && (
          <p>
            For support, downloads, and more information, visit{' '}
            <a
              href={SUPPORT_URL}
              target="_blank"
              rel="noreferrer"
              onClick={(event) => {
                // Without a bridge the link works as an ordinary one and opens a new tab.
                if (!app.bridge) return;
                // Has to come before the bridge opens the address, or the link would be followed
                // as well.
                event.preventDefault();
                app.bridge.openExternalUrl(SUPPORT_URL);
              }}
            >
              {new URL(SUPPORT_URL).host}
            </a>
            .
          </p>
        )}
      </section>
      {app.bridge && <Updates />}
    </div>
  );
}

/**
 * Combines two sources that may each be absent: the result of a check and the state of the
 * updater. Either can announce an update.
 */
function Updates() {
  const app = useApp();
  const { check, updater, busy, message } = useSlice(app.services, (state) => state.updates);
  const state = updater?.state;
  // Keeps both buttons on screen through a download and after it, even if neither source still
  // reports an update. Download is then disabled, and install becomes possible once the state is
  // downloaded.
  const isUnderWay = state === 'downloading' || state === 'downloaded';
  // Comparing with true turns undefined, from a source not there yet, into a plain false.
  const isAvailable = (check?.updateAvailable || updater?.updateAvailable) === true;
  const latest = check?.latest;
  return (
    <section aria-label="Updates">
      <div className="toolbar">
        <Key icon={RefreshCw} disabled={busy} onClick={() => checkForUpdates(app)}>
          Updates
        </Key>
        {(isAvailable || isUnderWay) && (
          <>
            <Key
              icon={Download}
              disabled={busy || isUnderWay || !isAvailable || updater?.canDownload === false}
              onClick={() => downloadUpdate(app)}
            >
              Download Update
            </Key>
            <Key
              look="primary"
              disabled={busy || !(updater?.canInstall || state === 'downloaded')}
              onClick={() => installUpdate(app)}
            >
              Restart & Install
            </Key>
          </>
        )}
      </div>
      <p role="status">{message}</p>
      {latest && (
        <p className="caption">
          {`Latest ${latest.channel}: ${latest.version}${check.updateAvailable ? ' is available.' : ' is installed.'}`}
        </p>
      )}
      {updater?.message && state !== 'error' && updater.message !== message && (
        <p className="caption">{updater.message}</p>
      )}
      {state === 'downloading' && updater?.progress && (
        <Progress label="Download progress" value={updater.progress.percent} />
      )}
    </section>
  );
}
