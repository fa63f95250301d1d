import { messageOf } from '../../../domain/core/text';
import type { App } from '../../app/app';
import { writeMvr } from '../../app/files/mvr-files';
import { safeFileNamePart, saveExportFile } from '../../app/files/save-export-file';

/** Writes the rig for other programs. */
export async function exportMvrPackage(app: App): Promise<void> {
  try {
    const { show } = app.show.getState();
    app.status.say('Writing the rig…');
    const archive = await writeMvr(app, show);
    const answer = await saveExportFile(app, archive, `${safeFileNamePart(show.name)}.mvr`, 'application/zip', ['mvr']);
    if (answer.ok) app.status.say('Exported an MVR 1.6 rig package');
    else app.status.say(answer.cancelled ? 'Ready' : answer.error || 'MVR export failed');
  } catch (error) {
    app.status.say(`MVR export failed: ${messageOf(error)}`);
  }
}
