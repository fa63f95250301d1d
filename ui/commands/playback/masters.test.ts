/*
 * Moves masters on a test desk from both sides, by screen fader and by controller, and checks the
 * level, tempo and status line that come out. Five of the tests share one speed master whose
 * handle TWO spans levels 0 to 200, so fader 50 is level 100 and 120 BPM. The clock stands still
 * until a test advances it, which decides which touch is newer, how far a fade has got and how
 * long lies between taps.
 */
import { expect, onTestFinished, test } from 'vitest';
import { resolveMasterLevel } from '../../../domain/engine/masters';
import { createMasterDraft, draftPlayback } from '../../../domain/playback/editing';
import { masterControlLevel, setOwnMasterLevel } from '../../../domain/playback/master-levels';
import type { Master, MasterType, Playback } from '../../../domain/records/playback';
import { undoShow } from '../../app/history';
import { updateShowRuntime } from '../../app/show-changes';
import { keepLayerPhases } from '../watchers/layer-phases';
import { savePlaybackDraft } from './edit-playback';
import { movePlaybackFader, setPlaybackFader } from './faders';
import { adjustSpeedMasterTempo, setMasterLevel } from './masters';
import { createDesk, holdOn, levelsOf, ONE, playbackOf, saidBy, showOf, TWO } from './test-desk';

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
  // Starts a fade to 0 that is still running when the controller sets 150 ten milliseconds later.
  // The controller must end it: 2000 ms on, the master still stands at 150 and the fader at 75.
  setPlaybackFader(app, TWO, 0, { fadeOut: 1 });
  app.clock.advance(10);
  setMasterLevel(app, 'speed', 3, 150);
  app.clock.advance(2000);
  expect([levels(), levelsOf(app, TWO)?.fader]).toEqual([[150, 150], 75]);
  app.clock.advance(10);
  movePlaybackFader(app, TWO, 10);
  expect(levels()).toEqual([20, 20]);
  // No size master 2 exists yet, so the call makes it, and 300 is cut to the 100 that this type
  // allows.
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
  // TWO belongs to the master already and is edited, while the other handle joins it with this
  // save. Both saves are newer than the fader move, yet neither may pull the master away from 40.
  expect([save(TWO, 'House'), save('pb-1-3', 'House')]).toEqual([40, 40]);
  expect(levelsOf(app, TWO)?.fader).toBe(40);
});

test('a pixel layer goes on from where it is when its speed changes, whoever changes it', () => {
  const app = createSpeedDesk();
  onTestFinished(keepLayerPhases(app));
  // Where the layer is in its cycle: seconds times speed, plus the offset that the watcher keeps.
  // At 10 s a change from level 100 to 180 takes the product from 2 to 3.6, so the offset has to
  // fall by 1.6 for the phase not to jump.
  const phase = () => {
    const { layerPhaseOffsets, levels } = app.playback.getState();
    const speed = 0.2 * ((resolveMasterLevel(showOf(app), 'speed', levels) ?? 0) / 100);
    return (app.clock.now() / 1000) * speed + (layerPhaseOffsets['pixel-layer-1'] ?? 0);
  };
  const changes: (() => void)[] = [
    () => movePlaybackFader(app, TWO, 90),
    () => setMasterLevel(app, 'speed', 3, 20),
    // What other windows do arrives like this.
    () => updateShowRuntime(app, (show) => holdOn(show, TWO, { activatedAt: app.clock.now() })),
    () => app.playback.setState({ levels: { [TWO]: { fader: 70, flash: 0 } } }),
  ];
  for (const change of changes) {
    app.clock.advance(1);
    const before = phase();
    change();
    expect(phase()).toBeCloseTo(before);
  }
});

test('two taps set the tempo', () => {
  const app = createSpeedDesk();
  const press = (action: 'tap' | 'half' | 'double', pause = 0) => {
    app.clock.advance(pause);
    adjustSpeedMasterTempo(app, TWO, action);
    return [saidBy(app), levelsOf(app, TWO)?.fader ?? 50];
  };
  const prompt = 'Tap Speed Master 3 again to set tempo';
  // The first tap has nothing to measure from, 150 ms is too short and 4000 ms too long, so the
  // prompt comes three times. The 300 ms below count from the third tap: 60000 / 300 is 200 BPM,
  // level 166.7, fader 83.3.
  expect([press('tap'), press('tap', 150), press('tap', 4000)]).toEqual(Array(3).fill([prompt, 50]));
  expect(press('tap', 300)).toEqual(['Speed Master 3: 200 BPM', 83.33333333333334]);
});

