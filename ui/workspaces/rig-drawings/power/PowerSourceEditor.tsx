import { Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { powerSourceRoot } from '../../../../domain/power/edit-sources';
import { flattenPowerSourceTree, powerSourceDescendants } from '../../../../domain/power/sources';
import type { PowerSource } from '../../../../domain/records/power';
import { useApp } from '../../../app/context';
import { savePowerSources } from '../../../commands/power/power';
import { Dialog, Key } from '../../../shared';
import { SourceFields } from './SourceFields';

const nothingCollapsed: ReadonlySet<string> = new Set();

interface PowerSourceEditorProps {
  sourceId: string;
  onClose(): void;
}

/** A whole distribution, edited on a copy. Every way out keeps what was changed, in one step to undo. */
export function PowerSourceEditor({ sourceId, onClose }: PowerSourceEditorProps) {
  const app = useApp();
  const [{ others, taken }] = useState(() => {
    const { powerSources } = app.show.getState().show;
    const ids = powerSourceDescendants(powerSourceRoot(sourceId, powerSources), powerSources);
    const [taken, others] = [true, false].map((own) => powerSources.filter(({ id }) => ids.has(id) === own));
    return { others: others ?? [], taken: taken ?? [] };
  });
  const [sources, setSources] = useState(taken);
  // The field that is being edited hands its text over only while the dialog closes, before the next render.
  const latest = useRef(sources);
  const isSaved = useRef(false);
  const change = (next: PowerSource[]) => {
    latest.current = next;
    setSources(next);
  };
  const finish = () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    if (isSaved.current) return;
    isSaved.current = true;
    savePowerSources(app, taken, latest.current);
    onClose();
  };
  useEscapeFirst(finish);

  const remove = (id: string) => {
    const gone = powerSourceDescendants(id, latest.current);
    change(latest.current.filter((source) => !gone.has(source.id)));
    if (latest.current.length === 0) finish();
  };
  return (
    <Dialog
      title="Edit Power Sources"
      subtitle="Modify the parent distribution and each connected child source."
      closeLabel="Close power source editor"
      className="power-dialog"
      closesBeside
      onClose={finish}
      actions={
        <Key look="primary" onClick={finish}>
          Done
        </Key>
      }
    >
      {flattenPowerSourceTree(sources, nothingCollapsed).map(({ source, depth }) => {
        const { id, name, circuitNumber } = source;
        const below = powerSourceDescendants(id, sources);
        return (
          <section key={id} className="power-card" aria-label={name} style={{ marginLeft: 18 * Math.min(depth, 2) }}>
            <header>
              <h3>{name}</h3>
              <p className="caption">
                {depth === 0 ? 'Parent distribution' : 'Child source'}
                {depth > 0 && circuitNumber !== undefined && ` · Circuit ${circuitNumber}`}
              </p>
              <Key look="danger" icon={Trash2} aria-label={`Delete ${name}`} onClick={() => remove(id)}>
                Delete
              </Key>
            </header>
            <SourceFields
              source={source}
              parents={[...others, ...sources.filter((other) => !below.has(other.id))]}
              onChange={(fields) =>
                change(latest.current.map((other) => (other.id === id ? { ...other, ...fields } : other)))
              }
            />
          </section>
        );
      })}
    </Dialog>
  );
}

/** Hears Escape before the fields do: to them it means the old text, here it keeps the new one. */
function useEscapeFirst(onEscape: () => void) {
  const leave = useRef(onEscape);
  leave.current = onEscape;
  useEffect(() => {
    const key = (event: KeyboardEvent) => {
      // Taken by the on-screen keyboard, or meant for the open list of a select.
      if (event.key !== 'Escape' || event.defaultPrevented || event.target instanceof HTMLOptionElement) return;
      event.preventDefault();
      event.stopPropagation();
      leave.current();
    };
    document.addEventListener('keydown', key, { capture: true });
    return () => document.removeEventListener('keydown', key, { capture: true });
  }, []);
}
