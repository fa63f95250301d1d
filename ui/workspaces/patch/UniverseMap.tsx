/*
 * Draws the patched channels of each universe as a track of blocks and gaps. The show's fixtures
 * and types are turned into ranges by universe, a virtualizer picks the rows to render, and each
 * row lays out its blocks, gaps, overlaps and drag preview with CSS variables. The chosen gap and
 * the current drag are held at the top and passed only to the rows they concern. The rows and
 * blocks are memoised, so what is passed to them should keep its identity where nothing changed.
 */
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { memo, useCallback, useMemo, useRef, useState } from 'react';
import { counted } from '../../../domain/core/text';
import { breakFootprints } from '../../../domain/fixtures/break-address';
import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { unsentUniverses } from '../../../domain/output/unsent';
import {
  type DmxGap,
  gapsBetween,
  occupiedDmxRanges,
  type PatchedRange,
  universeSize,
} from '../../../domain/patch/addresses';
import { fixtureTypeColour } from '../../../domain/patch/fixture-types';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { deletePatchGap } from '../../commands/patch/fixtures';
import { classes, cssVariables, Dot, Key } from '../../shared';
import { type FixtureDrag, useFixtureDrag } from './use-fixture-drag';

/**
 * Rows are placed from these numbers and are not measured, so the style sheet has to agree with
 * them. The row at index 3 starts at 3 × (40 + 5) = 135 pixels.
 */
const TRACK_HEIGHT = 40;
const TRACK_GAP = 5;

interface UniverseMapProps {
  onSelectFixture(id: string): void;
  /** Where universes get their outputs. */
  onShowRouting(): void;
}

/** The channels of each universe in a line. Fixtures can be dragged to other places, and gaps can be closed. */
export function UniverseMap({ onSelectFixture, onShowRouting }: UniverseMapProps) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const types = useSlice(app.show, ({ show }) => show.personalities);
  // While another mode is active, gaps are disabled, the delete key is hidden and the drag hook is
  // told so. Clicking a fixture still selects it.
  const isInteractive = useSlice(app.modes, ({ globalMode }) => globalMode === 'none');
  // Besides saving work, the memo keeps the same range arrays between renders, which the memoised
  // rows need in order to be skipped.
  const universes = useMemo(() => byUniverse(fixtures, types), [fixtures, types]);
  const [chosenGap, chooseGap] = useState<DmxGap | null>(null);
  // One set of handlers sits on the scrolling element and serves all the rows.
  const { drag, handlers } = useFixtureDrag(isInteractive, () => chooseGap(null));
  // Kept stable because it reaches each memoised block. A new function on each render would draw
  // them all again during a drag.
  const select = useCallback(
    (id: string) => {
      chooseGap(null);
      onSelectFixture(id);
    },
    [onSelectFixture],
  );

  // A large rig has dozens of universes, of which a few are in sight. The one that a fixture is dragged out of stays.
  const scroller = useRef<HTMLDivElement>(null);
  // In ascending order, as the map was built that way. The virtualizer deals in positions in this
  // list, not in universe numbers: with universes 1, 4 and 7, index 1 is universe 4.
  const numbers = [...universes.keys()];
  // The index of the row that holds the dragged block according to the show, or -1 when nothing is
  // dragged or the block isn't found.
  const held = drag
    ? numbers.findIndex((number) => universes.get(number)?.some((range) => isDragged(range, drag)))
    : -1;
  const tracks = useVirtualizer({
    count: numbers.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => TRACK_HEIGHT,
    gap: TRACK_GAP,
    overscan: 2,
    // The held row may already be among the visible ones, and the set keeps it from being rendered
    // twice under one key. With rows 3 to 6 in range, holding 5 adds nothing and holding 0 gives
    // 3, 4, 5, 6, 0. The order doesn't matter, since each row is placed by its own start.
    rangeExtractor: (range) => [...new Set([...defaultRangeExtractor(range), ...(held < 0 ? [] : [held])])],
  });

  // Computed from the current ranges on each render, so a chosen gap that was filled, closed or
  // resized is no longer found among them.
  const gaps = chosenGap ? gapsBetween(chosenGap.universe, universes.get(chosenGap.universe) ?? []) : [];
  // Setting state while rendering makes React render again at once, before a delete key for a
  // stale gap can be shown. It can't loop, because the choice is null the next time.
  if (chosenGap && !gaps.some((gap) => isSameGap(gap, chosenGap))) chooseGap(null);

  return (
    <section className="universe-map" aria-label="Patched DMX universe ranges">
      <header>
        <h3>Patched Universes</h3>
        <p className="caption">
          {isInteractive
            ? 'Drag a fixture to snap it beside another fixture. Select an empty range to close the gap.'
            : 'Finish the current action to edit universe spacing.'}
        </p>
        {chosenGap && isInteractive && <DeleteGapKey gap={chosenGap} />}
        <span className="caption">{counted(fixtures.length, 'fixture')}</span>
      </header>
      <div ref={scroller} className="universes" {...handlers}>
        <div style={{ height: tracks.getTotalSize() }}>
          {tracks.getVirtualItems().map(({ index, start }) => {
            // The cast holds because the indexes stay below the count, which is the length of this
            // list.
            const universe = numbers[index] as number;
            return (
              <Universe
                key={universe}
                top={start}
                universe={universe}
                ranges={universes.get(universe) ?? []}
                types={types}
                isInteractive={isInteractive}
                chosenGap={chosenGap?.universe === universe ? chosenGap : null}
                drag={index === held || drag?.target?.universe === universe ? drag : null}
                onChooseGap={chooseGap}
                onSelectFixture={select}
                onShowRouting={onShowRouting}
              />
            );
          })}
        </div>
      </div>
    </section>
  );
}

