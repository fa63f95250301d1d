import { describe, expect, it } from 'vitest';
import { createDefaultShow } from './defaults';
import { packShow } from './storage';
import { validateShow } from './validation';

type Anything = Record<string, never>;

/** A sound show as it comes from a file, to be spoilt. */
function storedShow(): Record<string, Anything[]> {
  return JSON.parse(JSON.stringify(createDefaultShow('Tour')));
}

function spoilt(spoil: (show: Record<string, unknown>) => unknown) {
  const show = storedShow();
  spoil(show);
  return validateShow(show);
}

const first = (list: unknown) => (list as Record<string, unknown>[])[0] as Record<string, unknown>;
const step = (show: Record<string, unknown>) => first(first(show.cueLists).steps);
const song = { id: 'song-1', name: 'Opener', cueListId: 'cue-list-demo', masterStartTime: 0 };
const showCue = { id: 'sc', name: 'Night', timecodeSource: 'ltc', frameRate: 29.97, songs: [song] };

describe('validateShow', () => {
  it('accepts a sound show, packed or not, and changes neither', () => {
    const show = { ...storedShow(), showCues: [showCue] };
    const packed = packShow(createDefaultShow());
    const texts = [show, packed].map((document) => JSON.stringify(document));
    expect([show, packed].map(validateShow)).toEqual(Array(2).fill({ valid: true, errors: [], warnings: [] }));
    expect([show, packed].map((document) => JSON.stringify(document))).toEqual(texts);
  });

  it.each([
    ['no object', [], 'The file root must be a JSON object.'],
    ['an unknown encoding', { storageEncoding: 'v9' }, 'Unsupported show storage encoding.'],
  ])('stops at %s', (_, document, error) => {
    expect(validateShow(document)).toEqual({ valid: false, errors: [error], warnings: [] });
  });

  it('stops after faults of the document itself', () => {
    const result = spoilt((show) =>
      Object.assign(show, { version: 7, name: ' ', chases: undefined, fixtures: [null] }),
    );
    expect(result.errors).toEqual([
      'Show-file version 7 is newer than this version of Kestrane supports.',
      'The show name is missing.',
      'The chases collection is missing or invalid.',
    ]);
  });

  it.each<[string, (show: Record<string, unknown>) => unknown]>([
    ['The power-source collection is missing or invalid.', (show) => delete show.powerSources],
    ['The rig-drawing project is missing or invalid.', (show) => (show.rigDrawings = {})],
    [
      'Duplicate fixture numbers: 1.',
      (show) => (show.fixtures as unknown[]).push({ ...first(show.fixtures), id: 'b' }),
    ],
    ['Fixture 1 references missing personality none.', (show) => (first(show.fixtures).personalityId = 'none')],
    ['Fixture 1 has an invalid truss chord.', (show) => (first(show.fixtures).trussChord = 'top')],
    ['Fixture 1 has an invalid power load.', (show) => (first(show.fixtures).powerLoadAmps = -1)],
    ['Fixture 1 has an invalid universe.', (show) => (first(show.fixtures).universe = 0)],
    ['Fixture 1 has an invalid DMX address.', (show) => (first(show.fixtures).address = 1.5)],
    ['Fixture 1 exceeds the end of its DMX universe.', (show) => (first(show.fixtures).address = 498)],
    ['Power source Dimmers has an invalid phase.', (show) => (show.powerSources = [{ name: 'Dimmers', phases: 4 }])],
    ['Cue 1 does not contain a valid values object.', (show) => (first(show.cues).values = [])],
    ['Cue 1, a.pan, has a non-numeric value.', (show) => (first(show.cues).values = { a: { pan: { value: '50' } } })],
    [
      'Cue 1, a.pan has an invalid fadeTime.',
      (show) => (first(show.cues).values = { a: { pan: { value: 5, timing: { fadeTime: '2' } } } }),
    ],
    [
      'Cue 1, fixture timing a has an unsupported curve.',
      (show) => (first(show.cues).fixtureTimings = { a: { curve: 's' } }),
    ],
    ['Cue list 1 contains duplicate step IDs.', (show) => (first(show.cueLists).steps = [step(show), step(show)])],
    ['Cue list 1, step 1, links to a missing step.', (show) => (step(show).linkStepId = 'gone')],
    ['Cue list 1, step 1, has invalid wait time.', (show) => (step(show).waitTime = -2)],
    ['Show Cue Night has an invalid frame rate.', (show) => (show.showCues = [{ ...showCue, frameRate: 23.976 }])],
    [
      'Song Opener has an invalid duration.',
      (show) => (show.showCues = [{ ...showCue, songs: [{ ...song, duration: 0 }] }]),
    ],
    [
      'Duplicate macro number 1.',
      (show) =>
        (show.macros = [
          { id: 'a', number: 1 },
          { id: 'b', number: 1 },
        ]),
    ],
  ])('reports "%s"', (error, spoil) => {
    expect(spoilt(spoil).errors).toContain(error);
  });

  it('only warns of what plays on without', () => {
    const result = spoilt((show) => {
      first(show.fixtures).locationId = 'gone';
      first(show.patchLocations).sceneObjectId = 'gone';
      const dimmer = { value: 1 };
      first(show.cues).values = { 'gone.cell-1': { dimmer }, away: { dimmer }, 'away-too.1': { dimmer } };
      show.fixtureExchanges = [{ originalFixture: { id: 'away' }, originalFixtures: [{ id: 'away-too' }] }];
      show.showCues = [{ ...showCue, songs: [{ ...song, cueListId: 'gone' }] }];
      show.macros = [{ number: 3, steps: [{ kind: 'action', actionId: 'lamp.off' }] }];
    });
    expect(result).toEqual({
      valid: true,
      errors: [],
      warnings: [
        'Location Truss 1 references missing scene object gone.',
        'Fixture 1 references missing location gone.',
        'Cue 1 references missing fixture gone.cell-1.',
        'Song Opener references a missing Cue List and will be skipped.',
        'Macro 3 cannot run until corrected: Macro step 1 references unknown action lamp.off.',
      ],
    });
  });

  it('does not ask a show of version 4 for what came later, nor for the footprint of a type it only names', () => {
    const result = spoilt((show) => {
      Object.assign(show, { version: 4, sceneObjects: undefined, powerSources: undefined, rigDrawings: undefined });
      show.personalityReferences = [{ id: 'lent' }];
      Object.assign(first(show.fixtures), { personalityId: 'lent', address: 512 });
      first(show.patchLocations).sceneObjectId = undefined;
    });
    expect(result).toEqual({ valid: true, errors: [], warnings: [] });
  });
});
