/*
 * Follows a show that lacks fixture types until it gets them: from the local library, from GDTF
 * Share by revision, or by the names that a plan gave. The last test covers types made by an older
 * importer, which are read again from the archive they carry. The desk already follows the show,
 * so a change to the show or the library has its effect without a further call. Downloads fail
 * until the test logs in.
 */
import { expect, it, vi } from 'vitest';
import { bytesToBase64, bytesToDataUrl } from '../../../domain/core/bytes';
import { readGdtfFile } from '../../../domain/gdtf/archive';
import { createPersonalitiesFromGdtf } from '../../../domain/gdtf/fixture-types';
import { testGdtf } from '../../../domain/gdtf/test-file';
import { testLayer, testMvr } from '../../../domain/mvr/test-rig';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { PersonalityReference } from '../../../domain/records/fixture-types';
import { createTestApp, fakeBridge, settle, type TestApp } from '../../app/testing';
import { loneWindow } from '../../app/window-context';
import { importMvrIntoShow } from '../scene/import-mvr';
import { dismissMissingTypes, fetchMissingTypes, followMissingTypes, missingTypes } from './missing-types';
import { refreshOlderImports } from './older-imports';
import { savePersonalities } from './save';

/**
 * Basic has two channels and Extended three, so a footprint tells which mode a lamp got.
 */
const file = testGdtf({
  modes: [
    ['Basic', 'Dimmer Pan'],
    ['Extended', 'Dimmer Pan Zoom'],
  ],
});

const reference = (id: string, mode: string, sourceRevisionId?: string): PersonalityReference => ({
  ...{ id, mode, manufacturer: 'Acme', model: 'Spot', sourceType: 'gdtf' },
  ...(sourceRevisionId && { sourceRevisionId }),
});

/** As a show from another computer comes in. */
function openShow(app: TestApp, id: string, references: PersonalityReference[]): void {
  const { show } = app.show.getState();
  const fixtures = references.map((type) =>
    testFixture(`lamp-${type.id}`, { personalityId: type.id, mode: type.mode }),
  );
  // The show brings references but no types of its own, so each lamp's type has to be found
  // elsewhere.
  app.show.setState({
    show: { ...show, id, fixtures, personalities: [], personalityReferences: references },
    lastChange: 'opened',
  });
}

function createDesk() {
  let isLoggedIn = false;
  let connected = () => {};
  const downloads: number[] = [];
  const app = createTestApp({
    bridge: fakeBridge({
      onGdtfShareConnected: (listener) => {
        connected = listener;
        return () => {};
      },
      downloadGdtfShareRevision: async (rid) => {
        // Logged before the login is checked, so refused attempts count as well.
        downloads.push(rid);
        if (!isLoggedIn) return { ok: false, error: 'Login to GDTF Share first.' };
        const fields = { status: 200, rid, fileName: '', contentType: '', size: 1, revision: { rid } };
        return { ok: true, ...fields, dataBase64: bytesToBase64(file) };
      },
    }),
  });
  // Nothing is looked up until the window is the primary one and the library is loaded.
  app.window.setState({ context: loneWindow('window-1'), sharedStateReady: true, fixtureLibraryLoaded: true });
  followMissingTypes(app);
  const login = () => {
    isLoggedIn = true;
    connected();
    // The login starts a retry whose promise nobody holds, so the test waits for things to settle
    // instead.
    return settle();
  };
  return { app, downloads, login, missing: () => missingTypes(app).getState() };
}

