/*
 * Lays out a cue list's song: a header, a scrolling region with the wave, parts and cues, and the
 * cues that have no place yet. The scrolling element is held in state, not in a ref, so that its
 * mounting runs the effect that builds the SongView. What needs the view therefore appears one
 * render later. One drag object serves both the cues on the song and the unplaced ones.
 */
import { useEffect, useRef, useState } from 'react';
import { normaliseAudioTimeline } from '../../../../domain/audio/timeline';
import { stepTimecodeStart } from '../../../../domain/cues/clock';
import type { CueList } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { cueListTime } from '../../../commands/audio/timeline';
import { SongCues, UnplacedCues } from './SongCues';
import { SongHeader } from './SongHeader';
import { SongParts } from './SongParts';
import { SongStrip } from './SongStrip';
import { SongWave } from './SongWave';
import { SongView } from './song-view';
import { useCueDrag } from './use-cue-drag';

export interface SongProps {
  cueList: CueList;
  /** The cue that is chosen in the table and on the timeline. */
  selectedStepId: string | undefined;
  onSelectStep(stepId: string): void;
}

/** Seconds after the last cue that can still be seen. */
const MARGIN = 5;

/** The song with its bars, sections and markers, and the cues of the list on it. */
export function SongTimeline({ cueList, selectedStepId, onSelectStep }: SongProps) {
  const app = useApp();
  // Lets the effect below read the newest list without depending on it. As a dependency, an edited
  // list would rebuild the view and lose its scroll and zoom.
  const latest = useRef(cueList);
  latest.current = cueList;
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const [view, setView] = useState<SongView>();
  const timeline = normaliseAudioTimeline(cueList.audioTimeline);
  const lastCue = cueList.steps.reduce((latest, step) => Math.max(latest, stepTimecodeStart(step) ?? 0), 0);
  // A song of unknown duration counts as 60 seconds. With a last cue at 80 that gives max(60, 85)
  // = 85.
  const length = Math.max(timeline?.asset?.duration ?? 60, lastCue + MARGIN);
  useEffect(() => {
    if (!region) return undefined;
    const opened = new SongView(region, length);
    const now = cueListTime(app, latest.current);
    // In a song of 600 seconds with 120 in sight, a clock at 300 opens the view at 240, which puts
    // the clock in the middle.
    if (now > opened.span) opened.show(now - opened.span / 2);
    setView(opened);
    return () => opened.close();
  }, [app, region, length]);
  const drag = useCueDrag(cueList, view);
  // Stands after the hooks, which have to run in the same order with and without a timeline.
  if (!timeline) return null;
  const cues = { cueList, drag, selectedStepId, onSelectStep };
  return (
    <section className="song" aria-label="Audio timeline">
      <SongHeader cueList={cueList} timeline={timeline} />
      <div ref={setRegion} className="song-view">
        <div className="song-length">
          {view && (
            <>
              <SongWave cueList={cueList} timeline={timeline} view={view} />
              <SongParts cueList={cueList} timeline={timeline} length={length} />
              <SongCues {...cues} length={length} />
            </>
          )}
        </div>
      </div>
      {view && <SongStrip cueList={cueList} view={view} />}
      <UnplacedCues {...cues} />
    </section>
  );
}
