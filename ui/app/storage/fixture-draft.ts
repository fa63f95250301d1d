import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import type { PageStorage } from './page-storage';

// The last state of the fixture that is being described, for the next start after a failure. There is one for the whole
// application. The page's small storage is for pages that have no database.

const DATABASE = 'kestrane-fixture-drafts';
const STORE = 'drafts';
const KEY = 'current';
const TEXT_KEY = 'kestrane.gdtf-editor.draft.v1';

/** Fails with the storage's own error, for example when there is no room. */
export async function saveDraft(storage: PageStorage, document: GdtfDocument): Promise<void> {
  if (hasDatabase()) await inStore('readwrite', (store) => store.put(document, KEY));
  else storage.setItem(TEXT_KEY, JSON.stringify(document));
}

/** Whatever was stored; `checkGdtfDraft` says whether it can be used. */
export async function loadDraft(storage: PageStorage): Promise<unknown> {
  if (hasDatabase()) return inStore('readonly', (store) => store.get(KEY));
  const text = storage.getItem(TEXT_KEY);
  return text === null ? undefined : JSON.parse(text);
}

export async function deleteDraft(storage: PageStorage): Promise<void> {
  if (hasDatabase()) await inStore('readwrite', (store) => store.delete(KEY));
  else storage.removeItem(TEXT_KEY);
}

const hasDatabase = () => typeof indexedDB !== 'undefined';

/** What is written is safe only when the whole transaction has ended. */
async function inStore<Result>(
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await open();
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(STORE, mode);
      const request = use(transaction.objectStore(STORE));
      transaction.oncomplete = () => resolve(request.result);
      transaction.onerror = () => reject(transaction.error ?? request.error);
      transaction.onabort = () => reject(transaction.error ?? request.error);
    });
  } finally {
    database.close();
  }
}

function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
