import { ArrowUp, ChevronDown, ChevronRight, GripVertical } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { gdtfKindLabel, gdtfNodeLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, ownText } from '../../../domain/gdtf-document/tree';
import { classes, cssVariables, Icon, IconKey, Key } from '../../shared';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { Card } from './Card';
import { channelBytes, channelRange } from './channel-range';
import { useEditor, useEditorSlice, useRun } from './context';
import { nodeIcon } from './icons';
import { moveToPlace } from './moving';
import { channelOf, listMarks } from './navigation';
import { SeverityMark } from './SeverityMark';
import { singleSelection } from './session';

/** Measurements have thousands of points, which nobody reads as a list. */
const mostRows = 300;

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
  const channels = parent.tag === 'DMXMode' ? all.filter(({ tag }) => tag === 'DMXChannels') : [];
  const children = all.filter((child) => !channels.includes(child));
  const rows = isWhole ? children : children.slice(0, mostRows);
  const marks = listMarks(checked).inside;
  const colours = blockColours(document, parent);
  const isOrdered = parent.tag === 'DMXChannels';
  const drag = useRowDrag((id, place) => run(() => moveToPlace(session, parent.id, id, place)));
  const select = ({ id }: GdtfNode) => session.store.setState(singleSelection(id));
  return (
    <Card title={`${gdtfKindLabel(parent.tag)} objects`}>
      {channels.map((own) => (
        <ChannelTable key={own.id} channels={own} onSelect={select} />
      ))}
      <table className="table object-table">
        <tbody>
          {rows.map((child, place) => {
            const label = gdtfNodeLabel(child);
            const mark = marks.get(child.id);
            const colour = colours?.get(child.id);
            const kind = gdtfKindLabel(child.tag);
            return (
              <tr
                key={child.id}
                data-child={child.id}
                className={classes(
                  drag.dragged === child.id && 'dragged',
                  drag.target === child.id && `drop-${drag.edge}`,
                )}
              >
                {isOrdered && (
                  <td className="tool">
                    <button
                      type="button"
                      className="grip"
                      aria-label={`Drag to reorder ${label}`}
                      title="Drag to reorder channel"
                      data-touch-drag-scroll-ignore="true"
                      {...drag.handle(children, place)}
                    >
                      <Icon of={GripVertical} />
                    </button>
                  </td>
                )}
                <td>
                  <button type="button" className="open" onClick={() => select(child)}>
                    {colour && <i className="tick" style={cssVariables({ type: colour })} />}
                    <Icon of={nodeIcon(child, true)} small />
                    <span>{label}</span>
                    {mark && <SeverityMark severity={mark} />}
                  </button>
                </td>
                <td>{kind !== label && kind}</td>
                <td className="figure">
                  <b>
                    {attributeOf(child, 'Offset') || attributeOf(child, 'DMXFrom') || attributeOf(child, 'Duration')}
                  </b>
                </td>
                {movable.has(parent.tag) && (
                  <td className="tool">
                    <IconKey
                      look="quiet"
                      icon={ArrowUp}
                      label="Move up"
                      title="Move this object up in the list"
                      disabled={place === 0}
                      onClick={() => run(() => moveToPlace(session, parent.id, child.id, place - 1))}
                    />
                  </td>
                )}
              </tr>
            );
          })}
        </tbody>
      </table>
      {rows.length < children.length && (
        <Key onClick={() => showWhole(true)}>{`Show all ${children.length} objects`}</Key>
      )}
    </Card>
  );
}

/** The channels of a mode, as in the table of a manual. */
function ChannelTable({ channels, onSelect }: { channels: GdtfNode; onSelect(node: GdtfNode): void }) {
  const [isOpen, setOpen] = useState(true);
  const [isWhole, showWhole] = useState(false);
  const all = childrenOf(channels);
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
            <button type="button" className="open" onClick={() => onSelect(channels)}>
              <Icon of={nodeIcon(channels, true)} small />
              <span>{label}</span>
            </button>
          </td>
        </tr>
        {isOpen &&
          shown.map((channel) => {
            const logical = childrenOf(channel, 'LogicalChannel').length;
            const start = ownText(channel, 'Default');
            return (
              <tr key={channel.id}>
                <td className="figure">
                  <ChannelPlace offset={attributeOf(channel, 'Offset')} />
                </td>
                <td>
                  <button type="button" className="open" onClick={() => onSelect(channel)}>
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
                <td className="figure">{logical > 0 && `${logical} logical channel${logical === 1 ? '' : 's'}`}</td>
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
}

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
  if (parent.tag !== 'LogicalChannel' && parent.tag !== 'ChannelFunction') return undefined;
  const blocks = channelRange(parent, [], channelBytes(channelOf(document, parent.id)));
  const colours = new Map<string, string>();
  for (const block of blocks) {
    if (!('node' in block)) continue;
    const child = childrenOf(parent).find((own) => own === block.node || own.children.includes(block.node));
    if (child && !colours.has(child.id)) colours.set(child.id, block.colour);
  }
  return colours;
}

interface Drag {
  dragged?: string;
  target?: string;
  edge?: 'before' | 'after';
}

/** So near to the edge of the list it scrolls. */
const EDGE = 44;

/** Moves rows by a handle, or by the arrow keys on it. */
function useRowDrag(move: (id: string, place: number) => void) {
  const [drag, setDrag] = useState<Drag>({});
  const follow = (event: PointerEvent, dragged: string): Drag => {
    const scroller = event.currentTarget.closest('.panel-body');
    const box = scroller?.getBoundingClientRect();
    if (scroller && box && event.clientY < box.top + EDGE) scroller.scrollBy({ top: -12 });
    if (scroller && box && event.clientY > box.bottom - EDGE) scroller.scrollBy({ top: 12 });
    const row = document.elementFromPoint(event.clientX, event.clientY)?.closest<HTMLElement>('[data-child]');
    const target = row?.dataset.child;
    if (!row || !target || target === dragged) return { dragged };
    const { top, height } = row.getBoundingClientRect();
    return { dragged, target, edge: event.clientY < top + height / 2 ? 'before' : 'after' };
  };
  const handle = (children: readonly GdtfNode[], place: number) => {
    const id = children[place]?.id ?? '';
    return {
      onPointerDown: (event: PointerEvent<HTMLElement>) => {
        if (event.button !== 0) return;
        setPointerCaptureSafely(event.currentTarget, event.pointerId);
        setDrag({ dragged: id });
      },
      onPointerMove: (event: PointerEvent) => {
        if (drag.dragged === id) setDrag(follow(event, id));
      },
      onPointerUp: (event: PointerEvent<HTMLElement>) => {
        releasePointerCaptureSafely(event.currentTarget, event.pointerId);
        const { target, edge } = drag;
        setDrag({});
        const others = children.filter((child) => child.id !== id);
        const at = others.findIndex((child) => child.id === target);
        if (at >= 0) move(id, edge === 'after' ? at + 1 : at);
      },
      onPointerCancel: () => setDrag({}),
      onKeyDown: (event: KeyboardEvent) => {
        const next = place + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0);
        if (next === place) return;
        event.preventDefault();
        if (next >= 0 && next < children.length) move(id, next);
      },
    };
  };
  return { ...drag, handle };
}
