/*
 * Draws the children of one document node as table rows that select on a click and, under some
 * parents, can be reordered. The card reads the document and the check results from the editor
 * store, and a click writes a selection back to it. Every reorder, whether by handle, arrow key or
 * the Move up button, ends in moveToPlace called through run. During a drag only the hook's own
 * small state changes, and each row learns from a plain prop whether it is held or marks the drop;
 * the document stays as it is until the pointer is released.
 */
import { ArrowUp, ChevronDown, ChevronRight, GripVertical } from 'lucide-react';
import { type KeyboardEvent, memo, type PointerEvent, useState } from 'react';
import { counted } from '../../../domain/core/text';
import { gdtfKindLabel, gdtfNodeLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, nodeAncestors, ownText } from '../../../domain/gdtf-document/tree';
import { classes, cssVariables, Icon, IconKey, Key } from '../../shared';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { Card } from './Card';
import { channelBytes, channelRange } from './channel-range';
import { useEditor, useEditorSlice, useRun } from './context';
import { nodeIcon } from './icons';
import { moveToPlace } from './moving';
import { channelOf, dayOf, listMarks, type Severity } from './navigation';
import { SeverityMark } from './SeverityMark';
import { singleSelection } from './session';

/** Measurements have thousands of points, which nobody reads as a list. */
const mostRows = 300;

/**
 * Looked up with the tag of the parent, not of the row. DMXChannels is not in here, so a row has
 * either a drag handle or a Move up button, never both.
 */
const movable = new Set([
  ...['LogicalChannel', 'ChannelFunction', 'Wheel', 'Slot', 'FTMacro', 'MacroDMX', 'MacroDMXStep', 'Facet', 'PinPatch'],
]);

/** What is inside the selected node. */
export function ObjectList({ parent }: { parent: GdtfNode }) {
  const session = useEditor();
  const run = useRun();
  const document = useEditorSlice((state) => state.document);
  const checked = useEditorSlice((state) => state.checked);
  const [isWhole, showWhole] = useState(false);
  const all = childrenOf(parent);
  // A DMXChannels child of a mode gets a table of its own, so it is taken out of the plain rows
  // below. For other parents this stays empty and the rows hold all children.
  const channels = parent.tag === 'DMXMode' ? all.filter(({ tag }) => tag === 'DMXChannels') : [];
  const children = all.filter((child) => !channels.includes(child));
  // Cuts only what is drawn. The drag hook and the Show all button work with the full list, so
  // places and counts stay right while rows are hidden.
  const rows = isWhole ? children : children.slice(0, mostRows);
  const marks = listMarks(checked).inside;
  const colours = blockColours(document, parent);
  // Only here do rows get handles, and only here does the table body get the drag handlers;
  // spreading false into the props adds nothing.
  const isOrdered = parent.tag === 'DMXChannels';
  // The hook counts places in children. Under DMXChannels nothing was taken out, so these are also
  // the places among all children of the parent.
  const drag = useRowDrag(children, (id, place) => run(() => moveToPlace(session, parent.id, id, place)));
  return (
    <Card title={`${gdtfKindLabel(parent.tag)} objects`}>
      {channels.map((own) => (
        <ChannelTable key={own.id} channels={own} />
      ))}
      <table className="table object-table">
        <tbody {...(isOrdered && drag.handlers)}>
          {rows.map((child, place) => (
            <ObjectRow
              key={child.id}
              node={child}
              mark={marks.get(child.id)}
              colour={colours?.get(child.id)}
              dragged={drag.dragged === child.id ? 'dragged' : drag.target === child.id ? drag.edge : undefined}
              isOrdered={isOrdered}
              isMovable={movable.has(parent.tag)}
              isFirst={place === 0}
            />
          ))}
        </tbody>
      </table>
      {rows.length < children.length && (
        <Key onClick={() => showWhole(true)}>{`Show all ${children.length} objects`}</Key>
      )}
    </Card>
  );
}

/**
 * Gives back a function that replaces the current selection with one node, however many were
 * selected before.
 */
function useSelect() {
  const { store } = useEditor();
  return ({ id }: GdtfNode) => store.setState(singleSelection(id));
}

interface ObjectRowProps {
  node: GdtfNode;
  mark: Severity | undefined;
  colour: string | undefined;
  /** What a drag does with it: it is the one, or the one that is dropped lands beside it. */
  dragged: 'dragged' | Edge | undefined;
  /**
   * Shows the drag handle, while isMovable shows the Move up button.
   */
  isOrdered: boolean;
  isMovable: boolean;
  /**
   * Disables Move up, because the place before the first row would be -1.
   */
  isFirst: boolean;
}

/**
 * Memoised because each pointer move of a drag sets state in the list. The drag reaches a row as
 * one word or undefined, so rows whose word stays the same can be skipped.
 */
