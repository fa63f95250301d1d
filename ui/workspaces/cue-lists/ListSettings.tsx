import { SkipBack, Square, Timer } from 'lucide-react';
import { labelFromId } from '../../../domain/core/text';
import { normaliseFrameRate, timecodeFrameRates } from '../../../domain/core/timecode';
import { cueListDirections, cueListModes, releaseBehaviours } from '../../../domain/cues/choices';
import { hasInternalClock } from '../../../domain/cues/clock';
import { timecodeSourceLabels } from '../../../domain/cues/timecode-clocks';
import type { CueList, FaderMode } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { chooseTimecodeClock } from '../../commands/audio/clocks';
import { setCueListTimecode, toggleCueListTimecode, updateCueList } from '../../commands/playback/cue-lists';
import { ItemNumberField, NumberField, PrioritySelect, TextField } from '../../fields';
import { CheckBox, Field, Key, Select } from '../../shared';
import { CueListTimecodeField } from './CueListTimecodeField';

const named = <Value extends string>(values: readonly Value[]) =>
  values.map((value) => ({ value, label: labelFromId(value) }));

const modes = named(cueListModes);
const directions = named(cueListDirections);
const releases = named(releaseBehaviours);
const movesInDark = named<CueList['moveInDark']>(['off', 'disabled', 'early', 'late']);
const moveInDarkHints: Record<CueList['moveInDark'], string> = {
  off: 'Only for cues with Mark',
  disabled: 'Like Off: only for cues with Mark',
  early: 'As soon as a lamp is dark',
  late: 'Once the cue has faded in',
};
const faderModes = named<FaderMode>(['normal', 'fade-to-fader']);

/** Modes that are there to be chosen, and change nothing. */
const playsLikeManual: ReadonlySet<CueList['mode']> = new Set(['timed', 'chase', 'step']);
const MODE_HINT = 'Plays like Manual. For a chase: Follow, Wait and Loop';

/** Each field changes the list at once. */
export function ListSettings({ cueList }: { cueList: CueList }) {
  const app = useApp();
  const change = (fields: Partial<CueList>) =>
    updateCueList(app, cueList.id, fields, `Edit cue list ${cueList.number}`);
  return (
    <div className="list-setting-fields">
      <Field label="Name" className="wide">
        <TextField required value={cueList.name} onCommit={(name) => change({ name })} />
      </Field>
      <Field label="ID">
        <ItemNumberField value={cueList.number} onCommit={(number) => change({ number })} />
      </Field>
      <Field label="Mode" hint={playsLikeManual.has(cueList.mode) ? MODE_HINT : undefined}>
        <Select value={cueList.mode ?? 'manual'} options={modes} onChange={(mode) => change({ mode })} />
      </Field>
      {cueList.mode === 'timecode' && <ClockFields cueList={cueList} change={change} />}
      <Field label="Direction" hint={cueList.direction === 'bounce' ? 'Plays like Forward' : undefined}>
        <Select
          value={cueList.direction ?? 'forward'}
          options={directions}
          onChange={(direction) => change({ direction })}
        />
      </Field>
      <Field label="Priority">
        <PrioritySelect value={cueList.priority ?? 'normal'} onChange={(priority) => change({ priority })} />
      </Field>
      <Field label="Fader">
        <Select value={cueList.faderMode} options={faderModes} onChange={(faderMode) => change({ faderMode })} />
      </Field>
      <Field label="Release">
        <Select
          value={cueList.releaseBehaviour ?? 'timed'}
          options={releases}
          onChange={(releaseBehaviour) => change({ releaseBehaviour })}
        />
      </Field>
      <Field label="Move dark" hint={moveInDarkHints[cueList.moveInDark]}>
        <Select value={cueList.moveInDark} options={movesInDark} onChange={(moveInDark) => change({ moveInDark })} />
      </Field>
      <Field label="Loop count">
        <NumberField value={cueList.loopCount} integer min={0} onCommit={(loopCount) => change({ loopCount })} />
      </Field>
      <div className="checks">
        <CheckBox label="Loop" checked={cueList.loop} onChange={(loop) => change({ loop })} />
        <CheckBox label="Auto reset" checked={cueList.autoReset} onChange={(autoReset) => change({ autoReset })} />
        <CheckBox
          label="Auto release"
          checked={cueList.autoRelease}
          onChange={(autoRelease) => change({ autoRelease })}
        />
      </div>
    </div>
  );
}

interface ClockFieldsProps {
  cueList: CueList;
  change(fields: Partial<CueList>): void;
}

/** What only a list on timecode has. */
function ClockFields({ cueList, change }: ClockFieldsProps) {
  const app = useApp();
  const clocks = useSlice(app.show, ({ show }) => show.timecodeClocks) ?? [];
  const { id, timecodeClockId = '', timecodeFrameRate, timecodeRunning = false } = cueList;
  return (
    <div className="clock">
      <Field label="TC source">
        <Select
          value={timecodeClockId}
          options={[
            { value: '', label: 'Internal' },
            ...clocks.map(({ id: value, name, source }) => ({
              value,
              label: `${name} · ${timecodeSourceLabels[source]}`,
            })),
          ]}
          onChange={(clockId) => chooseTimecodeClock(app, id, clockId)}
        />
      </Field>
      <Field label="FPS">
        <Select
          value={String(normaliseFrameRate(timecodeFrameRate))}
          options={timecodeFrameRates.map((value) => ({ value: String(value), label: String(value) }))}
          onChange={(next) => change({ timecodeFrameRate: normaliseFrameRate(next) })}
        />
      </Field>
      <Field label="Current TC">
        <CueListTimecodeField cueList={cueList} onCommit={(seconds) => setCueListTimecode(app, id, seconds)} />
      </Field>
      <div>
        <Key
          icon={timecodeRunning ? Square : Timer}
          disabled={timecodeClockId !== '' || !hasInternalClock(cueList)}
          data-midi-label="Run TC"
          onClick={() => toggleCueListTimecode(app, id)}
        >
          {timecodeRunning ? 'Stop TC' : 'Run TC'}
        </Key>
        <Key icon={SkipBack} onClick={() => setCueListTimecode(app, id, 0)}>
          Reset TC
        </Key>
      </div>
    </div>
  );
}
