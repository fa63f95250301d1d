/*
 * Exercises two stages of a manual import: taking the chosen modes into the library, and giving up
 * a reading under way. The first test puts a preview parsed from plain text straight into the
 * dialog's store. The second starts a load with a fake worker and closes the dialog before any
 * text arrives.
 */
import { expect, it, vi } from 'vitest';
import { parseFixtureManual } from '../../../domain/fixtures/manuals/manual';
import { testPdf } from '../../../domain/fixtures/manuals/test-pdf';
import { createTestApp } from '../../app/testing';
import type { StartWorker } from '../../app/workers';
import { importManualModes, loadPdfManual, manualImport } from './import-manual';
import { closeTypeImport } from './type-import';

it('a manual becomes types of the library, and replaces them when it comes again', () => {
  const app = createTestApp();
  const before = app.show.getState().fixtureLibrary;
  const store = manualImport(app);
  // Selects all the modes it finds, as a dialog with everything ticked, so a test that wants a
  // refusal has to clear the selection afterwards.
  const read = (rows: string) => {
    const preview = parseFixtureManual('storm.pdf', `Storm 3\n3 CH Function\n${rows}`, 1);
    store.setState({ fileName: 'storm.pdf', preview, selectedModes: preview.modes.map(({ id }) => id) });
  };
  read('1 Dimmer 000-255\n2 Red 000-255');
  store.setState({ selectedModes: [] });
  expect(importManualModes(app)).toBe(false);
  expect(store.getState().problem).toBe('Select at least one PDF manual DMX mode to import.');
  // Compares by identity: a refused import must not even put an equal copy of the library into the
  // state.
  expect(app.show.getState().fixtureLibrary).toBe(before);

  // Both rounds import the same model with another third channel. After the second, the filter
  // still finds one type, now ending in Zoom instead of Green.
  for (const last of ['Green', 'Zoom']) {
    app.clock.advance(1000);
    read(`1 Dimmer 000-255\n2 Red 000-255\n3 ${last} 000-255`);
    expect(importManualModes(app)).toBe(true);
    expect(app.status.store.getState().text).toBe('Imported 1 PDF manual personality for Manual import Storm 3');
    const added = app.show.getState().fixtureLibrary.filter(({ model }) => model === 'Storm 3');
    expect(added.map(({ attributes }) => attributes.map(({ name }) => name))).toEqual([['Dimmer', 'Red', last]]);
  }
  expect(store.getState().preview).toBeNull();
});

it('a manual that nobody waits for any more is read no further', async () => {
  // Nothing answers at the other end of this port, so no text ever comes back from the reader.
  const reader = Object.assign(new MessageChannel().port1, { terminate: vi.fn() });
  const startWorker = vi.fn(() => reader);
  const app = createTestApp({ startWorker: startWorker as unknown as StartWorker });
  const reading = loadPdfManual(app, new File([testPdf([])], 'long.pdf'));
  // The worker starts some time after the call. Closing sooner could end the load before there is
  // a worker to terminate.
  await vi.waitFor(() => expect(startWorker).toHaveBeenCalled());
  closeTypeImport(manualImport(app));
  await reading;
  expect(reader.terminate).toHaveBeenCalledOnce();
  expect(manualImport(app).getState().fileName).toBeNull();
});
