import { describe, expect, it } from 'vitest';
import { normaliseEffectInstance } from '../effects/instance';
import type { Cue, CueList, CueListStep } from '../records/cues';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { normaliseShow } from '../show-file/normalise';
import { findMovement } from './movement';

const now = 1_000_000;
const fadingValues = { 'fixture-default-mac-viper': { dimmer: { value: 100, timing: { fadeTime: 3, delayTime: 1 } } } };

/** A new show in which nothing runs. */
function restingShow(change: (show: Show, handle: Playback, other: Playback, cue: Cue, list: CueList) => void): Show {
  const show = normaliseShow({});
  show.effects = [];
  show.pixelMapper.enabled = false;
  const [handle, other] = show.playbacks as [Playback, Playback];
  Object.assign(handle, { assignedType: 'empty', level: 0, active: false });
  const [cue] = show.cues as [Cue];
  const [list] = show.cueLists as [CueList];
  list.active = false;
  change(show, handle, other, cue, list);
  return show;
}

const effect = normaliseEffectInstance({ id: 'effect-1', definitionId: 'pan-sweep' }) as never;
const raise = (playback: Playback, cue: Cue, activatedAt = 0) =>
  Object.assign(playback, { assignedType: 'cue', assignedId: cue.id, level: 50, activatedAt });

describe('what makes the light change by itself', () => {
  it.each<[string, boolean, Parameters<typeof restingShow>[0]]>([
    ['nothing', false, () => {}],
    ['a running effect', true, (show) => show.effects.push(effect)],
    ['a raised cue that has arrived', false, (_, handle, __, cue) => raise(handle, cue, now - 60_000)],
    [
      'a raised cue in its delay and fade',
      true,
      (_, handle, __, cue) => {
        cue.values = fadingValues;
        raise(handle, cue, now - 3900);
      },
    ],
    [
      'effects that a raised cue reaches through another playback',
      true,
      (show, handle, other, cue) => {
        const referring = { ...cue, id: 'referring', playbackReferences: [{ playbackId: other.id, level: 80 }] };
        show.cues.push(referring);
        cue.effects.push(effect);
        raise(handle, referring);
        raise(other, cue);
        other.level = 0;
      },
    ],
    [
      'effects that track into the step of a list to which a raised cue refers',
      true,
      (_, handle, other, cue, list) => {
        const [first] = list.steps as [CueListStep];
        list.steps = [
          { ...first, cue: { ...first.cue, effects: [effect] } },
          { ...first, id: 'second' },
        ];
        list.currentStepIndex = 1;
        cue.playbackReferences = [{ playbackId: other.id, level: 80 }];
        Object.assign(other, { assignedType: 'cue-list', assignedId: list.id });
        raise(handle, cue);
      },
    ],
    [
      'pixels of a playback to which a raised cue refers',
      true,
      (show, handle, other, cue) => {
        show.pixelMapperPalettes = [{ ...show.pixelMapper, id: 'pixels', number: 1, name: 'Pixels' }];
        cue.playbackReferences = [{ playbackId: other.id, level: 80 }];
        other.pixelMapperPaletteId = 'pixels';
        raise(handle, cue);
      },
    ],
    ['an active cue list', true, (_, __, ___, ____, list) => Object.assign(list, { active: true })],
    [
      'a timed release',
      true,
      (_, __, ___, ____, list) =>
        Object.assign(list, { releaseState: { behaviour: 'timed', stepIndex: 0, startedAt: now - 900, duration: 1 } }),
    ],
    [
      'a timed release that is over',
      false,
      (_, __, ___, ____, list) =>
        Object.assign(list, { releaseState: { behaviour: 'timed', stepIndex: 0, startedAt: now - 1100, duration: 1 } }),
    ],
    [
      'a preserved look with an effect',
      true,
      (_, __, ___, ____, list) => {
        list.steps[0]?.cue.effects.push(effect);
        list.releaseState = { behaviour: 'preserve', stepIndex: 0, startedAt: 0, duration: 0 };
      },
    ],
  ])('%s: %s', (_, moves, change) => {
    expect(findMovement(restingShow(change), {}, now).moves).toBe(moves);
  });
});
