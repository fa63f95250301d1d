/*
 * Saves drafts onto the handles of a small show and checks what becomes of the handles, masters,
 * cues and cue lists. A save goes through `edit`: it lays the given fields over the handle's
 * current draft, asks for a problem and applies the draft only when there is none. Saves change
 * the show in place, so each test makes its own and later steps build on earlier ones.
 */
import { expect, test } from 'vitest';
import { createCueFromProgrammer } from '../cues/factories';
import { contentsOfCue } from '../cues/stored-contents';
import { makeList } from '../cues/test-lists';
import { addValues } from '../cues/value-rows';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { createNewShow } from '../show-file/new-show';
import { playbackName } from './contents';
import {
  applyPlaybackDraft,
  chooseCue,
  createMasterDraft,
  draftPlayback,
  findPlaybackDraftProblem,
  type PlaybackDraft,
} from './editing';

/**
 * The one cue stands both in the list's step and in `show.cues`, so a save has to keep the two
 * places alike. Masters start empty, which makes the first speed master number 1.
 */
function createShow(): Show {
  const show = createNewShow();
  const list = makeList([{}], { id: 'list', name: 'Rain' });
  show.cueLists = [list];
  show.cues = list.steps.map((step) => step.cue);
  show.masters = [];
  return show;
}

const handle = (show: Show, number = 1) => show.playbacks[number - 1] as Playback;

/**
 * A string is the refusal, with nothing applied. A boolean comes from the save and tells whether
 * it set the handle's levels anew. Without `masterLevel` the save takes 100.
 */
function edit(show: Show, fields: Partial<PlaybackDraft>, number = 1, now = 0, masterLevel?: number): string | boolean {
  const playback = handle(show, number);
  const draft = { ...draftPlayback(show, playback), ...fields };
  return (
    findPlaybackDraftProblem(show, playback, draft) ?? applyPlaybackDraft(show, playback.id, draft, now, masterLevel)
  );
}

/**
 * The draft has no id, so each save of it adds a master, numbered one above the highest speed
 * master in the show.
 */
const speed = (show: Show) => ({ contents: 'master', master: createMasterDraft(show, 'speed') }) as const;

test.each<[string, (show: Show) => Partial<PlaybackDraft>]>([
  ['Name cannot be empty', () => ({ name: ' ' })],
  ['Playback slot 2 is already used', () => ({ handleNumber: 2 })],
  ['Choose a cue list to assign to this playback', () => ({ contents: 'cue-list', assignedId: 'gone' })],
  ['Choose a cue to assign to this playback', () => ({ contents: 'cue', assignedId: undefined })],
  ['Master maximum must be greater than its minimum', (show) => ({ ...speed(show), masterMin: 0, masterMax: 0 })],
])('%s', (problem, fields) => {
  const show = createShow();
  // A copy, because a save would change the handle itself and a mere reference would then equal
  // itself.
  const before = structuredClone(handle(show));
  expect(edit(show, fields(show))).toBe(problem);
  expect(handle(show)).toEqual(before);
});

test('a handle becomes a master that others can share', () => {
  const show = createShow();
  edit(show, { ...speed(show), masterMax: 200 }, 1, 5);
  const [master] = show.masters;
  // The new master stands at 100 on a fader that covers 0 to 200, so the fader goes to 100 / 200 =
  // 50.
  expect(handle(show)).toMatchObject({ label: 'Speed Master 1', masterMax: 200, level: 50, activatedAt: 5 });
  expect(edit(show, speed(show), 2)).toBe(true);
  // Number 1 without an id counts as a second master beside the first, not as an edit of it.
  expect(edit(show, { ...speed(show), master: { ...createMasterDraft(show, 'speed'), number: 1 } }, 3)).toBe(
    'Speed Master 1 already exists',
  );
  // On the 0 to 200 scale 80 gives the master 160, the level handed in below. With the default of
  // 100 the fader would drop to 50.
  handle(show).level = 80;
  const renamed = { ...(master as NonNullable<typeof master>), name: 'Tempo' };
  // The id is kept, so handle 2 moves to the first master and the new name reaches both handles.
  // Its former master stays in the show, hence two at the end.
  edit(show, { contents: 'master', master: renamed, masterMax: 200 }, 2);
  edit(show, { master: renamed }, 1, 6, 160);
  expect([handle(show).label, handle(show, 2).label, handle(show).level]).toEqual(['Tempo', 'Tempo', 80]);
  expect(show.masters).toHaveLength(2);
});

