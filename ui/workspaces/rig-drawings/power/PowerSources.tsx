import { ChevronDown, ChevronRight, Plus, Sparkles, SquarePen } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { PowerSource } from '../../../../domain/power/records';
import { flattenPowerSourceTree, powerSourcePhase, powerSourcePresets } from '../../../../domain/power/sources';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { markForDelete } from '../../../commands/modes/delete/marks';
import { useModeMarks } from '../../../commands/modes/use-marks';
import { addPowerSources, powerDesk } from '../../../commands/rig-drawings/power';
import { classes, Field, IconKey, Key, Select } from '../../../shared';

const presets = powerSourcePresets.map(({ id, label }) => ({ value: id, label }));

interface PowerSourcesProps {
  sources: readonly PowerSource[];
  selectedId: string;
  onSelect(id: string): void;
  onEdit(id: string): void;
  onAutoPatch(): void;
}

export function PowerSources({ sources, selectedId, onSelect, onEdit, onAutoPatch }: PowerSourcesProps) {
  const app = useApp();
  const [presetId, choose] = useState(powerSourcePresets[0]?.id ?? '');
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const hasFixtures = useSlice(app.show, ({ show }) => show.fixtures.length > 0);
  const collapsedIds = useSlice(powerDesk(app), (state) => state.collapsedIds);
  const marks = useModeMarks('power-source');
  const rows = useMemo(() => flattenPowerSourceTree(sources, collapsedIds), [sources, collapsedIds]);
  const toggle = (id: string) => {
    const next = new Set(collapsedIds);
    if (!next.delete(id)) next.add(id);
    powerDesk(app).setState({ collapsedIds: next });
  };
  return (
    <section className="scene-pane power-sources" aria-label="Power sources">
      <header>
        <h3>Power sources</h3>
      </header>
      <div className="goes-on">
        <Field label="Preset">
          <Select aria-label="Power source preset" value={presetId} options={presets} onChange={choose} />
        </Field>
        <div className="power-keys">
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
        {rows.map(({ source, depth, hasChildren, expanded }) => {
          const { id, name, connector, cableLengthMetres } = source;
          const { deleteMarked } = marks(id);
          const word = expanded ? 'Hide' : 'Show';
          return (
            <div
              key={id}
              className={classes('power-row', id === selectedId && 'selected')}
              style={{ paddingLeft: 12 * depth }}
            >
              {hasChildren ? (
                <IconKey
                  look="quiet"
                  icon={expanded ? ChevronDown : ChevronRight}
                  aria-label={`${word} child sources for ${name}`}
                  label={`${word} child sources`}
                  onClick={() => toggle(id)}
                />
              ) : (
                <span />
              )}
              <button
                type="button"
                className={classes(isDeleting && 'global-target', deleteMarked && 'delete-marked') || undefined}
                aria-current={id === selectedId || undefined}
                onClick={() => (isDeleting ? markForDelete(app, 'power-source', [id]) : onSelect(id))}
              >
                <b>{name}</b>
                <span className="power-row-facts">
                  {connector} · Phase {powerSourcePhase(source, sources) ?? '—'}
                  {cableLengthMetres !== undefined && ` · ${cableLengthMetres} m`}
                </span>
              </button>
              <IconKey
                look="quiet"
                icon={SquarePen}
                label={`Edit ${name}`}
                disabled={isDeleting}
                onClick={() => onEdit(id)}
              />
            </div>
          );
        })}
      </div>
    </section>
  );
}