/**
 * Acts on the gap it is given; the map renders it only while a gap is chosen and editing is
 * possible.
 */
function DeleteGapKey({ gap }: { gap: DmxGap }) {
  const app = useApp();
  const { universe, start, end, size } = gap;
  return (
    <Key
      look="danger"
      aria-label={`Delete gap U${universe}.${start}-${end}`}
      title={`Shift all later fixtures up by ${channels(size)}`}
      onClick={() => deletePatchGap(app, gap)}
    >
      Delete gap
    </Key>
  );
}

interface UniverseProps {
  top: number;
  universe: number;
  /** By address. */
  ranges: readonly PatchedRange[];
  types: readonly Personality[];
  isInteractive: boolean;
  /**
   * Null unless the chosen gap lies in this universe, so choosing one redraws only the rows that
   * gain or lose it.
   */
  chosenGap: DmxGap | null;
  /** Of one of its fixtures, or into it. */
  drag: FixtureDrag | null;
  onChooseGap(gap: DmxGap | null): void;
  onSelectFixture(id: string): void;
  onShowRouting(): void;
}

/**
 * Blocks come after gaps in the track, then overlaps, then the preview, so later ones are painted
 * over earlier ones unless the styles say otherwise. Gaps are worked out here from the ranges and
 * are not stored.
 */
const Universe = memo(function Universe({
  top,
  universe,
  ranges,
  types,
  isInteractive,
  chosenGap,
  drag,
  onChooseGap,
  onSelectFixture,
  onShowRouting,
}: UniverseProps) {
  const app = useApp();
  // The selector gives a yes or no for this universe alone, so a row needn't follow the whole list
  // of unsent ones.
  const isUnsent = useSlice(app.show, ({ show }) => unsentUniverses(show).includes(universe));
  // The show's own types come first; the lookup among the built-in types is for ids that the show
  // doesn't have.
  const typeOf = ({ personalityId }: Fixture) => byId(types).get(personalityId) ?? findPersonality(personalityId);
  // Only the row the drag points at looks up the fixture; elsewhere this is false. It reads the
  // store without subscribing, as a moving drag renders the row anyway.
  const dragged = drag?.target?.universe === universe && byId(app.show.getState().show.fixtures).get(drag.fixtureId);
  // A drag moves one break, so the preview is as wide as that break alone. With 16 channels and a
  // target address of 101 it covers 101 to 116.
  const draggedSize = dragged && new Map(breakFootprints(typeOf(dragged))).get(drag.dmxBreak);
  return (
    <div className="universe" style={{ top }}>
      {isUnsent ? (
        <button
          type="button"
          className="not-sent"
          title={`Universe ${universe} isn't sent. Give it an output in Universe Routing.`}
          onClick={onShowRouting}
        >
          <b>{`U${universe}`}</b>
          <small>
            <Dot state="off" />
            Not sent
          </small>
        </button>
      ) : (
        <b>{`U${universe}`}</b>
      )}
      <div className="track" data-universe={universe}>
        {gapsBetween(universe, ranges).map((gap) => {
          // Clicking the chosen gap again lets go of it. The gaps are new objects on each render,
          // so they are compared by their numbers.
          const { start, end, size } = gap;
          const isChosen = chosenGap !== null && isSameGap(gap, chosenGap);
          return (
            <button
              key={start}
              type="button"
              className="address-gap"
              style={range(start, end)}
              disabled={!isInteractive}
              aria-pressed={isChosen}
              aria-label={`Gap universe ${universe}, addresses ${start} to ${end}, ${channels(size)}`}
              title={`Empty ${universe}.${start}-${end} (${channels(size)}) Click to select.`}
              onClick={() => onChooseGap(isChosen ? null : gap)}
            />
          );
        })}
        {ranges.map((dmxRange, place) => {
          // Fixture id and break together make the key, since one fixture can have several blocks
          // in the same universe. Passing the start of the following block relies on the ranges
          // being in address order.
          const { fixture, dmxBreak, start, end } = dmxRange;
          return (
            <Block
              key={`${fixture.id} ${dmxBreak}`}
              fixture={fixture}
              dmxBreak={dmxBreak}
              universe={universe}
              from={start}
              to={end}
              next={ranges[place + 1]?.start}
              colour={fixture.typeColour || fixtureTypeColour(typeOf(fixture))}
              isDragged={drag !== null && isDragged(dmxRange, drag)}
              onSelect={onSelectFixture}
            />
          );
        })}
        <Overlaps universe={universe} />
        {draggedSize && drag?.target && (
          <i className="snap-preview" style={range(drag.target.address, drag.target.address + draggedSize - 1)} />
        )}
      </div>
      <span>{universeSize}</span>
    </div>
  );
});

