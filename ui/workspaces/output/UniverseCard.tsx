import { Cable, Trash2 } from 'lucide-react';
import { memo } from 'react';
import { counted } from '../../../domain/core/text';
import { highestUniverse } from '../../../domain/output/universes';
import type { DmxUniverse } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { updateUniverse } from '../../commands/output/universes';
import { NumberField, TextField } from '../../fields';
import { classes, Icon, IconKey, Switch } from '../../shared';
import { useHand, useTarget } from './hand';
import { type Outputs, RouteChip } from './RouteChip';

interface UniverseCardProps {
  universe: DmxUniverse;
  /** The highest number of all universes: only that one can be removed. */
  highest: number;
  /** Fixtures in it; counted for the highest one only. */
  patched: number;
  outputs: Outputs;
  onAddRoute(universe: number): void;
  onEditRoute(universe: number, routeId: string): void;
  onRemove(universe: number): void;
}

/** Memoised: a change draws the cards anew that it touches, of sixty-four or more. */
export const UniverseCard = memo(function UniverseCard({
  universe: { universe, name, enabled, priority, refreshRate, outputRoutes },
  highest,
  patched,
  outputs,
  onAddRoute,
  onEditRoute,
  onRemove,
}: UniverseCardProps) {
  const app = useApp();
  const hand = useHand();
  const { isOver, handlers } = useTarget(universe);
  const change = (fields: Partial<DmxUniverse>) => updateUniverse(app, universe, fields);
  const obstacle = removalObstacle(universe, highest, patched);
  return (
    <li className={classes('universe-card', !enabled && 'is-off', isOver && 'is-over')} {...handlers}>
      <div className="universe-head">
        <Switch label={`U${universe}`} checked={enabled} onChange={(on) => change({ enabled: on })} />
        <NumberField
          aria-label="Universe"
          value={universe}
          integer
          min={1}
          max={highestUniverse}
          onCommit={(number) => change({ universe: number })}
        />
        <TextField
          className="input name"
          aria-label={`Universe ${universe} name`}
          required
          value={name}
          onCommit={(text) => change({ name: text })}
        />
        <NumberField
          aria-label="Priority"
          value={priority}
          integer
          min={1}
          max={200}
          onCommit={(number) => change({ priority: number })}
        />
        <NumberField
          aria-label="Refresh"
          value={refreshRate}
          integer
          min={30}
          max={44}
          onCommit={(rate) => change({ refreshRate: rate })}
        />
        <IconKey
          icon={Trash2}
          look="quiet"
          label={obstacle ?? `Remove Universe ${universe}`}
          disabled={obstacle !== undefined}
          onClick={() => onRemove(universe)}
        />
      </div>
      <ul className="output-routes">
        {outputRoutes.map((route) => (
          <RouteChip key={route.id} universe={universe} route={route} outputs={outputs} onEdit={onEditRoute} />
        ))}
        {outputRoutes.length === 0 && (
          <li>
            <button type="button" className="output-drop" onClick={() => onAddRoute(universe)}>
              <Icon of={Cable} />
              Drop output device or port here
            </button>
          </li>
        )}
      </ul>
      <button
        type="button"
        className="universe-target"
        aria-label={`Put it on Universe ${universe}`}
        onClick={() => hand.putDown(universe)}
      />
    </li>
  );
});

function removalObstacle(universe: number, highest: number, patched: number): string | undefined {
  if (universe === 1) return 'Universe 1 is required';
  if (universe !== highest) return `Remove Universe ${highest} first`;
  if (patched > 0) return `Repatch ${counted(patched, 'fixture')} before removing this universe`;
  return undefined;
}
