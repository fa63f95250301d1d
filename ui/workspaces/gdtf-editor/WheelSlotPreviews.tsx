import { Plus } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { gdtfColourFromCie } from '../../../domain/gdtf/colour';
import { addChildNode } from '../../../domain/gdtf-document/editing';
import { gdtfNodeLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, firstChild } from '../../../domain/gdtf-document/tree';
import { classes, cssVariables, Icon } from '../../shared';
import { Card } from './Card';
import { useAdd, useEditor, useEditorSlice, useRun } from './context';
import { moveToPlace } from './moving';
import { singleSelection } from './session';
import { dropPosition, slotPicture, wheelsFor } from './wheel-slots';

interface Drag {
  wheelId: string;
  slotId: string;
  /** Where it would land. */
  place?: number;
}

/** Each wheel as a strip of what it puts into the light. */
export function WheelSlotPreviews({ node }: { node: GdtfNode }) {
  const add = useAdd();
  const session = useEditor();
  const run = useRun();
  const document = useEditorSlice((state) => state.document);
  const [drag, setDrag] = useState<Drag>();
  const wheels = wheelsFor(document, node);
  return (
    <Card title="Wheel previews">
      {wheels.length === 0 && (
        <p className="note">Add a wheel and its slots to see the colours, gobos and prism facets here.</p>
      )}
      {wheels.map((wheel) => (
        <WheelStrip
          key={wheel.id}
          document={document}
          wheel={wheel}
          selectedId={node.id}
          drag={drag?.wheelId === wheel.id ? drag : undefined}
          onDrag={setDrag}
          onSelect={(slot) => session.store.setState(singleSelection(slot.id))}
          onAddSlot={() => add((document) => addChildNode(document, wheel.id, 'Slot'))}
          onReorderSlot={(id, place) => run(() => moveToPlace(session, wheel.id, id, place))}
        />
      ))}
    </Card>
  );
}

interface WheelStripProps {
  document: GdtfDocument;
  wheel: GdtfNode;
  selectedId: string;
  drag: Drag | undefined;
  onDrag(drag: Drag | undefined): void;
  onSelect(slot: GdtfNode): void;
  onAddSlot(): void;
  onReorderSlot(id: string, place: number): void;
}

function WheelStrip({ document, wheel, selectedId, drag, ...on }: WheelStripProps) {
  const slots = childrenOf(wheel, 'Slot');
  const follow = (event: DragEvent, place: number) => {
    if (!drag) return;
    event.preventDefault();
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const isOwn = slots[place]?.id === drag.slotId;
    const next = isOwn ? undefined : dropPosition(wheel, drag.slotId, place, event.clientX > left + width / 2);
    if (next !== drag.place) on.onDrag({ ...drag, place: next });
  };
  const others = slots.filter(({ id }) => id !== drag?.slotId);
  const next = drag?.place === undefined ? undefined : others[drag.place];
  const placeholder = drag?.place !== undefined && (
    <div key="drop" role="img" className="slot-tile drop-here" aria-label={`Drop slot at position ${drag.place + 1}`}>
      Drop here
    </div>
  );
  return (
    <div className="wheel">
      <h4>{gdtfNodeLabel(wheel)}</h4>
      {slots.length === 0 && <p className="note">No slots yet.</p>}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the list below moves the slots by keyboard */}
      <div
        className="wheel-strip"
        onDragOver={(event) => drag && event.preventDefault()}
        onDragLeave={(event) => {
          if (drag && !event.currentTarget.contains(event.relatedTarget as Node | null)) {
            on.onDrag({ ...drag, place: undefined });
          }
        }}
        onDrop={(event) => {
          event.preventDefault();
          if (drag?.place !== undefined) on.onReorderSlot(drag.slotId, drag.place);
          on.onDrag(undefined);
        }}
      >
        {slots.map((slot, place) => [
          slot === next && placeholder,
          <button
            key={slot.id}
            type="button"
            className={classes(
              'slot-tile',
              slot.id === selectedId && 'selected',
              slot.id === drag?.slotId && 'dragged',
            )}
            draggable
            onClick={() => on.onSelect(slot)}
            onDragStart={(event) => {
              event.dataTransfer.setData('text/plain', slot.id);
              event.dataTransfer.effectAllowed = 'move';
              on.onDrag({ wheelId: wheel.id, slotId: slot.id });
            }}
            onDragOver={(event) => follow(event, place)}
            onDragEnd={() => on.onDrag(undefined)}
          >
            <SlotPicture document={document} slot={slot} />
            <span className="slot-name">
              <b>{place + 1}</b>
              <span className="visually-hidden"> · </span>
              {gdtfNodeLabel(slot)}
            </span>
            <SlotNotes slot={slot} />
          </button>,
        ])}
        {!next && placeholder}
        <button type="button" className="slot-tile add" onClick={on.onAddSlot}>
          <Icon of={Plus} />
          Add slot
        </button>
      </div>
    </div>
  );
}

function SlotNotes({ slot }: { slot: GdtfNode }) {
  const facets = childrenOf(slot, 'Facet').length;
  return (
    <>
      {facets > 0 && <small>{`${facets} facets`}</small>}
      {firstChild(slot, 'AnimationSystem') && <small>Animation wheel</small>}
    </>
  );
}

function SlotPicture({ document, slot }: { document: GdtfDocument; slot: GdtfNode }) {
  const picture = slotPicture(document, slot);
  const facets = childrenOf(slot, 'Facet');
  return (
    <span className="slot-picture">
      {picture && <img src={picture} alt="" draggable={false} />}
      {picture === '' && <span className="caption">Missing image</span>}
      {picture === undefined &&
        (facets.length > 0 ? (
          <FacetWedges facets={facets} />
        ) : (
          <i
            className="slot-gel"
            style={cssVariables({ colour: gdtfColourFromCie(attributeOf(slot, 'Color'))?.hex ?? '#ffffff' })}
          />
        ))}
    </span>
  );
}

function FacetWedges({ facets }: { facets: readonly GdtfNode[] }) {
  const corner = (place: number) => {
    const angle = -Math.PI / 2 + (place * 2 * Math.PI) / facets.length;
    return `${40 + 34 * Math.cos(angle)} ${40 + 34 * Math.sin(angle)}`;
  };
  return (
    <svg viewBox="0 0 80 80" aria-hidden="true">
      {facets.map((facet, place) => {
        const style = { fill: gdtfColourFromCie(attributeOf(facet, 'Color'))?.hex ?? '#9be2ee', stroke: '#223039' };
        if (facets.length === 1) return <circle key={facet.id} cx={40} cy={40} r={34} style={style} />;
        const path = `M40 40L${corner(place)}A34 34 0 0 1 ${corner(place + 1)}Z`;
        return <path key={facet.id} d={path} style={style} />;
      })}
      <circle cx={40} cy={40} r={2} fill="#223039" />
    </svg>
  );
}
