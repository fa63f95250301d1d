/*
 * Declares the rows for cue lists, playbacks and the output as a whole, as data that the catalogue
 * merges with the other groups. Most rows share three presence checks, so one wording serves all
 * actions that address the same kind of thing. Creating a cue list has a check of its own, which
 * looks into the nested object just far enough to find steps. All checks see only the input, so a
 * number that passes may still belong to no cue list in the show.
 */
import { isRecord } from '../../core/maps';
import { asList } from '../../core/read';
import { action } from './action';
import { needs, needsValue } from './checks';

/**
 * The names under which a cue list can be given. An action that needs more widens the union, as
 * cueList.goto does with stepId and stepIndex; the shared check still fits there, because a check
 * that reads fewer fields accepts an input that has more.
 */
type CueListFields = 'cueListId' | 'id' | 'cueListNumber' | 'number';
/**
 * pageId belongs to the input but does not identify a playback by itself: needsPlayback leaves it
 * out, so { pageId: 'a' } alone is refused.
 */
type PlaybackFields = 'playbackId' | 'handle' | 'pageId';

/**
 * Built once and shared by the rows that address an existing cue list. One of the four fields is
 * enough, and { number: 0 } passes, since only undefined, null and '' count as absent. An input of
 * { stepIndex: 2 } for cueList.goto yields "cueList.goto requires a cue-list ID or number."
 */
const needsCueList = needs(['cueListId', 'id', 'cueListNumber', 'number'], 'requires a cue-list ID or number.');
/**
 * Rows that also take a value list this beside needsValue as separate checks, and both are run. An
 * empty input for playback.level.set therefore gives two messages, one for the playback and one
 * for the value, while { handle: 1, value: 0 } gives none.
 */
const needsPlayback = needs(['playbackId', 'handle'], 'requires playbackId or handle.');

/** Cue lists, playbacks, and what all the light passes through. */
export const playbackActions = {
  'cueList.create': action<'cueList' | 'start'>({
    title: 'Create cue list',
    description:
      'Create a cue stack containing fully authored cue steps, fixture values, timings, follow modes and stored effects. Set start=true to run it immediately.',
    scope: 'show:write',
    recordable: false,
    example: {
      cueList: {
        name: 'Timed look',
        mode: 'timed',
        steps: [
          {
            label: 'Start dark',
            followMode: 'auto-follow',
            fadeTime: 0,
            waitTime: 0.2,
            cue: { values: { 'fixture-id': { dimmer: { value: 0 }, tilt: { value: 0 } } }, effects: [] },
          },
        ],
      },
      start: true,
    },
    checks: [
      ({ cueList }) => {
        // Must come before the steps are read: cueList is unknown until isRecord has narrowed it,
        // and reading a property of undefined would throw. Returning here also means that a
        // missing cueList gives one message, not a second one about its steps.
        if (!isRecord(cueList)) return 'requires a cueList object.';
        // Only the number of steps counts here: { steps: [] } is refused, while what a step
        // contains is not looked at. asList is needed because steps is itself an unknown value
        // that may be absent or no list.
        return asList(cueList.steps).length > 0 ? undefined : 'requires at least one cue-list step.';
      },
    ],
  }),
  'cueList.go': action<CueListFields>({
    title: 'Go cue list',
    description: 'Advance a cue list by ID or number.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
    checks: [needsCueList],
  }),
  'cueList.back': action<CueListFields>({
    title: 'Go back cue list',
    description: 'Move a cue list back one step.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
    checks: [needsCueList],
  }),
  'cueList.goto': action<CueListFields | 'stepId' | 'stepIndex'>({
    title: 'Go to cue-list step',
    description: 'Jump to a cue-list step by step ID or zero-based index.',
    scope: 'playback:control',
    recordable: true,
    example: { cueListNumber: 1, stepIndex: 0 },
    checks: [needsCueList],
  }),
  'cueList.pause': action<CueListFields>({
    title: 'Pause cue list',
    description: 'Pause a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
    checks: [needsCueList],
  }),
  'cueList.resume': action<CueListFields>({
    title: 'Resume cue list',
    description: 'Resume a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
    checks: [needsCueList],
  }),
  'cueList.release': action<CueListFields>({
    title: 'Release cue list',
    description: 'Release a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
    checks: [needsCueList],
  }),
  'playback.level.set': action<PlaybackFields | 'value'>({
    title: 'Set playback level',
    description: 'Set a playback level by ID or active-page handle.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1, value: { mode: 'absolute', value: 100 } },
    checks: [needsPlayback, needsValue],
  }),
  'playback.flash.set': action<PlaybackFields | 'value'>({
    title: 'Set playback flash',
    description: 'Set a playback flash level.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1, value: { mode: 'absolute', value: 100 } },
    checks: [needsPlayback, needsValue],
  }),
  'playback.release': action<PlaybackFields>({
    title: 'Release playback',
    description: 'Release a playback by ID or active-page handle.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1 },
    checks: [needsPlayback],
  }),
  'output.blackout.set': action<'value'>({
    title: 'Set blackout',
    description: 'Enable, disable, or toggle blackout.',
    scope: 'playback:control',
    recordable: true,
    example: { value: true },
    checks: [needsValue],
  }),
  'output.freeze.set': action<'value'>({
    title: 'Set output freeze',
    description: 'Enable, disable, or toggle output freeze.',
    scope: 'playback:control',
    recordable: true,
    example: { value: true },
    checks: [needsValue],
  }),
  'output.grandMaster.set': action<'value'>({
    title: 'Set grand master',
    description: 'Set the grand master using an absolute, relative or calculated value.',
    scope: 'playback:control',
    recordable: true,
    example: { value: { mode: 'absolute', value: 100 } },
    checks: [needsValue],
  }),
};
