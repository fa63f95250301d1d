import { AudioLines, ChevronDown, Music, Plus } from 'lucide-react';
import type { CueList } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import { setTimelineView } from '../../../commands/audio/timeline';
import { Icon, MenuKey } from '../../../shared';
import { formatSongTime } from './format';
import { type SongProps, SongTimeline } from './SongTimeline';
import { songPlaces } from './song-places';
import './song.css';

export const isTimelineOpen = ({ audioTimeline }: CueList): boolean =>
  audioTimeline?.asset !== undefined && audioTimeline.settings.expanded === true;

/** The song of a cue list: open, or one line that opens it, or that asks for one. */
export function AudioTimelineToggle(props: SongProps) {
  const app = useApp();
  const { cueList } = props;
  const { asset } = cueList.audioTimeline ?? {};
  if (!asset) {
    return (
      <div className="song-closed">
        <Icon of={Music} />
        <span>The cues of this list can follow a song.</span>
        <MenuKey look="quiet" icon={Plus} label="Add a song" items={songPlaces(app, cueList.id)}>
          Song
        </MenuKey>
      </div>
    );
  }
  // Another song has another length.
  if (isTimelineOpen(cueList)) return <SongTimeline key={`${asset.name} ${asset.duration}`} {...props} />;
  return (
    <button
      type="button"
      className="song-closed"
      title="Open the timeline"
      onClick={() => setTimelineView(app, cueList.id, { expanded: true })}
    >
      <Icon of={AudioLines} />
      <b>{asset.name ?? 'Song'}</b>
      <span>{asset.duration !== undefined && formatSongTime(asset.duration)}</span>
      <Icon of={ChevronDown} small />
    </button>
  );
}
