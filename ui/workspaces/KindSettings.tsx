import { RotateCcw, Sparkles } from 'lucide-react';
import type { ComponentType } from 'react';
import { normaliseControlLayout } from '../../domain/layout/control-layout';
import { resolveWindowGridSettings } from '../../domain/layout/grids';
import type { ControlLayout, ControlWindow, GridSettings, PanelKind } from '../../domain/layout/records';
import type { PaletteType } from '../../domain/palettes/records';
import { paletteTypes } from '../../domain/show/items';
import { panelGridFields } from '../commands/layout/tile-grid';
import { ColourField, NumberField, TextField } from '../fields';
import { CheckBox, Field, IconKey, Select } from '../shared';
import { PalettePresetsKey } from './palettes/PalettePresetsKey';
import { PaletteSwitcherSettings } from './palettes/PaletteSwitcherSettings';
import { FixtureGridFields, GridFields } from './tiles/GridFields';

export interface KindSettingsProps {
  panel: ControlWindow;
  change(patch: Partial<ControlWindow>): void;
  /** A panel of the screen, not one inside a control layout. */
  isInGrid?: boolean;
}

/** The fields that only this kind of panel has. Kinds that are not listed have none. */
const settings: Partial<Record<PanelKind, ComponentType<KindSettingsProps>>> = {
  'pixel-mapper': ({ panel, change }) => (
    <CheckBox
      label="Hide settings"
      checked={panel.hideSettings === true}
      onChange={(hideSettings) => change({ hideSettings })}
    />
  ),
  'control-layout': ControlLayoutSettings,
  fixtures: FixtureSettings,
  groups: TileGridFields,
  views: ({ panel, change }) => (
    <>
      <TileGridFields panel={panel} change={change} />
      <CheckBox label="Read only" checked={panel.readOnly === true} onChange={(readOnly) => change({ readOnly })} />
    </>
  ),
  palettes: PaletteSettings,
  executors: TileGridFields,
  playbacks: PlaybackSettings,
  macros: ({ panel, change }) => (
    <>
      <CheckBox
        label="Execution buttons only"
        checked={panel.macroButtonsOnly === true}
        onChange={(macroButtonsOnly) => change({ macroButtonsOnly })}
      />
      {panel.macroButtonsOnly && <TileGridFields panel={panel} change={change} />}
    </>
  ),
};

export function KindSettings(props: KindSettingsProps) {
  const Fields = settings[props.panel.view];
  return Fields ? <Fields {...props} /> : null;
}

function useGrid({ panel, change }: KindSettingsProps) {
  const grid = resolveWindowGridSettings(panel);
  return [grid, (patch: Partial<GridSettings>) => change(panelGridFields({ ...grid, ...patch }))] as const;
}

function TileGridFields(props: KindSettingsProps) {
  const [grid, change] = useGrid(props);
  return <GridFields {...grid} max={32} onChange={change} />;
}

function FixtureSettings(props: KindSettingsProps) {
  const [grid, change] = useGrid(props);
  return (
    <>
      <TileGridFields {...props} />
      <FixtureGridFields grid={grid} onChange={change} />
    </>
  );
}

const paletteTypeOptions = paletteTypes.map((type) => ({ value: type, label: type }));

function PaletteSettings(props: KindSettingsProps) {
  const { panel, change, isInGrid } = props;
  const type = panel.paletteType ?? 'colour';
  return (
    <>
      <TileGridFields {...props} />
      <Field label="Palette type">
        <Select<PaletteType>
          value={type}
          options={paletteTypeOptions}
          onChange={(paletteType) => change({ paletteType })}
        />
      </Field>
      <CheckBox
        label="Show Palette Switcher"
        checked={panel.showPaletteSwitcher === true}
        onChange={(showPaletteSwitcher) => change({ showPaletteSwitcher })}
      />
      {panel.showPaletteSwitcher && <PaletteSwitcherSettings panel={panel} change={change} />}
      {isInGrid && <PalettePresetsKey type={type} icon={Sparkles} />}
    </>
  );
}

function PlaybackSettings({ panel, change }: KindSettingsProps) {
  return (
    <>
      <Field label="Playbacks per page">
        <NumberField
          value={panel.playbacksPerPage ?? 12}
          integer
          min={4}
          max={48}
          onCommit={(playbacksPerPage) => change({ playbacksPerPage })}
        />
      </Field>
      <CheckBox label="Hide flash" checked={panel.hideFlash === true} onChange={(hideFlash) => change({ hideFlash })} />
      <CheckBox
        label="Hide timed flash"
        checked={panel.hideTimedFlash === true}
        onChange={(hideTimedFlash) => change({ hideTimedFlash })}
      />
    </>
  );
}

function ControlLayoutSettings({ panel, change }: KindSettingsProps) {
  const layout = normaliseControlLayout(panel.controlLayout);
  const changeLayout = (patch: Partial<ControlLayout>) =>
    change({ controlLayout: normaliseControlLayout({ ...layout, ...patch }) });
  return (
    <>
      <Field label="ID" className="short">
        <NumberField value={layout.number} integer min={1} onCommit={(number) => changeLayout({ number })} />
      </Field>
      <Field label="Name">
        <TextField value={layout.name} onCommit={(name) => changeLayout({ name })} />
      </Field>
      <GridFields columns={layout.columns} rows={layout.rows} max={64} onChange={changeLayout} />
      <div className="with-key">
        <Field label="Background">
          <ColourField
            title="Background"
            value={layout.background}
            onCommit={(background) => changeLayout({ background })}
          />
        </Field>
        <IconKey
          icon={RotateCcw}
          look="quiet"
          label="Reset background colour to default"
          onClick={() => changeLayout({ background: undefined })}
        />
      </div>
    </>
  );
}