it('fetches the types that a show from elsewhere lacks, once somebody asks for them', async () => {
  const { app, downloads, login, missing } = createDesk();
  const problems = (...ids: string[]) => ids.map((id) => missing().problems.get(id));
  // Five cases: own has no revision, a differs from Basic in case and a trailing space, b is
  // another mode of the same file, c names a mode that the file lacks, and d has a revision that
  // is no number.
  openShow(app, 'tour', [
    ...[reference('own', 'Extra'), reference('a', 'basic ', '7'), reference('b', 'Extended', '7')],
    ...[reference('c', 'Gone', '7'), reference('d', 'Basic', 'abc')],
  ]);
  expect(missing().types.map(({ id }) => id)).toEqual(['own', 'a', 'b', 'c', 'd']);
  await login();
  // A login alone fetches nothing: the retry stops while nobody has asked for the types.
  expect(downloads).toEqual([]);

  await fetchMissingTypes(app);
  // Four types name a revision, yet there is one download. The file of revision 7 is kept for a, b
  // and c, and abc is turned down before anything is asked for.
  expect(downloads).toEqual([7]);
  expect(missing()).toMatchObject({ isFetching: false, types: [{ id: 'own' }, { id: 'c' }, { id: 'd' }] });
  // A type without a revision is only mentioned in the status line, so own has no problem here.
  expect(problems('own', 'c', 'd')).toEqual([
    undefined,
    'GDTF Share revision 7 no longer contains mode Gone',
    'Invalid GDTF Share revision abc',
  ]);
  // Types with a revision go first. That makes own the last one tried, and its message the one
  // that remains.
  expect(app.status.store.getState().text).toContain('Fixture personality Acme Spot (Extra) is not in the local');
  const { personalities } = app.show.getState().show;
  // The fetched types have the ids of the references, so the lamps that name a and b find them.
  expect(personalities.map(({ id, footprint, sourceRevisionId }) => [id, footprint, sourceRevisionId])).toEqual([
    ['a', 2, '7'],
    ['b', 3, '7'],
  ]);

  // Has the model and mode of own but another id, so the lamp must be linked to the new id before
  // own stops being missing.
  const imported = testPersonality('imported', 'dimmer', { model: 'Spot', mode: 'Extra' });
  app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, imported] }));
  expect(missing().types.map(({ id }) => id)).toEqual(['c', 'd']);
  expect(app.show.getState().show.fixtures[0]?.personalityId).toBe('imported');
});

it('tries again after a login, and drops what belongs to a show that was closed', async () => {
  const { app, downloads, login, missing } = createDesk();
  openShow(app, 'tour', [reference('a', 'Basic', '7')]);
  await fetchMissingTypes(app);
  expect(missing().problems.get('a')).toBe('Login to GDTF Share first.');
  dismissMissingTypes(app);
  // Not awaited yet: the other show has to open while the download for the first one is still
  // under way.
  const retried = login();
  openShow(app, 'other', [reference('b', 'Basic', '9')]);
  await retried;
  // The second 7 comes from the login, which forgets what was tried. There is no 9, because the
  // request belonged to the former show.
  expect(downloads).toEqual([7, 7]);
  expect(missing()).toMatchObject({ types: [{ id: 'b' }], isDismissed: false, isFetching: false });
  // The download succeeded, but its type must not reach the library once another show is open.
  expect(app.show.getState().fixtureLibrary.some(({ sourceType }) => sourceType === 'gdtf')).toBe(false);
});

