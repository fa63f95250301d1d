import { Redo2, Undo2 } from 'lucide-react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import {
  clearProgrammer,
  locateFixtures,
  redoProgrammer,
  toggleBlind,
  undoProgrammer,
} from '../../commands/programmer/commands';
import { IconKey, Key } from '../../shared';

/** Keys of its panel's header, and of the workspace itself. */
export function EditorActions() {
  const app = useApp();
  const canUndo = useSlice(app.programmer, ({ programmer }) => programmer.undoStack.length > 0);
  const canRedo = useSlice(app.programmer, ({ programmer }) => programmer.redoStack.length > 0);
  const isBlind = useSlice(app.programmer, ({ programmer }) => programmer.blind);
  return (
    <>
      <Key look="quiet" className="spare-action" onClick={() => locateFixtures(app)}>
        Locate
      </Key>
      <IconKey
        className="narrow-spare"
        icon={Undo2}
        look="quiet"
        label="Undo"
        disabled={!canUndo}
        onClick={() => undoProgrammer(app)}
      />
      <IconKey
        className="narrow-spare"
        icon={Redo2}
        look="quiet"
        label="Redo"
        disabled={!canRedo}
        onClick={() => redoProgrammer(app)}
      />
      <Key
        look="quiet"
        latched={isBlind}
        holdsProgrammed={isBlind}
        title={isBlind ? 'Leaving Blind puts what you set on stage' : undefined}
        onClick={() => toggleBlind(app)}
      >
        Blind
      </Key>
      <Key look="quiet" onClick={() => clearProgrammer(app)}>
        Clear
      </Key>
    </>
  );
}
