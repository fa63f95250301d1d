import { Magnet, Move3d, Rotate3d } from 'lucide-react';
import { type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type { ControlWindow } from '../../../domain/records/layout';
import { readShowSetting } from '../../../domain/show/settings';
import { byId } from '../../../domain/show/show-index';
import { isOnFloor } from '../../../domain/stage/layouts';
import { shownLayout } from '../../../domain/stage/shown-layout';
import { readVisualiserSettings } from '../../../domain/visualiser/visualiser-settings';
import { useApp } from '../../app/context';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { moveOnStage } from '../../commands/visualiser/move';
import { leavesFixtures, selectOnStage } from '../../commands/visualiser/selection';
import { changeView, useView } from '../../commands/visualiser/view';
import { IconKey } from '../../shared';
import { useElementVisible } from '../../shared/page/element-visible';
import { panelCamera } from './cameras';
import { ScenePanel } from './scene-panel/ScenePanel';
import { LazyVisualiser3D } from './stage-3d/LazyVisualiser3D';
import type { StageEditing, StageMoves, Visualiser3DHandle } from './stage-3d/state';
import { stageHandles } from './stage-handles';
import { fixtureMoves, StageStates } from './stage-state';

interface SpaceViewProps {
  panel: ControlWindow | undefined;
  layoutId: string | undefined;
  ref: Ref<{ fitAll(): void }>;
  /** This computer can't draw it; the sentence says so. */
  onUnavailable(sentence: string): void;
  /** What lies on the picture. */
  children: ReactNode;
}

/** Trusses and the rest of the set are left alone while lamps are programmed. */
const none: readonly string[] = [];

/** The stage in space. React only hands it what stands there and what is selected; the light comes from the output. */
export function SpaceView({ panel, layoutId, ref, onUnavailable, children }: SpaceViewProps) {
  const app = useApp();
  const [element, setElement] = useState<HTMLElement | null>(null);
  const isVisible = useElementVisible(element);
  const [states] = useState(() => new StageStates());
  const [host] = useState(createHost);
  const mode = useSlice(app.show, ({ show }) => readShowSetting(show.userSettings, 'visualiser3dTransformMode'));
  const snap = useSlice(app.show, ({ show }) => readShowSetting(show.userSettings, 'visualiser3dTransformSnap'));
  const locked = useSlice(app.window, (state) => state.locked);
  const view = useView(panel);
  const arrangesSet = view.visualiserScenePanelOpen === true && !locked;
  const selectedObjectIds = useSlice(app.programmer, (state) => (arrangesSet ? state.selectedSceneObjectIds : none));
  const fixturesStay = useSlice(app.programmer, (state) => arrangesSet && leavesFixtures(state));
  const settings = useSlice(app.show, ({ show }) => readVisualiserSettings(show.userSettings));
  const state = useSlice(app.show, ({ show }) => {
    const layout = shownLayout(show, layoutId);
    return layout && states.next(show, layout, selectedObjectIds, fixturesStay);
  });
  const handle = useRef<Visualiser3DHandle>(null);
  useImperativeHandle(ref, () => ({ fitAll: () => handle.current?.fitAll() }), []);

  const register = (shown: Visualiser3DHandle | null) => {
    handle.current = shown;
    if (shown) stageHandles(app).set(panel?.id, shown);
    else stageHandles(app).delete(panel?.id);
  };
  const setMode = (next: StageEditing['mode']) => setShowSetting(app, 'visualiser3dTransformMode', next);
  const move = ({ fixtures, objects }: StageMoves) => {
    const { show } = app.show.getState();
    const known = byId(show.fixtures);
    const isStanding = (id: string) => {
      const fixture = known.get(id);
      return fixture !== undefined && isOnFloor(show, fixture);
    };
    moveOnStage(app, { fixtures: fixtureMoves(fixtures, isStanding), objects }, layoutId);
  };
  return (
    <>
      <div ref={setElement} className="stage-space">
        {arrangesSet ? (
          <ScenePanel panel={panel} layoutId={layoutId}>
            <StagePlace host={host} />
          </ScenePanel>
        ) : (
          <StagePlace host={host} />
        )}
      </div>
      {createPortal(
        <>
          {state && (
            <LazyVisualiser3D
              ref={register}
              state={state}
              settings={settings}
              visible={isVisible}
              sessionKey={panel?.id ?? `visualiser:${layoutId}`}
              editing={{ enabled: !locked, selectionEnabled: true, mode, snap }}
              camera={panelCamera(view)}
              onSelect={(pick) => selectOnStage(app, arrangesSet ? pick : { ...pick, showObjectIds: undefined })}
              onTransform={move}
              onCamera={(camera) => changeView(app, panel, { visualiser3DCamera: camera })}
              onUnavailable={onUnavailable}
            />
          )}
          {!locked && (
            <div className="canvas-tools">
              <IconKey icon={Move3d} label="Move" latched={mode === 'translate'} onClick={() => setMode('translate')} />
              <IconKey icon={Rotate3d} label="Rotate" latched={mode === 'rotate'} onClick={() => setMode('rotate')} />
              <hr />
              <IconKey
                icon={Magnet}
                label="Snap"
                latched={snap}
                onClick={() => setShowSetting(app, 'visualiser3dTransformSnap', !snap)}
              />
            </div>
          )}
          {children}
        </>,
        host,
      )}
    </>
  );
}

function createHost(): HTMLElement {
  const host = document.createElement('div');
  host.className = 'stage-picture';
  return host;
}

/** Where the picture stands. It goes on as it is when what stands around it changes: to begin anew takes seconds. */
function StagePlace({ host }: { host: HTMLElement }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => place.current?.append(host), [host]);
  return <div ref={place} className="stage-place" />;
}
