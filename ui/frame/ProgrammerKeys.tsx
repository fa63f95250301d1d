import { Eraser, LocateFixed } from 'lucide-react';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { isSomethingToClear, locateFixtures, pressClear } from '../commands/programmer/commands';
import { control, Key } from '../shared';

export function ProgrammerKeys() {
  const app = useApp();
  const isSelected = useSlice(app.show, ({ show }) => show.fixtures.some((fixture) => fixture.selected));
  const holdsValues = useSlice(app.programmer, () => isSomethingToClear(app));
  const runsEffects = useSlice(app.show, () => isSomethingToClear(app));
  const holds = holdsValues || runsEffects;
  return (
    <>
      <Key
        stacked
        icon={Eraser}
        latched={isSelected || holds}
        holdsProgrammed={holds}
        {...control('Clear', 'global:clear')}
        onClick={() => pressClear(app)}
      >
        Clear
      </Key>
      {/* It does its work once, so it has no light. Keys of controllers are lit by this while there are lamps to locate. */}
      <Key
        stacked
        icon={LocateFixed}
        aria-pressed={isSelected}
        {...control('Locate selected fixtures', 'global:locate')}
        onClick={() => locateFixtures(app)}
      >
        Locate
      </Key>
    </>
  );
}
