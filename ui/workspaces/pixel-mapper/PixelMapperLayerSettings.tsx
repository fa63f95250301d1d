import {
  type PixelLayerControl,
  pixelBlendModes,
  pixelGeneratorControls,
  pixelGenerators,
} from '../../../domain/pixel-mapper/layers';
import type { PixelMapperLayer } from '../../../domain/records/pixel-mapper';
import { ColourField, NumberDial, TextField } from '../../fields';
import { CheckBox, Dial, Select, Slider } from '../../shared';
import { formatDecimal } from '../../shared/format';
import './layer-settings.css';

interface PixelMapperLayerSettingsProps {
  layer: PixelMapperLayer;
  showName?: boolean;
  /** `history` is false where an undo step of its own would be one too many. */
  onChange(changes: Partial<PixelMapperLayer>, options?: { history: false }): void;
}

type NumberKey = 'speed' | 'scale' | 'width' | 'spawnRate' | 'offset' | 'offsetX' | 'offsetY' | Placed;
type Placed = 'positionX' | 'positionY' | 'rotation' | 'blur';

interface NumberRow {
  key: NumberKey;
  label: string;
  step: number;
  min?: number;
  max?: number;
  /** For layers that came without it. */
  unset?: number;
  /** The control of the generator, where it has another name. */
  control?: PixelLayerControl;
  format?(value: number): string;
}

/** A pattern that kept its place through a change of speed is millions of cycles off: only the last one tells anything. */
const formatPhase = (phase: number) => formatDecimal(Math.abs(phase) < 1000 ? phase : phase - Math.floor(phase));

const time: readonly NumberRow[] = [
  { key: 'speed', label: 'Speed', step: 0.05 },
  { key: 'offset', label: 'Phase', step: 0.05, control: 'phase', format: formatPhase },
];
const shapeAndPlace: readonly NumberRow[] = [
  { key: 'scale', label: 'Scale', min: 0.05, step: 0.05, unset: 1 },
  { key: 'width', label: 'Width', min: 0, max: 1, step: 0.1, unset: 0.5 },
  { key: 'spawnRate', label: 'Spawn rate', min: 0.05, step: 0.05, unset: 1 },
  { key: 'blur', label: 'Blur', min: 0, max: 100, step: 1 },
  { key: 'positionX', label: 'Position X', step: 0.01 },
  { key: 'positionY', label: 'Position Y', step: 0.01 },
  { key: 'offsetX', label: 'Offset X', step: 0.01 },
  { key: 'offsetY', label: 'Offset Y', step: 0.01 },
  { key: 'rotation', label: 'Rotation', step: 1 },
];

const optionsOf = <Id extends string>(choices: readonly { id: Id; label: string }[]) =>
  choices.map(({ id, label }) => ({ value: id, label }));
const generatorOptions = optionsOf(pixelGenerators);
const blendOptions = optionsOf(pixelBlendModes);

/** One layer of a pixel look, live or stored: its pattern, and those controls that mean something for it. */
export function PixelMapperLayerSettings({ layer, showName = false, onChange }: PixelMapperLayerSettingsProps) {
  const controls = pixelGeneratorControls(layer.generator);
  const numberDial = ({ key, control = key as PixelLayerControl, unset = 0, ...dial }: NumberRow) =>
    controls.has(control) && (
      <NumberDial key={key} {...dial} value={layer[key] ?? unset} onCommit={(value) => onChange({ [key]: value })} />
    );
  const flag = (key: 'bpmSync' | 'reverse', label: string) =>
    controls.has(key) && (
      <CheckBox label={label} checked={Boolean(layer[key])} onChange={(value) => onChange({ [key]: value })} />
    );
  const colour = (key: 'colourA' | 'colourB', label: string) =>
    controls.has(key) && (
      <Dial label={label}>
        <ColourField
          value={layer[key]}
          commitWhilePicking
          onCommit={(value, goesOn) => onChange({ [key]: value }, goesOn ? { history: false } : undefined)}
        />
      </Dial>
    );
  return (
    <div className="layer-fields">
      {showName && (
        <Dial label="Name" className="whole">
          <TextField value={layer.name} onCommit={(name) => onChange({ name })} />
        </Dial>
      )}
      <Dial label="Generator" className="half">
        <Select value={layer.generator} options={generatorOptions} onChange={(generator) => onChange({ generator })} />
      </Dial>
      <Dial label="Blend" className="half">
        <Select value={layer.blendMode} options={blendOptions} onChange={(blendMode) => onChange({ blendMode })} />
      </Dial>
      <label className="opacity">
        Opacity
        <Slider
          min={0}
          max={1}
          step={0.01}
          value={layer.opacity}
          onChange={(opacity) => onChange({ opacity }, { history: false })}
        />
        <output>{layer.opacity.toFixed(2)}</output>
      </label>
      {time.map(numberDial)}
      {flag('bpmSync', 'BPM sync')}
      {flag('reverse', 'Reverse')}
      {shapeAndPlace.map(numberDial)}
      {colour('colourA', 'Colour A')}
      {colour('colourB', 'Colour B')}
    </div>
  );
}
