/** What the windows keep on this computer. They share it; the last writer wins. */
export type PageStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** Null also when the storage can't be read. */
export function readText(storage: PageStorage, key: string): string | null {
  try {
    return storage.getItem(key);
  } catch {
    return null;
  }
}

/** Null removes the key. Answers the error of a storage that is full or denied: the value then lives in the window only. */
export function writeText(storage: PageStorage, key: string, text: string | null): unknown {
  try {
    if (text === null) storage.removeItem(key);
    else storage.setItem(key, text);
    return undefined;
  } catch (error) {
    return error ?? new Error('The page storage refused to write');
  }
}
