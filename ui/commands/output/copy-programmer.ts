import { counted, messageOf } from '../../../domain/core/text';
import { copyTextToClipboard, programmerOutputJson } from '../../../domain/engine/export';
import type { App } from '../../app/app';

/** For whoever looks for a fault: what is programmed, and what drives each channel at this moment. */
export async function copyProgrammerJson(app: App): Promise<void> {
  const { live } = app.programmer.getState();
  try {
    const text = programmerOutputJson(app.show.getState().show, live, app.output.getState().displayed.engine.frames);
    const { clipboard } = navigator;
    await copyTextToClipboard(text, app.bridge?.writeClipboardText, clipboard && ((copy) => clipboard.writeText(copy)));
    const count = Object.keys(live.values).length;
    app.status.say(`Copied programmer JSON and DMX output for ${counted(count, 'programmed target')}`);
  } catch (error) {
    app.status.say(`Could not copy programmer JSON: ${messageOf(error)}`);
  }
}
