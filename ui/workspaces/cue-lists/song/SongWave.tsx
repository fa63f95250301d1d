/*
 * Draws the part of the song in sight and seeks when the song is pressed. Scrolling, zooming and
 * the moving clock go past React: they change the view or a ref and ask for a picture, which the
 * next frame draws with the closure of the latest render. A new wave, canvas or beat grid comes
 * through a render and asks in the same way.
 */
import { useEffect, useRef, useState } from 'react';
import type { AudioTimeline } from '../../../../domain/records/audio';
import type { CueList } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { drawSong, songKey, songWaves } from '../../../commands/audio/song-picture';
import { cueListTime, seekCueListTimecode } from '../../../commands/audio/timeline';
import { useListTime } from '../use-list-time';
import { drawWave } from './draw-wave';
import type { SongView } from './song-view';

interface SongWaveProps {
  cueList: CueList;
  timeline: AudioTimeline;
  view: SongView;
}

/**
 * Keyed by the text that the store holds in place of a wave; a wave that can be drawn is a
 * Uint8Array.
 */
const words: Record<string, string> = {
  reading: 'Drawing the wave',
  'too long': 'Too long to draw; it plays all the same',
  unreadable: 'This song can’t be drawn; the cues still run',
};

/** The wave with its bars, and where the song stands. A press goes there. */
export function SongWave({ cueList, timeline, view }: SongWaveProps) {
  const app = useApp();
  const { asset = {}, analysis } = timeline;
  const wave = useSlice(songWaves(app), (waves) => waves[songKey(asset)]);
  const [canvas, setCanvas] = useState<HTMLCanvasElement | null>(null);
  const now = useRef<HTMLElement>(null);
  // The time shown last, and whether a picture has been asked for but not drawn. It is a ref
  // because neither should cause a render.
  const last = useRef({ time: cueListTime(app, cueList), isOwed: false });
  const { path, name, dataUrl } = asset;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these make it another song
  useEffect(() => drawSong(app, asset), [app, path, name, dataUrl]);

  // Replaced at each render, so that a frame asked for earlier still draws the newest wave and
  // view.
  const draw = useRef(() => {});
  draw.current = () => {
    // Cleared before the canvas is checked; otherwise a frame without a canvas would block each
    // later request.
    last.current.isOwed = false;
    if (!canvas) return;
    const peaks = wave instanceof Uint8Array ? wave : undefined;
    drawWave({ canvas, peaks, analysis, from: view.from, span: view.span, now: last.current.time });
  };
  // However often the song is scrolled within a picture, it is drawn once.
  const ask = useRef(() => {
    if (last.current.isOwed) return;
    last.current.isOwed = true;
    app.clock.frame(() => draw.current());
  });
  // onChange hands back its own unsubscribe, which serves as the cleanup.
  useEffect(() => view.onChange(ask.current), [view]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is drawn
  useEffect(
    () => ask.current(),
    [canvas, wave, analysis.beats, analysis.bpm, analysis.beatOffset, analysis.beatsPerBar],
  );

  useListTime(cueList, canvas, (time) => {
    const { time: before } = last.current;
    last.current.time = time;
    now.current?.style.setProperty('--now', `${(time / view.length) * 100}%`);
    // The song turns its page, unless somebody looks elsewhere.
    const end = view.from + view.span;
    // Only a step of less than a second over the right edge turns the page; a longer one is a
    // jump. With 100 to 220 in sight, going from 219.9 to 220.1 shows the song from 214.1. The
    // view tells its listeners, so the picture is asked for in this case too.
    if (before <= end && time > end && time - before < 1) view.show(time - view.span * 0.05);
    else if (time !== before) ask.current();
  });

  return (
    <>
      <canvas ref={setCanvas} className="song-wave" />
      {typeof wave === 'string' && (
        <p className="song-word">
          <span>{words[wave]}</span>
        </p>
      )}
      <button
        type="button"
        className="song-seek"
        aria-label="Go to a place in the song"
        tabIndex={-1}
        onClick={({ clientX }) =>
          seekCueListTimecode(app, cueList.id, view.timeAt(clientX), cueList.timecodeRunning === true)
        }
      />
      <i ref={now} className="song-now" />
    </>
  );
}
