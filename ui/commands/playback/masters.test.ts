import { expect, test } from 'vitest';
import { resolveMasterLevel } from '../../../domain/engine/masters';
import { draftPlayback } from '../../../domain/playback/editing';
import { masterControlLevel, setOwnMasterLevel } from '../../../domain/playback/master-levels';
import type { Master, Playback } from '../../../domain/playback/records';
import { savePlaybackDraft } from './edit-playback';
import { movePlaybackFader } from './faders';
import { adjustSpeedMasterTempo, setMasterLevel } from './masters';
import { createDesk, holdOn, levelsOf, ONE, saidBy, showOf, TWO } from './test-desk';

function createSpeedDesk() {
  return createDesk((show) => {
    const master = setOwnMasterLevel(show.masters, { type: 'speed', number: 3 }, 100, 0);
    Object.assign(master, { id: 'speed', pixelLayerIds: ['pixel-layer-1'] });
    holdOn(show, TWO, { assignedType: 'master', assignedId: 'speed', level: 50 });
  });
}

test('a master follows its controller or its fader, whichever was touched last', () => {
  const app = createSpeedDesk();
  const levels = () => {
    const { levels: live } = app.playback.getState();
    return [
      resolveMasterLevel(showOf(app), 'speed', live),
      masterControlLevel(showOf(app), 'master:speed:3:level', live),
    ];
  };
  app.clock.advance(10);
  setMasterLevel(app, 'speed', 3, 150);
  expect([levels(), levelsOf(app, TWO)?.fader]).toEqual([[150, 150], 75]);
  app.clock.advance(10);
  movePlaybackFader(app, TWO, 10);
  expect(levels()).toEqual([20, 20]);
  setMasterLevel(app, 'size', 2, 300);
  expect(showOf(app).masters.at(-1)).toMatchObject({ name: 'Size Master 2', level: 100, bpm: 120 });
});

test('a handle that joins a master, or is edited, leaves it where it stands', () => {
  const app = createDesk((show) => {
    Object.assign(setOwnMasterLevel(show.masters, { type: 'grand', number: 1 }, 100, 0), { id: 'grand' });
    for (const id of [ONE, TWO]) holdOn(show, id, { assignedType: 'master', assignedId: 'grand', level: 100 });
  });
  const save = (id: string, name: string) => {
    app.clock.advance(10);
    const playback = showOf(app).playbacks.find((handle) => handle.id === id) as Playback;
    const [master] = showOf(app).masters;
    const draft = {
      ...draftPlayback(showOf(app), playback),
      contents: 'master',
      masterMin: 0,
      masterMax: 100,
    } as const;
    savePlaybackDraft(app, id, { ...draft, master: { ...(master as Master), name } });
    return resolveMasterLevel(showOf(app), 'grand', app.playback.getState().levels);
  };
  app.clock.advance(10);
  movePlaybackFader(app, ONE, 40);
  expect([save(TWO, 'House'), save('pb-1-3', 'House')]).toEqual([40, 40]);
  expect(levelsOf(app, TWO)?.fader).toBe(40);
});

test('a pixel layer goes on from where it is when its speed changes', () => {
  const app = createSpeedDesk();
  const phase = () => {
    const { layerPhaseOffsets, levels } = app.playback.getState();
    const speed = 0.2 * ((resolveMasterLevel(showOf(app), 'speed', levels) ?? 0) / 100);
    return (app.clock.now() / 1000) * speed + (layerPhaseOffsets['pixel-layer-1'] ?? 0);
  };
  app.clock.advance(10);
  const before = phase();
  movePlaybackFader(app, TWO, 90);
  expect(phase()).toBeCloseTo(before);
  app.clock.advance(1);
  setMasterLevel(app, 'speed', 3, 20);
  expect(phase()).toBeCloseTo(before);
});

test('two taps set the tempo', () => {
  const app = createSpeedDesk();
  const press = (action: 'tap' | 'half' | 'double', pause = 0) => {
    app.clock.advance(pause);
    adjustSpeedMasterTempo(app, TWO, action);
    return [saidBy(app), levelsOf(app, TWO)?.fader ?? 50];
  };
  const prompt = 'Tap Speed Master 3 again to set tempo';
  expect([press('tap'), press('tap', 150), press('tap', 4000)]).toEqual(Array(3).fill([prompt, 50]));
  expect(press('tap', 300)).toEqual(['Speed Master 3: 200 BPM', 83.33333333333334]);
  expect(press('double')).toEqual(['Speed Master 3: 300 BPM', 100]);
  expect(press('half')).toEqual(['Speed Master 3: 150 BPM', 62.5]);
});
