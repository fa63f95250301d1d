import { expect, it } from 'vitest';
import { bytesToDataUrl } from '../../../domain/core/bytes';
import { testGdtf } from '../../../domain/gdtf/test-file';
import type { Personality } from '../../../domain/records/fixture-types';
import { createTestApp, createTestPage, fakeBridge, type TestApp } from '../../app/testing';
import { exportGdtf } from './export-gdtf';
import { importGdtfModes, loadGdtfFromDisk } from './import-gdtf';
import { savePersonalities } from './save';

const file = testGdtf({
  modes: [
    ['Basic', 'Dimmer Pan'],
    ['Extended', 'Dimmer Pan Tilt Zoom'],
  ],
});

async function importInto(app: TestApp, bytes: Uint8Array<ArrayBuffer>): Promise<Personality[]> {
  await loadGdtfFromDisk(app, new File([bytes], 'spot.gdtf'));
  expect(await importGdtfModes(app)).toBe(true);
  return app.show.getState().fixtureLibrary.filter(({ sourceType }) => sourceType === 'gdtf');
}

const look = ({ manufacturer, model, mode, footprint, attributes }: Personality) => ({
  ...{ manufacturer, model, mode, footprint },
  attributes: attributes.map(({ name, key, channel }) => [name, key, channel]),
});

it('gives another desk the type as it was corrected, with all its modes', async () => {
  const page = createTestPage();
  const app = createTestApp({ page });
  const imported = await importInto(app, file);
  // The name of a file can't have everything that a lamp's name has.
  const corrected = imported.map((mode) => ({
    ...mode,
    manufacturer: 'X:Y',
    model: 'A/B',
    attributes: mode.attributes.map((attribute) =>
      attribute.key === 'pan' ? { ...attribute, name: 'Turn', channel: 7 } : attribute,
    ),
  }));
  savePersonalities(app, corrected);
  expect(await exportGdtf(app, corrected)).toBe('Exported 2 DMX modes to GDTF.');
  const [{ name, show: bytes } = { name: '', show: null }] = page.downloads;
  expect(name).toBe('X-Y A-B.gdtf');
  const elsewhere = await importInto(createTestApp(), bytes as Uint8Array<ArrayBuffer>);
  const expected = app.show.getState().fixtureLibrary.filter(({ model }) => model === 'A/B');
  expect(elsewhere.map(look)).toEqual(
    expected.map((type) => look({ ...type, footprint: Math.max(type.footprint, 7) })),
  );
});

it('leaves what the GDTF editor has written as it is, until it is changed elsewhere', async () => {
  const saved: unknown[] = [];
  const bridge = fakeBridge({
    exportFile: async ({ data }) => {
      saved.push(data);
      return { ok: true, path: '' };
    },
  });
  const app = createTestApp({ bridge });
  const archive = bytesToDataUrl(file, 'application/zip');
  const written = (await importInto(app, file)).map((mode) => ({
    ...mode,
    metadata: { ...mode.metadata, gdtfArchiveDataUrl: archive, gdtfEditorDocument: true },
  }));
  savePersonalities(app, written);
  await exportGdtf(app, written);
  expect(saved.pop()).toEqual(file);
  // Typed in the dialog and not saved.
  await exportGdtf(
    app,
    written.map((mode) => ({ ...mode, longName: 'Spot of the house' })),
  );
  expect(saved.pop()).not.toEqual(file);
  savePersonalities(
    app,
    written.map((mode, place) => (place === 0 ? { ...mode, attributes: mode.attributes.slice(1) } : mode)),
  );
  await exportGdtf(
    app,
    app.show.getState().fixtureLibrary.filter(({ sourceType }) => sourceType === 'gdtf'),
  );
  expect(saved.pop()).not.toEqual(file);
});

it('says why there is no file, and nothing when nobody wants it', async () => {
  const answers = [
    { ok: false, cancelled: true },
    { ok: false, error: 'The disk is full' },
  ] as const;
  for (const answer of answers) {
    const app = createTestApp({ bridge: fakeBridge({ exportFile: async () => answer }) });
    const modes = await importInto(app, file);
    expect(await exportGdtf(app, modes)).toBe('error' in answer ? answer.error : '');
    expect(
      await exportGdtf(
        app,
        modes.map((mode) => ({ ...mode, model: ' ' })),
      ),
    ).toBe('Enter a manufacturer and fixture name before exporting.');
  }
});
