import { expect, it } from 'vitest';
import type { FixtureDetails } from '../../../domain/fixtures/fixture-details';
import { testPersonality } from '../../../domain/patch/test-records';
import type { Personality } from '../../../domain/records/fixture-types';
import { redoShow, undoShow } from '../../app/history';
import { createTestApp, pass, type TestApp } from '../../app/testing';
import { addFixtures, updateFixtures } from '../patch/fixtures';
import { pickFixtureType } from '../patch/patch-form';
import { deleteFixtureType, saveFixtureDetails, saveMode } from './edit-types';
import { savePersonalities } from './save';

const photo = { thumbnailUrl: 'data:image/png;base64,AAAA', thumbnailFileName: 'spot.png' };
const modes = ['dimmer', 'dimmer pan', 'dimmer pan tilt'].map((attributes, place) =>
  testPersonality(`edited-${place}`, attributes, { ...photo, model: 'Edited', mode: `Mode ${place}` }),
);

function appWithModes(): TestApp {
  const app = createTestApp();
  savePersonalities(app, modes);
  return app;
}

const inLibrary = (app: TestApp) =>
  app.show.getState().fixtureLibrary.filter(({ id }) => id.startsWith('edited-')) as Personality[];
const said = (app: TestApp) => app.status.store.getState().text;

it('gives all modes of a fixture the same details, and takes away what was cleared', () => {
  const app = appWithModes();
  const details: FixtureDetails = {
    manufacturer: 'Acme',
    model: 'Renamed',
    colour: '#00ff00',
    weightKg: 12,
    powerConnector: 'CEE 16A',
    powerDrawWatts: 460,
    cellLayoutsByMode: new Map(),
  };
  expect(saveFixtureDetails(app, inLibrary(app), details)).toBe(true);
  expect(said(app)).toBe('Updated Acme Renamed and 3 personalities');
  const shown = () =>
    inLibrary(app).map(({ model, thumbnailUrl, metadata }) => [
      model,
      thumbnailUrl,
      metadata?.physicalWeightKg ?? 'none',
    ]);
  expect(shown()).toEqual(modes.map(() => ['Renamed', undefined, 12]));

  saveFixtureDetails(app, inLibrary(app), { ...details, ...photo, weightKg: undefined });
  expect(shown()).toEqual(modes.map(() => ['Renamed', photo.thumbnailUrl, 'none']));
  expect(saveFixtureDetails(app, inLibrary(app), { ...details, model: ' ' })).toBe(false);
});

it('gives the other modes of a fixture the photo that was chosen in one of them', () => {
  const app = appWithModes();
  const [first] = inLibrary(app);
  const next = 'data:image/png;base64,BBBB';
  saveMode(app, { ...(first as Personality), thumbnailUrl: next });
  expect(new Set(inLibrary(app).map(({ thumbnailUrl }) => thumbnailUrl))).toEqual(new Set([next]));
});

it('deletes a type that no fixture needs', async () => {
  const app = appWithModes();
  const [, second] = inLibrary(app);
  pickFixtureType(app, second);
  addFixtures(app);
  expect(await deleteFixtureType(app, 'edited-1')).toBe(false);
  expect(said(app)).toBe(
    'Cannot delete Acme Edited; 1 patched fixture(s) use it. Repatch or delete those fixtures first.',
  );
  const deleting = deleteFixtureType(app, 'edited-0');
  app.dialogs.getState().question?.answer(true);
  expect(await deleting).toBe(true);
  expect(inLibrary(app).map(({ id }) => id)).not.toContain('edited-0');
});

it('leaves lamps with what their edited type has when an older step is undone', async () => {
  const app = appWithModes();
  addFixtures(app);
  await pass(app.clock, 1000);
  const lamp = () => app.show.getState().show.fixtures.at(-1);
  updateFixtures(app, [lamp()?.id ?? ''], { name: 'Left' });
  saveMode(app, { ...(inLibrary(app)[0] as Personality), model: 'Renamed' });
  undoShow(app);
  expect(lamp()).toMatchObject({ name: 'Edited 1', model: 'Renamed' });
  redoShow(app);
  expect(lamp()).toMatchObject({ name: 'Left', model: 'Renamed' });
});