test('the tempo keys double and halve what runs, and the line follows the fader', () => {
  const app = createSpeedDesk();
  const press = (action: 'half' | 'double') => {
    adjustSpeedMasterTempo(app, TWO, action);
    return [saidBy(app), Math.round(levelsOf(app, TWO)?.fader ?? 0)];
  };
  const at = (bpm: number, fader: number) => [`Speed Master 3: ${bpm} BPM`, fader];
  movePlaybackFader(app, TWO, 20);
  expect([press('double'), press('half'), press('half')]).toEqual([at(96, 40), at(48, 20), at(24, 10)]);
  // A tempo too slow to be tapped must not jump up.
  expect(press('half')).toEqual(at(12, 5));
  movePlaybackFader(app, TWO, 75);
  expect(saidBy(app)).toBe('Speed Master 3: 180 BPM');
  // Twice 180 would be 360, but the handle ends at level 200, which is 240 BPM.
  expect(press('double')).toEqual(at(240, 100));

  app.clock.advance(10);
  setMasterLevel(app, 'speed', 3, 50);
  expect(saidBy(app)).toBe('Speed Master 3: 60 BPM');
  app.status.say('Saved');
  movePlaybackFader(app, TWO, 10);
  expect(saidBy(app)).toBe('Saved');

  // With a fade of its own the fader is still between 24 and 48 BPM at the second press. That
  // press doubles the 48 it is going to, not the value it passes, hence 96.
  updateShowRuntime(app, (show) => holdOn(show, TWO, { faderFadeIn: 2 }));
  press('double');
  app.clock.advance(500);
  expect(press('double')[0]).toBe('Speed Master 3: 96 BPM');
});

test('undo of a tempo takes the speed back, also while its fader is on the way', () => {
  const app = createSpeedDesk();
  const speed = () => resolveMasterLevel(showOf(app), 'speed', app.playback.getState().levels);
  updateShowRuntime(app, (show) => holdOn(show, TWO, { faderFadeIn: 2 }));
  // After 3000 ms the fader has arrived, after 1000 ms it is still under way. Undo must bring back
  // both the live level and the stored tempo, and a fade left running must not carry the speed up
  // again.
  for (const pause of [3000, 1000]) {
    app.clock.advance(1000);
    adjustSpeedMasterTempo(app, TWO, 'double');
    app.clock.advance(pause);
    undoShow(app);
    app.clock.advance(3000);
    expect([speed(), showOf(app).masters.find(({ id }) => id === 'speed')?.bpm]).toEqual([100, 120]);
  }
  // The second tap, 1000 ms after the first, sets 60 BPM, which is level 50, and records the undo
  // step; the three that follow add none. One undo therefore leads back to 100.
  for (let beat = 0; beat < 5; beat += 1) {
    adjustSpeedMasterTempo(app, TWO, 'tap');
    app.clock.advance(1000);
  }
  expect(speed()).toBe(50);
  undoShow(app);
  expect(speed()).toBe(100);
});

test('a master without any lamps says so when it is made, and once when its fader moves', () => {
  const app = createDesk();
  const make = (type: MasterType, fixtureIds: string[]) => {
    const draft = draftPlayback(showOf(app), playbackOf(app, TWO) as Playback);
    const master = { ...createMasterDraft(showOf(app), type), fixtureIds };
    savePlaybackDraft(app, TWO, { ...draft, contents: 'master', master, masterMin: 0, masterMax: 100 });
    return saidBy(app);
  };
  const move = (value: number) => {
    app.status.say('');
    movePlaybackFader(app, TWO, value);
    return saidBy(app);
  };
  expect(make('intensity', [])).toMatch(/^Updated Intensity Master 1\. It controls no lamps yet: press Edit/);
  expect(move(38)).toMatch(/^Intensity Master 1 controls no lamps yet: press Edit/);
  expect(move(20)).toBe('');
  // Master 1 stays in the show, so the next of its type gets number 2. A grand master without
  // lamps of its own gets no such message.
  expect([make('intensity', ['1']), move(38)]).toEqual(['Updated Intensity Master 2', '']);
  expect([make('grand', []), move(38)]).toEqual(['Updated Grand Master 1', '']);
});

test('a colour master that has no colour yet says so when it is made and when it is raised', () => {
  const app = createDesk();
  const draft = draftPlayback(showOf(app), playbackOf(app, TWO) as Playback);
  const master = createMasterDraft(showOf(app), 'colour');
  savePlaybackDraft(app, TWO, { ...draft, contents: 'master', master, masterMin: 0, masterMax: 100 });
  expect(saidBy(app)).toMatch(/^Updated Colour Master 1\. It has no colour yet/);
  // Goes to 0 first, so that the next move raises the master from nothing.
  movePlaybackFader(app, TWO, 0);
  movePlaybackFader(app, TWO, 30);
  expect(saidBy(app)).toMatch(/^Colour Master 1 has no colour yet/);

  updateShowRuntime(app, ({ masters }) => Object.assign(masters[0] ?? {}, { colourPaletteId: 'blue' }));
  app.status.say('');
  movePlaybackFader(app, TWO, 0);
  movePlaybackFader(app, TWO, 30);
  expect(saidBy(app)).toBe('');
});
