import type { ShowSettingKey } from '../../../domain/show/settings';
import { readVisualiserSettings } from '../../../domain/visualiser/visualiser-settings';
import { useApp } from '../../app/context';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { changeView } from '../../commands/visualiser/view';
import { CheckBox, Choice, Field, Select, Slider } from '../../shared';
import type { PanelSettingsProps } from '../workspace';
import { panelCamera, usualCamera } from './cameras';
import { stageHandles } from './stage-handles';

const styles = [
  { id: 'shaded', label: '3D Shaded' },
  { id: 'wireframe', label: 'Flat Wireframe' },
] as const;

const qualities = [
  { value: 'low', label: 'Low' },
  { value: 'medium', label: 'Medium' },
  { value: 'high', label: 'High' },
] as const;

const resolutions = ['0.5', '1', '1.5', '2'].map((value) => ({ value, label: `${value}x` }));

/** How the 3D view draws. All but the style belong to the show, and hold for all its views. */
export function RenderSettings({ panel, change, isInGrid }: PanelSettingsProps) {
  const app = useApp();
  const settings = useSlice(app.show, ({ show }) => readVisualiserSettings(show.userSettings));
  const camera = panelCamera(panel) ?? usualCamera;
  const draw = (renderStyle: 'shaded' | 'wireframe') => {
    const view = stageHandles(app).get(panel.id);
    const visualiser3DCamera = { ...(view?.camera() ?? camera), renderStyle };
    view?.setCamera(visualiser3DCamera);
    if (isInGrid) changeView(app, panel, { visualiser3DCamera });
    else change({ visualiser3DCamera });
  };
  const check = (label: string, checked: boolean, key: ShowSettingKey) => (
    <CheckBox label={label} checked={checked} onChange={(next) => setShowSetting(app, key, next)} />
  );
  const { hazeDensity, beamExposure, quality, resolution } = settings;
  return (
    <>
      {isInGrid && (
        <div className="stage-pairs">
          {check('Physical Emitter Output', settings.physicalEmitters, 'visualiser3dPhysicalEmitters')}
          {check('Developer diagnostics', settings.debug, 'visualiser3dDebug')}
        </div>
      )}
      <h3>3D Render Settings</h3>
      <div className="field stage-choice">
        <span>Render</span>
        <Choice label="Render" tabs={styles} active={camera.renderStyle} onSelect={draw} />
      </div>
      <div className="stage-pairs">
        {check('Grid', settings.grid, 'visualiser3dGrid')}
        {check('Labels', settings.labels, 'visualiser3dLabels')}
        {check('Beams', settings.beams, 'visualiser3dBeams')}
        {check('Haze', settings.haze, 'visualiser3dHaze')}
      </div>
      <Slide
        label="Haze density"
        digits={3}
        range={[0, 0.08, 0.002]}
        value={hazeDensity}
        onChange={(next) => setShowSetting(app, 'visualiser3dHazeDensity', next)}
      />
      <Slide
        label="Beam exposure"
        digits={2}
        range={[0.05, 2, 0.05]}
        value={beamExposure}
        onChange={(next) => setShowSetting(app, 'visualiser3dBeamExposure', next)}
      />
      <div className="stage-pairs">
        <Field label="Quality">
          <Select
            title="3D render quality"
            value={quality}
            options={qualities}
            onChange={(next) => setShowSetting(app, 'visualiser3dQuality', next)}
          />
        </Field>
        <Field label="Resolution">
          <Select
            value={String(resolution)}
            options={resolutions}
            onChange={(next) => setShowSetting(app, 'visualiser3dResolution', Number(next))}
          />
        </Field>
      </div>
    </>
  );
}

interface SlideProps {
  label: string;
  digits: number;
  range: readonly [min: number, max: number, step: number];
  value: number;
  onChange(value: number): void;
}

function Slide({ label, digits, range: [min, max, step], value, onChange }: SlideProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the slider is the control
    <label className="stage-slide">
      <span>
        {label}
        <b>{value.toFixed(digits)}</b>
      </span>
      <Slider min={min} max={max} step={step} value={value} onChange={onChange} />
    </label>
  );
}
