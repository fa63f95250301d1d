import { Unplug, X } from 'lucide-react';
import { isAnythingSent, unsentText, unsentUniverses } from '../../domain/output/unsent';
import type { Show } from '../../domain/records/show';
import type { App } from '../app/app';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { dispatchAction } from '../commands/actions/dispatch';
import { outputStateOf } from '../commands/output/output-state';
import { control, Key, OutputReadout, PopoverKey, Slider } from '../shared';

// All the light at once: whether it leaves the desk, and what holds it back.

type OutputAction = 'output.blackout.set' | 'output.freeze.set' | 'output.grandMaster.set';

const set = (app: App, action: OutputAction, value: boolean | number) => void dispatchAction(app, action, { value });

/** A blackout doesn't reach the lamps either while the output is frozen. */
function heldBy({ freezeOutput, blackout }: Show): 'frozen' | 'blackout' | undefined {
  if (freezeOutput) return 'frozen';
  return blackout ? 'blackout' : undefined;
}

/** A press on the state of the output opens what acts on all of it. */
export function OutputState() {
  const app = useApp();
  const state = useSlice(app.output, ({ sendStatus }) => outputStateOf(sendStatus));
  const reachesLamps = useSlice(app.show, ({ show }) => isAnythingSent(show));
  const held = useSlice(app.show, ({ show }) => heldBy(show));
  return (
    <PopoverKey
      label="Output"
      minWidth={250}
      inLine="left"
      className="output-menu"
      trigger={(key) => (
        <OutputReadout
          {...key}
          state={state === 'error' ? state : reachesLamps ? (held ?? state) : 'off'}
          title="Blackout, Freeze output, Grand master"
        />
      )}
    >
      <OutputSwitches />
    </PopoverKey>
  );
}

function OutputSwitches() {
  const app = useApp();
  const blackout = useSlice(app.show, ({ show }) => show.blackout);
  const frozen = useSlice(app.show, ({ show }) => show.freezeOutput);
  const grandMaster = useSlice(app.show, ({ show }) => show.grandMaster);
  return (
    <>
      <Key
        latched={blackout}
        {...control('Blackout', 'safety:blackout')}
        onClick={() => set(app, 'output.blackout.set', !blackout)}
      >
        Blackout
      </Key>
      <Key
        latched={frozen}
        {...control('Freeze output', 'safety:freeze')}
        onClick={() => set(app, 'output.freeze.set', !frozen)}
      >
        Freeze output
      </Key>
      <div>
        <span>
          Grand master <b>{Math.round(grandMaster)}%</b>
        </span>
        <Slider
          aria-label="Grand master"
          value={grandMaster}
          step={1}
          {...control('Grand master', 'safety:grand-master')}
          onChange={(level) => set(app, 'output.grandMaster.set', level)}
        />
      </div>
    </>
  );
}

/**
 * What keeps the stage dark or still ends with a press, also when the controller that began it is gone. For universes
 * that nobody sends the press leads to their outputs.
 */
export function HeldBack() {
  const app = useApp();
  const blackout = useSlice(app.show, ({ show }) => show.blackout);
  const frozen = useSlice(app.show, ({ show }) => show.freezeOutput);
  const unsent = useSlice(app.show, ({ show }) => unsentText(unsentUniverses(show)));
  if (!blackout && !frozen && !unsent) return null;
  return (
    <div className="output-keys">
      {blackout && (
        <Key icon={X} title="End the blackout" onClick={() => set(app, 'output.blackout.set', false)}>
          Blackout
        </Key>
      )}
      {frozen && (
        <Key icon={X} title="Let the output go on" onClick={() => set(app, 'output.freeze.set', false)}>
          Output frozen
        </Key>
      )}
      {unsent && (
        <Key
          icon={Unplug}
          title="Choose outputs in Universe Routing"
          onClick={() => app.layout.setState({ drawer: 'patch', routingRequested: true })}
        >
          {unsent}
        </Key>
      )}
    </div>
  );
}
