import { messageOf } from '../../../domain/core/text';
import type { MacroAiUpdate } from '../../../host/bridge/channels';
import type { App } from '../../app/app';

/** Asks the host which service drafts macros. Its key stays there. */
export async function readMacroAiSettings(app: App): Promise<void> {
  const answer = await app.bridge?.getMacroAiConfig().catch(() => undefined);
  if (answer?.config) app.services.setState({ aiConfig: answer.config });
}

/** Answers with what went wrong, if anything. */
export async function saveMacroAiSettings(app: App, change: MacroAiUpdate): Promise<string | undefined> {
  if (!app.bridge) {
    const reason = 'AI macro generation is only available in the desktop application';
    app.status.say(reason);
    return reason;
  }
  try {
    const { ok, config, error } = await app.bridge.updateMacroAiConfig(change);
    if (config) app.services.setState({ aiConfig: config });
    if (!ok) throw new Error(error || 'unknown error');
    app.status.say('AI macro settings saved');
    return undefined;
  } catch (error) {
    const reason = messageOf(error);
    app.status.say(`AI settings error: ${reason}`);
    return reason;
  }
}
