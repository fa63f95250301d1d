import type { ControlWindow } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { changeView, setViewMode, useView, useViewMode, type ViewMode } from '../../commands/visualiser/view';
import { Key, Tabs } from '../../shared';
import { CameraAngles } from './CameraAngles';
import { stageTrouble } from './stage-handles';

const modes: readonly { id: ViewMode; label: string }[] = [
  { id: '2d', label: '2D' },
  { id: '3d', label: '3D' },
];

/** What chooses the view, in the header of its panel. */
export function VisualiserActions({ panel }: { panel?: ControlWindow }) {
  const app = useApp();
  const mode = useViewMode(panel);
  const arrangesSet = useView(panel).visualiserScenePanelOpen === true;
  const hasTrouble = useSlice(stageTrouble(app), ({ sentence }) => sentence !== '');
  const select = (next: ViewMode) => {
    stageTrouble(app).setState({ sentence: '' });
    setViewMode(app, next, panel);
  };
  return (
    <>
      {mode === '3d' && !hasTrouble && (
        <>
          <CameraAngles panel={panel} />
          <Key
            look="quiet"
            latched={arrangesSet}
            title="Move trusses and the rest of the set in the picture"
            onClick={() => changeView(app, panel, { visualiserScenePanelOpen: !arrangesSet })}
          >
            Edit Scene
          </Key>
        </>
      )}
      <Tabs label="View" tabs={modes} active={mode} onSelect={select} />
    </>
  );
}
