/*
 * Turns the showCue commands of phones into playback actions and edits of show cues and their
 * songs. Apart from showCue.create, the handlers go through onShowCue, which finds the show cue
 * and the song by the ids in the message. Edits end in updateShowCue, with the fields that change
 * or a whole new list of songs. For showCue.update, songChange and showCueChange first check that
 * the value fits the field.
 */
import { createId } from '../../../domain/core/ids';
import { toNumber } from '../../../domain/core/numbers';
import { type Fields, oneOf } from '../../../domain/core/read';
import { timecodeFrameRates } from '../../../domain/core/timecode';
import { timecodeSources } from '../../../domain/cues/choices';
import { parseTimecodeText, recalculateSongStarts, songDuration } from '../../../domain/cues/show-cue-timeline';
import type { ShowCue, ShowCueSong } from '../../../domain/records/cues';
import type { MavrinCommandType } from '../../../domain/remote/commands';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { openCueList } from '../playback/cue-lists';
import {
  createShowCue,
  deleteShowCue,
  runShowCueCommand,
  type ShowCueCommand,
  updateShowCue,
} from '../playback/show-cues';
import { type CommandHandlers, withText } from './handler';

/**
 * The song is undefined when the message names none or one that is not in this show cue, so each
 * change decides what that means for it.
 */
type Change = (app: App, showCue: ShowCue, song: ShowCueSong | undefined, fields: Fields) => void;

/** Only for a show cue that exists. */
const onShowCue = (change: Change) =>
  withText('showCueId', (app, showCueId, fields) => {
    const showCue = byId(app.show.getState().show.showCues).get(showCueId);
    if (showCue)
      change(
        app,
        showCue,
        showCue.songs.find(({ id }) => id === fields.songId),
        fields,
      );
  });

const play = (command: ShowCueCommand) =>
  onShowCue((app, { id }, song) => runShowCueCommand(app, id, command, song?.id));

const cueListsOf = (app: App) => app.show.getState().show.cueLists;

export const showCueCommands: CommandHandlers<Extract<MavrinCommandType, `showCue.${string}`>> = {
  'showCue.run': play('run'),
  'showCue.pause': play('pause'),
  'showCue.stop': play('stop'),
  'showCue.go-song': play('go-song'),
  'showCue.jump-song': play('jump-song'),
  'showCue.open': onShowCue((app, _, song) => song && openCueList(app, song.cueListId)),
  'showCue.create': createShowCue,
  'showCue.delete': onShowCue((app, { id }) => deleteShowCue(app, id)),

  'showCue.add-song': onShowCue((app, { id, songs }) => {
    // A new song begins with the first cue list of the show, so nothing can be added while there
    // is none.
    const [cueList] = cueListsOf(app);
    if (!cueList) return;
    // The new song starts where the last one ends: after a song at 60 that lasts 30 it starts at
    // 90. A last song of unknown duration counts as 0 long, and the first song of all starts at 0.
    const last = songs.at(-1);
    const song: ShowCueSong = {
      id: createId('song'),
      name: cueList.name,
      cueListId: cueList.id,
      masterStartTime: last ? last.masterStartTime + (songDuration(last, cueListsOf(app)) ?? 0) : 0,
      enabled: true,
      notes: '',
    };
    updateShowCue(app, id, { songs: [...songs, song] });
  }),
  'showCue.remove-song': onShowCue((app, { id, songs }, song) => {
    // The song was found in this same list, so comparing by identity takes out exactly that entry.
    if (song) updateShowCue(app, id, { songs: songs.filter((entry) => entry !== song) });
  }),
  'showCue.move-song': onShowCue((app, { id, songs }, song, { value }) => {
    // Only the numbers -1 and 1 pass. A text such as '1' would be joined to the place instead of
    // added.
    if (!song || (value !== -1 && value !== 1)) return;
    const place = songs.indexOf(song);
    // Before the first and after the last song there is no neighbour, so a move over either end
    // does nothing.
    const neighbour = songs[place + value];
    // Each with makes a copy. Moving B down in A, B, C gives A, C, C and then A, C, B. The swap
    // itself leaves the start times in both songs as they are.
    if (neighbour) updateShowCue(app, id, { songs: songs.with(place, neighbour).with(place + value, song) });
  }),
  'showCue.recalculate': onShowCue((app, showCue) => {
    const cueLists = cueListsOf(app);
    // One enabled song of unknown duration stops the whole recalculation. Disabled songs do not.
    if (showCue.songs.some((song) => song.enabled && songDuration(song, cueLists) === undefined)) return;
    // The result is left in the object passed in, so a copy is passed and only its songs are taken
    // over.
    const placed = { ...showCue };
    recalculateSongStarts(placed, cueLists);
    updateShowCue(app, showCue.id, { songs: placed.songs });
  }),

  'showCue.update': onShowCue((app, showCue, song, { field, value }) => {
    const { id, songs, frameRate } = showCue;
    // A song's times are read at the frame rate of its show cue.
    const changes = song ? songChange(app, frameRate, field, value) : showCueChange(frameRate, field, value);
    if (!changes) return;
    if (!song) updateShowCue(app, id, changes);
    else updateShowCue(app, id, { songs: songs.map((entry) => (entry === song ? { ...song, ...changes } : entry)) });
  }),
};

/**
 * Only text is read as a timecode. A number gives undefined and so no change.
 */
const timeIn = (value: unknown, frameRate: number) =>
  typeof value === 'string' ? parseTimecodeText(value, frameRate) : undefined;

/** Nothing for a value that does not fit its field. */
function songChange(app: App, frameRate: number, field: unknown, value: unknown): Partial<ShowCueSong> | undefined {
  if ((field === 'name' || field === 'notes') && typeof value === 'string') return { [field]: value };
  if (field === 'cueListId' && byId(cueListsOf(app)).has(String(value))) return { cueListId: String(value) };
  if (field === 'enabled' && typeof value === 'boolean') return { enabled: value };
  // An empty text removes the song's own duration. The object holding undefined is still a change,
  // while a bare undefined means that nothing fits.
  if (field === 'duration' && value === '') return { duration: undefined };
  // Zero, negative and non-finite durations are refused.
  if (field === 'duration' && Number.isFinite(toNumber(value)) && toNumber(value) > 0) {
    return { duration: toNumber(value) };
  }
  const seconds = field === 'masterStartTime' ? timeIn(value, frameRate) : undefined;
  // Compared with undefined and not just tested, because 0 is a valid start. The position of a
  // show cue below is treated the same way.
  return seconds === undefined ? undefined : { masterStartTime: seconds };
}

function showCueChange(frameRate: number, field: unknown, value: unknown): Partial<ShowCue> | undefined {
  if (field === 'name' && typeof value === 'string') return { name: value };
  const source = field === 'timecodeSource' ? oneOf(timecodeSources, value, undefined) : undefined;
  if (source) return { timecodeSource: source };
  const rate = field === 'frameRate' ? oneOf(timecodeFrameRates, toNumber(value), undefined) : undefined;
  if (rate) return { frameRate: rate };
  const position = field === 'position' ? timeIn(value, frameRate) : undefined;
  return position === undefined ? undefined : { position };
}
