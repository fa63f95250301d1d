/*
 * Edits the songs of a show cue as a table with one row per song. The rows hold no song state:
 * each reports its change through callbacks, SongTable builds a new songs array from it, and
 * updateShowCue stores that, after which the rows render again from the store. Starting a song by
 * hand and opening its cue list go to their commands directly and leave the array alone.
 */
import { ArrowUp, Clock, ExternalLink, Play, Plus, X } from 'lucide-react';
import { createId } from '../../../domain/core/ids';
import { recalculateSongStarts, songDuration } from '../../../domain/cues/show-cue-timeline';
import type { ShowCue, ShowCueSong } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { openCueList } from '../../commands/playback/cue-lists';
import { runShowCueCommand, updateShowCue } from '../../commands/playback/show-cues';
import { ShowCueTimeField, TextField } from '../../fields';
import { Cell, CheckBox, EmptyState, IconKey, Key, Row, Select, Table } from '../../shared';

/**
 * These stand in the same order as the cells of SongRow, and the spare mark has to be on both the
 * column and its cell.
 */
const columns = [
  { heading: 'Plays', width: 56 },
  { heading: 'Start', width: 106 },
  { heading: 'Song' },
  { heading: 'Cue list', width: '21%' },
  { heading: 'Length', width: 106 },
  { heading: 'Notes', spare: true, width: '15%' },
  { heading: '', width: 168 },
];

/** The running order. Every edit stops the show cue where it stands. */
export function SongTable({ showCue }: { showCue: ShowCue }) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const { id, songs } = showCue;
  // Replaces the whole array, so callers must pass all the songs and not only the one they
  // changed.
  const write = (next: ShowCueSong[]) => updateShowCue(app, id, { songs: next });

  const add = () => {
    // Offers the first cue list that no song uses yet, and the first of all once every list is
    // taken. With no cue lists in the show, the song gets an empty cueListId.
    const used = new Set(songs.map(({ cueListId }) => cueListId));
    const cueList = cueLists.find((list) => !used.has(list.id)) ?? cueLists[0];
    // The latest end of any song, which need not be that of the last row. Songs at 0 lasting 200
    // and at 300 lasting 60 give 360. A song of unknown length counts as 0 long, so the new one
    // then starts together with it if it is the latest.
    const last = songs.reduce(
      (latest, song) => Math.max(latest, song.masterStartTime + (songDuration(song, cueLists) ?? 0)),
      0,
    );
    const song = {
      id: createId('song'),
      cueListId: cueList?.id ?? '',
      masterStartTime: last,
      enabled: true,
      notes: '',
    };
    // Without a cue list to name it after, the song is numbered by its place: after three songs it
    // becomes "Song 4".
    write([...songs, { ...song, name: cueList?.name ?? `Song ${songs.length + 1}` }]);
  };
  const placeOneAfterTheOther = () => {
    // recalculateSongStarts is called for what it does to its argument, and the songs are read
    // back from there. The copy is shallow: placed.songs begins as the very array that showCue
    // holds.
    const placed = { ...showCue };
    recalculateSongStarts(placed, cueLists);
    write(placed.songs);
  };

  return (
    <div className="song-table">
      {songs.length === 0 ? (
        <EmptyState title="No songs" body="Add a song, and choose the cue list that is its light." />
      ) : (
        <Table label="Songs" columns={columns}>
          {songs.map((song, index) => (
            <SongRow
              key={song.id}
              showCue={showCue}
              song={song}
              onChange={(fields) => write(songs.map((other) => (other === song ? { ...song, ...fields } : other)))}
              onRemove={() => write(songs.filter((other) => other !== song))}
              onRaise={index > 0 ? () => write(songs.toSpliced(index, 1).toSpliced(index - 1, 0, song)) : undefined}
            />
          ))}
        </Table>
      )}
      <div className="toolbar">
        <Key icon={Plus} onClick={add}>
          Add Song
        </Key>
        <Key
          icon={Clock}
          disabled={songs.length < 2}
          title="Start each song when the one before it ends"
          onClick={placeOneAfterTheOther}
        >
          Back to Back
        </Key>
      </div>
    </div>
  );
}

