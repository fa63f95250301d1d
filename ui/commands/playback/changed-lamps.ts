/*
 * Compares what cue lists on stage show before and after an edit, and words how many lamps differ.
 * Each list is read twice, once from the old show and once from the present one, with its tracked
 * values and the targets of its effects. Lamps that are dark in both looks are left out, and the
 * parts of one fixture count as one lamp. The answer is empty when nothing on stage changes.
 */
import { counted } from '../../../domain/core/text';
import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { drivenInStep } from '../../../domain/engine/effect-outputs';
import { trackedStepValues } from '../../../domain/engine/tracking';
import { loweredHandle } from '../../../domain/playback/list-handles';
import type { CueList, CueValues } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { isLitIn } from './lit-in-look';

interface Look {
  values: CueValues;
  /** Whatever effects move. */
  driven: ReadonlySet<string>;
}

/** To be put after what is said of cues that were moved or deleted: those before the one on stage are part of its look. */
export function noteChangedLamps(app: App, before: Show): string {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const lamps = show.cueLists.flatMap((cueList) => {
    const last = byId(before.cueLists).get(cueList.id);
    const isSeen = cueList.active && loweredHandle(show.playbacks, levels, cueList) === undefined;
    // Steps are compared by identity, so an edit has to replace the array to be noticed. A list
    // that the old show did not have is passed over.
    return isSeen && last && last.steps !== cueList.steps ? findChanged(app, last, cueList) : [];
  });
  const count = new Set(lamps.map(baseFixtureId)).size;
  return count > 0 ? `. ${counted(count, 'lamp')} on stage ${count === 1 ? 'changes' : 'change'} with it` : '';
}

function findChanged(app: App, before: CueList, after: CueList): string[] {
  const { show } = app.show.getState();
  const [last, look] = [readLook(show, before), readLook(show, after)];
  const isChanged = (id: string) => {
    const [from, to] = [last.values[id], look.values[id]];
    const keys = Object.keys({ ...from, ...to });
    // A key that only one look has gives undefined on the other side, so a value that came or went
    // counts as a change too.
    return last.driven.has(id) !== look.driven.has(id) || keys.some((key) => from?.[key]?.value !== to?.[key]?.value);
  };
  // Lit in one of the two is enough: a lamp that goes from 70 to 0 is still counted.
  const isLit = (id: string) => [last, look].some(({ values }) => isLitIn(app, values, id));
  const lamps = new Set([...Object.keys({ ...last.values, ...look.values }), ...last.driven, ...look.driven]);
  return [...lamps].filter((id) => isChanged(id) && isLit(id));
}

/** With all that tracks into the present step. */
function readLook(show: Show, cueList: CueList): Look {
  // Each list is read at its own index, as moving a cue may have shifted the place of the one on
  // stage.
  const place = currentStepIndex(cueList);
  const driven = drivenInStep(show, cueList, place, () => true).map(({ target }) => target.id);
  return { values: trackedStepValues(cueList, place), driven: new Set(driven) };
}
