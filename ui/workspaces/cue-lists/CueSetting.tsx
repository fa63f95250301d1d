import { Move, SquarePen, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { cueListColumns } from '../../../domain/cues/columns';
import type { CueList, CueListStep } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { writeText } from '../../app/storage/page-storage';
import { cueSettingWidth } from '../../app/storage/settings';
import { useSlice } from '../../app/store';
import { markForDelete } from '../../commands/modes/delete/marks';
import { updateCueListStep } from '../../commands/playback/cue-lists';
import { cssVariables, Field, IconKey, Key, Popover, ResizeHandle } from '../../shared';
import { cueSettingArea } from '../../shared/tables/areas';
import { cueColumnControls } from './cells';
import './cue-setting.css';
import { beginMoveOfStep, editCueListStep, stepItemId } from './press-step';

interface CueSettingProps {
  /** Where the cues are, and the settings beside them. */
  area: HTMLElement;
  cueList: CueList;
  step: CueListStep;
  onClose(): void;
}

/** Everything that the columns can show of one cue, whichever of them the table has. */
export function CueSetting({ area, cueList, step, onClose }: CueSettingProps) {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const { id, steps, timecodeFrameRate } = cueList;
  const { number, name } = step.cue;
  const isFree = mode === 'none';
  return (
    <Place area={area} onClose={onClose}>
      <header>
        <div>
          <h3>Cue Setting</h3>
          <p className="caption">{`Cue ${number} · ${step.label || name}`}</p>
        </div>
        <IconKey icon={X} look="quiet" label="Close Cue Setting" onClick={onClose} />
      </header>
      <div className="cue-setting-fields">
        {cueListColumns.map(({ id: column, label }) => {
          const Control = cueColumnControls[column];
          const control = Control && (
            <Control
              key={step.id}
              step={step}
              steps={steps}
              frameRate={timecodeFrameRate}
              onChange={(fields) => updateCueListStep(app, id, step.id, fields)}
            />
          );
          return column === 'flags' ? (
            <fieldset key={column}>
              <legend>{label}</legend>
              {control}
            </fieldset>
          ) : (
            <Field key={column} label={label} className={`setting-${column}`}>
              {control}
            </Field>
          );
        })}
      </div>
      <footer>
        <Key
          look="danger"
          disabled={!isFree}
          onClick={() => markForDelete(app, 'cue-list-step', [stepItemId(id, step.id)])}
        >
          Delete Cue
        </Key>
        <Key icon={Move} disabled={!isFree || steps.length < 2} onClick={() => beginMoveOfStep(app, id, step)}>
          Move Cue
        </Key>
        <Key icon={SquarePen} title={`Edit cue ${number}`} onClick={() => editCueListStep(app, id, step.id)}>
          Edit
        </Key>
      </footer>
    </Place>
  );
}

/** In less height no two rows of its fields would be in sight. */
const LEAST_HEIGHT = 320;

/** Beside the cues; where these have little height, it floats beside their panel. */
function Place({ area, onClose, children }: Pick<CueSettingProps, 'area' | 'onClose'> & { children: ReactNode }) {
  const sidebar = useRef<HTMLElement>(null);
  const panel = useRef(area.closest<HTMLElement>('.panel, .cue-lists-workspace'));
  const edge = useWidth(sidebar);
  const [height, setHeight] = useState(area.clientHeight);
  useEffect(() => {
    const observer = new ResizeObserver(() => setHeight(area.clientHeight));
    observer.observe(area);
    return () => observer.disconnect();
  }, [area]);
  if (height < LEAST_HEIGHT) {
    return (
      <Popover
        trigger={panel}
        beside={panel}
        minWidth={cueSettingArea.initial}
        className="menu cue-setting floating"
        role="dialog"
        aria-label="Cue Setting"
        // Its keys open dialogs, which lie above it.
        style={{ zIndex: 49 }}
        onClose={onClose}
      >
        {children}
      </Popover>
    );
  }
  return (
    <aside
      ref={sidebar}
      aria-label="Cue Setting"
      className="cue-setting"
      style={cssVariables({ width: `${edge.width}px` })}
    >
      <ResizeHandle
        className="cue-setting-edge"
        label="Resize Cue Setting sidebar"
        edge="left"
        min={cueSettingArea.min}
        max={cueSettingArea.max}
        {...edge}
      />
      {children}
    </aside>
  );
}

const KEY_STEP = 16;
/** What the cues keep beside it. */
const LEAST_BESIDE = 200;

/** The width follows the hand, and is kept when that lets go. */
function useWidth(panel: React.RefObject<HTMLElement | null>) {
  const { storage } = useApp();
  const [width, setWidth] = useState(() => cueSettingWidth.read(storage));
  const { min, max } = cueSettingArea;
  const keep = (next: number) => writeText(storage, cueSettingWidth.key, cueSettingWidth.write(next));
  const key = (event: KeyboardEvent) => {
    const wanted = { ArrowLeft: width - KEY_STEP, ArrowRight: width + KEY_STEP, Home: min, End: max }[event.key];
    if (wanted === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    const next = Math.min(max, Math.max(min, wanted));
    setWidth(next);
    keep(next);
  };
  return {
    width,
    onResize(wanted: number) {
      const room = (panel.current?.parentElement?.clientWidth || 1000) - LEAST_BESIDE;
      const least = Math.min(min, Math.max(180, room));
      setWidth(Math.min(Math.max(least, Math.min(max, room)), Math.max(least, wanted)));
    },
    onPointerUpCapture: () => keep(width),
    onKeyDownCapture: key,
  };
}
