/*
 * Shows the current song, the next one, the running time and a word for the state of a show cue.
 * React renders the song names, while an effect writes time and state straight into two elements
 * through refs, once per frame as long as the show cue runs. This way the moving time costs no
 * render.
 */
import { useEffect, useRef } from 'react';
import { TIMECODE_LOSS } from '../../../domain/cues/external-timecode';
import { formatSecondsAsTimecode, orderedShowCueSongs, showCuePosition } from '../../../domain/cues/show-cue-timeline';
import type { ShowCue } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { classes } from '../../shared';

/** What plays, what comes next, and the time of the whole evening. The time moves without React. */
export function MasterClock({ showCue }: { showCue: ShowCue }) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const time = useRef<HTMLElement>(null);
  const state = useRef<HTMLElement>(null);
  const songs = orderedShowCueSongs(showCue, cueLists);
  const { activeSongId } = showCue;
  const current = songs.find(({ id }) => id === activeSongId);
  // Takes the first match, so it relies on the songs being in order of their start. Songs that
  // start together with the current one are passed over. Without a current song, one that starts
  // exactly at the position still counts as next.
  const next = songs.find(({ masterStartTime: start }) =>
    current ? start > current.masterStartTime : start >= showCue.position,
  );

  useEffect(() => {
    // Holds the cancel function of the latest frame asked for, so the cleanup stops the loop even
    // after many frames. Until a frame is asked for it does nothing.
    let cancel = () => {};
    const show = () => {
      const now = app.clock.now();
      if (time.current)
        time.current.textContent = formatSecondsAsTimecode(showCuePosition(showCue, now), showCue.frameRate);
      if (state.current) state.current.textContent = stateOf(showCue, now);
      // A show cue that stands still is written once. When it starts, a new showCue object runs
      // the effect again and the loop begins.
      if (showCue.running) cancel = app.clock.frame(show);
    };
    show();
    return () => cancel();
  }, [app, showCue]);

  return (
    <>
      <div className="show-cue-songs">
        <b className={classes(current && 'current')}>{current ? `Song: ${current.name}` : 'No current song'}</b>
        <span>{next ? `Next: ${next.name}` : 'No next song'}</span>
      </div>
      <div className="show-cue-clock">
        <b ref={time} className="timecode" />
        <span ref={state} />
      </div>
    </>
  );
}

function stateOf(
  { running, playbackMode, timecodeSource, armedSongId, lastReceivedAt, activeSongId }: ShowCue,
  now: number,
) {
  const isInternal = timecodeSource === 'internal';
  // Must come before the plain stopped case: a song that is still active means the show cue is
  // held, not stopped.
  if (!running && activeSongId) return playbackMode === 'manual' ? 'manual' : 'paused';
  if (!running) return isInternal ? 'stopped' : 'press Run to follow';
  if (isInternal) return 'running';
  // Timecode that never came and timecode that has been quiet for longer than TIMECODE_LOSS count
  // the same. A gap of exactly that length still counts as running.
  const isSilent = lastReceivedAt === undefined || now - lastReceivedAt > TIMECODE_LOSS;
  return armedSongId || isSilent ? 'waiting for timecode' : 'running';
}
