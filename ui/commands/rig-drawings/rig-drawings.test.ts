/*
 * Tests generating, exporting and deleting rig drawings in a test app with a fake worker and a
 * fake host bridge. The worker records what it is asked and stays silent until a test calls draw,
 * reply or fail, so a test can change the rig between a request and its answer. Requests are
 * posted only after some asynchronous steps, so settle() has to run before a test looks at them or
 * answers them. Most tests start from desk(), which puts the test rig into the app and returns
 * short readers for the sheets and the status text.
 */
import { describe, expect, it } from 'vitest';
import type { RigSheet } from '../../../domain/records/rig-drawings';
import type { Show } from '../../../domain/records/show';
import {
  answerRigDrawingRequest,
  type RigDrawingReply,
  type RigDrawingRequest,
} from '../../../domain/rig-drawings/messages';
import { testRig } from '../../../domain/testing/drawn-rig';
import type { BridgeResult } from '../../../host/bridge/channels';
import { createTestApp, editShow, fakeBridge, settle } from '../../app/testing';
import type { StartWorker } from '../../app/workers';
import { removePatchLocations } from '../modes/delete/remove';
import { drawingDesk, enterDrawingDesk } from './drawing-desk';
import { exportRigPdf, exportRigPng } from './export';
import { generateRigDrawings } from './generate';
import { addRigPosition, deleteRigPosition } from './positions';
import { RigDrawingWorkerClient } from './worker-client';

/** A worker that answers when it is told to. */
function fakeWorker() {
  const requests: RigDrawingRequest[] = [];
  // Holds one listener for each type of event; a second one of the same type would take the place
  // of the first.
  const listeners: Record<string, (event: never) => void> = {};
  const worker = {
    // Cloned as a real worker would receive it, so later edits of the rig can't reach into a
    // recorded request.
    postMessage: (request: RigDrawingRequest) => void requests.push(structuredClone(request)),
    addEventListener: (type: string, listener: (event: never) => void) =>
      void Object.assign(listeners, { [type]: listener }),
    // Does nothing, so a test can still send replies after the client has ended the worker.
    terminate() {},
  };
  const reply = (data: RigDrawingReply) => listeners.message?.({ data } as never);
  return {
    requests,
    reply,
    fail: (message?: string) => listeners.error?.({ message } as never),
    /** Draws what was asked last. */
    async draw() {
      // The first settle lets the request arrive, the last one lets the client take in the reply.
      // Without the first, an older request could be answered again.
      await settle();
      answerRigDrawingRequest(requests.at(-1) as RigDrawingRequest, reply);
      await settle();
    },
    start: (() => worker) as unknown as StartWorker,
  };
}

function desk(methods: Parameters<typeof fakeBridge>[0] = {}) {
  const worker = fakeWorker();
  const app = createTestApp({ startWorker: worker.start, bridge: fakeBridge(methods) });
  app.show.setState({ show: testRig() });
  enterDrawingDesk(app);
  const sheets = () => app.show.getState().show.rigDrawings.sheets;
  const said = () => app.status.store.getState().text;
  const move = (x: number) =>
    editShow(app, (show) => {
      // The lamp bears on the sheet of position-2 and not on that of position-1, which the export
      // test relies on when it expects only position-2 to be drawn again.
      for (const { fixtures } of show.visualiserLayouts) fixtures['lamp-9'] = { x, y: 50, rotation: 0 };
    });
  return { app, worker, sheets, said, move };
}

