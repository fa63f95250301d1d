/*
 * Lets the user choose controllable targets in a dialog, either by walking through columns of path
 * parts or by searching. Both views draw on one catalogue and share the same pair of functions for
 * asking and changing what is chosen, so a choice survives the switch between them. Confirming
 * closes the dialog and passes the choice to the command that fits the request. A MIDI request can
 * collect several targets; the other kinds hold one at most.
 */
import { Check, ChevronRight } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { buildControllableTargets, type CatalogueTarget, findTarget } from '../../../domain/control/catalogue';
import { findTargets, type PathRow, pathColumns } from '../../../domain/control/picker';
import type { MidiMapping } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { startMidiLearn } from '../../commands/control/learn';
import { changeMappingTarget, createOscMapping } from '../../commands/control/mappings';
import { classes, Dialog, Icon, Key } from '../../shared';
import { SearchField } from './SearchField';
import './target-picker.css';

/** What the chosen targets are for. */
export type PickerRequest = { kind: 'midi' } | { kind: 'osc' } | { kind: 'edit'; mapping: MidiMapping };

/**
 * Keyed by the kind of request, so a new kind needs an entry here. The empty text is the subtitle
 * for as long as no path is open.
 */
const texts = {
  midi: {
    title: 'New MIDI Mapping',
    submit: 'Learn MIDI Control',
    empty: 'Choose a target, then send a MIDI message to learn it.',
  },
  osc: { title: 'New OSC Mapping', submit: 'Create OSC Mapping', empty: 'Choose target' },
  edit: {
    title: 'Select MIDI Target',
    submit: 'Use Target',
    empty: 'Choose a target, then send a MIDI message to learn it.',
  },
};

/**
 * Learning takes the whole list, in the order of choosing; the other two commands take the first
 * target. An empty list does nothing. The last branch can read the mapping because only an edit is
 * left by then.
 */
function use(app: App, request: PickerRequest, targets: readonly CatalogueTarget[]): void {
  const [first] = targets;
  if (!first) return;
  if (request.kind === 'midi') startMidiLearn(app, targets);
  else if (request.kind === 'osc') createOscMapping(app, first);
  else changeMappingTarget(app, request.mapping.id, first);
}

interface TargetPickerProps {
  request: PickerRequest;
  onClose(): void;
}

/** Finds a target among all that the show has. */
export function TargetPicker({ request, onClose }: TargetPickerProps) {
  const app = useApp();
  // Made when it opens, and gone with it.
  const [catalogue] = useState(() => {
    // Read once, without a subscription: changes to the show do not move rows about while the
    // dialog is open.
    const { show } = app.show.getState();
    return buildControllableTargets(show, show.midiMappings);
  });
  // An edit starts with the mapping's present target. If the catalogue does not have it, nothing
  // is chosen and the submit key stays disabled. This has to follow the catalogue, which it reads.
  const [chosen, setChosen] = useState<readonly CatalogueTarget[]>(() => {
    const current = request.kind === 'edit' ? findTarget(catalogue, request.mapping.targetId) : undefined;
    return current ? [current] : [];
  });
  // Opens the columns at the present target. This is a starting value, and the path then moves
  // independently of the choice.
  const [path, setPath] = useState<readonly string[]>(chosen[0]?.path ?? []);
  const [search, setSearch] = useState('');
  const { title, submit, empty } = texts[request.kind];
  const isMultiple = request.kind === 'midi';

  const choose = (target: CatalogueTarget) => {
    // Also set when the target comes from the search, so that clearing the search shows the
    // columns at that place.
    setPath(target.path);
    // A shorter list means the target was chosen already, so the press removes it. With A and B
    // chosen, pressing B leaves A (1 is less than 2), while pressing C leaves both and appends C.
    const others = chosen.filter(({ id }) => id !== target.id);
    // With a single choice, pressing the chosen target again keeps it.
    if (!isMultiple) setChosen([target]);
    else setChosen(others.length < chosen.length ? others : [...chosen, target]);
  };
  const rows = { isChosen: (target: CatalogueTarget) => chosen.some(({ id }) => id === target.id), choose };
  return (
    <Dialog
      title={title}
      subtitle={path.join(' / ') || empty}
      className="target-picker"
      data-midi-ignore="true"
      onClose={onClose}
      actions={
        <>
          <p className="dialog-actions-start">
            <ChosenText targets={chosen} />
          </p>
          <Key onClick={onClose}>Cancel</Key>
          <Key
            look="primary"
            icon={Check}
            disabled={chosen.length === 0}
            onClick={() => {
              // The request and the targets belong to this render, so they are still at hand after
              // the parent has dropped the dialog.
              onClose();
              use(app, request, chosen);
            }}
          >
            {chosen.length > 1 ? 'Add' : submit}
          </Key>
        </>
      }
    >
      <SearchField label="Search" placeholder="Search" clearLabel="Clear search" value={search} onChange={setSearch} />
      {search.trim() ? (
        <FoundTargets targets={findTargets(catalogue, search.trim())} {...rows} />
      ) : (
        <PathColumns columns={pathColumns(catalogue, path)} path={path} onPath={setPath} {...rows} />
      )}
    </Dialog>
  );
}

