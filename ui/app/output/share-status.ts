/*
 * Passes the send status between windows over a broadcast channel. The role is checked at each
 * message, so a window that becomes primary later starts telling without new wiring.
 */
import type { App } from '../app';
import type { OutputState } from '../stores/output';
import { isPrimary } from '../window-context';

type SendState = Pick<OutputState, 'sendStatus' | 'sendErrors'>;

/** Only the primary window sends. The others show what it says about that. */
export function shareSendStatus(app: App): () => void {
  const others = new BroadcastChannel('kestrane:output-status');
  const tell = () => {
    const { sendStatus, sendErrors } = app.output.getState();
    if (isPrimary(app)) others.postMessage({ sendStatus, sendErrors } satisfies SendState);
  };
  others.onmessage = ({ data }: MessageEvent<SendState | 'tell me'>) => {
    if (data === 'tell me') tell();
    else if (!isPrimary(app)) app.output.setState(data);
  };
  // A window opened later would otherwise know nothing until the status next changes.
  others.postMessage('tell me');
  const stopWatching = app.output.subscribe(({ sendStatus, sendErrors }, before) => {
    if (sendStatus !== before.sendStatus || sendErrors !== before.sendErrors) tell();
  });
  return () => {
    stopWatching();
    others.close();
  };
}