const ObjectRow = memo(({ node, mark, colour, dragged, isOrdered, isMovable, isFirst }: ObjectRowProps) => {
  const session = useEditor();
  const run = useRun();
  const select = useSelect();
  const label = gdtfNodeLabel(node);
  const kind = gdtfKindLabel(node.tag);
  const moveUp = () => {
    // Parent and place are read from the store at the moment of the click, not from the render, so
    // they fit the document as it is then. The last ancestor is taken as the parent.
    const parent = nodeAncestors(session.store.getState().document, node.id).at(-1);
    const place = childrenOf(parent).findIndex(({ id }) => id === node.id);
    // The third row has place 2 and asks for place 1. Without a parent there is no list to move
    // in, and nothing happens.
    if (parent) moveToPlace(session, parent.id, node.id, place - 1);
  };
  return (
    <tr
      data-child={node.id}
      className={classes(dragged === 'dragged' && dragged, dragged && dragged !== 'dragged' && `drop-${dragged}`)}
    >
      {isOrdered && (
        <td className="tool">
          <button
            type="button"
            className="grip"
            aria-label={`Drag to reorder ${label}`}
            title="Drag to reorder channel"
            data-touch-drag-scroll-ignore="true"
          >
            <Icon of={GripVertical} />
          </button>
        </td>
      )}
      <td>
        <button type="button" className="open" onClick={() => select(node)}>
          {colour && <i className="tick" style={cssVariables({ type: colour })} />}
          <Icon of={nodeIcon(node, true)} small />
          <span>{label}</span>
          {mark && <SeverityMark severity={mark} />}
        </button>
      </td>
      <td>{kind !== label && kind}</td>
      <td className="figure">
        <b>
          {attributeOf(node, 'Offset') || attributeOf(node, 'DMXFrom') || attributeOf(node, 'Duration') || dayOf(node)}
        </b>
      </td>
      {isMovable && (
        <td className="tool">
          <IconKey
            look="quiet"
            icon={ArrowUp}
            label="Move up"
            title="Move this object up in the list"
            disabled={isFirst}
            onClick={() => run(moveUp)}
          />
        </td>
      )}
    </tr>
  );
});

/** The channels of a mode, as in the table of a manual. */
const ChannelTable = memo(({ channels }: { channels: GdtfNode }) => {
  const select = useSelect();
  // Whether the table is open is kept in this component alone, so collapsing it changes neither
  // the document nor the selection.
  const [isOpen, setOpen] = useState(true);
  const [isWhole, showWhole] = useState(false);
  const all = childrenOf(channels);
  // The same limit as in the plain list, but with its own switch: showing all of one channel table
  // leaves the others short.
  const shown = isWhole ? all : all.slice(0, mostRows);
  const label = gdtfNodeLabel(channels);
  return (
    <table className="table object-table channel-table">
      <colgroup>
        <col className="place" />
        <col />
        <col className="start" />
        <col className="count" />
      </colgroup>
      <tbody>
        <tr className="parent">
          <td className="tool">
            <IconKey
              look="quiet"
              icon={isOpen ? ChevronDown : ChevronRight}
              label={`${isOpen ? 'Collapse' : 'Expand'} ${label}`}
              aria-expanded={isOpen}
              onClick={() => setOpen(!isOpen)}
            />
          </td>
          <td colSpan={3}>
            <button type="button" className="open" onClick={() => select(channels)}>
              <Icon of={nodeIcon(channels, true)} small />
              <span>{label}</span>
            </button>
          </td>
        </tr>
        {isOpen &&
          shown.map((channel) => {
            const logical = childrenOf(channel, 'LogicalChannel').length;
            // Compared with undefined further down, so a default of 0 is still shown and only a
            // missing one leaves the cell empty.
            const start = ownText(channel, 'Default');
            return (
              <tr key={channel.id}>
                <td className="figure">
                  <ChannelPlace offset={attributeOf(channel, 'Offset')} />
                </td>
                <td>
                  <button type="button" className="open" onClick={() => select(channel)}>
                    <Icon of={nodeIcon(channel, true)} small />
                    <span>{gdtfNodeLabel(channel)}</span>
                  </button>
                </td>
                <td className="figure">
                  {start !== undefined && (
                    <>
                      default <b>{start}</b>
                    </>
                  )}
                </td>
                <td className="figure">{logical > 0 && counted(logical, 'logical channel')}</td>
              </tr>
            );
          })}
        {isOpen && shown.length < all.length && (
          <tr>
            <td colSpan={4}>
              <Key look="quiet" onClick={() => showWhole(true)}>{`Show all ${all.length} objects`}</Key>
            </td>
          </tr>
        )}
      </tbody>
    </table>
  );
});

/**
 * The text None marks a channel without a DMX address, while an empty offset only means that none
 * is written. The two must stay apart, and None has to be caught before it would be printed like a
 * number.
 */
function ChannelPlace({ offset }: { offset: string }) {
  if (offset === 'None') return 'Virtual channel';
  if (!offset) return 'DMX channel';
  return (
    <b>
      <span className="caption">DMX </span>
      {offset}
    </b>
  );
}

