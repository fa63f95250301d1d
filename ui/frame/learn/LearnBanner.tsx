import { Radio, X } from 'lucide-react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { finishMidiLearn, midiLearn, skipMidiLearnTarget, toggleMidiLearn } from '../../commands/control/learn';
import { Icon, IconKey, Key } from '../../shared';
import './learn.css';

/** Says what learning waits for, over the panels' headers, where there is least to learn. */
export function LearnBanner() {
  const app = useApp();
  const { active, latched, several, queue } = useSlice(midiLearn(app), (state) => state);
  if (!active) return null;
  const [target] = queue;
  return (
    <div className="learn-banner" role="status" data-midi-ignore="true">
      <Icon of={Radio} />
      <b>MIDI Learn</b>
      <span>{target ? `${target.label} selected; send MIDI now` : 'Select a control'}</span>
      {several && <Key onClick={() => skipMidiLearnTarget(app)}>Skip</Key>}
      {latched && <Key onClick={() => finishMidiLearn(app)}>Complete</Key>}
      <IconKey icon={X} label="Cancel MIDI learn" onClick={() => toggleMidiLearn(app)} />
    </div>
  );
}
