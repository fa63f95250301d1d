import { History, Redo2, Undo2 } from 'lucide-react';
import { useRef } from 'react';
import { useApp } from '../app/context';
import { passOverIdle, redoShow, restoreUndoHistoryEntry, undoShow } from '../app/history';
import { useSlice } from '../app/store';
import { IconKey, Popover } from '../shared';

export function HistoryKeys() {
  const app = useApp();
  const canUndo = useSlice(app.history, ({ undo }) => undo.length > 0);
  const canRedo = useSlice(app.history, ({ redo }) => redo.length > 0);
  const open = useSlice(app.history, (state) => state.listOpen) && canUndo;
  const trigger = useRef<HTMLButtonElement>(null);
  const show = (listOpen: boolean) => {
    if (listOpen) passOverIdle(app, 'undo', 'all');
    app.history.setState(({ undo }) => ({ listOpen: listOpen && undo.length > 0 }));
  };

  return (
    <div className="global-history-controls">
      <IconKey icon={Undo2} label="Undo" disabled={!canUndo} onClick={() => undoShow(app)} />
      <IconKey icon={Redo2} label="Redo" disabled={!canRedo} onClick={() => redoShow(app)} />
      <IconKey
        ref={trigger}
        icon={History}
        label="Undo history"
        disabled={!canUndo}
        aria-haspopup="dialog"
        aria-expanded={open}
        className={open ? 'active' : undefined}
        onClick={() => show(!open)}
      />
      {open && (
        <Popover
          trigger={trigger}
          minWidth={280}
          inLine="left"
          className="history-menu"
          role="dialog"
          aria-label="Undo History"
          onClose={() => show(false)}
        >
          <HistoryList />
        </Popover>
      )}
    </div>
  );
}

function HistoryList() {
  const app = useApp();
  const entries = useSlice(app.history, ({ undo }) => undo);
  return (
    <>
      <h3>Undo History</h3>
      {entries.toReversed().map(({ id, label, at }, place) => (
        <button
          key={id}
          type="button"
          // biome-ignore lint/a11y/noAutofocus: it was opened to choose from it
          autoFocus={place === 0}
          onClick={() => restoreUndoHistoryEntry(app, id)}
        >
          {label}
          <time>{new Date(at).toLocaleTimeString()}</time>
        </button>
      ))}
    </>
  );
}
