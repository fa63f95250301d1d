import { Eraser, LocateFixed } from 'lucide-react';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { isSomethingToClear, locateFixtures, pressClear } from '../commands/programmer/commands';
import { Key } from '../shared';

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
        data-midi-control="global:clear"
        data-midi-label="Clear"
        onClick={() => pressClear(app)}
      >
        Clear
      </Key>
      <Key
        stacked
        icon={LocateFixed}
        latched={isSelected}
        data-midi-control="global:locate"
        data-midi-label="Locate selected fixtures"
        onClick={() => locateFixtures(app)}
      >
        Locate
      </Key>
    </>
  );
}
