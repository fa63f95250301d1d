import { messageOf } from '../../../domain/core/text';
import type { KestraneBridge, MacroAiUpdate } from '../../../host/bridge/channels';
import type { App } from '../../app/app';

/** Asks the host which service drafts macros. Its key stays there. */
export async function readMacroAiSettings(app: App): Promise<void> {
  const answer = await app.bridge?.getMacroAiConfig().catch(() => undefined);
  if (answer?.config) app.services.setState({ aiConfig: answer.config });
}

type Answer = Awaited<ReturnType<KestraneBridge['updateMacroAiConfig']>>;

/** Gives the answer of the host; nothing where there is none. */
export async function saveMacroAiSettings(app: App, change: MacroAiUpdate): Promise<Answer | undefined> {
  if (!app.bridge) {
    app.status.say('AI macro generation is only available in the desktop application');
    return undefined;
  }
  const answer: Answer = await app.bridge
    .updateMacroAiConfig(change)
    .catch((error) => ({ ok: false, error: messageOf(error) }));
  if (answer.config) app.services.setState({ aiConfig: answer.config });
  app.status.say(answer.ok ? 'AI macro settings saved' : `AI settings error: ${answer.error || 'unknown error'}`);
  return answer;
}