describe('the worker', () => {
  it('answers each request for itself, and the page draws when it has failed', async () => {
    const worker = fakeWorker();
    const client = new RigDrawingWorkerClient(createTestApp({ startWorker: worker.start }));
    const show = testRig();
    const answers = [1, 2, 3, 4].map(() => client.generate(show, ['position-1']).catch(({ message }) => message));
    await settle();
    expect(worker.requests.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4]);
    // The replies come out of order on purpose. Request 2 fails alone, request 1 ends without a
    // sheet and gives an empty list, and 9 belongs to nobody and is ignored. The failure of the
    // worker then rejects 3 and 4, which are still waiting.
    worker.reply({ type: 'error', sequence: 2, message: 'No paper' });
    worker.reply({ type: 'result', sequence: 1 });
    worker.reply({ type: 'result', sequence: 9 });
    worker.fail();
    expect(await Promise.all(answers)).toEqual([
      [],
      'No paper',
      'Rig drawing worker failed.',
      'Rig drawing worker failed.',
    ]);
    // The worker is gone by now, so this sheet is really drawn by the domain code in the page.
    expect(await client.generate(show, ['position-1'])).toMatchObject([{ name: 'Front truss' }]);
  });

  it('ends with the workspace', async () => {
    const client = new RigDrawingWorkerClient(createTestApp({ startWorker: fakeWorker().start }));
    const answer = client.generate(testRig());
    // No settle is needed before this: generate registers its request before it first waits, so
    // dispose already finds it.
    client.dispose();
    await expect(answer).rejects.toThrow('Rig drawing generation was cancelled.');
  });
});

describe('generating', () => {
  it('draws again what changed meanwhile, and gives up when it goes on changing', async () => {
    const { app, worker, sheets, said, move } = desk();
    const first = generateRigDrawings(app);
    // While one run is going, another request is turned away with undefined and doesn't queue.
    expect(await generateRigDrawings(app)).toBeUndefined();
    // The rig moves before the first answer, so that answer is already out of date and a second
    // draw is needed. Nothing moves during the second, and the run ends well.
    move(10);
    await worker.draw();
    await worker.draw();
    expect((await first)?.length).toBe(7);
    expect(said()).toBe('Generated 7 rig drawings in the background');
    expect(drawingDesk(app).getState()).toEqual({ generating: false, selectedSheetId: 'rig-sheet-whole-rig-plan' });

    const second = generateRigDrawings(app, { positionIds: ['position-2'] });
    // Here a move comes before both draws, so the second attempt is out of date too, and the run
    // gives up instead of asking a third time.
    for (const x of [20, 30]) {
      move(x);
      await worker.draw();
    }
    expect(await second).toBeUndefined();
    expect(said()).toBe('The rig changed during generation. Regenerate to use the latest settings.');
    // Three of the seven sheets are marked: moving one lamp marks the sheets it bears on, not the
    // whole set.
    expect(sheets().map(({ stale }) => stale)).toEqual([true, true, false, true, false, false, false]);
  });

  it('puts a sheet in its place, and nothing into another show', async () => {
    const { app, worker, sheets, said } = desk();
    // Drawn in three runs and in the wrong order, so that the order expected below can't come from
    // the order of drawing.
    for (const positionIds of [['position-3'], ['whole-rig-elevation', 'position-1'], ['position-2']]) {
      generateRigDrawings(app, { positionIds });
      await worker.draw();
    }
    const order = ['whole-rig-elevation', 'position-1', 'position-2', 'position-3'];
    expect(sheets().map(({ positionId }) => positionId)).toEqual(order);
    // Generating leaves no step to undo.
    expect(app.history.getState().undo).toEqual([]);

    generateRigDrawings(app);
    // The show is swapped while the worker still has the old one. Its sheets must not land in the
    // new show, and the status text is still that of the last run in the loop.
    app.show.setState({ show: { ...testRig(), id: 'other' } });
    await worker.draw();
    expect([sheets(), said()]).toEqual([[], 'Generated 1 rig drawing in the background']);

    generateRigDrawings(app);
    // The request must have been posted before its sequence number can be read for the reply.
    await settle();
    worker.reply({ type: 'error', sequence: worker.requests.at(-1)?.sequence ?? 0, message: 'Out of ink' });
    await settle();
    expect(said()).toBe('Could not generate rig drawings: Out of ink');
  });

  it('says why nothing is measured from the stage, when there is something that may be it', async () => {
    const { app, worker, said } = desk();
    const saidWith = async (change: (show: Show) => void) => {
      editShow(app, change);
      generateRigDrawings(app, { positionIds: ['position-1'] });
      await worker.draw();
      return said();
    };
    // Takes the type Stage away but leaves the objects there, so something in the scene may still
    // be the stage. With no objects at all, as in the last case, the hint is left out.
    const isUnknown = (show: Show) => {
      for (const object of show.sceneObjects) if (object.kind === 'stage') object.kind = 'scenery';
    };
    const generated = 'Generated 1 rig drawing in the background';
    expect(await saidWith(isUnknown)).toBe(
      `Distances from the front edge are missing: no object in Scene has the type Stage. ${generated}`,
    );
    expect(await saidWith((show) => void Object.assign(show, { sceneObjects: [] }))).toBe(generated);
  });
});

