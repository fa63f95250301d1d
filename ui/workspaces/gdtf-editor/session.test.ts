import { beforeEach, expect, it } from 'vitest';
import { writeGdtfDocumentArchive } from '../../../domain/gdtf-document/archive';
import { parseGdtfXml } from '../../../domain/gdtf-document/description';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import { personalitiesFromGdtfDocument } from '../../../domain/gdtf-document/fixture-types';
import { createNewFixtureDocument } from '../../../domain/gdtf-document/new-fixture';
import { nodeOf } from '../../../domain/gdtf-document/testing';
import { attributeOf, childrenOf } from '../../../domain/gdtf-document/tree';
import type { Personality } from '../../../domain/records/fixture-types';
import { createTestApp, pass, type TestApp } from '../../app/testing';
import { beginEmpty, openFile, recoverDraft } from './editor-files';
import { applyToLibrary, closeEditor } from './editor-library';
import { moveToPlace } from './moving';
import { beginSession, commit, type EditorInputs, type EditorSession, redo, undo } from './session';

let app: TestApp;
/** What the library was asked to take, and in place of what. */
let applied: { types: Personality[]; replacedIds: string[] }[];
let isClosed: boolean;

beforeEach(() => {
  app = createTestApp();
  applied = [];
  isClosed = false;
});

const begin = (inputs: Partial<EditorInputs> = {}) =>
  beginSession(app, {
    onClose: () => {
      isClosed = true;
    },
    onApply: async (types, replacedIds) => {
      applied.push({ types, replacedIds });
      return true;
    },
    ...inputs,
  });

const state = ({ store }: EditorSession) => store.getState();
const fixtureName = (session: EditorSession) => attributeOf(nodeOf(state(session).document, 'FixtureType'), 'Name');

function rename(session: EditorSession, name: string, gesture?: object): void {
  const { document } = state(session);
  commit(session, setNodeAttribute(document, nodeOf(document, 'FixtureType').id, 'Name', name), { gesture });
}

/** Says yes to every question. */
async function withYes(command: Promise<void>): Promise<string[]> {
  const asked: string[] = [];
  for (let turn = 0; turn < 20; turn += 1) {
    await pass(app.clock, 1);
    const { question } = app.dialogs.getState();
    if (question) asked.push(question.title);
    question?.answer(true);
  }
  await command;
  return asked;
}

const draftName = () => {
  const draft = app.storage.getItem('kestrane.gdtf-editor.draft.v1');
  return draft && attributeOf(nodeOf(JSON.parse(draft), 'FixtureType'), 'Name');
};

const namedFile = (name: string) => {
  const document = createNewFixtureDocument();
  const named = setNodeAttribute(document, nodeOf(document, 'FixtureType').id, 'Name', name);
  return new File([writeGdtfDocumentArchive(named)], `${name}.gdtf`);
};

it('keeps thirty steps, one for each drag, and goes back and forth between them', () => {
  const session = begin();
  for (let step = 1; step <= 31; step += 1) rename(session, `Step ${step}`);
  const drag = {};
  for (let step = 1; step <= 9; step += 1) rename(session, `Drag ${step}`, drag);
  expect(state(session).undo).toHaveLength(30);
  undo(session);
  expect(fixtureName(session)).toBe('Step 31');
  redo(session);
  expect(fixtureName(session)).toBe('Drag 9');
  for (let step = 0; step < 40; step += 1) undo(session);
  expect(fixtureName(session)).toBe('Step 2');
  rename(session, 'Another way');
  expect(state(session).redo).toEqual([]);
});

it('keeps as unsaved what was edited while the library took the fixture', async () => {
  let answer: ((isApplied: boolean) => void) | undefined;
  const session = begin({
    onApply: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  });
  rename(session, 'Applied');
  const applying = applyToLibrary(session);
  await expect.poll(() => answer).toBeDefined();
  rename(session, 'Later');
  await pass(app.clock, 800);
  answer?.(true);
  await applying;
  expect(state(session)).toMatchObject({ isDirty: true, message: 'Applied 1 mode to the fixture library.' });
  expect(draftName()).toBe('Later');
  expect(await withYes(closeEditor(session))).toEqual(['Close the fixture editor? Your automatic draft is retained.']);
  expect(isClosed).toBe(true);
});

