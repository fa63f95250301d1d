/*
 * Shows the document as a searchable tree and offers the parts the open section still lacks. Rows
 * are worked out from the document, the selection, what is expanded and the search text, and only
 * those near the visible part are put on the page. Two positions are kept apart: the selection
 * lives in the store, while the row reached by the arrow keys is local to the tree until Enter or
 * Space chooses it. Keyboard focus stays on the tree element, which names the reached row for
 * assistive technology.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronDown, ChevronRight, Plus, Search, UnfoldVertical } from 'lucide-react';
import { type KeyboardEvent, memo, useEffect, useMemo, useRef, useState } from 'react';
import { editorSections } from '../../../domain/gdtf-document/child-rules';
import { addChildNode } from '../../../domain/gdtf-document/editing';
import { gdtfKindLabel, gdtfNodeLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { firstChild, fixtureTypeNode, nodeAncestors, ownText } from '../../../domain/gdtf-document/tree';
import { classes, cssVariables, Icon, Key } from '../../shared';
import { detectTouchInterface } from '../../shared/page/touch';
import { useEditor, useEditorSlice, useRun } from './context';
import { nodeIcon } from './icons';
import {
  dayOf,
  listMarks,
  type Severity,
  selectTreeNode,
  several,
  type TreeRow,
  toggleTreeNode,
  treeRows,
} from './navigation';
import { SeverityMark } from './SeverityMark';
import { commitNew, type EditorSession, selectedNode } from './session';

/** The whole description as a tree. */
export function Navigator() {
  const { store } = useEditor();
  const search = useEditorSlice((state) => state.search);
  const isAllExpanded = useEditorSlice((state) => state.isAllExpanded);
  return (
    <nav className="panel navigator" aria-label="Navigator">
      <div className="navigator-tools">
        <label className="search-field">
          <Icon of={Search} small />
          <input
            className="input"
            placeholder="Find an object"
            aria-label="Find an object"
            value={search}
            onChange={(event) => store.setState({ search: event.currentTarget.value })}
            onKeyDown={(event) => {
              // Escape is used up only when there is text to clear. With an empty field it passes
              // on to handlers further out.
              if (event.key !== 'Escape' || !search) return;
              event.stopPropagation();
              store.setState({ search: '' });
            }}
          />
        </label>
        <label className={classes('key latch icon-only', isAllExpanded && 'active')} title="Expand all objects">
          <input
            type="checkbox"
            className="visually-hidden"
            aria-label="Expand all objects"
            checked={isAllExpanded}
            onChange={(event) => store.setState({ isAllExpanded: event.currentTarget.checked })}
          />
          <Icon of={UnfoldVertical} />
        </label>
      </div>
      <Tree />
      <MissingParts />
    </nav>
  );
}

/** The parts of the open section that the fixture doesn't have yet. */
function MissingParts() {
  const session = useEditor();
  const run = useRun();
  const section = useEditorSlice((state) => state.section);
  const document = useEditorSlice((state) => state.document);
  const fixtureType = fixtureTypeNode(document);
  // FixtureType is left out because it is the parent the missing parts are added to.
  const kinds = editorSections[section].filter((kind) => kind !== 'FixtureType' && !firstChild(fixtureType, kind));
  if (!fixtureType || kinds.length === 0) return null;
  return (
    <div className="missing-sections">
      {kinds.map((kind) => (
        <Key
          key={kind}
          look="quiet"
          icon={Plus}
          onClick={() => run(() => commitNew(session, addChildNode(document, fixtureType.id, kind)))}
        >
          {gdtfKindLabel(kind)}
        </Key>
      ))}
    </div>
  );
}