/** Channels that more than one fixture listens to. */
function Overlaps({ universe }: { universe: number }) {
  const app = useApp();
  // Overlaps come from the displayed engine state and not from the ranges drawn here.
  const conflicts = useSlice(app.output, ({ displayed }) => displayed.engine.conflicts);
  return conflicts
    .filter((conflict) => conflict.universe === universe)
    .map(({ fixtureId, otherFixtureId, start, end }) => (
      <i key={`${fixtureId} ${otherFixtureId}`} className="overlap" style={range(start, end)} />
    ));
}

interface BlockProps {
  fixture: Fixture;
  dmxBreak: number;
  universe: number;
  from: number;
  to: number;
  /** Where the next fixture begins, perhaps inside this one. */
  next: number | undefined;
  colour: string;
  isDragged: boolean;
  onSelect(id: string): void;
}

const Block = memo(function Block({
  fixture,
  dmxBreak,
  universe,
  from,
  to,
  next = universeSize + 1,
  colour,
  isDragged,
  onSelect,
}: BlockProps) {
  // Selection is read from the fixture record itself, so a selected block redraws through its
  // fixture prop.
  const { id, fixtureNumber, selected } = fixture;
  const name = dmxBreak === 1 ? fixture.name : `${fixture.name} · Break ${dmxBreak}`;
  // A number is whole or not there, so it stands in what can be seen.
  const seen = next > from ? Math.min(to, next - 1) : to;
  // The block is drawn only as far as it can be seen, while its label and title give the full
  // range. From 1 to 20 with the next start at 11, it is drawn over 1 to 10. When both start at
  // the same address there is no visible part to cut to, so it keeps its full width. The last
  // block is cut at the end of the universe.
  return (
    <button
      type="button"
      className={classes('block', selected && 'selected', isDragged && 'dragging')}
      style={{ ...range(from, seen), ...cssVariables({ type: colour }) }}
      data-fixture={id}
      data-break={dmxBreak}
      data-touch-drag-scroll-ignore="true"
      aria-label={`Fixture ${fixtureNumber} ${name}, universe ${universe}, addresses ${from} to ${to}`}
      title={`${fixtureNumber} ${name}: ${universe}.${from}-${to}`}
      onClick={() => onSelect(id)}
    >
      <b>{fixtureNumber}</b>
      <span>{name}</span>
    </button>
  );
});

/** The universes in use and what is patched in them, both in order; the first universe when there are none. */
function byUniverse(fixtures: readonly Fixture[], types: readonly Personality[]): Map<number, PatchedRange[]> {
  const universes = occupiedDmxRanges(fixtures, types);
  // Sorted by number, since the default sort compares text and would put universe 10 before 2. An
  // empty show still gets one row, with no ranges in it.
  return universes.size > 0 ? new Map([...universes].sort(([a], [b]) => a - b)) : new Map([[1, []]]);
}

/**
 * The break has to match too, or dragging one part of a fixture would mark its other blocks as
 * well.
 */
const isDragged = ({ fixture, dmxBreak }: PatchedRange, drag: FixtureDrag) =>
  fixture.id === drag.fixtureId && dmxBreak === drag.dmxBreak;
const isSameGap = (a: DmxGap, b: DmxGap) => a.universe === b.universe && a.start === b.start && a.end === b.end;
const channels = (count: number) => counted(count, 'channel');
/**
 * Both ends are included, hence the + 1: from 5 to 8 is a size of 4. The style sheet turns the two
 * variables into position and width.
 */
const range = (from: number, to: number) => cssVariables({ from, size: to - from + 1 });
