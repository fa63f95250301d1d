import { expect, test } from 'vitest';
import { normalisePixelMapperLayouts } from '../pixel-mapper/layouts';
import { normaliseCue, normaliseCueList } from './normalise';
import { makeList } from './test-lists';
import { linkTimecodeClocks, normaliseTimecodeClocks } from './timecode-clocks';

const references = {
  pixelMapperLayouts: normalisePixelMapperLayouts([{ id: 'l' }]),
  pixelMapperLayoutId: 'l',
  showCues: [{ id: 'show' }],
};

test('a cue keeps what can play and takes defaults for the rest', () => {
  const stored = JSON.parse(`{
    "id": "c", "number": 2.5, "fadeIn": 3, "delayIn": -1, "priority": "urgent", "note": "mine",
    "values": {
      "__proto__": { "pan": { "value": 1 } },
      "a": { "pan": { "value": "x" }, "tilt": { "value": 4, "paletteId": "p", "timing": { "fadeTime": -2, "curve": "?" } } },
      "b": 7
    },
    "fixtureTimings": { "a": { "delayTime": 2 }, "b": {} },
    "effects": [{ "id": "e", "definitionId": "gone" }, { "id": "f", "definitionId": "pulse" }],
    "pixelMapper": { "layoutId": "old", "layers": [{ "generator": "circle-chase" }] },
    "playbackReferences": [{ "playbackId": "p", "level": 300 }, { "level": 1 }]
  }`);
  const cue = normaliseCue(stored, 0, references);
  expect(cue).toMatchObject({
    ...{ id: 'c', number: 2.5, name: 'Cue 2.5', legend: 'Cue 2.5', colour: '#6bb7ff', note: 'mine' },
    ...{ recordMode: 'channel', priority: 'normal', releaseBehaviour: 'previous' },
    ...{ fadeIn: 3, fadeOut: 3, delayIn: 0, delayOut: 0 },
    playbackReferences: [{ playbackId: 'p', level: 100 }],
  });
  expect(Object.keys(cue.values)).toEqual(['__proto__', 'a']);
  expect(cue.values.a).toEqual({ tilt: { value: 4, paletteId: 'p', timing: { fadeTime: 0 } } });
  expect(cue.fixtureTimings).toEqual({ a: { delayTime: 2 } });
  expect(cue.effects.map(({ id }) => id)).toEqual(['f']);
  expect(cue.pixelMapper).toMatchObject({ layoutId: 'l', bpm: 120, layers: { length: 4, 0: { generator: 'ripple' } } });
});

test('a cue list keeps its place, whatever is left of it', () => {
  const list = normaliseCueList(
    {
      steps: [{ id: 's', cue: { fadeIn: 2 }, followMode: '?', timecodeStart: -1 }, 5, { cue: null, fadeTime: 1 }],
      currentStepIndex: 7.4,
      nextStepIndex: -3,
      timecodeSource: 'artnet-sacn',
      timecodeOffset: 4,
      timecodeFrameRate: 60,
      stepStarts: { s: 50, gone: 60 },
      showCuePlayback: { showCueId: 'other' },
      releaseState: { startedAt: 5, behaviour: '?' },
    },
    2,
    references,
  );
  expect(list).toMatchObject({
    ...{ number: 3, name: 'Cue List 3', mode: 'manual', releaseBehaviour: 'timed', timecodeSource: 'artnet' },
    ...{ currentStepIndex: 1, nextStepIndex: 0, timecodeFrameRate: 25, timecodePausedAt: 4, stepStarts: { s: 50 } },
    releaseState: { behaviour: 'timed', stepIndex: 1, startedAt: 5, duration: 0 },
    steps: [
      { label: 'Cue 1', fadeTime: 2, delayTime: 0, followMode: 'wait-for-go', timecodeStart: 0 },
      { label: 'Cue 2', fadeTime: 1 },
    ],
  });
  expect(list.showCuePlayback).toBeUndefined();
  expect(normaliseCueList(list, 2, references)).toEqual(list);
  expect(normaliseCueList(undefined, 0, references)).toMatchObject({
    name: 'Cue List 1',
    steps: [],
    currentStepIndex: 0,
  });
});

test('every cue list on outside timecode gets a clock of its source', () => {
  const clocks = normaliseTimecodeClocks([
    { id: 'desk', name: '  ', source: 'mtc', listening: true, inputChannel: 99 },
    { id: 'x', name: 'No source' },
  ]);
  expect(clocks).toEqual([{ id: 'desk', name: 'Timecode Clock', source: 'mtc', inputChannel: 64 }]);
  const lists = [
    makeList([], { timecodeClockId: 'desk', timecodeSource: 'ltc' }),
    makeList([], { timecodeClockId: 'gone', timecodeSource: 'ltc' }),
    makeList([], { timecodeSource: 'mtc' }),
    makeList([]),
  ];
  const linked = linkTimecodeClocks(lists, clocks, 'mic');
  expect(linked.cueLists.map((list) => [list.timecodeSource, list.timecodeClockId])).toEqual([
    ['mtc', 'desk'],
    ['ltc', 'timecode-clock-ltc'],
    ['mtc', 'desk'],
    ['internal', undefined],
  ]);
  expect(linked.timecodeClocks.slice(1)).toEqual([
    { id: 'timecode-clock-ltc', name: 'LTC Timecode', source: 'ltc', inputId: 'mic' },
  ]);
});