interface SongRowProps {
  showCue: ShowCue;
  song: ShowCueSong;
  /**
   * Gets only the changed fields; the table merges them into the song, which it finds by object
   * identity and not by id.
   */
  onChange(fields: Partial<ShowCueSong>): void;
  onRemove(): void;
  /**
   * Undefined for the first row, which has nothing above it and so gets a disabled key. Raising
   * changes only the place in the array: C in A, B, C moves to A, C, B, and each song keeps its
   * start time until it is edited or "Back to Back" is pressed.
   */
  onRaise: (() => void) | undefined;
}

/**
 * The length shown is what songDuration works out, or 0 when that is unknown. Committing 0 stores
 * undefined and not a number, which removes the song's own length.
 */
function SongRow({ showCue, song, onChange, onRemove, onRaise }: SongRowProps) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const { id, name, cueListId, masterStartTime, enabled, notes } = song;
  const { activeSongId, armedSongId, frameRate: rate } = showCue;
  // False for an empty cueListId and also for the id of a list that has since been deleted.
  // Starting by hand and opening the list are both disabled then.
  const hasList = cueLists.some((cueList) => cueList.id === cueListId);
  const options = cueLists.map((cueList) => ({ value: cueList.id, label: `${cueList.number} ${cueList.name}` }));
  // The song's present value has to be among the options for Select to show it. Changing the array
  // in place is fine, as map has just made it for this render.
  if (!hasList) options.unshift({ value: cueListId, label: 'No cue list' });
  // Armed is tested before active, so a song that is both is marked as next.
  return (
    <Row cue={armedSongId === id ? 'next' : activeSongId === id ? 'current' : undefined}>
      <Cell>
        <CheckBox aria-label={`Play ${name}`} checked={enabled} onChange={(isOn) => onChange({ enabled: isOn })} />
      </Cell>
      <Cell>
        <ShowCueTimeField
          label={`Start of ${name}`}
          value={masterStartTime}
          rate={rate}
          onCommit={(seconds) => onChange({ masterStartTime: seconds })}
        />
      </Cell>
      <Cell>
        <TextField required aria-label="Song name" value={name} onCommit={(text) => onChange({ name: text })} />
      </Cell>
      <Cell>
        <Select
          isOneOfMany
          aria-label={`Cue list of ${name}`}
          value={cueListId}
          options={options}
          onChange={(listId) => onChange({ cueListId: listId })}
        />
      </Cell>
      <Cell title="0 takes the length of the music">
        <ShowCueTimeField
          label={`Length of ${name}`}
          value={songDuration(song, cueLists) ?? 0}
          rate={rate}
          onCommit={(seconds) => onChange({ duration: seconds > 0 ? seconds : undefined })}
        />
      </Cell>
      <Cell spare>
        <TextField aria-label={`Notes for ${name}`} value={notes} onCommit={(text) => onChange({ notes: text })} />
      </Cell>
      <Cell className="song-keys">
        <IconKey
          icon={Play}
          look="quiet"
          label={`Start ${name} by hand`}
          disabled={!enabled || !hasList}
          onClick={() => runShowCueCommand(app, showCue.id, 'go-song', id)}
        />
        <IconKey
          icon={ExternalLink}
          look="quiet"
          label={`Open the cue list of ${name}`}
          disabled={!hasList}
          onClick={() => openCueList(app, cueListId)}
        />
        <IconKey icon={ArrowUp} look="quiet" label={`Move ${name} up`} disabled={!onRaise} onClick={onRaise} />
        <IconKey icon={X} look="quiet" label={`Remove ${name}`} onClick={onRemove} />
      </Cell>
    </Row>
  );
}
