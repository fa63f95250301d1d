/*
 * Runs the pixel mapper commands on a test app whose clock the tests move by hand, and reads the
 * outcome from the show, the status text and the undo history. The tests hold that a picture does
 * not jump when its speed or tempo changes, and that one gesture leaves one undo step. They also
 * hold that looks stored elsewhere in the show are moved to another layout when theirs is deleted.
 */
import { expect, test } from 'vitest';
import { dragPixelCells } from '../../../domain/pixel-mapper/arrange';
import { pixelLayerPhase } from '../../../domain/pixel-mapper/layer-phase';
import { activePixelLayout } from '../../../domain/pixel-mapper/mapping';
import type { PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import type { Show } from '../../../domain/records/show';
import { undoShow } from '../../app/history';
import { createTestApp, editShow, settle, type TestApp } from '../../app/testing';
import { setMasterLevel } from '../playback/masters';
import { beginCellDrag, updatePixelMapperCells } from './cells';
import { updatePixelMapperLayer } from './layers';
import { createPixelLayout, deletePixelLayout, mapSelectedFixtures } from './layouts';
import { tapPixelMapperTempo } from './tempo';

/**
 * Read anew on each call, so a test sees the show as the last command left it.
 */
const showOf = (app: TestApp) => app.show.getState().show;
const layerOf = (app: TestApp) => showOf(app).pixelMapper.layers[0] as Show['pixelMapper']['layers'][number];
const said = (app: TestApp) => app.status.store.getState().text;

test('a picture goes on from where it is when its speed or the tempo changes, also under a speed master', () => {
  const app = createTestApp();
  setMasterLevel(app, 'speed', 1, 50);
  editShow(app, ({ masters, pixelMapper: { layers } }) => {
    // Puts the layer under speed master 1, which stands at 50. So the layer runs at half its own
    // speed.
    masters[0]?.pixelLayerIds.push('pixel-layer-1');
    if (layers[0]) layers[0].bpmSync = true;
  });
  const phase = () => {
    const layer = layerOf(app);
    // The halved speed stands for the master at 50. Without it the phase worked out here would not
    // be the one that the command has to keep.
    return pixelLayerPhase({ ...layer, speed: layer.speed / 2 }, showOf(app).pixelMapper.bpm, app.clock.now() / 1000);
  };
  const before = phase();
  updatePixelMapperLayer(app, 'pixel-layer-1', { speed: 1.3 });
  expect(phase()).toBeCloseTo(before, 3);
  updatePixelMapperLayer(app, 'pixel-layer-1', { offset: 0.25 });
  expect(layerOf(app).offset).toBe(0.25);

  let taps = tapPixelMapperTempo(app, []);
  expect(said(app)).toBe('Pixel mapper tempo: tap again');
  // Two taps 400 ms apart give 60000 / 400 = 150 BPM.
  app.clock.advance(400);
  const running = phase();
  taps = tapPixelMapperTempo(app, taps);
  expect([showOf(app).pixelMapper.bpm, said(app)]).toEqual([150, 'Pixel mapper tempo 150 BPM']);
  expect(phase()).toBeCloseTo(running, 3);
  const undoSteps = app.history.getState().undo.length;
  // The gaps are now 400, 1000 and 600 ms, 2000 ms over three beats, which gives 90 BPM. These
  // later taps add no undo entry, as the second tap has made the one for this go.
  for (const pause of [1000, 600]) {
    app.clock.advance(pause);
    taps = tapPixelMapperTempo(app, taps);
  }
  expect([showOf(app).pixelMapper.bpm, app.history.getState().undo.length]).toEqual([90, undoSteps]);
  app.clock.advance(100);
  // Only the last tap is handed on, so the 100 ms gap counts alone. That would be 600 BPM and is
  // held to 300.
  tapPixelMapperTempo(app, taps.slice(-1));
  expect(showOf(app).pixelMapper.bpm).toBe(300);
});

test('choosing a colour is one undo step, and the opacity is played like a fader', () => {
  const app = createTestApp();
  const before = layerOf(app).colourA;
  updatePixelMapperLayer(app, 'pixel-layer-1', { colourA: '#111111' });
  app.clock.advance(2000);
  // With history off, neither this change nor the opacity adds an entry. The one undo then brings
  // back the colour from before the first choice, while the opacity stays at 0.4.
  updatePixelMapperLayer(app, 'pixel-layer-1', { colourA: '#222222' }, { history: false });
  updatePixelMapperLayer(app, 'pixel-layer-1', { opacity: 0.4 }, { history: false });
  expect(app.history.getState().undo).toHaveLength(1);
  undoShow(app);
  expect([layerOf(app).colourA, layerOf(app).opacity]).toEqual([before, 0.4]);
});

test('a new layout has the selected fixtures, or all; one drag is one undo step', () => {
  const app = createTestApp();
  editShow(app, (show) => {
    const [lamp] = show.fixtures;
    // Three copies of the same lamp, with only number 2 selected.
    if (lamp) show.fixtures = [1, 2, 3].map((number) => ({ ...lamp, id: `${number}`, selected: number === 2 }));
  });
  createPixelLayout(app);
  const layout = () => activePixelLayout(showOf(app)) as Show['pixelMapperLayouts'][number];
  expect([layout().name, layout().cells.map(({ fixtureId }) => fixtureId)]).toEqual(['Pixel Layout 2', ['2']]);
  mapSelectedFixtures(app);
  expect(said(app)).toBe('Select unmapped fixtures first');
  editShow(app, ({ fixtures }) => {
    for (const fixture of fixtures) fixture.selected = true;
  });
  // Fixture 2 has its cell already, so only 1 and 3 are added: two are mapped, three cells in all.
  mapSelectedFixtures(app);
  expect([layout().cells.length, said(app)]).toEqual([3, 'Mapped 2 fixture(s)']);

  const { cells } = layout();
  const undoSteps = app.history.getState().undo.length;
  beginCellDrag(app);
  for (const x of [1, 2, 3]) {
    app.clock.advance(600);
    // Each move starts from the cells as they were before the drag, so x is the whole way so far.
    // The cells end 3 further on, not 1 + 2 + 3 = 6. The 600 ms between moves must not split the
    // undo step.
    updatePixelMapperCells(app, layout().id, dragPixelCells(cells, layout(), { x, y: 0 }, 'fixtures'));
  }
  expect(app.history.getState().undo).toHaveLength(undoSteps + 1);
  expect(layout().cells[0]?.x).toBeCloseTo((cells[0]?.x ?? 0) + 3);
  undoShow(app);
  expect(layout().cells).toEqual(cells);
});

test('stored looks outlive their layout', async () => {
  const app = createTestApp();
  const remove = async (yes: boolean) => {
    // Not awaited at once, because the deletion may wait for the answer to its question, which is
    // given below.
    const done = deletePixelLayout(app, showOf(app).pixelMapper.layoutId);
    await settle();
    app.dialogs.getState().question?.answer(yes);
    await done;
  };
  await remove(true);
  expect(said(app)).toBe('At least one pixel layout is required');
  createPixelLayout(app);
  const [first, second] = showOf(app).pixelMapperLayouts;
  // Makes a new object on each call, so the palette, the cue and the pixel mapper palette do not
  // share one look.
  const look = () => ({ layoutId: second?.id, bpm: 120, layers: [] }) as unknown as PixelMapperSnapshot;
  editShow(app, ({ palettes, cueLists: [list], pixelMapperPalettes }) => {
    Object.assign(palettes[0] ?? {}, { pixelMapper: look() });
    Object.assign(list?.steps[0]?.cue ?? {}, { pixelMapper: look() });
    pixelMapperPalettes.push({ ...look(), id: 'p', number: 1, name: 'Look' });
  });
  await remove(false);
  expect(showOf(app).pixelMapperLayouts).toHaveLength(2);
  await remove(true);
  const { palettes, cueLists, pixelMapperPalettes, pixelMapper } = showOf(app);
  const looks = [pixelMapper, palettes[0]?.pixelMapper, cueLists[0]?.steps[0]?.cue.pixelMapper, pixelMapperPalettes[0]];
  // The live pixel mapper and the three stored looks pointed at the second layout, and now point
  // at the one that is left.
  expect(looks.map((stored) => stored?.layoutId)).toEqual(Array(4).fill(first?.id));
});