it('exports what is up to date, and says what the host says', async () => {
  const exported: unknown[] = [];
  // save reads this variable when it is called, so assigning a new answer changes what the host
  // says to the next export.
  let answer: BridgeResult<{ path: string }> = { ok: false, cancelled: true };
  const save = async (...call: unknown[]) => {
    // Keeps only the last argument of a call, which holds the options of the export.
    exported.push(call.at(-1));
    return answer;
  };
  const { app, worker, said, move } = desk({ exportHtmlPdf: save, exportFile: save });
  await exportRigPdf(app);
  expect(said()).toBe('Generate rig drawings before exporting');
  generateRigDrawings(app, { positionIds: ['position-1', 'position-2'] });
  await worker.draw();
  // Makes the sheet of position-2 out of date, so the export has to have it drawn again before it
  // can save.
  move(5);
  const pdf = exportRigPdf(app, true);
  expect(said()).toBe('Preparing PDF…');
  await settle();
  expect(worker.requests.at(-1)?.positionIds).toEqual(['position-2']);
  // A second export while the first is still preparing doesn't reach the host: exported holds a
  // single entry below.
  await exportRigPdf(app);
  await worker.draw();
  await pdf;
  expect(said()).toBe('Ready');
  const defaultName = 'Winter-Crossing-Rig-Drawings.pdf';
  expect(exported).toEqual([{ landscape: true, pageSize: 'A3', defaultName }]);

  app.status.say('Ready');
  // Takes the place of the real drawing, which needs a browser that can decode and paint images.
  const draw = async () => new Uint8Array(1);
  await exportRigPng(app, draw);
  // Cancelling is no failure, so the text set just before stays.
  expect(said()).toBe('Ready');
  answer = { ok: false, error: '' };
  await exportRigPng(app, draw);
  expect(said()).toBe('PNG export failed');
  answer = { ok: false, error: 'The disk is full' };
  await exportRigPng(app, draw);
  expect(said()).toBe('The disk is full');
  answer = { ok: true, path: '/crew.pdf' };
  await exportRigPdf(app, true);
  expect(said()).toBe('Exported 2 sheets as PDF');
});

it('takes the sheet of a position away with it, and asks before lamps lose theirs', async () => {
  const { app, sheets } = desk();
  const drawn = ['position-1', 'position-2', 'position-3'].map((positionId) => ({ positionId, svg: '' }) as RigSheet);
  editShow(app, (show) => {
    show.rigDrawings.sheets = drawn;
    show.defaultPatchLocationId = 'position-1';
  });
  // The first round answers no and must change nothing; the second answers yes and takes one of
  // the three sheets away.
  for (const yes of [false, true]) {
    const deleted = deleteRigPosition(app, 'position-1');
    // Nothing is removed while the question is still open.
    expect(sheets()).toHaveLength(3);
    app.dialogs.getState().question?.answer(yes);
    await deleted;
    expect(sheets()).toHaveLength(yes ? 2 : 3);
  }
  const { show } = app.show.getState();
  // The deleted position was the default one, so the default passes to a position that is left.
  expect(show.defaultPatchLocationId).toBe('position-2');
  expect(show.sceneObjects.some(({ id }) => id === 'truss-1')).toBe(false);
  expect(show.fixtures[0]).toMatchObject({ id: 'lamp-1', locationId: undefined });
  // Removes a position by another way, without a question, and its sheet has to go here too.
  editShow(app, (draft) => removePatchLocations(draft, new Set(['position-2'])));
  expect(sheets().map(({ positionId }) => positionId)).toEqual(['position-3']);
  // The new position gets number 4 although position-1 and position-2 are gone: freed numbers
  // aren't filled again.
  addRigPosition(app);
  expect(app.show.getState().show.patchLocations.at(-1)).toMatchObject({
    name: 'Position 4',
    order: 4,
    lengthMeters: 10,
  });
});