it('gives lamps that a plan brought without their type what the library gets', async () => {
  const { app, missing } = createDesk();
  const lamp = (id: number, type: string, address = '') =>
    `<Fixture uuid="${id}" name="Head ${id}"><FixtureID>${id}</FixtureID>${type}<Addresses><Address>${address}</Address></Addresses></Fixture>`;
  const spot = '<GDTFSpec>Acme@Acme@Big_Spot.gdtf</GDTFSpec><GDTFMode>extended</GDTFMode>';
  const other = '<GDTFSpec>BS-2.gdtf</GDTFSpec><GDTFMode>Extended</GDTFMode>';
  // Lamps 1 and 2 share an address, 3 and 4 have none, and 5 names its type in a way that cannot
  // be matched with the others.
  const lamps = [lamp(1, spot, '2.10'), lamp(2, spot, '2.10'), lamp(3, spot), lamp(4, spot), lamp(5, other, '2.20')];
  const plan = new File([testMvr({ layers: testLayer(lamps.join('')) }) as BlobPart], 'plan.mvr');
  await importMvrIntoShow(app, plan);
  const rows = () =>
    app.show.getState().show.fixtures.map((one) => [one.name, one.model, one.mode, one.universe, one.address]);
  expect(rows()[0]).toEqual(['Head 1', 'Big Spot', 'extended', 2, 10]);
  dismissMissingTypes(app);

  const fixture = await readGdtfFile({ name: 'download.gdtf', arrayBuffer: async () => file.buffer });
  const types = createPersonalitiesFromGdtf(fixture, ['Basic', 'Extended']);
  // Saved under names that differ from the plan: Acme Lighting against Acme, and Big spot against
  // Big_Spot. The lamps have to find the type all the same.
  savePersonalities(
    app,
    types.map((type) => ({ ...type, manufacturer: 'Acme Lighting', model: 'Big spot' })),
  );
  // Lamps 3 and 4 get addresses once the type is known. Extended has three channels, so one takes
  // 1 to 3 and the other starts at 4.
  expect(rows()).toEqual([
    // Two lamps of a plan can be meant to do the same.
    ['Head 1', 'Big spot', 'Extended', 2, 10],
    ['Head 2', 'Big spot', 'Extended', 2, 10],
    ['Head 3', 'Big spot', 'Extended', 1, 1],
    ['Head 4', 'Big spot', 'Extended', 1, 4],
    ['Head 5', 'BS-2', 'Extended', 2, 20],
  ]);
  // Five lamps had waited and one still does, which gives the four in the text.
  expect(app.status.store.getState().text).toBe(
    'Still without a type: 5 (BS-2). If this is it, select them and press Exchange Selected. 4 fixtures had waited for this type and took it. Saved 2 personalities for Acme Lighting Big spot',
  );
  // The show is still the same one, so the dismissal holds although the list has become shorter.
  expect(missing()).toMatchObject({ types: [{ model: 'BS-2' }], isDismissed: true });
  const { fixtures, palettes } = app.show.getState().show;
  const narrow = palettes.find(({ name }) => name === 'Zoom Narrow');
  // The zoom palette reaches the four lamps that now have a type, and not the fifth.
  expect(Object.keys(narrow?.values ?? {})).toEqual(fixtures.slice(0, 4).map(({ id }) => id));

  // The office has found out what the last one is.
  const corrected = lamps.join('').replace('BS-2.gdtf', 'Acme@Big Spot.gdtf');
  // With the type already in the library, lamp 5 gets it during the import and keeps its address
  // 2.20.
  await importMvrIntoShow(app, new File([testMvr({ layers: testLayer(corrected) }) as BlobPart], 'plan.mvr'));
  expect(rows()[4]).toEqual(['Head 5', 'Big spot', 'Extended', 2, 20]);
  expect(missing()).toMatchObject({ types: [], isDismissed: false });
});

it('reads older imports again from their files, and keeps what was changed by hand', async () => {
  const { app } = createDesk();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const fixture = await readGdtfFile({ name: 'spot.gdtf', arrayBuffer: async () => file.buffer });
  // Makes older imports out of fresh ones: a lower importer version, attribute names changed by
  // hand, and the archive itself in the metadata, from which the type can be read again.
  const old = createPersonalitiesFromGdtf(fixture, ['Basic', 'Extended']).map((type) => ({
    ...type,
    attributes: type.attributes.map((attribute) => ({ ...attribute, name: 'Mine' })),
    importReport: { importerVersion: '12' },
    metadata: { gdtfArchiveDataUrl: bytesToDataUrl(file, 'application/zip') },
  }));
  const [basic, broken] = old;
  if (!basic || !broken) throw new Error('no types');
  // The archive has no mode of this name, so this type cannot be made anew. It stands first in the
  // show, so its failure must not keep the next one from being renewed.
  broken.mode = 'Gone';
  refreshOlderImports(app);
  openShow(app, 'tour', [reference(broken.id, 'Gone'), reference(basic.id, 'Basic')]);
  app.show.setState(({ show }) => ({ show: { ...show, personalities: [broken, basic] } }));
  // The renewal reads an archive and ends some time later, so the test polls for the new version.
  await vi.waitFor(() => {
    expect(app.show.getState().show.personalities[1]?.importReport?.importerVersion).toBe('17');
  });
  const [kept, refreshed] = app.show.getState().show.personalities;
  expect(kept?.importReport?.importerVersion).toBe('12');
  // The version has moved on while the name given by hand is still there.
  expect(refreshed).toMatchObject({ importReport: { importerVersion: '17' }, attributes: [{ name: 'Mine' }, {}] });
  // The old metadata held nothing but the archive, so the geometries can only come from reading it
  // again.
  expect(refreshed?.metadata?.gdtfGeometries).toMatchObject([{ name: 'Head' }]);
  vi.restoreAllMocks();
});
