import { toNumber } from '../../../domain/core/numbers';
import { hasText } from '../../../domain/core/read';
import { counted } from '../../../domain/core/text';
import { jumpToCueListStep } from '../../../domain/cues/transport';
import type { playbackActions } from '../../../domain/macros/actions/playback';
import type { ActionInput } from '../../../domain/macros/catalogue';
import { playbackAtHandle } from '../../../domain/playback/handles';
import type { LevelChannel } from '../../../domain/playback/levels';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import {
  jumpCueList,
  onBackCueList,
  onGoCueList,
  pauseCueList,
  releaseCueList,
  resumeCueList,
} from '../playback/cue-lists';
import { movePlaybackFader } from '../playback/faders';
import { setPlaybackFlash } from '../playback/flashes';
import { setBlackout, setGrandMaster, setOutputFreeze } from '../playback/grand-master';
import { currentLevel } from '../playback/levels';
import { releasePlayback } from '../playback/release';
import { writeCueList } from './cue-list';
import { type ActionCall, type ActionHandlers, findItem, levelFrom, switched } from './handler';

function cueListOf(app: App, { cueListId, id, cueListNumber, number }: ActionInput<'cueList.go'>) {
  const wanted = toNumber(cueListNumber ?? number);
  return findItem('Cue list', app.show.getState().show.cueLists, [cueListId, id], (list) => list.number === wanted);
}

const transport = (press: (app: App, cueListId: string) => void) => (app: App, input: ActionInput<'cueList.go'>) => {
  const { id: cueListId } = cueListOf(app, input);
  press(app, cueListId);
  return { cueListId };
};

/** A handle of the page that is on the screen, unless the input names another one. */
function playbackOf(app: App, { playbackId, handle, pageId }: ActionInput<'playback.release'>) {
  const page = hasText(pageId) ? pageId : app.playback.getState().activePageId;
  const wanted = toNumber(handle);
  const { playbacks } = app.show.getState().show;
  const there = playbackAtHandle(playbacks, page, wanted);
  return findItem('Playback', playbacks, [playbackId], (playback) => playback === there);
}

const move =
  (channel: LevelChannel, set: (app: App, playbackId: string, value: number) => void) =>
  (app: App, input: ActionInput<'playback.level.set'>, call: ActionCall) => {
    const playback = playbackOf(app, input);
    const current = currentLevel(app, playback, channel);
    const value = levelFrom('Playback value', { value: input.value, current, max: 100 }, call);
    set(app, playback.id, value);
    return { playbackId: playback.id, value };
  };

export const playbackHandlers: ActionHandlers<keyof typeof playbackActions> = {
  'cueList.create'(app, { cueList: wanted, start }) {
    const cueList = writeCueList(app.show.getState().show, wanted);
    const { id: cueListId, number, name, steps } = cueList;
    const started = start === true;
    if (started) jumpToCueListStep(cueList, 0, app.clock.now());
    updateShow(
      app,
      (show) => {
        show.cueLists.push(cueList);
        show.cues.push(...steps.map(({ cue }) => cue));
      },
      `Create ${name}`,
    );
    app.playback.setState({ selectedCueListId: cueListId });
    const ending = started ? ' and started it' : '';
    app.status.say(`Created cue list ${number} ${name} with ${counted(steps.length, 'cue')}${ending}`);
    return { cueListId, number, stepCount: steps.length, started };
  },

  'cueList.go': transport(onGoCueList),
  'cueList.back': transport(onBackCueList),
  'cueList.goto'(app, input) {
    const { id: cueListId, steps } = cueListOf(app, input);
    const { stepId, stepIndex } = input;
    const step = hasText(stepId) ? steps.find(({ id }) => id === stepId) : steps[Math.round(toNumber(stepIndex))];
    if (!step) throw new Error('Cue-list step was not found');
    jumpCueList(app, cueListId, step.id);
    return { cueListId };
  },
  'cueList.pause': transport(pauseCueList),
  'cueList.resume': transport(resumeCueList),
  'cueList.release': transport(releaseCueList),

  'playback.level.set': move('fader', movePlaybackFader),
  'playback.flash.set': move('flash', setPlaybackFlash),
  'playback.release'(app, input) {
    releasePlayback(app, playbackOf(app, input).id);
    return undefined;
  },

  'output.blackout.set'(app, input) {
    const value = switched(input.value, app.show.getState().show.blackout);
    setBlackout(app, value);
    return { value };
  },
  'output.freeze.set'(app, input) {
    const value = switched(input.value, app.show.getState().show.freezeOutput);
    setOutputFreeze(app, value);
    return { value };
  },
  'output.grandMaster.set'(app, input, call) {
    const current = app.show.getState().show.grandMaster;
    const value = levelFrom('Grand-master value', { value: input.value, current, max: 100 }, call);
    setGrandMaster(app, value);
    return { value };
  },
};
