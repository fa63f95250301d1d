import { messageOf } from '../../../domain/core/text';
import { leavePicturesToWheels } from '../../../domain/fixtures/media';
import {
  listMissingPersonalities,
  listUsedPersonalities,
  resolveUsedPersonalities,
} from '../../../domain/patch/used-types';
import type { AudioAsset } from '../../../domain/records/audio';
import type { CueList } from '../../../domain/records/cues';
import type { App } from '../app';
import { storeActiveView } from '../views';
import { type MissingMedia, missingText, withKeptMedia } from './kept-media';
import { typesText } from './open-show';
import { storedForm } from './stored-form';

/** Writes the show with everything it needs on another desk: its fixture types and its music. */
export async function packageCurrentShow(app: App): Promise<void> {
  try {
    if (!app.window.getState().fixtureLibraryLoaded) {
      throw new Error('The fixture library is still loading. Wait a moment, then package the show again.');
    }
    storeActiveView(app);
    const { show: present, fixtureLibrary } = app.show.getState();
    app.status.say(`Packaging ${present.name}…`);
    const lost: MissingMedia = { count: 0 };
    const types = await withKeptMedia(resolveUsedPersonalities(present, fixtureLibrary), lost);
    const show = {
      ...present,
      personalities: types.map(leavePicturesToWheels),
      cueLists: await Promise.all(present.cueLists.map((cueList) => withAudio(app, cueList))),
    };
    const missing = listMissingPersonalities(show, fixtureLibrary);
    if (missing.length > 0) {
      const names = missing.map(({ manufacturer, model, mode }) => `${manufacturer} ${model} (${mode})`);
      throw new Error(`The following patched fixture types are not available locally: ${names.join(', ')}`);
    }
    const form = { ...storedForm(app), packageFixturePersonalities: true, packageAudioAssets: true, checked: true };
    const data = await app.showWriter.encode(show, form);
    const count = listUsedPersonalities(show).length;
    const content = `${count} patched ${typesText(count)}${missingText(lost)}`;
    const defaultName = `${show.name} Packaged.kestrane.json`;
    if (!app.bridge) {
      app.page.download(defaultName, data);
      app.status.say(`Packaged show with ${content}`);
      return;
    }
    const filters = [{ name: 'Packaged Kestrane Show', extensions: ['kestrane.json', 'json'] }];
    const answer = await app.bridge.exportFile({ title: 'Package Show', defaultName, filters, data });
    if (answer.ok) app.status.say(`Packaged show${answer.path ? ` to ${answer.path}` : ''} with ${content}`);
    else if (answer.cancelled) app.status.say('Package show cancelled');
    else throw new Error(answer.error || 'Export failed');
  } catch (error) {
    app.status.say(`Package show failed: ${messageOf(error)}`);
  }
}

/** The cue list with its music, fetched from the file that it only names. */
async function withAudio(app: App, cueList: CueList): Promise<CueList> {
  const { audioTimeline } = cueList;
  const asset = audioTimeline?.asset;
  if (!asset || asset.dataUrl || asset.runtimeDataUrl) return cueList;
  const loaded: AudioAsset = { ...asset, runtimeDataUrl: await loadAudio(app, asset), missing: false };
  return { ...cueList, audioTimeline: { ...audioTimeline, asset: loaded } };
}

async function loadAudio(app: App, { name, path }: AudioAsset): Promise<string> {
  if (!path || !app.bridge) {
    throw new Error(`Audio track ${name} is referenced but cannot be embedded on this platform.`);
  }
  const answer = await app.bridge.loadAudioAsset(path).catch(() => undefined);
  if (!answer?.ok || !answer.dataUrl) {
    throw new Error(`Audio track ${name} is missing. Relink it before packaging the show.`);
  }
  return answer.dataUrl;
}