function ChosenText({ targets }: { targets: readonly CatalogueTarget[] }) {
  const [first] = targets;
  if (!first) return 'No target selected';
  if (targets.length > 1) return <b>{`${targets.length} targets selected`}</b>;
  return (
    <>
      <b>{first.label}</b>
      <small>{first.id}</small>
    </>
  );
}

interface RowsProps {
  isChosen(target: CatalogueTarget): boolean;
  choose(target: CatalogueTarget): void;
}

function FoundTargets({ targets, isChosen, choose }: RowsProps & { targets: readonly CatalogueTarget[] }) {
  if (targets.length === 0) return <p className="caption">No targets found.</p>;
  return (
    <ul className="found-targets goes-on">
      {targets.map((target) => (
        <li key={target.id}>
          <button type="button" aria-pressed={isChosen(target)} onClick={() => choose(target)}>
            <span>{target.label}</span>
            <small>{target.path.join(' / ')}</small>
          </button>
        </li>
      ))}
    </ul>
  );
}

interface PathColumnsProps extends RowsProps {
  columns: readonly (readonly PathRow[])[];
  path: readonly string[];
  onPath(path: readonly string[]): void;
}

function PathColumns({ columns, path, onPath, isChosen, choose }: PathColumnsProps) {
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step brings another column into sight
  useEffect(() => {
    // The rows go first, because scrollIntoView can move the strip sideways too. The last word
    // belongs to the scroll to the right end, where the newest column is.
    for (const row of list.current?.querySelectorAll('.on-path') ?? []) row.scrollIntoView({ block: 'nearest' });
    list.current?.scrollTo({ left: list.current.scrollWidth });
  }, [columns.length]);
  // A column's key is the path that leads to it. Another choice further up therefore builds it
  // anew, while a choice within it leaves it and its scroll position in place.
  return (
    <div ref={list} className="path-columns">
      {columns.map((rows, depth) => (
        <ul key={path.slice(0, depth).join('\n')}>
          {rows.map(({ part, count, target }) => {
            // A row with anything below it opens a column, even if it has a target itself. Opening
            // cuts the path at this depth first: with A, B, C open, pressing D in the second
            // column gives A, D.
            const isTarget = count === 0 && target;
            return (
              <li key={part}>
                <button
                  type="button"
                  aria-pressed={isTarget ? isChosen(target) : undefined}
                  className={classes(path[depth] === part && 'on-path')}
                  onClick={() => (isTarget ? choose(target) : onPath([...path.slice(0, depth), part]))}
                >
                  <span>{part}</span>
                  {count > 0 && <small>{count}</small>}
                  {count > 0 && <Icon of={ChevronRight} small />}
                  {isTarget && isChosen(target) && <Icon of={Check} small />}
                </button>
              </li>
            );
          })}
        </ul>
      ))}
    </div>
  );
}
