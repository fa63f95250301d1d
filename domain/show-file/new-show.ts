import type { Personality } from '../records/fixture-types';
import type { Show } from '../records/show';
import { writeShowSetting } from '../show/settings';
import { createDefaultShow } from './defaults';
import { demoCueListId } from './demo-content';
import { normaliseShow } from './normalise';

interface NewShowOptions {
  name?: string;
  /** Whoever has no keyboard gets one on the screen. */
  hasTouchScreen?: boolean;
  library?: readonly Personality[];
}

/** The show that a window starts with when there is nothing to go on with. */
export function createNewShow({ name, hasTouchScreen = false, library }: NewShowOptions = {}): Show {
  const defaults = createDefaultShow(name || undefined);
  writeShowSetting(defaults.userSettings, 'onscreenKeyboardEnabled', hasTouchScreen);
  const show = normaliseShow(defaults, library);
  const [first] = show.playbacks;
  if (first && show.cueLists.some((cueList) => cueList.id === demoCueListId)) {
    Object.assign(first, {
      label: 'Demo Cues',
      assignedType: 'cue-list',
      assignedId: demoCueListId,
      level: 100,
      active: true,
    });
  }
  return show;
}
