/*
 * Takes a draft through deleting, saving and loading on a page storage made from a Map, which the
 * draft functions use when `indexedDB` is undefined.
 */
import { expect, it } from 'vitest';
import { createNewFixtureDocument } from '../../../domain/gdtf-document/new-fixture';
import { deleteDraft, loadDraft, saveDraft } from './fixture-draft';
import type { PageStorage } from './page-storage';

it('keeps the last draft as text where the page has no database', async () => {
  const texts = new Map<string, string>();
  const storage: PageStorage = {
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, text) => texts.set(key, text),
    removeItem: (key) => texts.delete(key),
  };
  // Deleting what was never stored must not fail, and loading then gives undefined, not null.
  await deleteDraft(storage);
  expect(await loadDraft(storage)).toBeUndefined();
  const document = createNewFixtureDocument();
  await saveDraft(storage, createNewFixtureDocument());
  await saveDraft(storage, document);
  expect([...texts.keys()]).toEqual(['kestrane.gdtf-editor.draft.v1']);
  expect(await loadDraft(storage)).toEqual(document);
  await deleteDraft(storage);
  expect(texts.size).toBe(0);

  // The throw happens inside the queued async work, so it reaches the caller as a rejection with
  // the storage's own error.
  const full = {
    ...storage,
    setItem: () => {
      throw new Error('full');
    },
  };
  await expect(saveDraft(full, document)).rejects.toThrow('full');
});
