/*
 * Offers a previous and a next page key while MIDI learn is active, and draws nothing otherwise.
 * Both keys share one control pattern and differ in its direction.
 */
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { midiLearn } from '../../commands/control/learn';
import { stepPlaybackPage } from '../../commands/playback/pages';
import { control, Key } from '../../shared';

/** While the desk learns: what turns the pages has no other place where it could be touched. */
export function PageSteps() {
  const app = useApp();
  const isLearning = useSlice(midiLearn(app), ({ active }) => active);
  if (!isLearning) return null;
  // The placeholder is filled by the direction given to control, so the two keys stay two separate
  // targets of one pattern.
  const step = 'playback-page:<direction>';
  // The keys also work as keys: a press steps one page back or forward, with -1 or 1.
  return (
    <>
      <Key
        look="quiet"
        title="Map Previous Page to MIDI"
        {...control('Previous playback page', step, { direction: 'previous' })}
        onClick={() => stepPlaybackPage(app, -1)}
      >
        Prev
      </Key>
      <Key
        look="quiet"
        title="Map Next Page to MIDI"
        {...control('Next playback page', step, { direction: 'next' })}
        onClick={() => stepPlaybackPage(app, 1)}
      >
        Next
      </Key>
    </>
  );
}
