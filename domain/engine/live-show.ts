import type { Show } from '../records/show';

/** The parts of a show that change while it runs. Windows pass them on instead of the whole show. */
export type LiveShowState = Pick<
  Show,
  'id' | 'updatedAt' | 'playbacks' | 'effects' | 'cueLists' | 'showCues' | 'pixelMapper' | 'masters'
>;

/** A new show whose running records `mutate` may change freely. All others are shared and must be replaced instead. */
export function mutateLiveShowState(show: Show, mutate: (show: Show) => void, updatedAt: string): Show {
  const copy: Show = {
    ...show,
    updatedAt,
    playbacks: show.playbacks.map((playback) => ({ ...playback })),
    effects: show.effects.map((effect) => ({ ...effect })),
    cueLists: show.cueLists.map((cueList) => ({
      ...cueList,
      ...(cueList.releaseState && { releaseState: { ...cueList.releaseState } }),
      ...(cueList.showCuePlayback && { showCuePlayback: { ...cueList.showCuePlayback } }),
      ...(cueList.stepStarts && { stepStarts: { ...cueList.stepStarts } }),
    })),
    masters: show.masters.map((master) => ({
      ...master,
      ...(master.colourTransition && { colourTransition: { ...master.colourTransition } }),
    })),
  };
  if (show.showCues) copy.showCues = show.showCues.map((showCue) => ({ ...showCue }));
  mutate(copy);
  return copy;
}

export function extractLiveShowState(show: Show): LiveShowState {
  const { id, updatedAt, playbacks, effects, cueLists, showCues, pixelMapper, masters } = show;
  return { id, updatedAt, playbacks, effects, cueLists, showCues, pixelMapper, masters };
}

/** The show with the live state of another window; the same show when that state belongs to another one. */
export function mergeLiveShowState(show: Show, live: LiveShowState): Show {
  return live.id === show.id ? { ...show, ...extractLiveShowState(live as Show) } : show;
}
