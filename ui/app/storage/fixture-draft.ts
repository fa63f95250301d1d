import { fillTexts, writeSharingTexts } from '../../../domain/core/shared-texts';
import { inSlices } from '../../../domain/core/steps';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { hasDatabase, storeOf } from './database';
import type { PageStorage } from './page-storage';

// The last state of the fixture that is being described, for the next start after a failure. There is one for the whole
// application. The page's small storage is for pages that have no database.

const DATABASE = 'kestrane-fixture-drafts';
const STORE = 'drafts';
const KEY = 'current';
const TEXT_KEY = 'kestrane.gdtf-editor.draft.v1';

/** A database copies a record at once. With more nodes than that the page would stand still meanwhile. */
const mostAtOnce = 3000;

/** Deep enough in a document for every step to take one DMX channel at most. */
const DEPTH = 12;

/** Fails with the storage's own error, for example when there is no room. */
export const saveDraft = (storage: PageStorage, document: GdtfDocument): Promise<void> =>
  inTurn(async () => {
    if (!hasDatabase()) {
      storage.setItem(TEXT_KEY, JSON.stringify(document));
      return;
    }
    const stored = isSmall(document.root) ? document : await writeDraft(document);
    await inStore('readwrite', (store) => store.put(stored, KEY));
  });

/** Whatever was stored; `checkGdtfDraft` says whether it can be used. */
export const loadDraft = (storage: PageStorage): Promise<unknown> =>
  inTurn(async () => {
    if (!hasDatabase()) {
      const text = storage.getItem(TEXT_KEY);
      return text === null ? undefined : JSON.parse(text);
    }
    const stored = await inStore<unknown>('readonly', (store) => store.get(KEY));
    return stored instanceof Blob ? fillTexts(JSON.parse(await stored.text())) : stored;
  });

export const deleteDraft = (storage: PageStorage): Promise<void> =>
  inTurn(async () => {
    if (hasDatabase()) await inStore('readwrite', (store) => store.delete(KEY));
    else storage.removeItem(TEXT_KEY);
  });

let last: Promise<unknown> = Promise.resolve();

/** What was asked for last is what stays, however long the one before it takes. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work, work);
  last = result;
  return result;
}

function isSmall(root: GdtfNode): boolean {
  const waiting = [root];
  for (let count = 0; count <= mostAtOnce; count += 1) {
    const node = waiting.pop();
    if (!node) return true;
    for (const child of node.children) waiting.push(child);
  }
  return false;
}

async function writeDraft(document: GdtfDocument): Promise<Blob> {
  // All of them at once would be copied at once.
  const pieces: Blob[] = [];
  await inSlices(writeSharingTexts(document, (piece) => pieces.push(new Blob([piece])), DEPTH));
  return new Blob(pieces);
}

const inStore = storeOf(DATABASE, STORE);
