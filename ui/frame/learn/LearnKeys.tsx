import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { finishMidiLearn, midiLearn, skipMidiLearnTarget, toggleMidiLearnLatch } from '../../commands/control/learn';
import { Key } from '../../shared';

/** How learning goes on. */
export function LearnKeys() {
  const app = useApp();
  const { active, latched, several } = useSlice(midiLearn(app), (state) => state);
  if (!active) return null;
  return (
    <div className="learn-keys" data-midi-ignore="true">
      <label className="key latch">
        <input
          type="checkbox"
          className="visually-hidden"
          checked={latched}
          onChange={() => toggleMidiLearnLatch(app)}
        />
        Latch
      </label>
      {several && <Key onClick={() => skipMidiLearnTarget(app)}>Skip</Key>}
      <Key onClick={() => finishMidiLearn(app)}>Complete</Key>
    </div>
  );
}
