import { AudioLines, Flag, Magnet, Plus, RefreshCw, Trash2, X } from 'lucide-react';
import { beginBarAt } from '../../../../domain/audio/bars';
import { withFields } from '../../../../domain/core/identity';
import { createId } from '../../../../domain/core/ids';
import { roundToThousandth } from '../../../../domain/core/numbers';
import { newName } from '../../../../domain/core/text';
import type { AudioAnalysis, AudioTimeline } from '../../../../domain/records/audio';
import type { CueList } from '../../../../domain/records/cues';
import { useApp } from '../../../app/context';
import {
  cueListTime,
  editTimeline,
  findBeatsAgain,
  removeSong,
  setTimelineView,
  snapAllCues,
} from '../../../commands/audio/timeline';
import { NumberField, OptionalNumberField, TextField, TimecodeField } from '../../../fields';
import { CheckBox, Field, IconKey, Key, MenuKey, Select } from '../../../shared';
import { songPlaces } from './song-places';

const grids = [
  { value: '4', label: 'Whole beats' },
  { value: '8', label: 'Half beats' },
  { value: '16', label: 'Quarter beats' },
];

interface SongSettingsProps {
  cueList: CueList;
  timeline: AudioTimeline;
  onClose(): void;
}

/** The song itself, its beats, and the sections and markers that an operator gives it. */
export function SongSettings({ cueList, timeline, onClose }: SongSettingsProps) {
  const app = useApp();
  const { id, timecodeFrameRate } = cueList;
  const { settings, analysis, timecodeOffset = 0 } = timeline;
  const edit = (change: (timeline: AudioTimeline) => AudioTimeline) => editTimeline(app, id, change);
  const analyse = (change: (analysis: AudioAnalysis) => AudioAnalysis) =>
    edit((latest) => ({ ...latest, analysis: change(latest.analysis) }));
  return (
    <>
      <header>
        <h3>Timeline</h3>
        <IconKey icon={X} look="quiet" label="Close timeline settings" onClick={onClose} />
      </header>
      <div className="list-setting-fields">
        <Field label="Tempo in BPM">
          <OptionalNumberField
            value={analysis.bpm}
            min={20}
            max={400}
            step={0.1}
            // A tempo that was typed makes an even grid; what was found isn't even.
            onCommit={(bpm) => analyse((latest) => ({ ...latest, bpm, beats: [] }))}
          />
        </Field>
        <Field label="Beats per bar">
          <NumberField
            value={analysis.beatsPerBar}
            min={1}
            max={16}
            integer
            onCommit={(count) => analyse((latest) => beginBarAt(latest, latest.beatOffset ?? 0, count))}
          />
        </Field>
        <div className="song-keys">
          <Key icon={AudioLines} onClick={() => void findBeatsAgain(app, id)}>
            Find Beats
          </Key>
          <Key
            title="The first bar begins where the song stands"
            onClick={() => analyse((latest) => beginBarAt(latest, cueListTime(app, cueList)))}
          >
            Bar Starts Here
          </Key>
          <Key icon={Magnet} title="Take all cues to the nearest place" onClick={() => snapAllCues(app, id)}>
            Snap Cues
          </Key>
        </div>
        <Field label="Beats snap to">
          <Select
            value={String(settings.quantiseDivision)}
            options={grids}
            onChange={(value) => setTimelineView(app, id, { quantiseDivision: Number(value) })}
          />
        </Field>
        <Field label="Starts at timecode">
          <TimecodeField
            value={timecodeOffset}
            frameRate={timecodeFrameRate}
            onCommit={(time) => time !== timecodeOffset && edit((latest) => ({ ...latest, timecodeOffset: time }))}
          />
        </Field>
        <div className="checks">
          <CheckBox
            label="Plays with the clock"
            checked={settings.runWithTimecode === true}
            onChange={(runWithTimecode) => setTimelineView(app, id, { runWithTimecode })}
          />
          <CheckBox
            label="Mute"
            checked={settings.muted === true}
            onChange={(muted) => setTimelineView(app, id, { muted })}
          />
        </div>
        <SongPlaces cueList={cueList} timeline={timeline} edit={edit} />
      </div>
      <footer className="song-keys">
        <MenuKey icon={RefreshCw} label="Take another song" items={songPlaces(app, id)}>
          Replace Song
        </MenuKey>
        <Key
          look="danger"
          icon={Trash2}
          onClick={() => {
            onClose();
            removeSong(app, id);
          }}
        >
          Remove Song
        </Key>
      </footer>
    </>
  );
}

