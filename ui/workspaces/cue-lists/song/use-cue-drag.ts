/*
 * Turns the pointer events on a cue into a new start time. A press is noted in a ref, becomes a
 * drag once it has moved far enough, and from then on its place is published as state to be drawn.
 * The list is changed once, at the end, so a cancelled drag has nothing to undo. The grip is a ref
 * because the next event must find it up to date, whether or not a render came between.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { snapTimelineTime } from '../../../../domain/audio/snap';
import { snapSettingsOf } from '../../../../domain/audio/snap-settings';
import { roundToThousandth } from '../../../../domain/core/numbers';
import { stepTimecodeStart } from '../../../../domain/cues/clock';
import type { CueList, CueListStep } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { updateAudioTimelineCues } from '../../../commands/playback/cue-steps';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../../shared/page/pointer-capture';
import type { SongView } from './song-view';

/** Pixels: a press that moves less is a press. */
const TREMBLE = 5;
/** Pixels at which a cue jumps to what it snaps to. */
const REACH = 8;

interface Grip {
  stepId: string;
  cue: Element;
  pointerId: number;
  startX: number;
  startY: number;
  /** Seconds from the beginning of the cue to where it is held. */
  offset: number;
  /**
   * Once true it stays true: a cue brought back to where it was picked up has still been dragged.
   */
  moved: boolean;
}

export interface CueDrag {
  /** The cue in the hand, and where it would stand. Without a time it is held beside the song. */
  held: { stepId: string; time?: number } | undefined;
  begin(event: PointerEvent, cue: Element, step: CueListStep): void;
  move(event: PointerEvent): void;
  end(event: PointerEvent): void;
  cancel(): void;
  /** The click after a drag is for nobody. */
  takesClick(): boolean;
}

/** Cues are dragged along the song, and onto it. */
export function useCueDrag(cueList: CueList, view: SongView | undefined): CueDrag {
  const app = useApp();
  const grip = useRef<Grip | undefined>(undefined);
  // Outlives the grip, which is already gone when the click after the release arrives.
  const wasDrag = useRef(false);
  const [held, setHeld] = useState<CueDrag['held']>();
  const cancel = () => {
    grip.current = undefined;
    setHeld(undefined);
  };
  // The effect depends on whether a cue is held, not on where, so the key listener isn't swapped
  // at each move.
  const isHeld = held !== undefined;
  useEffect(() => {
    if (!isHeld) return undefined;
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // Caught in the capture phase and stopped, so that the Escape which drops the cue doesn't
      // also reach handlers further in.
      event.stopPropagation();
      grip.current = undefined;
      setHeld(undefined);
    };
    addEventListener('keydown', leave, { capture: true });
    return () => removeEventListener('keydown', leave, { capture: true });
  }, [isHeld]);

  const timeUnder = (event: PointerEvent, { stepId, offset }: Grip) => {
    if (!view?.contains(event)) return undefined;
    // The dragged cue is left out, or it could snap to its own old place.
    const settings = snapSettingsOf({ ...cueList, steps: cueList.steps.filter(({ id }) => id !== stepId) });
    // The reach in seconds follows the zoom: over 960 pixels, 8 pixels are 1 second when 120 are
    // in sight and 0.25 when 30 are. A larger threshold from the settings wins.
    const threshold = Math.max(settings.threshold ?? 0, view.secondsOf(REACH));
    const time = snapTimelineTime(view.timeAt(event.clientX) - offset, { ...settings, threshold });
    return roundToThousandth(time);
  };

  return {
    held,
    begin(event, cue, step) {
      // Reset before the checks, so that a press which starts no drag doesn't keep the answer of
      // an earlier one.
      wasDrag.current = false;
      if (event.button !== 0 || !view) return;
      const { pointerId, clientX, clientY } = event;
      const start = stepTimecodeStart(step);
      // A cue that starts at 10 and is held at 12 has an offset of 2. It is taken off again while
      // dragging, so the cue doesn't jump to the pointer. An unplaced cue has its beginning under
      // the pointer.
      const offset = start === undefined ? 0 : view.timeAt(clientX) - start;
      grip.current = { stepId: step.id, cue, pointerId, startX: clientX, startY: clientY, offset, moved: false };
      setPointerCaptureSafely(cue, pointerId);
    },
    move(event) {
      const { current } = grip;
      // Also covers moves with nothing held: the left side is then undefined, which equals no
      // pointer id.
      if (current?.pointerId !== event.pointerId) return;
      current.moved ||= Math.hypot(event.clientX - current.startX, event.clientY - current.startY) > TREMBLE;
      if (current.moved) setHeld({ stepId: current.stepId, time: timeUnder(event, current) });
    },
    end(event) {
      const { current } = grip;
      if (current?.pointerId !== event.pointerId) return;
      releasePointerCaptureSafely(current.cue, event.pointerId);
      wasDrag.current = current.moved;
      const timecodeStart = current.moved ? timeUnder(event, current) : undefined;
      cancel();
      const before = cueList.steps.find(({ id }) => id === current.stepId)?.timecodeStart;
      // There is no time after a mere press or a release outside the region. Both leave the cue as
      // it was, as does a release at the time it already has.
      if (timecodeStart === undefined || timecodeStart === before) return;
      updateAudioTimelineCues(app, cueList.id, [{ stepId: current.stepId, fields: { timecodeStart } }]);
    },
    cancel,
    takesClick: () => wasDrag.current,
  };
}