function Tree() {
  const session = useEditor();
  // The tree takes the whole state because several() and selectedNode() both need it, so it
  // renders on every change; the memo below keeps the rows from being rebuilt each time.
  const state = useEditorSlice((own) => own);
  const { document, isAllExpanded, expanded, search, checked, focusOn } = state;
  const selected = selectedNode(state);
  // Moving with the arrow keys or new check results leave these inputs alone, so the rows are
  // reused.
  const rows = useMemo(
    () => treeRows({ document, selectedId: selected.id, isAllExpanded, expanded, search }),
    [document, selected.id, isAllExpanded, expanded, search],
  );
  const marks = listMarks(checked);
  // With a single selection several() gives nothing, and the one selected id stands in. The set
  // makes the lookup for each row cheap.
  const chosen = new Set(several(state) ?? [selected.id]);
  const tree = useRef<HTMLDivElement>(null);
  // The arrow keys go through the rows; only Enter chooses one.
  const [reachedId, reach] = useState(selected.id);
  // A selection made elsewhere, for example by a click in the inspector, takes the reached row
  // along with it.
  useEffect(() => reach(selected.id), [selected.id]);

  // Each row has one fixed height, taller for touch, so sizes need no measuring: 100 rows of 32
  // make a tree 3200 pixels high.
  const height = detectTouchInterface() ? 44 : 32;
  const virtualizer = useVirtualizer({
    count: rows.length,
    // A function is needed here because the element does not exist yet during the first render.
    getScrollElement: () => tree.current,
    estimateSize: () => height,
    // Next to the edge a row would fade out.
    scrollPaddingStart: height,
    scrollPaddingEnd: height,
    overscan: 8,
  });
  // This is -1 when the search hides the selected object, and then there is nothing to scroll to.
  const place = rows.findIndex(({ node }) => node.id === selected.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice scrolls, not what opens or closes above it
  useEffect(() => {
    if (place >= 0) virtualizer.scrollToIndex(place);
  }, [virtualizer, selected.id]);
  useEffect(() => {
    // This answers the request the inspector leaves alone. Clearing it afterwards lets the next
    // deletion ask for focus again.
    if (focusOn !== 'row') return;
    tree.current?.focus({ preventScroll: true });
    session.store.setState({ focusOn: undefined });
  }, [focusOn, session]);

  const reachPlace = (next: number) => {
    // Places beyond either end stop at the first or last row: with 10 rows, 10 becomes 9 and -1
    // becomes 0. An empty list gives no row, and nothing happens.
    const row = rows[Math.max(0, Math.min(rows.length - 1, next))];
    if (!row) return;
    reach(row.node.id);
    virtualizer.scrollToIndex(rows.indexOf(row));
  };
  const press = (event: KeyboardEvent) => {
    const at = rows.findIndex(({ node }) => node.id === reachedId);
    const row = rows[at];
    // If the search has hidden the reached row, the keys do nothing. Combinations with Alt are
    // left to the browser.
    if (!row || event.altKey) return;
    const { key } = event;
    if (key === 'ArrowDown') reachPlace(at + 1);
    else if (key === 'ArrowUp') reachPlace(at - 1);
    else if (key === 'Home') reachPlace(0);
    else if (key === 'End') reachPlace(rows.length - 1);
    else if (key === 'ArrowRight') {
      // The first press opens a closed row, and the next goes to its first child, which is the row
      // directly below. A row without children ignores the key.
      if (row.hasChildren && !row.isOpen) toggleTreeNode(session, row);
      else if (row.isOpen) reachPlace(at + 1);
    } else if (key === 'ArrowLeft') {
      // During a search an open row is not closed; the key goes straight to the parent instead.
      if (row.isOpen && !search) toggleTreeNode(session, row);
      else {
        const parent = nodeAncestors(document, row.node.id).at(-1);
        // A parent that is not among the rows gives -1, which reachPlace turns into the first row.
        reachPlace(rows.findIndex(({ node }) => node === parent));
      }
    } else if (key === 'Enter' || key === ' ') {
      // Modifier keys work as they do with a click, so Shift chooses a range and Ctrl or Command
      // toggles one object.
      choose(session, row.node, event);
      reach(row.node.id);
    } else return;
    // Only handled keys get this far. It stops the arrows and Space from scrolling, while Tab and
    // the rest keep their usual effect.
    event.preventDefault();
  };

  return (
    <div
      ref={tree}
      role="tree"
      tabIndex={0}
      aria-label="Objects"
      aria-multiselectable="true"
      aria-activedescendant={`node-${reachedId}`}
      className="tree goes-on"
      onKeyDown={press}
    >
      <div className="tree-rows" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          // The virtualizer counts the same rows, so the index is within the list and the cast
          // only tells the type checker so.
          const row = rows[index] as TreeRow;
          const { id } = row.node;
          return (
            <NodeRow
              key={id}
              {...row}
              top={start}
              isSelected={chosen.has(id)}
              isReached={id === reachedId}
              mark={(row.isOpen ? marks.own : marks.inside).get(id)}
              onReach={reach}
            />
          );
        })}
      </div>
    </div>
  );
}

