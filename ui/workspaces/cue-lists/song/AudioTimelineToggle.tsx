import { AudioLines, ChevronDown, Music, Plus } from 'lucide-react';
import type { CueList } from '../../../../domain/records/cues';
import type { AudioStorageMode } from '../../../../host/bridge/channels';
import type { App } from '../../../app/app';
import { useApp } from '../../../app/context';
import { importSong, setTimelineView } from '../../../commands/audio/timeline';
import { Icon, type MenuItem, MenuKey } from '../../../shared';
import { formatSongTime } from './format';
import { SongTimeline } from './SongTimeline';
import './song.css';

export interface SongProps {
  cueList: CueList;
  /** The cue that is chosen in the table and on the timeline. */
  selectedStepId: string | undefined;
  onSelectStep(stepId: string): void;
}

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

/** Where the file of a new song stays. */
export function songPlaces(app: App, cueListId: string): MenuItem[] {
  const place = (id: AudioStorageMode, label: string): MenuItem => ({
    id,
    label,
    onSelect: () => void importSong(app, cueListId, id),
  });
  return [
    place('referenced', 'Leave the file where it is'),
    place('managed', 'Copy it to this computer’s songs'),
    place('embedded', 'Store it in the show file'),
  ];
}
