/*
 * Lays out the page for show cues: transport and clock, timeline, settings and song table, all for
 * one show cue. The workspace decides which one that is and hands the same object down to each
 * part. The parts keep no copy of it; they send changes through the show cue commands, and the new
 * state comes back by way of the show store.
 */
import { ListMusic, Pause, Play, Plus, Square, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { normaliseFrameRate, timecodeFrameRates } from '../../../domain/core/timecode';
import type { ShowCue, TimecodeSource } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { createShowCue, deleteShowCue, runShowCueCommand, updateShowCue } from '../../commands/playback/show-cues';
import { TextField } from '../../fields';
import { EmptyState, Field, IconKey, Key, Select } from '../../shared';
import { MasterClock } from './MasterClock';
import { SongTable } from './SongTable';
import { SongTimeline } from './SongTimeline';
import './show-cues.css';

const sources: { value: TimecodeSource; label: string }[] = [
  { value: 'internal', label: 'Internal clock' },
  { value: 'ltc', label: 'LTC' },
  { value: 'mtc', label: 'MIDI Time Code' },
  { value: 'artnet', label: 'Art-Net TimeCode' },
];

/** A whole evening on one clock: which song plays when, and which cue list is its light. */
export default function ShowCuesWorkspace() {
  const app = useApp();
  // A show may have no showCues field at all; it is then treated like an empty list.
  const showCues = useSlice(app.show, ({ show }) => show.showCues) ?? [];
  // Only the id is kept, never the object, so the page shows the latest state of the show cue
  // after each edit.
  const [chosenId, choose] = useState<string>();
  // A paused show cue has stopped running but still has its active song, so it counts as playing
  // too.
  const playing = showCues.find(({ running, activeSongId }) => running || activeSongId);
  // The user's choice goes first, then what plays, then the first in the list. When the chosen one
  // is deleted, its id no longer matches and the page falls through to the next of these without
  // any reset.
  const showCue = showCues.find(({ id }) => id === chosenId) ?? playing ?? showCues[0];
  // createShowCue returns the new id, which is chosen at once. Otherwise the page would stay on
  // the show cue that was open before.
  const create = () => choose(createShowCue(app));
  // Deleting the last show cue leads back here. The hooks all stand above this return, as React
  // needs the same hooks in each render.
  if (!showCue) {
    return (
      <div className="show-cues">
        <EmptyState
          icon={ListMusic}
          title="No show cues"
          body="Create a show cue, then give it the songs of the evening. Each song plays a cue list."
        >
          <Key icon={Plus} onClick={create}>
            New Show Cue
          </Key>
        </EmptyState>
      </div>
    );
  }
  return (
    <div className="show-cues">
      <Transport showCue={showCue} />
      <SongTimeline showCue={showCue} />
      <div className="show-cue-fields">
        {showCues.length > 1 && (
          <Field label="Show cue">
            <Select
              value={showCue.id}
              options={showCues.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={choose}
            />
          </Field>
        )}
        <Settings key={showCue.id} showCue={showCue} />
        <Key icon={Plus} title="New show cue" onClick={create}>
          New
        </Key>
        <IconKey
          icon={Trash2}
          look="quiet"
          label={`Delete ${showCue.name}`}
          onClick={() => deleteShowCue(app, showCue.id)}
        />
      </div>
      <SongTable showCue={showCue} />
    </div>
  );
}

/**
 * Run needs at least one song and a show cue that is not running yet. Stop stays usable after a
 * pause, because it is disabled only when nothing runs, no song is active and the position is 0.
 * Paused with the position at 12, for example, Stop is still enabled.
 */
function Transport({ showCue }: { showCue: ShowCue }) {
  const app = useApp();
  const { id, songs, running, activeSongId } = showCue;
  const run = (command: 'run' | 'pause' | 'stop') => runShowCueCommand(app, id, command);
  return (
    <div className="show-cue-transport">
      <Key look="go" icon={Play} className="run" disabled={running || songs.length === 0} onClick={() => run('run')}>
        Run
      </Key>
      <MasterClock showCue={showCue} />
      <Key icon={Pause} disabled={!running} onClick={() => run('pause')}>
        Pause
      </Key>
      <Key icon={Square} disabled={!running && !activeSongId && showCue.position === 0} onClick={() => run('stop')}>
        Stop
      </Key>
    </div>
  );
}

/**
 * The caller passes the show cue's id as key, so choosing another one mounts new fields, and
 * nothing half typed for one show cue can be carried over to the next.
 */
function Settings({ showCue: { id, name, timecodeSource, frameRate } }: { showCue: ShowCue }) {
  const app = useApp();
  // Passes on just the fields that changed. The frame rate goes through Select as a string, so it
  // is turned back by normaliseFrameRate before it gets here.
  const change = (fields: Partial<ShowCue>) => updateShowCue(app, id, fields);
  return (
    <>
      <Field label="Name" className="name">
        <TextField required value={name} onCommit={(text) => change({ name: text })} />
      </Field>
      <Field label="Timecode source">
        <Select value={timecodeSource} options={sources} onChange={(source) => change({ timecodeSource: source })} />
      </Field>
      <Field label="FPS" className="rate">
        <Select
          value={String(frameRate)}
          options={timecodeFrameRates.map((rate) => ({ value: String(rate), label: String(rate) }))}
          onChange={(next) => change({ frameRate: normaliseFrameRate(next) })}
        />
      </Field>
    </>
  );
}
