/*
 * Ties a playback's fader and its percentage to the live levels in the playback store. A drag runs
 * through beginFaderDrag, then applyPlaybackFaderLevel for each level, then endFaderDrag, and a
 * ref remembers whether this very fader is being held. If the component goes away in the middle of
 * a drag, its cleanup ends the drag in place of the commit.
 */
import { useEffect, useMemo, useRef } from 'react';
import { readLevel } from '../../../domain/playback/master-levels';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { applyPlaybackFaderLevel, beginFaderDrag, endFaderDrag } from '../../commands/playback/faders';
import { currentLevel } from '../../commands/playback/levels';
import { PlaybackFader } from '../../shared';

/** The fader at its live level. Nothing else of the strip is drawn again while it moves. */
export function LiveFader({ playback, onTap }: { playback: Playback; onTap?: () => void }) {
  const app = useApp();
  const { id, handleNumber, label } = playback;
  const value = useSlice(app.playback, () => Math.round(currentLevel(app, playback, 'fader')));
  /** The same playback can have a fader elsewhere on the screen. */
  const isHeld = useRef(false);
  // Depends on app alone, so the handlers keep their identity while the level changes; the
  // playback id comes in as an argument.
  const commands = useMemo(
    () => ({
      onStart(playbackId: string) {
        isHeld.current = true;
        beginFaderDrag(app, playbackId);
      },
      onLevel: (playbackId: string, level: number) => applyPlaybackFaderLevel(app, playbackId, level),
      onCommit(playbackId: string, level: number) {
        isHeld.current = false;
        endFaderDrag(app, playbackId, level);
      },
    }),
    [app],
  );
  // Another page may come while the fader is in the hand.
  useEffect(
    () => () => {
      // Runs on unmount and when id changes. Without this check, a fader nobody touched would end
      // a drag begun at another fader of the same playback.
      if (!isHeld.current) return;
      // Read afresh from the store, since the playback of the closure may be out of date. If the
      // playback is gone from the show, there is nothing left to end.
      const { playbacks } = app.show.getState().show;
      const left = byId(playbacks).get(id);
      if (left) endFaderDrag(app, id, currentLevel(app, left, 'fader'));
    },
    [app, id],
  );
  const fader = { handleNumber, label, value, onTap, ...commands };
  return <PlaybackFader playbackId={id} {...fader} />;
}

export function LiveLevel({ playback }: { playback: Playback }) {
  const app = useApp();
  const masters = useSlice(app.show, ({ show }) => show.masters);
  // Rounded inside the selector, so 49.6 and 50.4 both select 50.
  const level = useSlice(app.playback, ({ levels }) => Math.round(readLevel({ masters }, playback, levels)));
  return <>{`${level}%`}</>;
}
