export const hasDatabase = () => typeof indexedDB !== 'undefined';

type UseStore = <Result>(
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => IDBRequest<Result>,
) => Promise<Result>;

/**
 * A part of the browser's database, for what has to outlive the page. What is written is safe only when the whole
 * transaction has ended.
 */
export function storeOf(databaseName: string, name: string): UseStore {
  let opened: Promise<IDBDatabase> | undefined;
  const forget = () => {
    opened = undefined;
  };
  return async (mode, use) => {
    // It stays open: a page that is going has no time to open it.
    opened ??= open(databaseName, name, forget);
    opened.catch(forget);
    const transaction = (await opened).transaction(name, mode);
    return new Promise((resolve, reject) => {
      const request = use(transaction.objectStore(name));
      transaction.oncomplete = () => resolve(request.result);
      transaction.onerror = () => reject(transaction.error ?? request.error);
      transaction.onabort = () => reject(transaction.error ?? request.error);
      // One that reads ends by itself, after its result has come: told to, it would not wait for a large one.
      if (mode === 'readwrite') transaction.commit();
    });
  };
}

function open(databaseName: string, store: string, onClose: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(databaseName, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(store);
    request.onsuccess = () => {
      request.result.onclose = onClose;
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
  });
}