it('says why the library does not take the fixture, as the editor covers the status line', async () => {
  const session = begin({
    onApply: async () => {
      app.status.say('The edited mode would overlap another patched fixture.');
      return false;
    },
  });
  await applyToLibrary(session);
  expect(state(session).message).toContain('would overlap another patched fixture');
});

it('replaces in the library only what a document came from, whatever was undone meanwhile', async () => {
  const session = begin();
  await applyToLibrary(session);
  const ids = applied[0]?.types.map(({ id }) => id);
  await beginEmpty(session);
  undo(session);
  await applyToLibrary(session);
  expect(applied[1]?.replacedIds).toEqual(ids);

  await withYes(openFile(session, namedFile('Other')));
  await applyToLibrary(session);
  expect(applied[2]?.replacedIds).toEqual([]);
});

it('keeps the place of a mode in the library under another name', async () => {
  const [imported] = await personalitiesFromGdtfDocument(createNewFixtureDocument());
  const { gdtfEditorModeId: _, ...metadata } = imported?.metadata ?? {};
  const session = begin({ personalities: [{ ...imported, id: 'patched', metadata } as Personality] });
  await expect.poll(() => state(session).isReady).toBe(true);
  const { document } = state(session);
  commit(session, setNodeAttribute(document, nodeOf(document, 'DMXMode').id, 'Name', 'Renamed'));
  await applyToLibrary(session);
  expect(applied[0]?.types.map(({ id, mode }) => [id, mode])).toEqual([['patched', 'Renamed']]);
});

it('does not apply what has errors, and says where they are', async () => {
  const session = begin();
  await beginEmpty(session);
  await applyToLibrary(session);
  expect(applied).toEqual([]);
  expect(state(session)).toMatchObject({
    section: 'Summary',
    message: 'Resolve the errors before applying this fixture. Draft saving is always available.',
  });
  expect(state(session).checked.findings).not.toEqual([]);
});

it('gives up on the fixture of the library when another one was begun in the meantime', async () => {
  const personalities = await personalitiesFromGdtfDocument(createNewFixtureDocument());
  const session = begin({ personalities });
  expect(state(session).isReady).toBe(false);
  await beginEmpty(session);
  await expect.poll(() => state(session).isOpening).toBe(false);
  expect(fixtureName(session)).toBe('');

  const copy = begin({ personalities, duplicate: true });
  await expect.poll(() => state(copy).isReady).toBe(true);
  expect(fixtureName(copy)).toBe('New Fixture Copy');
  expect(state(copy)).toMatchObject({ isDirty: true, origin: { modes: [] } });
});

it('leaves the draft to the last fixture that somebody worked on', async () => {
  const session = begin();
  rename(session, 'Hours of work');
  await withYes(openFile(session, namedFile('Only looked at')));
  expect(fixtureName(session)).toBe('Only looked at');
  await pass(app.clock, 1000);
  await withYes(closeEditor(session));
  expect(draftName()).toBe('Hours of work');

  const next = begin();
  await expect.poll(() => state(next).hasDraft).toBe(true);
  await recoverDraft(next);
  expect(fixtureName(next)).toBe('Hours of work');
});

it('moves a slot to its place whatever blank text lies between the elements', () => {
  const session = begin();
  const slots = ['A', 'B', 'C'].map((name) => `\n  <Slot Name="${name}"/>`).join('');
  const document = parseGdtfXml(
    `<GDTF DataVersion="1.2"><FixtureType><Wheels><Wheel Name="W">${slots}\n</Wheel></Wheels></FixtureType></GDTF>`,
  );
  commit(session, document);
  const order = () => childrenOf(nodeOf(state(session).document, 'Wheel')).map((slot) => attributeOf(slot, 'Name'));
  const wheel = nodeOf(document, 'Wheel');
  moveToPlace(session, wheel.id, nodeOf(document, 'Slot', 'A').id, 2);
  expect(order()).toEqual(['B', 'C', 'A']);
  moveToPlace(session, wheel.id, nodeOf(document, 'Slot', 'C').id, 0);
  expect(order()).toEqual(['C', 'B', 'A']);
});
