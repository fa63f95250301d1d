/*
 * Draws a show cue as a card: its settings, its state and times, the keys that run it, and a
 * section for each song. Every edit is sent as an update command that names one field, with the
 * ids of the show cue and, for a song, of the song too. Nothing is changed locally; the card shows
 * what the snapshot says.
 */
import { timecodeFrameRates } from '../../domain/core/timecode';
import { timecodeSources } from '../../domain/cues/choices';
import type { RemoteCueList, RemoteShowCue, RemoteSong } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import { field, key, selector, textField } from './parts';

const sources = timecodeSources.map((value) => ({ value, label: value.toUpperCase() }));
/**
 * Options of a select are strings, so the rates are too. The current rate is also turned into a
 * string below, or 25 would not match '25'.
 */
const frameRates = timecodeFrameRates.map(String).map((value) => ({ value, label: value }));

export function showCueCard(showCue: RemoteShowCue, cueLists: readonly RemoteCueList[]): Child {
  const { id: showCueId, name, timecodeSource, running, songs } = showCue;
  // Called with a field name, it returns the commit for that field. The const assertion keeps the
  // type a literal, which a command needs; a frame rate goes out as text.
  const update = (field: string) => (value: string) => ({ type: 'showCue.update', showCueId, field, value }) as const;
  // Waiting comes first, so a cue that is both waiting and running reads 'Waiting for TC'.
  const state = showCue.waiting ? 'Waiting for TC' : running ? 'Running' : 'Stopped';
  const said = [
    ['Current Song: ', showCue.currentSong],
    ['Next Song: ', showCue.nextSong],
    ['Master TC: ', showCue.masterTime],
    ['Local: ', showCue.localTime],
    ['Current Cue: ', showCue.currentCue],
  ];
  // The label depends on the source, the command only on running: 'Run master TC' and 'Listen for
  // TC' both send showCue.run.
  const runLabel = running ? 'Pause master' : timecodeSource === 'internal' ? 'Run master TC' : 'Listen for TC';
  // Recalculate stays disabled while an enabled song has no resolved duration, and 0 counts as
  // none; songs that are not enabled don't hold it back. Songs can be added only once there is a
  // cue list.
  return h(
    'section.card',
    { key: showCueId, 'aria-label': name },
    h(
      'details',
      h('summary', name || '—'),
      h(
        'div.fields',
        field('Name', textField(name, update('name'))),
        field('TC source', selector(sources, timecodeSource, { commit: update('timecodeSource') })),
        field('FPS', selector(frameRates, String(showCue.frameRate), { commit: update('frameRate') })),
        field('Master position', textField(showCue.masterTime, update('position'))),
      ),
    ),
    h('p', `${showCue.playbackMode} · `, h('b', { class: { 'runs-now': running } }, state)),
    h(
      'div.said',
      said.map(([label, text]) => h('p', { key: label }, h('span', label), h('b', text || '—'))),
    ),
    h(
      'div.keys.halves',
      key(runLabel, { type: running ? 'showCue.pause' : 'showCue.run', showCueId }, { class: { starts: true } }),
      key('Stop / Reset', { type: 'showCue.stop', showCueId }),
    ),
    songs.map((song, index) => songPart(showCueId, song, index, songs.length, cueLists)),
    h(
      'div.keys.halves',
      { key: 'songs' },
      key('Add Song', { type: 'showCue.add-song', showCueId }, { disabled: cueLists.length === 0 }),
      key(
        'Recalculate starts',
        { type: 'showCue.recalculate', showCueId },
        {
          ask: 'Recalculate enabled song starts from zero?',
          disabled: songs.some(({ enabled, resolvedDuration }) => enabled && !resolvedDuration),
        },
      ),
      key(
        'Delete Show Cue',
        { type: 'showCue.delete', showCueId },
        { class: { danger: true }, ask: 'Delete Show Cue? All referenced Cue Lists will be kept.' },
      ),
    ),
  );
}

/**
 * The index and count give the number in the heading and the ends of the list: of 3 songs, index 0
 * cannot move up and index 2 cannot move down.
 */
function songPart(
  showCueId: string,
  song: RemoteSong,
  index: number,
  count: number,
  cueLists: readonly RemoteCueList[],
): Child {
  const { id: songId, name, enabled, missing } = song;
  const ids = { showCueId, songId };
  // As in the card above, but with the song's id, which makes it an edit of the song. The Enabled
  // box builds its own command because its value is a boolean.
  const update = (field: string) => (value: string) => ({ type: 'showCue.update', ...ids, field, value }) as const;
  const lists = cueLists.map(({ id, name }) => ({ value: id, label: name }));
  // A select can show only a value that it has an option for. The lost id is put in front under
  // its own label, so the field doesn't seem to point at another list.
  if (missing) lists.unshift({ value: song.cueListId, label: 'Missing Cue List' });
  // This stops Go and Jump alone; the song can still be edited, moved or removed, so a missing
  // list can be replaced here.
  const cannotStart = !enabled || missing;
  return h(
    'section.song',
    { key: songId },
    h(
      'details',
      h('summary', `${index + 1}. ${name || '—'}`),
      h(
        'label.check',
        h('input', {
          type: 'checkbox',
          checked: enabled,
          control: { commit: (_, value) => ({ type: 'showCue.update', ...ids, field: 'enabled', value }) },
        }),
        'Enabled',
      ),
      h(
        'div.fields',
        field('Song', textField(name, update('name'))),
        field('Cue List', selector(lists, song.cueListId, { commit: update('cueListId') })),
        field('Master start', textField(song.startLabel, update('masterStartTime'))),
        field('Duration (s; blank = audio/next song)', textField(String(song.duration ?? ''), update('duration'))),
        field('Notes', textField(song.notes, update('notes')), { class: { wide: true } }),
      ),
      h(
        'div.keys.halves',
        key('Open Cue List on desk', { type: 'showCue.open', ...ids }),
        key(
          'Remove song',
          { type: 'showCue.remove-song', ...ids },
          { class: { danger: true }, ask: 'Remove song entry? Its Cue List will be kept.' },
        ),
        key('Move up', { type: 'showCue.move-song', ...ids, value: -1 }, { disabled: index === 0 }),
        key('Move down', { type: 'showCue.move-song', ...ids, value: 1 }, { disabled: index === count - 1 }),
      ),
    ),
    key('Go Song', { type: 'showCue.go-song', ...ids }, { class: { starts: true }, disabled: cannotStart }),
    key('Jump to Song', { type: 'showCue.jump-song', ...ids }, { disabled: cannotStart }),
    missing && h('p.missing', 'Missing Cue List — skipped'),
  );
}
