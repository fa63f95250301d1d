/*
 * Lists the attributes of a mode sorted by channel and draws just the rows near the visible part
 * of the scroll region, with empty blocks standing in for the rest. Edits go up as functions over
 * the whole attribute list, and the new list comes back as a prop and is sorted again. Since an
 * edited address can move a row, its height on screen is noted before the change and restored
 * after it. A new attribute is scrolled to first and has its name selected once its row exists.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { Plus } from 'lucide-react';
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { addAttribute, type EditedAttribute } from '../../../../../domain/fixtures/edit-mode';
import { dmxBreakOf } from '../../../../../domain/fixtures/shared-channels';
import { sortAttributesByChannel } from '../../../../../domain/gdtf/scopes';
import type { Attribute } from '../../../../../domain/records/fixture-types';
import { Key, rowHeight } from '../../../../shared';
import { scrollOverFields, withFocusedRow } from '../../../../shared/RowsInSight';
import { AttributeLine } from './AttributeLine';
import './attribute-list.css';

const headings = ['DMX', 'Fine', 'Attribute', 'Name', 'Type', 'Resolution'];
const percentHeadings = ['Min %', 'Max %', 'Default', 'Home', 'Locate', 'Highlight'];

/**
 * A change is a function of the latest list, not a finished list. The callbacks therefore need not
 * depend on attributes and stay the same from draw to draw, which the memoised lines rely on.
 */
type Change = (attributes: readonly EditedAttribute[]) => readonly EditedAttribute[];

interface AttributeListProps {
  attributes: readonly EditedAttribute[];
  geometries: readonly string[];
  onChange(change: Change): void;
}

/** All attributes of a mode in the order of their channels. A panel of pixels has thousands, so few are drawn. */
export function AttributeList({ attributes, geometries, onChange }: AttributeListProps) {
  // Held as state and not as a ref, so that the virtualizer and the effects run again once the
  // element exists.
  const [region, setRegion] = useState<HTMLElement | null>(null);
  // Ids and not places, so that a line stays open when a new address moves it.
  const [open, setOpen] = useState<ReadonlySet<number>>(new Set());
  const [added, setAdded] = useState<number>();
  /** A line that is about to move, and how far below the top of the list it is seen. */
  const held = useRef<{ id: number; top: number } | null>(null);
  const entries = useMemo(() => inOrder(attributes), [attributes]);
  // The break is shown when at least two different breaks occur among the attributes; with a
  // single one it would tell nothing.
  const showsBreak = useMemo(
    () => new Set(attributes.map(({ attribute }) => dmxBreakOf(attribute))).size > 1,
    [attributes],
  );
  const lines = useVirtualizer({
    count: entries.length,
    getScrollElement: () => region,
    // Keyed by id, so that a measured height goes with its line when the order changes. An open
    // line is much taller than the estimate.
    getItemKey: (place) => entries[place]?.id ?? place,
    estimateSize: rowHeight,
    overscan: 4,
    // Lets withFocusedRow have its say in which rows are drawn, so the drawn places need not be
    // one unbroken run. The spacers below allow for gaps.
    rangeExtractor: (range) => withFocusedRow(range, region),
  });
  useEffect(() => scrollOverFields(region), [region]);

  const change = useCallback(
    (id: number, attribute: Attribute) => {
      // Has to be measured before onChange, as the old place is gone after the next draw. A line
      // that is not drawn is not found, and then nothing is held.
      const line = region?.querySelector(`[data-attribute="${id}"]`);
      if (region && line)
        held.current = { id, top: line.getBoundingClientRect().top - region.getBoundingClientRect().top };
      onChange((all) => all.map((entry) => (entry.id === id ? { ...entry, attribute } : entry)));
    },
    [region, onChange],
  );
  const remove = useCallback((id: number) => onChange((all) => all.filter((entry) => entry.id !== id)), [onChange]);
  const toggle = useCallback((id: number) => setOpen((last) => toggled(last, id)), []);

  // Another address takes a line elsewhere; the list follows, so that the hand stays on it.
  useLayoutEffect(() => {
    // Taken and cleared at once, so that a later change of the list does not scroll to an old
    // line. If the line is gone, place is -1, no start is found and the scroll stays. A line that
    // now starts at 900 and was seen 120 below the top sets scrollTop to 780.
    const line = held.current;
    held.current = null;
    const place = line ? entries.findIndex(({ id }) => id === line.id) : -1;
    const start = lines.measurementsCache[place]?.start;
    if (region && line && start !== undefined) region.scrollTop = start - line.top;
  }, [entries, lines, region]);

  // It has to be drawn before it can be written in.
  useEffect(() => {
    if (added === undefined || !region) return;
    lines.scrollToIndex(entries.findIndex(({ id }) => id === added));
    // Waits two frames, so that the scroll can bring the row into the document before its name is
    // looked up. The same variable takes the second request, so the cleanup cancels whichever is
    // pending.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        region.querySelector<HTMLInputElement>(`[data-attribute="${added}"] .attribute-name > input`)?.select();
        setAdded(undefined);
      });
    });
    return () => cancelAnimationFrame(frame);
  }, [added, entries, lines, region]);

  const add = () => {
    // The entry is made first because its id is needed twice: in the list and in added, which
    // starts the effect above. It is appended at the end; sorting brings it to its place.
    const entry = addAttribute(attributes);
    onChange((all) => [...all, entry]);
    setAdded(entry.id);
  };
  const drawn = lines.getVirtualItems();
  // Bottom edge of the row drawn last, carried along while the rows are mapped. It relies on the
  // rows coming from top to bottom.
  let end = 0;
  return (
    <div className="mode-attributes">
      <header>
        <h3>
          DMX Attributes <b>{attributes.length}</b>
        </h3>
        <Key icon={Plus} onClick={add}>
          Attribute
        </Key>
      </header>
      <div className="mode-attribute-heads" aria-hidden="true">
        {[...headings, ...percentHeadings].map((heading) => (
          <span key={heading}>{heading}</span>
        ))}
      </div>
      <div ref={setRegion} className="mode-attribute-list">
        {drawn.map(({ index, key, start, end: next }) => {
          const entry = entries[index] as EditedAttribute;
          // Height of the rows left out before this one. If the last row ended at 400 and this one
          // starts at 1000, a block of 600 fills the gap. The block after the loop does the same
          // up to the total size, which keeps the scrollbar true.
          const space = start - end;
          end = next;
          return [
            space > 0 && <div key={`space ${key}`} style={{ height: space }} />,
            <AttributeLine
              key={key}
              ref={lines.measureElement}
              entry={entry}
              place={index}
              isOpen={open.has(entry.id)}
              showsBreak={showsBreak}
              geometries={geometries}
              onChange={change}
              onRemove={remove}
              onToggle={toggle}
            />,
          ];
        })}
        <div style={{ height: lines.getTotalSize() - end }} />
      </div>
    </div>
  );
}

/**
 * Sorts the bare attributes and uses the index that comes with each result to find its entry
 * again, so the ids stay with their attributes and the given list is not reordered.
 */
function inOrder(attributes: readonly EditedAttribute[]): EditedAttribute[] {
  const sorted = sortAttributesByChannel(attributes.map(({ attribute }) => attribute));
  return sorted.map(({ index }) => attributes[index] as EditedAttribute);
}

function toggled(ids: ReadonlySet<number>, id: number): ReadonlySet<number> {
  const others = new Set(ids);
  // Set.delete tells whether the id was there: if so it is now removed, if not it is added. The
  // copy matters, as React would ignore a set that is the same object.
  if (!others.delete(id)) others.add(id);
  return others;
}
