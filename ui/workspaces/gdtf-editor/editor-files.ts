import { bytesToBase64 } from '../../../domain/core/bytes';
import {
  assertAssetPath,
  readGdtfDocumentArchive,
  setAsset,
  writeGdtfDocumentArchive,
} from '../../../domain/gdtf-document/archive';
import { parseGdtfXml, readGdtfXml } from '../../../domain/gdtf-document/description';
import { checkGdtfDraft } from '../../../domain/gdtf-document/draft';
import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import { attributeOf, fixtureTypeNode } from '../../../domain/gdtf-document/tree';
import { ask } from '../../app/ask';
import { loadDraft } from '../../app/storage/fixture-draft';
import { extensionOf } from './media';
import { check, commit, type EditorSession, openDocument, originFor, saveDraftNow } from './session';
import { SHARE_UPLOAD_URL } from './upload-address';

// How descriptions come in and go out as files.

const largestAsset = 50_000_000;

/** A fixture that says nothing yet. */
export async function beginEmpty(session: EditorSession): Promise<void> {
  const { app, store } = session;
  if (store.getState().isDirty) {
    const title = 'Start an empty fixture? The previous draft can be saved first.';
    if (!(await ask(app, { title, action: 'Start' }))) return;
  }
  // The draft that is about to be written is not written any more once the document is another one.
  await saveDraftNow(session);
  openDocument(session, parseGdtfXml('<GDTF DataVersion="1.2"><FixtureType/></GDTF>'), { modes: [] });
  store.setState({ isAllExpanded: false });
}

export async function openFile(session: EditorSession, file: File): Promise<void> {
  const { app, store } = session;
  if (store.getState().isDirty) {
    const title = 'Open another file? The current automatic draft is retained.';
    if (!(await ask(app, { title, action: 'Open' }))) return;
  }
  store.setState({ isBusy: true });
  try {
    await saveDraftNow(session);
    const document = await readDocument(session, file);
    const message = `Opened ${file.name} locally. All modes and assets are available.`;
    openDocument(session, document, originFor(session, document), message);
  } finally {
    store.setState({ isBusy: false });
  }
}

async function readDocument({ app }: EditorSession, file: File): Promise<GdtfDocument> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = () => new TextDecoder().decode(bytes);
  const read = async (): Promise<unknown> => {
    if (file.name.endsWith('.json')) return JSON.parse(text());
    if (file.name.endsWith('.xml')) {
      return app.clock.inSlices(readGdtfXml(text(), file.name.replace('.xml', '.gdtf')));
    }
    return readGdtfDocumentArchive(bytes, file.name);
  };
  const document = await read();
  checkGdtfDraft(document);
  return document;
}

export async function recoverDraft(session: EditorSession): Promise<void> {
  const draft = await loadDraft(session.app.storage);
  checkGdtfDraft(draft);
  openDocument(session, draft, originFor(session, draft));
}

/** False when the operator chose no place for it. */
async function saveFile(
  { app, inputs }: EditorSession,
  data: Uint8Array<ArrayBuffer>,
  defaultName: string,
): Promise<boolean> {
  if (inputs.onExport) {
    await inputs.onExport(data, defaultName);
    return true;
  }
  const isDraft = defaultName.endsWith('.json');
  if (!app.bridge) {
    app.page.download(defaultName, data, isDraft ? 'application/json' : 'application/zip');
    return true;
  }
  const filter = isDraft
    ? { name: 'Fixture draft', extensions: ['json'] }
    : { name: 'GDTF Fixture', extensions: ['gdtf'] };
  const answer = await app.bridge.exportFile({ defaultName, filters: [filter], data });
  if (answer.cancelled) return false;
  if (!answer.ok) throw new Error(answer.error || 'Could not save the fixture.');
  return true;
}

export async function saveDraftFile(session: EditorSession): Promise<void> {
  const text = JSON.stringify(session.store.getState().document);
  await saveFile(session, new TextEncoder().encode(text), 'Fixture.draft.json');
}

/** As other desks expect it, also while the fixture has no names. */
function fixtureFileName(document: GdtfDocument): string {
  const fixtureType = fixtureTypeNode(document);
  const part = (name: string, missing: string) =>
    attributeOf(fixtureType, name)
      .replace(/[\\/:*?"<>|]/g, '-')
      .trim() || missing;
  return `${part('Manufacturer', 'Custom')}@${part('Name', 'Fixture')}.gdtf`;
}

/** Asks first when there are errors. False when nothing was saved. */
async function exportDocument(session: EditorSession, question: string): Promise<boolean> {
  const { document } = session.store.getState();
  const errors = (await check(session)).filter(({ severity }) => severity === 'error').length;
  if (errors > 0) {
    const title = `This document has ${errors} validation errors. ${question}`;
    if (!(await ask(session.app, { title, action: 'Save' }))) return false;
  }
  return saveFile(session, writeGdtfDocumentArchive(document), fixtureFileName(document));
}

export async function exportFixture(session: EditorSession): Promise<void> {
  if (!(await exportDocument(session, 'Export it for further editing anyway?'))) return;
  session.store.setState({ message: 'Exported complete GDTF document and assets.' });
}

/** Saves the file and opens the page where people upload it themselves. */
export async function prepareUpload(session: EditorSession): Promise<void> {
  const { app, store } = session;
  if (!(await exportDocument(session, 'Save it for upload anyway?'))) return;
  if (SHARE_UPLOAD_URL && app.bridge) {
    const answer = await app.bridge.openExternalUrl(SHARE_UPLOAD_URL);
    if (!answer.ok) throw new Error(answer.error || 'Could not open GDTF Share.');
  } else if (!(SHARE_UPLOAD_URL && open(SHARE_UPLOAD_URL, '_blank', 'noopener,noreferrer'))) {
    store.setState({
      message: 'Fixture saved. Open GDTF Share in your browser and choose the saved file to upload.',
    });
    return;
  }
  store.setState({
    message: 'Fixture saved. In GDTF Share, sign in if needed, choose Upload and select the saved file.',
  });
}

/** As it stands in the document. */
export async function readAsset(file: File): Promise<string> {
  if (file.size > largestAsset) throw new Error('Choose an asset smaller than 50 MB.');
  return bytesToBase64(new Uint8Array(await file.arrayBuffer()));
}

export async function addAsset(session: EditorSession, typedPath: string, file: File): Promise<void> {
  const path = typedPath.trim() || file.name;
  assertAssetPath(path);
  const data = await readAsset(file);
  commit(session, setAsset(session.store.getState().document, path, data));
}

export async function replaceAsset(session: EditorSession, path: string, file: File): Promise<void> {
  const extension = extensionOf(path);
  if (extensionOf(file.name) !== extension) {
    throw new Error(`Choose a file with the same .${extension} format to replace this asset.`);
  }
  const data = await readAsset(file);
  commit(session, setAsset(session.store.getState().document, path, data));
}
