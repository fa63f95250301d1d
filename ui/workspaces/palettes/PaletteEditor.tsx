import { LogIn } from 'lucide-react';
import { useState } from 'react';
import { clampTenths } from '../../../domain/core/numbers';
import {
  draftPalette,
  longestPaletteTimes,
  type PaletteDraft,
  type PaletteTime,
} from '../../../domain/palettes/editing';
import { useApp } from '../../app/context';
import { savePalette } from '../../commands/programmer/palettes/edit-palette';
import { DraftNumberField, ItemNumberField, OverlapDirectionSelect } from '../../fields';
import { CheckBox, Field, Key, Select } from '../../shared';
import { ButtonImageSection } from '../drawings/ButtonImageSection';
import { ItemForm } from '../ItemForm';
import type { ItemEditorProps } from '../item-editor-props';
import { PixelMapperSnapshotEditor } from '../stored-contents/PixelMapperSnapshotEditor';
import { Stack } from '../stored-contents/Stack';
import { StoredEffectsEditor } from '../stored-contents/StoredEffectsEditor';
import { StoredValueRows } from '../stored-contents/StoredValueRows';
import './palette-editor.css';

const times: [PaletteTime, string][] = [
  ['fadeInTime', 'Fade in override'],
  ['fadeOutTime', 'Fade out override'],
  ['overlapTime', 'Overlap override'],
];

/** What a palette is called, how it is recalled, and all that it holds. */
export function PaletteEditor({ item: palette, close, include }: ItemEditorProps<'palette'>) {
  const app = useApp();
  const { type } = palette;
  const isPixelMap = type === 'pixel-map';
  const [title] = useState(`Edit ${isPixelMap ? 'Pixel Map' : type} Palette ${palette.number}`);
  const [draft, setDraft] = useState(() => draftPalette(palette));
  const change = (fields: Partial<PaletteDraft>) => setDraft((last) => ({ ...last, ...fields }));
  const { effects, pixelMapper } = draft;
  return (
    <ItemForm
      title={title}
      subtitle={
        isPixelMap
          ? 'Identity, recall behavior, timing and stored Pixel Mapper look'
          : 'Identity, recall behavior, timing, fixture attributes and stored effects'
      }
      className="two-columns palette-editor"
      onClose={close}
      save={() => savePalette(app, palette, draft)}
    >
      <div className="item-facts">
        <div className="palette-name">
          <Field label="Name">
            <input required value={draft.name} onChange={(event) => change({ name: event.currentTarget.value })} />
          </Field>
          <CheckBox label="Hide Name" checked={draft.hideName} onChange={(hideName) => change({ hideName })} />
        </div>
        <Field label="ID / slot">
          <ItemNumberField value={draft.number} onCommit={(number) => change({ number })} />
        </Field>
        <Field label="Recall scope">
          <Select<PaletteDraft['recallScope']>
            value={draft.recallScope}
            options={[
              { value: 'global', label: 'Global' },
              { value: 'fixture', label: 'Fixture' },
            ]}
            onChange={(recallScope) => change({ recallScope })}
          />
        </Field>
        {times.map(([time, label]) => (
          <Field key={time} label={label}>
            <DraftNumberField
              aria-label={label}
              min={0}
              max={longestPaletteTimes[time]}
              step={0.1}
              placeholder="Global"
              format={(seconds) => seconds.toFixed(1)}
              value={draft[time]}
              onChange={(seconds) => change({ [time]: seconds })}
              onBlur={() => {
                const seconds = draft[time];
                if (Number.isFinite(seconds)) change({ [time]: clampTenths(seconds, longestPaletteTimes[time]) });
              }}
            />
          </Field>
        ))}
        <div className="field">
          <span>Direction override</span>
          <OverlapDirectionSelect
            includeGlobal
            aria-label="Direction override"
            value={draft.overlapDirection}
            onChange={(direction) => change({ overlapDirection: direction || undefined })}
          />
        </div>
        {(type === 'effects' || effects.length > 0) && (
          <Field label="Action">
            <Select<PaletteDraft['effectAction']>
              value={draft.effectAction}
              options={[
                { value: 'start-stop', label: 'Start / Stop' },
                { value: 'retrigger', label: 'Re-trigger' },
              ]}
              onChange={(effectAction) => change({ effectAction })}
            />
          </Field>
        )}
        {!isPixelMap && (type === 'effects' || palette.effects.length > 0) && (
          <Key icon={LogIn} title="Load what it holds into the programmer" onClick={include}>
            Include
          </Key>
        )}
        <ButtonImageSection
          image={draft}
          legacySvg={palette.buttonSvg}
          onChange={(image) =>
            // The first picture takes the place of the name.
            change(image.buttonDrawingId && !draft.buttonDrawingId ? { ...image, hideName: true } : image)
          }
        />
      </div>
      {isPixelMap ? (
        <Stack>
          <PixelMapperSnapshotEditor
            alwaysEditing
            showPreview
            snapshot={pixelMapper}
            onChange={(next) => change({ pixelMapper: next })}
          />
        </Stack>
      ) : (
        <Stack>
          <StoredValueRows rows={draft.rows} onChange={(rows) => change({ rows })} />
          <StoredEffectsEditor effects={effects} onChange={(next) => change({ effects: next })} />
        </Stack>
      )}
    </ItemForm>
  );
}
