/*
 * Shows one personality as a 3D model, with camera keys and lamp controls where an output is
 * given. The output is filled up from previewStart and goes with the personality and the marked
 * geometry into previewStage, whose scene the lazy 3D view draws. The component keeps no lamp
 * state: the controls report a new output to the parent, and the lamp changes only when the parent
 * passes it back.
 */
import { type ReactNode, useMemo, useRef } from 'react';
import { counted } from '../../../../../domain/core/text';
import type { Personality } from '../../../../../domain/records/fixture-types';
import { buildGdtfFixtureModel } from '../../../../../domain/visualiser/gdtf-models';
import type { LampOutput } from '../../../../../domain/visualiser/lamp-output';
import { previewStart } from '../../../../../domain/visualiser/preview-output';
import { normaliseVisualiserSettings } from '../../../../../domain/visualiser/visualiser-settings';
import { Key } from '../../../../shared';
import { LazyVisualiser3D } from '../../../visualiser/stage-3d/LazyVisualiser3D';
import type { StageEditing, StageViewName, Visualiser3DHandle } from '../../../visualiser/stage-3d/state';
import { PersonalityPreviewControls } from './PersonalityPreviewControls';
import { previewStage } from './preview-stage';
import './preview.css';

/**
 * Without previewOutput there are no camera keys, beams or controls. The controls need
 * onPreviewOutputChange as well, so an output alone gives a lamp that the operator can look at but
 * not move.
 */
interface FixtureModelPreviewProps {
  personality: Personality;
  /** What the lamp does; without it, only the still body is shown. */
  previewOutput?: Partial<LampOutput>;
  /** The part to mark: a geometry's name, or "model:" and a model's name. */
  selectedGeometry?: string;
  /** With it, the operator can move the lamp. */
  onPreviewOutputChange?(output: LampOutput): void;
  /** Stands above the view. */
  modeControl?: ReactNode;
}

const views: readonly (readonly [StageViewName, string])[] = [
  ['perspective', 'perspective'],
  ['top', 'top'],
  ['front', 'front'],
  ['right', 'Side'],
];

/**
 * Made once outside the component, as is the empty callback, so the 3D view gets the same objects
 * at every render.
 */
const editing: StageEditing = { enabled: false, selectionEnabled: false, mode: 'translate', snap: false };
const ignore = () => {};

/** One fixture type in space, without a patch, a show or a wire. */
export function FixtureModelPreview(props: FixtureModelPreviewProps) {
  const { personality, previewOutput, selectedGeometry, onPreviewOutputChange, modeControl } = props;
  // Empty until the lazy view has loaded; the camera keys do nothing before then.
  const handle = useRef<Visualiser3DHandle>(null);
  // Fields that the caller leaves out come from previewStart. The result stays the same object as
  // long as previewOutput does, which spares the scene below from being rebuilt; a caller that
  // passes a new literal at every render loses this.
  const output = useMemo(() => previewOutput && { ...previewStart, ...previewOutput }, [previewOutput]);
  const state = useMemo(
    () => previewStage(personality, selectedGeometry, output),
    [personality, selectedGeometry, output],
  );
  // Asks whether there is an output, not how bright it is, so the settings stay the same object
  // while the lamp is being moved.
  const isLit = output !== undefined;
  const settings = useMemo(
    () => normaliseVisualiserSettings({ grid: true, labels: false, beams: isLit, haze: isLit, quality: 'medium' }),
    [isLit],
  );
  const model = buildGdtfFixtureModel(personality);
  // With neither a model nor a lamp there is nothing to show. This return must stay below the
  // hooks, since React needs them to run in the same order at every render.
  if (!model && !output) return null;
  const beams = state.fixtures[0]?.emitters.length ?? 0;
  return (
    <section className="fixture-preview" aria-label="3D model preview">
      <div className="preview-view">
        <header>
          <h3>3D model preview</h3>
          <p className="caption">Drag to orbit · scroll to zoom</p>
          <p className="caption">
            {`${counted(model?.models.length ?? 0, 'model asset')} · ${counted(beams, 'beam point')}`}
          </p>
          {modeControl}
        </header>
        {output && (
          <div className="preview-cameras">
            {views.map(([view, label]) => (
              <Key
                key={view}
                onClick={() => handle.current?.setView(view, view === 'perspective' ? 'perspective' : 'orthographic')}
              >
                {label}
              </Key>
            ))}
            <Key onClick={() => handle.current?.fitAll()}>Fit</Key>
          </div>
        )}
        <LazyVisualiser3D
          ref={handle}
          state={state}
          settings={settings}
          visible
          sessionKey={`fixture-model-preview:${personality.id}`}
          autoFit
          previewLighting
          loadingText="Loading 3D preview…"
          editing={editing}
          onSelect={ignore}
          onTransform={ignore}
        />
      </div>
      {output && onPreviewOutputChange && (
        <PersonalityPreviewControls personality={personality} output={output} onChange={onPreviewOutputChange} />
      )}
    </section>
  );
}
