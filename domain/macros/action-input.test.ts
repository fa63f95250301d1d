/*
 * Runs a table of accepted and refused inputs through the validator, with at least one input for
 * each action id. Actions that share a rule share one set of cases. An accepted input must give no
 * messages, and a refused one must give exactly the listed messages in their order. A last test
 * covers the option that lets references stand in for lists.
 */
import { describe, expect, it } from 'vitest';
import { validateActionInput } from './action-input';
import type { ActionId } from './catalogue';

/**
 * Deliberately loose, so that wrong types can be written down without casts.
 */
type Input = Record<string, unknown>;
interface Cases {
  accepts?: Input[];
  /** With the messages, which the action's id begins. */
  refuses?: [Input, ...string[]][];
}

/**
 * Number 0 is a valid reference, so the check cannot be a plain test for truth. A null ID counts
 * as missing, and a stepId does not replace it.
 */
const cueList: Cases = {
  accepts: [{ cueListId: 'a' }, { id: 'a' }, { cueListNumber: 0 }],
  refuses: [[{ cueListId: null, stepId: 'a' }, 'requires a cue-list ID or number.']],
};
/**
 * Both faults are reported at once, and a value of 0 is present, not missing.
 */
const playbackValue: Cases = {
  accepts: [{ playbackId: 'a', value: 0 }],
  refuses: [[{ pageId: 'a' }, 'requires playbackId or handle.', 'requires a value.']],
};
/**
 * An empty text counts as no value, but the word toggle is accepted like a number.
 */
const value: Cases = {
  accepts: [{ value: 0 }, { value: 'toggle' }],
  refuses: [[{ value: '' }, 'requires a value.']],
};
const effect: Cases = { accepts: [{ id: 'a' }], refuses: [[{ effectId: '' }, 'requires effectId.']] };
/**
 * Even an empty input gives no messages for these actions.
 */
const anything: Cases = { accepts: [{}] };

const needsFixtures = 'requires fixtureIds or fixtureNumbers.';
/**
 * The record type demands an entry for each action id, so a new action does not compile until its
 * cases are written here. An empty text for count or trussChord counts as not given, whereas a
 * count of 0 is refused. The universe '0' shows that numbers written as text are checked as well.
 * A plain id is enough for group.select and palette.recall, but macro.run refuses it.
 */
const cases: Record<ActionId, Cases> = {
  'fixture.select': {
    accepts: [{ fixtureIds: ['a'], fixtureNumbers: [] }],
    refuses: [
      [{ fixtureIds: [] }, needsFixtures],
      [{ fixtureNumbers: 1 }, needsFixtures],
      [{ fixtureIds: { mode: 'absolute', value: ['a'] } }, needsFixtures],
    ],
  },
  'fixture.patch': {
    accepts: [{ model: 'a' }, { fixtureModel: 'a', count: '' }, { personality: 'a', address: 512, trussChord: '' }],
    refuses: [
      [{ manufacturer: 'a' }, 'requires personalityId or a fixture model name.'],
      [
        { model: 'a', count: 0, universe: '0', address: 513, trussChord: 'top' },
        'count must be at least 1.',
        'universe must be at least 1.',
        'address must be between 1 and 512.',
        'trussChord must be front, middle, rear or alternate.',
      ],
    ],
  },
  'group.select': {
    accepts: [{ groupId: 'a' }, { id: 'a' }],
    refuses: [[{ mode: 'add' }, 'requires groupId or number.']],
  },
  'group.create': { accepts: [{ name: 'a', fixtureIds: ['a'] }], refuses: [[{}, 'requires a name.', needsFixtures]] },
  'programmer.values.set': {
    accepts: [{ updates: [{}] }, { attribute: 'dimmer', value: 0 }],
    refuses: [[{ updates: [] }, 'requires an attribute or updates array.', 'requires a value.']],
  },
  'programmer.clear': anything,
  'fixture.locate': anything,
  'palette.recall': {
    accepts: [{ paletteId: 'a' }, { id: 'a' }],
    refuses: [[{ type: 'colour' }, 'requires paletteId or number.']],
  },
  'cueList.create': {
    accepts: [{ cueList: { steps: [{}] } }],
    refuses: [
      [{ cueList: [{}] }, 'requires a cueList object.'],
      [{ cueList: { steps: {} } }, 'requires at least one cue-list step.'],
    ],
  },
  'cueList.go': cueList,
  'cueList.back': cueList,
  'cueList.goto': cueList,
  'cueList.pause': cueList,
  'cueList.resume': cueList,
  'cueList.release': cueList,
  'playback.level.set': playbackValue,
  'playback.flash.set': playbackValue,
  'playback.release': {
    accepts: [{ playbackId: 'a' }, { handle: 0 }],
    refuses: [[{ pageId: 'a' }, 'requires playbackId or handle.']],
  },
  'output.blackout.set': value,
  'output.freeze.set': value,
  'output.grandMaster.set': value,
  'effect.start': {
    accepts: [{ definitionId: 'Dimmer Chase' }],
    refuses: [
      [{}, 'requires definitionId.'],
      [{ definitionId: 'disco' }, 'references unknown effect definition disco.'],
    ],
  },
  'effect.play': effect,
  'effect.pause': effect,
  'effect.restart': effect,
  'effect.remove': effect,
  'pixelMapper.enabled.set': value,
  'pixelMapper.opacity.set': value,
  'workspace.open': { refuses: [[{}, 'requires workspace.']] },
  'show.name.set': { refuses: [[{ name: '' }, 'requires name.']] },
  'show.property.set': {
    accepts: [{ path: 'name', value: false }],
    refuses: [
      [{ path: 'name' }, 'requires path and value.'],
      [{ value: 1 }, 'requires path and value.'],
    ],
  },
  'macro.run': { accepts: [{ macroId: 'a' }], refuses: [[{ id: 'a' }, 'requires macroId or number.']] },
  'macro.create': anything,
  'macro.update': anything,
  'macro.delete': anything,
  'macro.cancel': anything,
  'macro.runs.list': anything,
};

describe('the input of', () => {
  it.each(Object.entries(cases))('%s', (id, { accepts = [], refuses = [] }) => {
    // The input stands on both sides of the comparison only so that a failure shows which one it
    // was.
    for (const input of accepts) expect([input, validateActionInput(id, input)]).toEqual([input, []]);
    for (const [input, ...messages] of refuses) {
      // The table leaves out the action id, which is put in front of each message here. Comparing
      // the whole list also catches a message too many or in another order.
      expect([input, validateActionInput(id, input)]).toEqual([input, messages.map((message) => `${id} ${message}`)]);
    }
  });

  it('a stored macro, whose lists may be known only when it runs', () => {
    // An input counts as accepted when it gives no message at all.
    const accepts = (fixtureIds: unknown) =>
      validateActionInput('fixture.select', { fixtureIds }, { allowReferences: true }).length === 0;
    // The result of an expression is unknown before the run, so it has to pass here. The absolute
    // form is refused in the table above, where references are not allowed.
    const lists = [
      { mode: 'calculated', expression: 'f' },
      { mode: 'absolute', value: ['a'] },
    ];
    // Allowing references does not let everything through: bare text, an empty list, an absolute
    // form around an empty list and a relative form are still refused.
    const wrong = ['front', [], { mode: 'absolute', value: [] }, { mode: 'relative', value: 1 }];
    // One comparison proves both halves, as a refused list would be missing and an accepted wrong
    // one would be left over.
    expect([...lists, ...wrong].filter(accepts)).toEqual(lists);
  });
});
