/*
 * Draws the songs of a show cue as buttons along a line, with a marker for the present position.
 * Starts, ends and the marker are all shares of the same total length, so they stay in step. Songs
 * are laid out by React, while an effect moves the marker through a CSS variable, frame by frame
 * when the show cue runs.
 */
import { useEffect, useRef } from 'react';
import { orderedShowCueSongs, showCuePosition, songDuration } from '../../../domain/cues/show-cue-timeline';
import type { ShowCue } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { runShowCueCommand } from '../../commands/playback/show-cues';
import { classes, cssVariables } from '../../shared';

/** A song of unknown length that comes last is drawn this long. */
const LAST_SONG_SECONDS = 180;

/** The evening as a line. A press on a song prepares it. */
export function SongTimeline({ showCue }: { showCue: ShowCue }) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const now = useRef<HTMLElement>(null);
  const ordered = orderedShowCueSongs(showCue, cueLists);
  const songs = ordered.map((song, index) => {
    const next = ordered[index + 1]?.masterStartTime;
    const length = songDuration(song, cueLists);
    // A song of unknown length reaches to the start of the next one.
    const end =
      length === undefined ? (next ?? song.masterStartTime + LAST_SONG_SECONDS) : song.masterStartTime + length;
    // No song is drawn over the one after it: a song at 0 lasting 300, with the next at 240, ends
    // at 240. The last song keeps its full length.
    return { ...song, end: Math.min(end, next ?? end) };
  });
  // At least 1, because it is a divisor below: with no songs, or with one of no length at 0, the
  // shares would otherwise not be numbers.
  const whole = Math.max(1, ...songs.map(({ end }) => end));

  useEffect(() => {
    let cancel = () => {};
    const show = () => {
      // Past the end of the last song the marker stays at 100% and does not leave the line.
      const part = Math.min(1, showCuePosition(showCue, app.clock.now()) / whole);
      now.current?.style.setProperty('--now', `${part * 100}%`);
      if (showCue.running) cancel = app.clock.frame(show);
    };
    show();
    return () => cancel();
  }, [app, showCue, whole]);

  // Has to come after the hooks. The effect runs even when nothing is drawn, which is why it
  // reaches the marker with `?.`.
  if (songs.length === 0) return null;
  const percent = (seconds: number) => `${(seconds / whole) * 100}%`;
  return (
    <div className="song-line">
      {songs.map(({ id, name, masterStartTime, end }) => (
        <button
          key={id}
          type="button"
          title={`Prepare ${name}`}
          aria-label={`Prepare ${name}`}
          className={classes(id === showCue.activeSongId && 'active')}
          style={cssVariables({ from: percent(masterStartTime), length: percent(end - masterStartTime) })}
          onClick={() => runShowCueCommand(app, showCue.id, 'jump-song', id)}
        >
          <span>{name}</span>
        </button>
      ))}
      <i ref={now} />
    </div>
  );
}
