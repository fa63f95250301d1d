import { AudioLines, Metronome, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { readShowSetting } from '../../../domain/show/settings';
import { useApp } from '../../app/context';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { tapGlobalEffectTempo } from '../../commands/effects/tempo';
import { control, cssVariables, Key } from '../../shared';
import { activeEffectsArea } from '../../shared/tables/areas';
import { ColumnHandle, usePaneWidth } from '../ColumnHandle';
import { EffectEditor } from './EffectEditor';
import { EffectPicker } from './EffectPicker';
import { RunningList } from './RunningList';
import './effects.css';

/** Tempo, the effects that run, and the one that is chosen: choose, set, see, from left to right. */
export default function EffectsWorkspace() {
  const app = useApp();
  const effects = useSlice(app.show, ({ show }) => show.effects);
  const [chosenId, choose] = useState<string>();
  const [isPicking, setPicking] = useState(false);
  const [width, resize] = usePaneWidth('effectsList', activeEffectsArea);
  const chosen = effects.find(({ id }) => id === chosenId) ?? effects[0];

  const isRequested = useSlice(app.layout, (state) => state.newEffectRequested);
  useEffect(() => {
    if (!isRequested) return;
    setPicking(true);
    app.layout.setState({ newEffectRequested: false });
  }, [app, isRequested]);

  return (
    <div className="effects-workspace" data-midi-scope="workspace:effects" style={cssVariables({ list: `${width}px` })}>
      <div className="effects-bar">
        <Tempo />
        <Key
          icon={Metronome}
          className="tap"
          {...control('Global effect tap tempo', 'effects:global-tap')}
          onClick={() => tapGlobalEffectTempo(app)}
        >
          Global Tap
        </Key>
        <AudioSync />
        <span className="count">{`${effects.length} active`}</span>
        <Key look="primary" icon={Plus} {...control('New effect', 'effects:new')} onClick={() => setPicking(true)}>
          New
        </Key>
      </div>
      <RunningList
        effects={effects}
        chosen={chosen}
        onChoose={(id) => {
          choose(id);
          setPicking(false);
        }}
      />
      <ColumnHandle
        label="Resize active effects list"
        {...activeEffectsArea}
        edge="right"
        width={width}
        onResize={resize}
      />
      {isPicking ? (
        <EffectPicker
          onClose={() => setPicking(false)}
          onStart={(id) => {
            choose(id);
            setPicking(false);
          }}
        />
      ) : (
        chosen && <EffectEditor key={chosen.id} effect={chosen} onChoose={choose} />
      )}
    </div>
  );
}

/** The music taps the tempo. */
function AudioSync() {
  const app = useApp();
  const isOn = useSlice(app.show, ({ show }) => readShowSetting(show.userSettings, 'automaticTempoDetectionEnabled'));
  return (
    <Key
      icon={AudioLines}
      latched={isOn}
      className="audio-sync"
      title="Toggle automatic tempo detection from the selected audio input"
      onClick={() => setShowSetting(app, 'automaticTempoDetectionEnabled', !isOn)}
    >
      {isOn ? 'Audio Sync On' : 'Audio Sync Off'}
    </Key>
  );
}

/** The tempo that new effects start with, and its beat. */
function Tempo() {
  const app = useApp();
  const bpm = useSlice(app.timing, (state) => state.effectBpm);
  return (
    <div
      className="tempo"
      aria-live="polite"
      title={`Beat pulse at ${Math.round(bpm)} BPM`}
      style={cssVariables({ bpm: Math.max(1, bpm) })}
    >
      <i className="beat" />
      <b>{Math.round(bpm)}</b>
      {' BPM'}
    </div>
  );
}
