import { bytesToDataUrl } from '../../../domain/core/bytes';
import { groupBy } from '../../../domain/core/maps';
import { messageOf } from '../../../domain/core/text';
import { builtInPersonalities } from '../../../domain/fixtures/built-in-types';
import { personalityIdentityKey } from '../../../domain/fixtures/identity';
import { withTypeUuid } from '../../../domain/mvr/type-match';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { writeGdtf } from '../../app/files/gdtf-writer';
import { type MissingMedia, missingText } from '../../app/files/kept-media';
import { writeMvr } from '../../app/files/mvr-files';
import { safeFileNamePart, saveExportFile } from '../../app/files/save-export-file';
import { perApp } from '../../app/per-app';

const writing = perApp(() => ({ isBusy: false }));

/** Writes the rig for other programs. A second press meanwhile would only ask for the same file again. */
export async function exportMvrPackage(app: App): Promise<void> {
  const state = writing(app);
  if (state.isBusy) return;
  state.isBusy = true;
  try {
    const { show } = app.show.getState();
    app.status.say('Writing the rig…');
    const lost: MissingMedia = { count: 0 };
    const archive = await writeMvr(app, await withTypeFiles(app, show, lost), lost);
    const answer = await saveExportFile(app, archive, `${safeFileNamePart(show.name)}.mvr`, 'application/zip', ['mvr']);
    if (answer.ok) app.status.say(`Exported an MVR 1.6 rig package${missingText(lost)}`);
    else app.status.say(answer.cancelled ? 'Ready' : answer.error || 'MVR export failed');
  } catch (error) {
    app.status.say(`MVR export failed: ${messageOf(error)}`);
  } finally {
    state.isBusy = false;
  }
}

/**
 * Fixture types that came from a manual, or were made by hand, have no file yet. Without one, nobody who opens the rig
 * elsewhere can know what their lamps do.
 */
async function withTypeFiles(app: App, show: Show, lost: MissingMedia): Promise<Show> {
  const used = new Set(show.fixtures.map(({ personalityId }) => personalityId));
  const own = show.personalities.filter(
    ({ id, metadata }) => used.has(id) && !metadata?.gdtfArchiveDataUrl && !byId(builtInPersonalities).has(id),
  );
  const written = new Map<string, Personality>();
  for (const modes of groupBy(own.map(withTypeUuid), personalityIdentityKey).values()) {
    const gdtfArchiveDataUrl = bytesToDataUrl(await writeGdtf(app, modes, lost), 'application/zip');
    for (const mode of modes) {
      const sourceFile = `${mode.manufacturer}@${mode.model}.gdtf`;
      written.set(mode.id, { ...mode, sourceFile, metadata: { ...mode.metadata, gdtfArchiveDataUrl } });
    }
  }
  return { ...show, personalities: show.personalities.map((type) => written.get(type.id) ?? type) };
}
