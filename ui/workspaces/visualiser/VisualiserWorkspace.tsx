import { Lightbulb, Maximize, SwatchBook } from 'lucide-react';
import { useRef, useState } from 'react';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ControlWindow } from '../../../domain/records/layout';
import { shownLayout } from '../../../domain/stage/shown-layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { setFixtureLook } from '../../commands/visualiser/fixtures';
import { showLayout } from '../../commands/visualiser/layouts';
import { useViewMode } from '../../commands/visualiser/view';
import { Choice, EmptyState, IconKey } from '../../shared';
import type { WorkspaceProps } from '../workspace';
import { PlanView } from './plan/PlanView';
import { SpaceView } from './SpaceView';
import { stageTrouble } from './stage-handles';
import { VisualiserActions } from './VisualiserActions';
import { VisualiserFixtureSettingsDialog } from './VisualiserFixtureSettingsDialog';
import './visualiser.css';

/** The stage on the screen, with every lamp as it shines. */
export default function VisualiserWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const layoutId = useSlice(app.show, ({ show }) => shownLayout(show, panel?.visualiserLayoutId)?.id);
  const isEmpty = useSlice(app.show, ({ show }) => show.fixtures.length === 0);
  const isBlind = useSlice(app.programmer, ({ programmer }) => programmer.blind);
  const mode = useViewMode(panel);
  const trouble = useSlice(stageTrouble(app), ({ sentence }) => sentence);
  const view = useRef<{ fitAll(): void }>(null);
  const tools = (
    <>
      {!panel && (
        <div className="canvas-tools stage-top">
          <VisualiserActions />
        </div>
      )}
      <div className="canvas-tools end">
        <FixtureLookKey />
        <IconKey icon={Maximize} label="Fit all" onClick={() => view.current?.fitAll()} />
      </div>
      {isBlind && <span className="blind-mark">Blind preview</span>}
    </>
  );
  return (
    <div className="stage-view">
      {mode === '3d' && !trouble ? (
        <SpaceView
          ref={view}
          panel={panel}
          layoutId={layoutId}
          onUnavailable={(sentence) => stageTrouble(app).setState({ sentence })}
        >
          {tools}
        </SpaceView>
      ) : (
        <div className="stage-picture">
          <PlanView
            ref={view}
            layoutId={layoutId}
            mimics={panel?.visualiser2DFixtureMimicSize ?? 'large'}
            hasKeysAbove={!panel}
          />
          {isEmpty && (
            <EmptyState
              icon={Lightbulb}
              title="No fixtures"
              body="Patch fixtures in the Patch workspace; they appear here where they hang."
            />
          )}
          <LayoutSwitcher panel={panel} layoutId={layoutId} />
          {tools}
          {mode === '3d' && <p className="stage-trouble">{trouble}</p>}
        </div>
      )}
    </div>
  );
}

/** In a panel only on request: there it takes room from the lamps. */
function LayoutSwitcher({ panel, layoutId }: { panel: ControlWindow | undefined; layoutId: string | undefined }) {
  const app = useApp();
  const layouts = useSlice(app.show, ({ show }) => show.visualiserLayouts);
  const isWanted = panel ? panel.showVisualiserLayoutSwitcher === true : layouts.length > 1;
  if (!isWanted || layoutId === undefined) return null;
  return (
    <Choice
      label="Layout"
      className="canvas-tools stage-layouts"
      tabs={layouts.map(({ id, name }) => ({ id, label: name }))}
      active={layoutId}
      onSelect={(id) => showLayout(app, id, panel)}
    />
  );
}

/** The gel and the optics of the selected lamp. */
function FixtureLookKey() {
  const app = useApp();
  const [isOpen, setOpen] = useState(false);
  const locked = useSlice(app.window, (state) => state.locked);
  const fixture = useSlice(app.show, ({ show }) => {
    const [first, ...others] = selectedFixturesInOrder(show);
    return others.length === 0 ? first : undefined;
  });
  if (locked) return null;
  return (
    <>
      <IconKey
        icon={SwatchBook}
        label={fixture ? `Beam and gel of ${fixture.name}` : 'Beam and gel: select one fixture'}
        disabled={!fixture}
        onClick={() => setOpen(true)}
      />
      {isOpen && fixture && (
        <VisualiserFixtureSettingsDialog
          fixture={fixture}
          onSave={(settings) => setFixtureLook(app, fixture.id, settings)}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