/** A row has the colour of its first block in the range above. */
function blockColours(document: GdtfDocument, parent: GdtfNode): Map<string, string> | undefined {
  // Other parents have no range with blocks, and undefined leaves their rows without a colour
  // tick.
  if (parent.tag !== 'LogicalChannel' && parent.tag !== 'ChannelFunction') return undefined;
  const blocks = channelRange(parent, [], channelBytes(channelOf(document, parent.id)));
  const colours = new Map<string, string>();
  for (const block of blocks) {
    // Some blocks of the range belong to no node, and so to no row.
    if (!('node' in block)) continue;
    // A block may stand for the row's node or for one directly inside it. Nodes are compared by
    // identity, so the blocks must come from the same document as the parent.
    const child = childrenOf(parent).find((own) => own === block.node || own.children.includes(block.node));
    // Later blocks of the same row are ignored. A function whose inner nodes make three blocks
    // gets the colour of the first.
    if (child && !colours.has(child.id)) colours.set(child.id, block.colour);
  }
  return colours;
}

type Edge = 'before' | 'after';

/**
 * Empty when nothing is dragged. With only dragged set, a row is held but there is no place to
 * drop it; target and edge come together.
 */
interface Drag {
  dragged?: string;
  target?: string;
  edge?: Edge;
}

/** So near to the edge of the list it scrolls. */
const EDGE = 44;

/** The row of the handle that an event comes from. */
const heldRow = ({ target }: { target: EventTarget }) =>
  (target as Element).closest('.grip')?.closest<HTMLElement>('[data-child]')?.dataset.child;

/** Moves rows by their handles, or by the arrow keys on these. */
function useRowDrag(children: readonly GdtfNode[], move: (id: string, place: number) => void) {
  // The handlers sit on the table body and find the row by its data-child attribute, so rows need
  // no handlers of their own for dragging.
  const [drag, setDrag] = useState<Drag>({});
  const follow = (event: PointerEvent, dragged: string): Drag => {
    const scroller = event.currentTarget.closest('.panel-body');
    const box = scroller?.getBoundingClientRect();
    // Each pointer move near the edge scrolls by 12 pixels, so the list stops when the pointer
    // rests.
    if (scroller && box && event.clientY < box.top + EDGE) scroller.scrollBy({ top: -12 });
    if (scroller && box && event.clientY > box.bottom - EDGE) scroller.scrollBy({ top: 12 });
    // The pointer is captured by the handle, so the target of the event stays the handle. The row
    // under the pointer has to be looked up by its coordinates.
    const row = document.elementFromPoint(event.clientX, event.clientY)?.closest<HTMLElement>('[data-child]');
    const target = row?.dataset.child;
    // Outside the rows or over the held row itself there is no target, and a release there moves
    // nothing.
    if (!row || !target || target === dragged) return { dragged };
    const { top, height } = row.getBoundingClientRect();
    // The middle of the row decides. For a row from 100 to 140, a pointer at 115 drops before it
    // and one at 120 after it.
    return { dragged, target, edge: event.clientY < top + height / 2 ? 'before' : 'after' };
  };
  const handlers = {
    onPointerDown: (event: PointerEvent) => {
      const dragged = heldRow(event);
      // Only the main button on a handle starts a drag; presses elsewhere in the row stay plain
      // clicks.
      if (event.button !== 0 || !dragged) return;
      setPointerCaptureSafely(event.target as Element, event.pointerId);
      setDrag({ dragged });
    },
    onPointerMove: (event: PointerEvent) => {
      if (drag.dragged) setDrag(follow(event, drag.dragged));
    },
    onPointerUp: (event: PointerEvent) => {
      releasePointerCaptureSafely(event.target as Element, event.pointerId);
      const { dragged, target, edge } = drag;
      if (!dragged) return;
      // Cleared before the move and also when there is no valid target, so that no row stays
      // marked.
      setDrag({});
      // The place is counted without the held row. In A, B, C, D, dropping A after C leaves B, C,
      // D with C at 1, so A goes to place 2, which gives B, C, A, D.
      const others = children.filter(({ id }) => id !== dragged);
      const at = others.findIndex(({ id }) => id === target);
      // A target that is not in this list gives -1 and is ignored.
      if (at >= 0) move(dragged, edge === 'after' ? at + 1 : at);
    },
    onPointerCancel: () => setDrag({}),
    onKeyDown: (event: KeyboardEvent) => {
      const held = heldRow(event);
      const place = children.findIndex(({ id }) => id === held);
      // Keys other than the two arrows add 0, so the next line lets them through to the browser.
      const next = place + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0);
      if (!held || next === place) return;
      // Comes before the check of the ends, so an arrow key on the first or last row does not
      // scroll the page either.
      event.preventDefault();
      if (next >= 0 && next < children.length) move(held, next);
    },
  };
  return { ...drag, handlers };
}
