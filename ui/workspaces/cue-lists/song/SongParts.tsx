import { closedSections } from '../../../../domain/audio/bars';
import type { AudioTimeline } from '../../../../domain/records/audio';
import type { CueList } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { seekCueListTimecode } from '../../../commands/audio/timeline';
import { placeOnSong } from './song-view';

interface SongPartsProps {
  cueList: CueList;
  timeline: AudioTimeline;
  /** Seconds of the whole timeline. */
  length: number;
}

/** Sections and markers. A press on one goes there. */
export function SongParts({ cueList, timeline, length }: SongPartsProps) {
  const app = useApp();
  const { analysis, markers, asset } = timeline;
  const seek = (time: number) => seekCueListTimecode(app, cueList.id, time, cueList.timecodeRunning === true);
  return (
    <>
      {closedSections(analysis.sections, asset?.duration ?? length).map(({ id, name, start, end }) => (
        <button
          key={id}
          type="button"
          className="song-section"
          style={placeOnSong(start, end, length)}
          onClick={() => seek(start)}
        >
          <span>{name || 'Section'}</span>
        </button>
      ))}
      {markers.map(({ id, name, time }) => (
        <button
          key={id}
          type="button"
          className="song-marker"
          style={placeOnSong(time, time, length)}
          onClick={() => seek(time)}
        >
          <span>{name || 'Marker'}</span>
        </button>
      ))}
    </>
  );
}
