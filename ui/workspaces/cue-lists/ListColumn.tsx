import { Plus } from 'lucide-react';
import type { CueList } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { markForDelete } from '../../commands/modes/delete/marks';
import { useModeMarks } from '../../commands/modes/use-marks';
import { createEmptyCueList } from '../../commands/playback/cue-lists';
import { classes, FitText, Key } from '../../shared';
import { selectCueList } from './use-shown-list';

/** Every cue list of the show. */
export function ListColumn({ shown }: { shown: CueList | undefined }) {
  const app = useApp();
  const cueLists = useSlice(app.show, ({ show }) => show.cueLists);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marks = useModeMarks('cue-list');
  const press = ({ id }: CueList) =>
    mode === 'delete' ? markForDelete(app, 'cue-list', [id]) : selectCueList(app, id);
  return (
    <nav className="cue-list-column" aria-label="Cue lists">
      {cueLists.map((cueList) => {
        const { id, number, name, steps, active, paused } = cueList;
        return (
          <button
            key={id}
            type="button"
            aria-pressed={cueList === shown}
            className={classes(
              cueList === shown && 'selected',
              active && 'active',
              mode === 'delete' && 'global-target',
              marks(id).deleteMarked && 'delete-marked',
            )}
            onClick={() => press(cueList)}
          >
            <span className="number">{number}</span>
            <FitText>{name}</FitText>
            <small>
              {`${steps.length} cue(s)`}
              {active && <b>{paused ? 'Paused' : 'Running'}</b>}
            </small>
          </button>
        );
      })}
      {cueLists.length === 0 && (
        <Key icon={Plus} onClick={() => selectCueList(app, createEmptyCueList(app))}>
          New Cue List
        </Key>
      )}
    </nav>
  );
}