test.each([
  ['Song', 'Song'],
  ['Handle 2', 'Rain'],
  ['Cue List 4', 'Rain'],
])('a handle called %s that plays the list "Rain" reads %s', (name, shown) => {
  const show = createShow();
  edit(show, { contents: 'cue-list', assignedId: 'list', name }, 2);
  expect(playbackName(show, handle(show, 2))).toBe(shown);
});

test('a list that loses its last handle stops, and an emptied handle is dark', () => {
  const show = createShow();
  edit(show, { contents: 'cue-list', assignedId: 'list' });
  Object.assign(show.cueLists[0] ?? {}, { active: true });
  edit(show, { contents: 'cue-list', assignedId: 'list' }, 2);
  // Handle 2 still holds the list, so it plays on.
  expect(edit(show, { contents: 'empty' })).toBe(true);
  expect(handle(show)).toMatchObject({ assignedType: 'empty', level: 0, active: false, timedFlashDuration: 0.6 });
  expect(show.cueLists[0]?.active).toBe(true);
  // Now no handle holds the list. The chosen cue is the list's own, so its new name must also show
  // in the step.
  edit(show, { contents: 'cue', assignedId: show.cues[0]?.id, name: 'Drops' }, 2);
  expect(show.cueLists[0]).toMatchObject({ active: false, steps: [{ cue: { name: 'Drops' } }] });
  expect(show.cues[0]?.name).toBe('Drops');
});

test('a cue that is chosen for an empty handle shows what it holds, and keeps it', () => {
  const show = createShow();
  const look = createCueFromProgrammer({ values: {} }, 1, 'Look', [], undefined, 'channel', {
    spot: { dimmer: { value: 80 } },
  });
  show.cues = [look];
  edit(show, chooseCue(look), 2);
  expect(show.cues).toEqual([look]);
  expect(handle(show, 2)).toMatchObject({ label: 'Look', assignedType: 'cue', assignedId: look.id });

  // Without a chosen cue the contents become one, and after that they are stored in it.
  const stored = { ...contentsOfCue(look), rows: addValues([], ['spot'], 'dimmer', 40) };
  edit(show, { ...chooseCue(undefined), name: 'Dim', stored }, 3);
  // No cue is chosen here either, but the handle already holds the one just made, so the new value
  // goes there instead of into a third cue.
  edit(show, { ...chooseCue(undefined), stored: { ...stored, rows: addValues([], ['spot'], 'dimmer', 30) } }, 3);
  expect(show.cues).toMatchObject([look, { number: 2, name: 'Dim', values: { spot: { dimmer: { value: 30 } } } }]);
});

test('a raised handle replaces others from the moment when it is told to', () => {
  const show = createShow();
  edit(show, { contents: 'cue-list', assignedId: 'list' });
  Object.assign(handle(show), { active: true, activatedAt: 1 });
  edit(show, { priority: 'high' }, 1, 5);
  expect(handle(show).activatedAt).toBe(1);
  edit(show, { colourMode: 'replace' }, 1, 6);
  // It replaces others already, so saving again leaves the moment at 6 instead of moving it to 7.
  edit(show, { priority: 'low' }, 1, 7);
  expect(handle(show).activatedAt).toBe(6);
});

test('a pixel look of an older show becomes a cue', () => {
  const show = createShow();
  const { layoutId, bpm, layers } = show.pixelMapper;
  show.pixelMapperPalettes = [{ id: 'look', number: 1, name: 'Waves', layoutId, bpm, layers }];
  Object.assign(handle(show, 2), { pixelMapperPaletteId: 'look' });
  // Contents are not named: the draft reads the look as a cue, and since the handle holds none
  // yet, one is made after the list's.
  edit(show, { name: 'Waves' }, 2);
  expect(show.cues[1]).toMatchObject({ number: 2, name: 'Waves', pixelMapper: { layoutId } });
  expect(handle(show, 2)).toMatchObject({ assignedType: 'cue', assignedId: show.cues[1]?.id });
  expect(handle(show, 2).pixelMapperPaletteId).toBeUndefined();
});

test.each([
  ['a list that runs by itself stays at full', true, 100],
  ['an idle list waits for the fader', false, 0],
])('on a handle %s', (_, active, level) => {
  const show = createShow();
  for (const list of show.cueLists) list.active = active;
  Object.assign(handle(show), { assignedType: 'empty', assignedId: undefined, level: 0 });
  // Only a running list that no handle holds lifts the fader to 100.
  expect(edit(show, { contents: 'cue-list', assignedId: 'list', name: 'Rain' })).toBe(active);
  expect(handle(show)).toMatchObject({ assignedId: 'list', level });
  // Further handles of the same list leave it as it is.
  edit(show, { contents: 'cue-list', assignedId: 'list', name: 'Rain' }, 2);
  expect(handle(show, 2).level).toBe(0);
});