/**
 * Mouse and keyboard events both carry these three, so clicks and key presses can share one way of
 * choosing.
 */
type Modifiers = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>;

const choose = (session: EditorSession, node: GdtfNode, { shiftKey, ctrlKey, metaKey }: Modifiers) =>
  selectTreeNode(session, node, { isRange: shiftKey, isToggle: ctrlKey || metaKey });

/**
 * The memo below compares these one by one, so they are passed as separate values. The tree gives
 * its state setter as onReach, which stays the same function between renders and does not upset
 * the comparison.
 */
interface NodeRowProps extends TreeRow {
  top: number;
  isSelected: boolean;
  isReached: boolean;
  mark: Severity | undefined;
  onReach(id: string): void;
}

/** Most rows are the same after an edit. */
const NodeRow = memo(({ top, isSelected, isReached, mark, onReach, ...row }: NodeRowProps) => {
  const session = useEditor();
  const { node, level, isOpen, hasChildren } = row;
  const label = gdtfNodeLabel(node);
  // The tree keeps the focus: its keys go on from here.
  const keepFocus = (event: { preventDefault(): void; currentTarget: Element }) => {
    // The click still follows after this, so the buttons inside the row keep working.
    event.preventDefault();
    event.currentTarget.closest<HTMLElement>('[role="tree"]')?.focus({ preventScroll: true });
  };
  // Levels start at 0 in the rows but at 1 for assistive technology, hence the added one. A row
  // without children states no expanded value at all, because false would announce it as something
  // that can be opened.
  return (
    <div
      id={`node-${node.id}`}
      role="treeitem"
      tabIndex={-1}
      aria-level={level + 1}
      aria-selected={isSelected}
      aria-expanded={hasChildren ? isOpen : undefined}
      className={classes('tree-row', isSelected && 'selected', isReached && 'reached')}
      style={{ top, ...cssVariables({ level }) }}
      onPointerDown={keepFocus}
    >
      <button
        type="button"
        className="twist"
        tabIndex={-1}
        disabled={!hasChildren}
        aria-label={`${isOpen ? 'Collapse' : 'Expand'} ${label}`}
        onClick={() => toggleTreeNode(session, row)}
      >
        <Icon of={isOpen ? ChevronDown : ChevronRight} small />
      </button>
      <button
        type="button"
        className="node"
        tabIndex={-1}
        title={label}
        aria-current={isSelected || undefined}
        aria-pressed={isSelected}
        onClick={(event) => {
          // Reaching is also set by hand, because clicking the object that is already selected
          // changes no id and the effect in the tree would not bring the reached row back.
          choose(session, node, event);
          onReach(node.id);
        }}
      >
        <span className="what">
          <Icon of={nodeIcon(node)} small />
          <span className="name">{label}</span>
          {mark && <SeverityMark severity={mark} />}
        </span>
        <RowNote node={node} label={label} />
      </button>
    </div>
  );
});

function RowNote({ node, label }: { node: GdtfNode; label: string }) {
  if (node.tag === 'DMXChannel') {
    // A channel shows its offset in place of its kind, and the text 'None' is shown as 'Virtual'.
    const offset = ownText(node, 'Offset');
    return <small className="figure">{offset === 'None' ? 'Virtual' : offset}</small>;
  }
  const kind = gdtfKindLabel(node.tag);
  // When the label is just the kind, repeating it would say nothing, so dayOf supplies the note.
  // If that is empty, no note is drawn.
  const note = kind === label ? dayOf(node) : kind;
  return note && <small>{note}</small>;
}
