/*
 * Lays out the screen where controller mappings are searched, learned, added, imported and
 * exported. Mappings come from the show store, go through the search filter, then through
 * grouping, and the groups end up in the list. Both steps name targets through one lookup
 * function, which keeps its identity until a list it depends on is replaced, so unrelated show
 * changes do not rerun them. A single request state opens the target picker for a new mapping or
 * an edit, and clearing it closes the picker.
 */
import { FileDown, FileUp, Plus, Radio } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { buildControllableTargets, findTarget } from '../../../domain/control/catalogue';
import { filterMappings, groupMappings } from '../../../domain/control/mapping-list';
import { arraysEqual } from '../../../domain/core/identity';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { midiLearn, toggleMidiLearn } from '../../commands/control/learn';
import { exportControllerMappings } from '../../commands/control/mappings';
import { EmptyState, Key } from '../../shared';
import { ImportMappingsKey } from './ImportMappingsKey';
import { MappingList } from './MappingList';
import './midi-mapping.css';
import { MidiPorts } from './MidiPorts';
import { OscPorts } from './OscPorts';
import { SearchField } from './SearchField';
import { type PickerRequest, TargetPicker } from './TargetPicker';

/** What moves what: the controllers of the show. */
export default function MappingWorkspace() {
  const app = useApp();
  const mappings = useSlice(app.show, ({ show }) => show.midiMappings);
  const isLearning = useSlice(midiLearn(app), ({ active }) => active);
  const [search, setSearch] = useState('');
  // Undefined means that no picker is mounted. Setting a request mounts a fresh one, which takes
  // its catalogue from the show at that moment.
  const [request, setRequest] = useState<PickerRequest>();
  const describe = useTargetNames();
  // Filtering comes before grouping because the filtered length is also used by itself: with 12
  // mappings and 3 matches, the MIDI header gets 12 and 3, and 0 matches bring up the second empty
  // state.
  const filtered = useMemo(() => filterMappings(mappings, search, describe), [mappings, search, describe]);
  const functions = useMemo(() => groupMappings(filtered, describe), [filtered, describe]);
  return (
    <div className="controller-mappings" data-midi-scope="workspace:midi-mapping" data-midi-ignore="true">
      <div className="toolbar">
        <Key look={isLearning ? 'plain' : 'primary'} icon={Radio} onClick={() => toggleMidiLearn(app)}>
          {isLearning ? 'Cancel Learn' : 'Learn'}
        </Key>
        <Key icon={Plus} onClick={() => setRequest({ kind: 'midi' })}>
          New Midi Mapping
        </Key>
        <Key icon={Plus} onClick={() => setRequest({ kind: 'osc' })}>
          New OSC Mapping
        </Key>
        {mappings.length > 0 && (
          <SearchField
            label="Search mappings"
            placeholder="Target, input, message, channel…"
            clearLabel="Clear mapping search"
            value={search}
            onChange={setSearch}
          />
        )}
        <div className="mapping-files">
          <ImportMappingsKey icon={FileUp} />
          <Key look="quiet" icon={FileDown} title="Export" onClick={() => exportControllerMappings(app)}>
            Export
          </Key>
        </div>
      </div>
      <div className="controller-ports">
        <MidiPorts count={mappings.length} found={search.trim() ? filtered.length : undefined} />
        <OscPorts />
      </div>
      {mappings.length === 0 && (
        <EmptyState
          title="No controller mappings"
          body="Connect MIDI or enable OSC, choose a new mapping, then select a target."
        />
      )}
      {mappings.length > 0 && filtered.length === 0 && (
        <EmptyState
          title="No matching controller mappings"
          body="Try a target name, MIDI input, OSC address, message type, channel, or note/CC number."
        />
      )}
      {filtered.length > 0 && (
        <MappingList
          functions={functions}
          describe={describe}
          onEditTarget={(mapping) => setRequest({ kind: 'edit', mapping })}
        />
      )}
      {request && <TargetPicker request={request} onClose={() => setRequest(undefined)} />}
    </div>
  );
}

/** What the targets are called now. A running show changes often, but seldom a name. */
function useTargetNames() {
  const app = useApp();
  // Holds the array that the selector returned last, so that it can return the very same one while
  // no member has changed.
  const last = useRef<readonly unknown[]>([]);
  const lists = useSlice(app.show, ({ show }) => {
    // The name lookup is rebuilt when one of these ten lists is replaced. Names taken from a list
    // that is missing here would stay stale until one of the others changed.
    const now: unknown[] = [show.midiMappings, show.personalities, show.fixtures, show.groups, show.palettes];
    now.push(show.masters, show.playbackPages, show.executors, show.effects, show.macros);
    if (!arraysEqual(now, last.current)) last.current = now;
    return last.current;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the names come from
  return useMemo(() => {
    // Read directly, without a subscription, since the change of lists has already caused this
    // run.
    const { show } = app.show.getState();
    const catalogue = buildControllableTargets(show, []);
    return (targetId: string) => findTarget(catalogue, targetId);
  }, [app, lists]);
}
