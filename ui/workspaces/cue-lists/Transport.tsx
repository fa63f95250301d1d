import { Pause, Play, SkipBack, Square } from 'lucide-react';
import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { cueListStepLabel, nextCueListStepIndex } from '../../../domain/cues/transport';
import { loweredHandle, unseenList } from '../../../domain/playback/list-handles';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import {
  onBackCueList,
  onGoCueList,
  PAUSE_HINT,
  pauseCueList,
  releaseCueList,
  resumeCueList,
} from '../../commands/playback/cue-lists';
import { FitText, Key } from '../../shared';
import { CueListTimecodeField } from './CueListTimecodeField';
import { isTimelineOpen } from './song/AudioTimelineToggle';

/** Go, and what it brings. */
export function Transport({ cueList }: { cueList: CueList | undefined }) {
  const app = useApp();
  const { id = '', steps = [], active = false, paused = false, timecodeRunning = false } = cueList ?? {};
  // A song can play while none of its cues is on.
  const isStopped = !active && !timecodeRunning;
  return (
    <div className="transport-place">
      <div className="transport">
        <Key look="go" icon={Play} className="go" disabled={steps.length === 0} onClick={() => onGoCueList(app, id)}>
          Go
        </Key>
        {cueList ? <CueStatus cueList={cueList} /> : <div className="cue-status" />}
        {cueList?.mode === 'timecode' && <CueListTimecodeField cueList={cueList} />}
        <Key icon={SkipBack} title="Back" disabled={steps.length === 0} onClick={() => onBackCueList(app, id)}>
          Back
        </Key>
        {!(cueList && isTimelineOpen(cueList)) && (
          <Key
            icon={paused ? Play : Pause}
            aria-label={paused ? 'Resume' : 'Pause'}
            title={paused ? 'Resume' : PAUSE_HINT}
            data-midi-label="Pause"
            disabled={isStopped && !paused}
            onClick={() => (paused ? resumeCueList : pauseCueList)(app, id)}
          >
            {paused ? 'Resume' : 'Pause'}
          </Key>
        )}
        <Key icon={Square} title="Release" disabled={isStopped} onClick={() => releaseCueList(app, id)}>
          Release
        </Key>
      </div>
    </div>
  );
}

function CueStatus({ cueList }: { cueList: CueList }) {
  const { steps, active } = cueList;
  const current = active ? steps[currentStepIndex(cueList)] : undefined;
  const next = steps[nextCueListStepIndex(cueList) ?? -1];
  const notice = useNotice(cueList);
  return (
    <div className="cue-status">
      <div className={current && 'current'}>
        <FitText>{current ? `Current: ${cueListStepLabel(current)}` : 'No current cue'}</FitText>
      </div>
      <span className="next">
        {notice && <b>{notice} </b>}
        {next ? `Next: ${cueListStepLabel(next)}` : 'No next cue'}
      </span>
    </div>
  );
}

/** Why the stage shows something else than the cue. */
function useNotice(cueList: CueList): string | undefined {
  const app = useApp();
  const playbacks = useSlice(app.show, ({ show }) => show.playbacks);
  const lowered = useSlice(app.playback, ({ levels }) => loweredHandle(playbacks, levels, cueList));
  const unseen = useSlice(app.show, ({ show }) => unseenList(show, cueList)?.name);
  if (unseen) return `${unseen} is on.`;
  return lowered === undefined ? undefined : `Playback ${lowered} is at 0%.`;
}
