import { CircleDot, Lock, type LucideIcon, Move, SquarePen, Trash2, X } from 'lucide-react';
import { capitalise } from '../../domain/core/text';
import { recordModeDescriptions } from '../../domain/cues/recording';
import type { RecordMode } from '../../domain/records/cues';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import type { GlobalMode } from '../app/stores/modes';
import {
  cancelGlobalMode,
  confirmGlobalMode,
  markCount,
  toggleDeleteMode,
  toggleGlobalMode,
  toggleModeLatch,
} from '../commands/modes/global-modes';
import { control, Icon, Key } from '../shared';

interface ModeKeyProps {
  mode: Exclude<GlobalMode, 'none'>;
  icon: LucideIcon;
  children: string;
}

function ModeKey({ mode, icon, children }: ModeKeyProps) {
  const app = useApp();
  const active = useSlice(app.modes, ({ globalMode }) => globalMode === mode);
  return (
    <Key
      stacked
      icon={icon}
      className={`mode ${mode}-key`}
      aria-pressed={active}
      {...control(children, 'global:<mode>', { mode })}
      onClick={() => (mode === 'delete' ? toggleDeleteMode(app) : toggleGlobalMode(app, mode))}
    >
      {children}
    </Key>
  );
}

export function ModeKeys() {
  return (
    <div className="modes">
      <ModeKey mode="record" icon={CircleDot}>
        Record
      </ModeKey>
      <RecordModeSelect />
      <ModeKey mode="edit" icon={SquarePen}>
        Edit
      </ModeKey>
      <ModeKey mode="move" icon={Move}>
        Move
      </ModeKey>
      <ModeKey mode="delete" icon={Trash2}>
        Delete
      </ModeKey>
    </div>
  );
}

/** What a recording stores. The whole key is the select. */
function RecordModeSelect() {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.recordMode);
  const label = capitalise(mode);
  const help = recordModeDescriptions[mode];
  return (
    <div className="key stacked record-mode" title={help}>
      <b aria-hidden="true">{label[0]}</b>
      <span aria-hidden="true">{label}</span>
      <select
        aria-label="Record mode"
        title={help}
        value={mode}
        onChange={(event) => app.modes.setState({ recordMode: event.currentTarget.value as RecordMode })}
      >
        {Object.keys(recordModeDescriptions).map((value) => (
          <option key={value} value={value}>
            {capitalise(value)}
          </option>
        ))}
      </select>
    </div>
  );
}

/** The keys of the mode that is on. They come in the free middle of the bar, so nothing moves. */
export function ModeActions() {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const latch = useSlice(app.modes, (state) => state.latch);
  const count = useSlice(app.modes, (state) => (state.globalMode === 'delete' ? markCount(app) : state.moveCount));
  if (mode === 'none') return null;
  const latches = mode === 'delete' || mode === 'move';
  return (
    <div className="mode-actions">
      {latches && (
        <label className="key stacked latch">
          <input
            type="checkbox"
            className="visually-hidden"
            checked={latch}
            {...control('Latch mode', 'global:latch')}
            onChange={() => toggleModeLatch(app)}
          />
          <Icon of={Lock} />
          Latch
        </label>
      )}
      <Key stacked icon={X} {...control('Cancel global mode', 'global:cancel')} onClick={() => cancelGlobalMode(app)}>
        Cancel
      </Key>
      {latches && latch && (
        <Key
          look={mode === 'delete' ? 'danger' : 'primary'}
          {...control('Confirm global mode', 'global:confirm')}
          onClick={() => confirmGlobalMode(app)}
        >
          {`Confirm ${count}`}
        </Key>
      )}
    </div>
  );
}
