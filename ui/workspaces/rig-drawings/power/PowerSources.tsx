import { useVirtualizer } from '@tanstack/react-virtual';
import { Plus, Sparkles, SquarePen } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import {
  flattenPowerSourceTree,
  type PowerSourceRow,
  powerSourcePhase,
  powerSourcePresets,
} from '../../../../domain/power/sources';
import type { PowerSource } from '../../../../domain/records/power';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { markForDelete } from '../../../commands/modes/delete/marks';
import { useModeMarks } from '../../../commands/modes/use-marks';
import { powerDesk } from '../../../commands/power/desk';
import { addPowerSources } from '../../../commands/power/power';
import { classes, cssVariables, EmptyState, Field, IconKey, Key, Select } from '../../../shared';

const presets = powerSourcePresets.map(({ id, label }) => ({ value: id, label }));
const ROW_HEIGHT = 46;

interface PowerSourcesProps {
  sources: readonly PowerSource[];
  selectedId: string;
  onSelect(id: string): void;
  onEdit(id: string): void;
  onAutoPatch(): void;
}

/** The distribution as a tree. Only rows in sight exist: a big rig has thousands of circuits. */
export function PowerSources({ sources, selectedId, onSelect, onEdit, onAutoPatch }: PowerSourcesProps) {
  const app = useApp();
  const desk = powerDesk(app);
  const { presetId, collapsedIds } = useSlice(desk, (state) => state);
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const hasFixtures = useSlice(app.show, ({ show }) => show.fixtures.length > 0);
  const marks = useModeMarks('power-source');
  const rows = useMemo(() => flattenPowerSourceTree(sources, collapsedIds), [sources, collapsedIds]);
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => region,
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
    // With a chosen trunk its first circuit comes into sight.
    scrollPaddingEnd: ROW_HEIGHT,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice comes into sight, not a folded row
  useEffect(() => {
    const place = rows.findIndex(({ source }) => source.id === selectedId);
    if (place >= 0) virtualizer.scrollToIndex(place);
  }, [virtualizer, region, selectedId]);

  const toggle = (id: string) => {
    const next = new Set(collapsedIds);
    if (!next.delete(id)) next.add(id);
    desk.setState({ collapsedIds: next });
  };
  return (
    <section className="scene-pane power-sources" aria-label="Power sources">
      <header>
        <h3>Power sources</h3>
      </header>
      <div className="power-add">
        <Field label="Preset">
          <Select
            aria-label="Power source preset"
            value={presetId}
            options={presets}
            onChange={(id) => desk.setState({ presetId: id })}
          />
        </Field>
        <Key
          icon={Plus}
          title={powerSourcePresets.find(({ id }) => id === presetId)?.description}
          disabled={isDeleting}
          onClick={() => addPowerSources(app, presetId)}
        >
          Add
        </Key>
        <Key
          icon={Sparkles}
          title="Create Socapex circuits by fixture location and position"
          disabled={isDeleting || !hasFixtures}
          onClick={onAutoPatch}
        >
          Auto Patch
        </Key>
      </div>
      <div ref={setRegion} className="power-tree goes-on">
        {rows.length === 0 && (
          <EmptyState
            title="No power sources"
            body="Add one from a preset, or let Auto Patch make the trunks for the whole rig."
          />
        )}
        <div className="power-rows" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            const row = rows[index] as PowerSourceRow;
            const { id } = row.source;
            return (
              <SourceRow
                key={id}
                row={row}
                sources={sources}
                top={start}
                isSelected={id === selectedId}
                isDeleting={isDeleting}
                isMarked={marks(id).deleteMarked === true}
                onToggle={() => toggle(id)}
                onPress={() => (isDeleting ? markForDelete(app, 'power-source', [id]) : onSelect(id))}
                onEdit={() => onEdit(id)}
              />
            );
          })}
        </div>
      </div>
    </section>
  );
}

interface SourceRowProps {
  row: PowerSourceRow;
  sources: readonly PowerSource[];
  top: number;
  isSelected: boolean;
  isDeleting: boolean;
  isMarked: boolean;
  onToggle(): void;
  onPress(): void;
  onEdit(): void;
}

function SourceRow({ row, sources, top, isSelected, isDeleting, isMarked, ...on }: SourceRowProps) {
  const { source, depth, hasChildren, expanded } = row;
  const { name, connector, cableLengthMetres } = source;
  // "Circuit 4": what tells it from those beside it is never cut, and no figure either.
  const end = /( \S+)? \d+$/.exec(name)?.index ?? name.length;
  const length = cableLengthMetres === undefined ? '' : ` · ${cableLengthMetres} m`;
  const title = `${expanded ? 'Hide' : 'Show'} child sources`;
  return (
    <div
      className={classes('power-source', isSelected && 'selected')}
      style={{ ...cssVariables({ depth }), height: ROW_HEIGHT, translate: `0 ${top}px` }}
    >
      {hasChildren ? (
        <button
          type="button"
          className="power-fold folds"
          title={title}
          aria-label={`${title} for ${name}`}
          aria-expanded={expanded}
          onClick={on.onToggle}
        />
      ) : (
        <span className="power-fold" />
      )}
      <button
        type="button"
        className={classes('power-name', isDeleting && 'global-target', isMarked && 'delete-marked')}
        aria-pressed={isDeleting ? isMarked : isSelected}
        onClick={on.onPress}
      >
        <b>
          <span>{name.slice(0, end)}</span>
          {name.slice(end)}
        </b>
        <small>
          <span>{connector}</span>
          {` · Phase ${powerSourcePhase(source, sources) ?? '—'}${length}`}
        </small>
      </button>
      <IconKey look="quiet" icon={SquarePen} label={`Edit ${name}`} disabled={isDeleting} onClick={on.onEdit} />
    </div>
  );
}
