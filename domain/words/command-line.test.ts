import { expect, test } from 'vitest';
import { parseCommandLine } from './command-line';

const fixtures = [1, 2, 3, 4, 5, 10, 12].map((fixtureNumber) => ({ fixtureNumber }));
const select = (...fixtureNumbers: number[]) => ({ type: 'select', fixtureNumbers });
const unknown = (reason: string) => ({ type: 'unknown', reason });

test.each([
  ['1 thru 4 - 2', select(1, 3, 4)],
  ['fixture 5 through 3 + 10', select(3, 4, 5, 10)],
  ['1-3', select(1)],
  ['2.5 thru 5', select()],
  ['12 enter', select(12)],
  ['1 thru 999999999999', select(1, 2, 3, 4, 5, 10, 12)],
  ['LOCATE', { type: 'locate' }],
  ['clear', { type: 'clear' }],
  ['Blackout', { type: 'blackout', on: true }],
  ['blackout off', { type: 'blackout', on: false }],
  ['end the blackout', { type: 'blackout', on: false }],
  ['record palette colour', { type: 'record-palette', paletteType: 'colour', number: 1 }],
  ['record palette gobo 2', { type: 'record-palette', paletteType: 'all', number: 2 }],
  ['record palette 5', { type: 'record-palette', paletteType: 'all', number: 5 }],
  ['record cue 7', { type: 'record-cue', number: 7 }],
  ['record cue 7.5 cuelist 2', { type: 'record-cue', number: 7.5, cueList: 2 }],
  ['record cue 7 fade 3', unknown('Unknown command: record cue 7 fade 3')],
  ['record cue seven', unknown('Unknown command: record cue seven')],
  ['goto cue 5', { type: 'goto-cue', number: 5 }],
  ['cue 5 in cue list 2', { type: 'next-cue', number: 5, cueList: 2 }],
  ['release cuelist 1', { type: 'release-cuelist', number: 1 }],
  ['playback 1 at 50 %', { type: 'playback-level', number: 1, level: 50 }],
  ['playback 2 full', { type: 'playback-level', number: 2, level: 100 }],
  ['gobo 3', { type: 'recall-palette', paletteType: 'gobo', number: 3 }],
  ['1 thru 20 color palette 2', { type: 'recall-palette', paletteType: 'colour', number: 2, targets: '1 thru 20' }],
  ['clear 2', unknown('Unknown command: clear 2')],
  ['1 thru', unknown('Unknown command: 1 thru')],
  ['release playback', { type: 'release-playback', number: 1 }],
  ['GO  CueList 2', { type: 'go-cuelist', number: 2 }],
  ['Go cue list 2', unknown('Unknown command: Go cue list 2')],
  ['1 thru 4 at home', unknown('Unknown command: 1 thru 4 at home')],
  ['  ', unknown('Empty command')],
])('"%s"', (text, command) => {
  expect(parseCommandLine(text, fixtures)).toEqual(command);
});
