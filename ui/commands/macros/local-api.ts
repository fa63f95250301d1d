import { messageOf } from '../../../domain/core/text';
import type { ControlApiSettings } from '../../../host/bridge/channels';
import type { App } from '../../app/app';

/** Asks the host how other programs can reach the desk. */
export async function readLocalApi(app: App): Promise<void> {
  const answer = await app.bridge?.getControlApiStatus().catch(() => undefined);
  if (answer?.status) app.services.setState({ controlApiStatus: answer.status });
}

export async function configureLocalApi(app: App, settings: ControlApiSettings): Promise<void> {
  if (!app.bridge) return app.status.say('The local control API is only available in the desktop application');
  try {
    const { ok, status, token, error } = await app.bridge.configureControlApi(settings);
    if (status) app.services.setState({ controlApiStatus: status });
    // Also when the server did not start: the old one no longer counts.
    if (token) app.services.setState({ controlApiToken: token });
    if (!ok) app.status.say(`Local API error: ${error || 'unknown error'}`);
    else app.status.say(token ? 'Local API configured; copy the new token now' : 'Local API settings updated');
  } catch (error) {
    app.status.say(`Local API error: ${messageOf(error)}`);
  }
}
