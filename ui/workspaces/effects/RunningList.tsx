import { Pause, Play, RotateCcw, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { EffectInstance } from '../../../domain/records/effects';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { runsRecordedEffects } from '../../commands/effects/recorded';
import { pauseEffect, playEffect, removeEffect, restartEffect } from '../../commands/effects/run';
import { classes, control, Dot, EmptyState, IconKey } from '../../shared';

interface RunningListProps {
  effects: readonly EffectInstance[];
  chosen: EffectInstance | undefined;
  onChoose(effectId: string): void;
}

/** The effects of the programmer: the name chooses one, the keys act on it. */
export function RunningList({ effects, chosen, onChoose }: RunningListProps) {
  const app = useApp();
  const bpm = useSlice(app.timing, (state) => state.effectBpm);
  return (
    <section className="running-list" aria-label="Active Effects">
      <header>
        <h3>Active Effects</h3>
        <span className="caption">{`${Math.round(bpm)} BPM`}</span>
      </header>
      {effects.length === 0 && <NoEffects />}
      {effects.map((effect) => (
        <RunningEffect
          key={effect.id}
          effect={effect}
          isChosen={effect === chosen}
          onChoose={() => onChoose(effect.id)}
        />
      ))}
    </section>
  );
}

/** Lamps may move all the same. */
function NoEffects() {
  const app = useApp();
  const [runsOthers, setRunsOthers] = useState(() => runsRecordedEffects(app));
  useEffect(() => app.clock.every(500, () => setRunsOthers(runsRecordedEffects(app))), [app]);
  return runsOthers ? (
    <EmptyState
      title="Effects of cues or looks run"
      body="To end them, lower their fader, set their cue's Tracking to Cue Only or edit its Effects."
    />
  ) : (
    <EmptyState title="No active effects" body="Select fixtures, then choose New." />
  );
}

interface RunningEffectProps {
  effect: EffectInstance;
  isChosen: boolean;
  onChoose(): void;
}

function RunningEffect({ effect, isChosen, onChoose }: RunningEffectProps) {
  const app = useApp();
  const { id, name, enabled, fixtureIds } = effect;
  return (
    <div className={classes('running-effect', enabled ? 'enabled' : 'paused', isChosen && 'selected')}>
      <button type="button" className="choose" aria-current={isChosen} onClick={onChoose}>
        <Dot state={enabled ? 'live' : 'off'} />
        <b>{name}</b>
        <small>{`${fixtureIds.length} fx`}</small>
      </button>
      <IconKey
        icon={enabled ? Pause : Play}
        look="quiet"
        label={enabled ? 'Pause effect' : 'Play effect'}
        {...control(`${enabled ? 'Pause' : 'Play'} ${name}`, 'effect:<id>:play-pause', { id })}
        onClick={() => (enabled ? pauseEffect(app, id) : playEffect(app, id))}
      />
      <IconKey
        icon={RotateCcw}
        look="quiet"
        label="Restart effect"
        {...control(`Restart ${name}`, 'effect:<id>:restart', { id })}
        onClick={() => restartEffect(app, id)}
      />
      <IconKey
        icon={Trash2}
        look="quiet"
        label="Remove effect"
        {...control(`Remove ${name}`, 'effect:<id>:remove', { id })}
        onClick={() => removeEffect(app, id)}
      />
    </div>
  );
}
