import { useEffect, useRef } from 'react';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { buskRecording } from '../../commands/audio/busk';
import { cueListTime } from '../../commands/audio/timeline';
import { useElementVisible } from '../../shared/page/element-visible';

/** Whether somebody in this window plays along to the list. */
export function useIsBusking({ id }: CueList): boolean {
  const app = useApp();
  return useSlice(buskRecording(app), ({ buskRecordingCueListId }) => buskRecordingCueListId === id);
}

/**
 * Tells where the clock of a list stands: with every picture while it moves, past React, and only while the element can be
 * seen. Answers whether it moves.
 */
export function useListTime(cueList: CueList, element: HTMLElement | null, show: (seconds: number) => void): boolean {
  const app = useApp();
  const isVisible = useElementVisible(element);
  const latest = useRef({ cueList, show });
  latest.current = { cueList, show };
  const isBusking = useIsBusking(cueList);
  const isMoving = cueList.timecodeRunning === true || isBusking;
  const { id, timecodePausedAt, timecodeStartedAt, timecodeSource, timecodeFrameRate, showCuePlayback } = cueList;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these moves the clock
  useEffect(() => {
    if (!isVisible) return undefined;
    let cancel = () => {};
    const run = () => {
      latest.current.show(cueListTime(app, latest.current.cueList));
      if (isMoving) cancel = app.clock.frame(run);
    };
    run();
    return () => cancel();
  }, [
    ...[app, isVisible, isMoving, id, timecodePausedAt, timecodeStartedAt],
    ...[timecodeSource, timecodeFrameRate, showCuePlayback],
  ]);
  return isMoving;
}