interface SongPlacesProps extends Omit<SongSettingsProps, 'onClose'> {
  edit(change: (timeline: AudioTimeline) => AudioTimeline): void;
}

interface Place {
  id: string;
  name: string;
  time: number;
}

/** Sections and markers, each with its name and its time. */
function SongPlaces({ cueList, timeline, edit }: SongPlacesProps) {
  const app = useApp();
  const now = () => roundToThousandth(cueListTime(app, cueList));
  const { sections } = timeline.analysis;
  const changeSections = (change: (sections: AudioAnalysis['sections']) => AudioAnalysis['sections']) =>
    edit((latest) => ({ ...latest, analysis: { ...latest.analysis, sections: change(latest.analysis.sections) } }));
  const rows = { frameRate: cueList.timecodeFrameRate };
  return (
    <>
      <PlaceRows
        {...rows}
        kind="Section"
        places={sections.map(({ id, name, start }) => ({ id, name, time: start }))}
        onAdd={() =>
          changeSections((all) => [...all, { id: createId('section'), name: newName('Section', all), start: now() }])
        }
        onChange={({ id, name, time: start }) =>
          changeSections((all) =>
            all.map((section) => (section.id === id ? withFields(section, { name, start }) : section)),
          )
        }
        onDelete={(id) => changeSections((all) => all.filter((section) => section.id !== id))}
      />
      <PlaceRows
        {...rows}
        kind="Marker"
        places={timeline.markers}
        onAdd={() =>
          edit((latest) => {
            const marker = { id: createId('marker'), name: `Marker ${latest.markers.length + 1}`, time: now() };
            return { ...latest, markers: [...latest.markers, marker] };
          })
        }
        onChange={(place) =>
          edit((latest) => ({
            ...latest,
            markers: latest.markers.map((marker) => (marker.id === place.id ? { ...marker, ...place } : marker)),
          }))
        }
        onDelete={(id) =>
          edit((latest) => ({ ...latest, markers: latest.markers.filter((marker) => marker.id !== id) }))
        }
      />
    </>
  );
}

interface PlaceRowsProps {
  kind: 'Section' | 'Marker';
  places: readonly Place[];
  frameRate: number;
  onAdd(): void;
  onChange(place: Place): void;
  onDelete(id: string): void;
}

function PlaceRows({ kind, places, frameRate, onAdd, onChange, onDelete }: PlaceRowsProps) {
  return (
    <section className="song-places">
      <header>
        <h4>{`${kind}s`}</h4>
        <Key
          icon={kind === 'Marker' ? Flag : Plus}
          title={`New ${kind.toLowerCase()} where the song stands`}
          onClick={onAdd}
        >
          {`${kind} Here`}
        </Key>
      </header>
      {places
        .toSorted((a, b) => a.time - b.time)
        .map((place) => (
          <div key={place.id}>
            <TextField
              className="input"
              aria-label={`${kind} name`}
              value={place.name}
              onCommit={(name) => onChange({ ...place, name })}
            />
            <TimecodeField
              aria-label={`Time of ${place.name}`}
              value={place.time}
              frameRate={frameRate}
              onCommit={(time) => time !== place.time && onChange({ ...place, time })}
            />
            <IconKey icon={X} look="quiet" label={`Delete ${place.name}`} onClick={() => onDelete(place.id)} />
          </div>
        ))}
    </section>
  );
}
