import { type KeyboardEvent, memo, type PointerEvent, type ReactNode, type SyntheticEvent } from 'react';
import { formatTimecodeText, framesPerSecond } from '../../../../domain/core/timecode';
import { stepTimecodeStart } from '../../../../domain/cues/clock';
import { currentStepIndex, fadeInOf } from '../../../../domain/cues/cue-timing';
import { cueListStepLabel } from '../../../../domain/cues/transport';
import type { CueList, CueListStep } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { placeCueOnSong } from '../../../commands/audio/timeline';
import { updateAudioTimelineCues } from '../../../commands/playback/cue-steps';
import { classes, cssVariables } from '../../../shared';
import { pressCueListStep } from '../press-step';
import { placeOnSong } from './song-view';
import type { CueDrag } from './use-cue-drag';

interface SongCuesProps {
  cueList: CueList;
  drag: CueDrag;
  selectedStepId: string | undefined;
  onSelectStep(stepId: string): void;
}

/** The cues that the clock starts. Each is as long as it stands, with the ramp of its fade. */
export function SongCues({ length, ...props }: SongCuesProps & { length: number }) {
  const app = useApp();
  const { cueList, drag, selectedStepId, onSelectStep } = props;
  const { id, steps, active, timecodeFrameRate } = cueList;
  const current = active ? steps[currentStepIndex(cueList)] : undefined;
  const startOf = (step: CueListStep) => (drag.held?.stepId === step.id ? drag.held.time : stepTimecodeStart(step));
  const starts = steps.flatMap((step) => startOf(step) ?? []).sort((a, b) => a - b);
  const ends = new Map(starts.map((start, index) => [start, starts[index + 1] ?? length]));

  /** By frames, with Shift by seconds. */
  const nudge = ({ key, shiftKey }: KeyboardEvent, step: CueListStep) => {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[key];
    const start = stepTimecodeStart(step);
    if (!way || start === undefined) return;
    const timecodeStart = Math.max(0, start + way / (shiftKey ? 1 : framesPerSecond(timecodeFrameRate)));
    updateAudioTimelineCues(app, id, [{ stepId: step.id, fields: { timecodeStart } }]);
  };
  return (
    <CueHands {...props} label="Cues on the song" onPress={(step) => onSelectStep(step.id)} onKey={nudge}>
      {/* In the order of the list: an element that changed places would lose the pointer that drags it. */}
      {steps.map((step) => {
        const start = startOf(step);
        return (
          start !== undefined && (
            <SongCue
              key={step.id}
              step={step}
              start={start}
              end={ends.get(start) ?? length}
              length={length}
              frameRate={timecodeFrameRate}
              state={classes(
                step === current && 'current',
                step.id === selectedStepId && 'selected',
                step.id === drag.held?.stepId && 'held',
              )}
            />
          )
        );
      })}
    </CueHands>
  );
}

interface SongCueProps {
  step: CueListStep;
  /** Seconds, as the length of the whole timeline. */
  start: number;
  end: number;
  length: number;
  frameRate: number;
  state: string;
}

/** Memoised: a cue that comes draws only itself and the one before it. */
const SongCue = memo(function SongCue({ step, start, end, length, frameRate, state }: SongCueProps) {
  const ramp = end > start ? Math.min(100, (fadeInOf(step) / (end - start)) * 100) : 0;
  return (
    <button
      type="button"
      data-step={step.id}
      data-touch-drag-scroll-ignore
      className={classes('song-cue', state)}
      style={{ ...placeOnSong(start, end, length), ...cssVariables({ ramp: `${ramp}%` }) }}
      aria-label={`Cue ${cueListStepLabel(step)}, ${formatTimecodeText(start, frameRate)}`}
    >
      <CueName step={step} />
    </button>
  );
});

/** The cues that have no place on the song yet: they are dragged there, or a press puts them where the song stands. */
export function UnplacedCues(props: SongCuesProps) {
  const app = useApp();
  const { cueList, drag } = props;
  const unplaced = cueList.steps.filter((step) => stepTimecodeStart(step) === undefined);
  if (unplaced.length === 0) return null;
  return (
    <div className="song-unplaced">
      <span>Drag onto the song</span>
      <CueHands {...props} label="Cues beside the song" onPress={(step) => placeCueOnSong(app, cueList.id, step.id)}>
        {unplaced.map((step) => (
          <button
            key={step.id}
            type="button"
            data-step={step.id}
            data-touch-drag-scroll-ignore
            className={classes('song-cue', drag.held?.stepId === step.id && 'held')}
            title="Drag it onto the song, or press to put it where the song stands"
          >
            <CueName step={step} />
          </button>
        ))}
      </CueHands>
    </div>
  );
}

function CueName({ step }: { step: CueListStep }) {
  return (
    <>
      <b>{step.cue.number}</b>
      <span>{step.label || step.cue.name}</span>
    </>
  );
}

interface CueHandsProps extends SongCuesProps {
  label: string;
  onPress(step: CueListStep): void;
  onKey?(event: KeyboardEvent, step: CueListStep): void;
  children: ReactNode;
}

/** What hands do with the cues inside: a press is for the mode that is on, else it chooses the cue; a longer way drags it. */
function CueHands({ label, cueList, drag, onPress, onKey, children }: CueHandsProps) {
  const app = useApp();
  const hasMode = useSlice(app.modes, ({ globalMode }) => globalMode !== 'none');
  const withStep = (event: SyntheticEvent, use: (step: CueListStep, cue: HTMLElement) => void) => {
    const cue = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-step]') : null;
    const step = cue && cueList.steps.find(({ id }) => id === cue.dataset.step);
    if (step) use(step, cue);
  };
  return (
    <div
      role="toolbar"
      aria-label={label}
      className="song-cues"
      onPointerDown={(event: PointerEvent) => {
        if (!hasMode) withStep(event, (step, cue) => drag.begin(event, cue, step));
      }}
      onPointerMove={drag.move}
      onPointerUp={drag.end}
      onPointerCancel={drag.cancel}
      onKeyDown={(event) => withStep(event, (step) => onKey?.(event, step))}
      onClick={(event) =>
        withStep(event, (step) => {
          if (hasMode) pressCueListStep(app, cueList.id, step);
          else if (!drag.takesClick()) onPress(step);
        })
      }
    >
      {children}
    </div>
  );
}
