import { useEffect, useState } from 'react';
import { cueListStepProgress } from '../../../domain/cues/step-times';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';

const TICK_MS = 200;

/** How far the current cue of a list has come, 0 to 100; nothing when none runs or it takes no time. */
export function useStepProgress(cueList: CueList | undefined): number | undefined {
  const app = useApp();
  const [, tick] = useState(0);
  const progress = cueList && cueListStepProgress(cueList, app.clock.now());
  const isMoving = progress !== undefined && progress < 1;
  useEffect(() => (isMoving ? app.clock.every(TICK_MS, () => tick((count) => count + 1)) : undefined), [app, isMoving]);
  return progress === undefined ? undefined : Math.round(progress * 100);
}
