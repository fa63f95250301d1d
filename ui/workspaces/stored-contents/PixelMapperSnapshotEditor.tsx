/*
 * Shows and edits the pixel mapper look stored in a cue, palette or playback. The snapshot belongs
 * to the caller: each edit, from a layer's checkbox up to the layout, travels up through the
 * onChange callbacks, is merged into a new snapshot and leaves by the editor's own onChange. Only
 * whether the settings are open is kept here. With no snapshot, the one thing offered is to take
 * over the live look.
 */
import { ChevronRight, PaintbrushVertical, Plus, Settings, X } from 'lucide-react';
import { useState } from 'react';
import { counted } from '../../../domain/core/text';
import { pixelGenerators } from '../../../domain/pixel-mapper/layers';
import type { PixelMapperLayer, PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { NumberDial } from '../../fields';
import { CheckBox, Dial, Icon, IconKey, Key, Select } from '../../shared';
import { PixelMapperLayerSettings } from '../pixel-mapper/PixelMapperLayerSettings';
import { PixelMapperSnapshotPreview } from './PixelMapperSnapshotPreview';
import { StackSection } from './Stack';
import './stored-look.css';

interface PixelMapperSnapshotEditorProps {
  snapshot: PixelMapperSnapshot | undefined;
  /** Without a look there is none any more. */
  onChange(snapshot: PixelMapperSnapshot | undefined): void;
  /**
   * Opens the settings from the start and takes away the key that would close them. It is read
   * into state on mount, so turning it on later does not open them.
   */
  alwaysEditing?: boolean;
  showPreview?: boolean;
}

/** The pixel look that a cue, a palette or a playback brings. */
export function PixelMapperSnapshotEditor({
  snapshot,
  onChange,
  alwaysEditing = false,
  showPreview = false,
}: PixelMapperSnapshotEditorProps) {
  const app = useApp();
  const [isEditing, setEditing] = useState(alwaysEditing);
  // Reads the store at the moment of the press, so the editor need not render again each time the
  // live look changes. Just the layout, tempo and layers are taken; anything else in the live
  // pixel mapper stays out of the snapshot.
  const takeLive = () => {
    const { layoutId, bpm, layers } = app.show.getState().show.pixelMapper;
    onChange({ layoutId, bpm, layers });
    // Opens the settings of the look just taken, also when they were closed before an earlier look
    // was removed.
    setEditing(true);
  };
  return (
    <StackSection
      title="Pixel Mapper"
      icon={PaintbrushVertical}
      actions={
        snapshot ? (
          !alwaysEditing && (
            <Key look="quiet" icon={Settings} latched={isEditing} onClick={() => setEditing(!isEditing)}>
              {isEditing ? 'Done' : 'Edit Settings'}
            </Key>
          )
        ) : (
          <Key look="quiet" icon={Plus} onClick={takeLive}>
            Use Live
          </Key>
        )
      }
    >
      {snapshot ? (
        <>
          <Summary snapshot={snapshot} onRemove={() => onChange(undefined)} />
          {showPreview && <PixelMapperSnapshotPreview snapshot={snapshot} />}
          {isEditing && <LookFields snapshot={snapshot} onChange={onChange} />}
        </>
      ) : (
        <p className="caption">No pixel mapper stored.</p>
      )}
    </StackSection>
  );
}

/**
 * The look in one line, shown whether or not the settings are open. The tempo is rounded for
 * display only: a stored 127.6 reads as 128 BPM and stays 127.6.
 */
function Summary({
  snapshot: { layoutId, layers, bpm },
  onRemove,
}: {
  snapshot: PixelMapperSnapshot;
  onRemove(): void;
}) {
  const app = useApp();
  // A snapshot keeps only the id of its layout, so the name follows a renaming, and a deleted
  // layout is found by its absence.
  const layout = useSlice(app.show, ({ show }) => show.pixelMapperLayouts.find(({ id }) => id === layoutId));
  // Counts the layers that are switched on, so a look with three layers, one of them off, has two
  // active.
  const active = layers.filter((layer) => layer.enabled).length;
  return (
    <div className="stored-look">
      <b>{layout?.name ?? 'Missing layout'}</b>
      <span>{counted(active, 'active layer')}</span>
      <span>{`${Math.round(bpm)} BPM`}</span>
      <IconKey icon={X} look="quiet" label="Remove stored Pixel Mapper" onClick={onRemove} />
    </div>
  );
}

interface LookFieldsProps {
  snapshot: PixelMapperSnapshot;
  /**
   * Always a whole snapshot, unlike the editor's own onChange: the fields can alter a look but not
   * remove it.
   */
  onChange(snapshot: PixelMapperSnapshot): void;
}

function LookFields({ snapshot, onChange }: LookFieldsProps) {
  const app = useApp();
  const layouts = useSlice(app.show, ({ show }) => show.pixelMapperLayouts);
  const { layoutId, bpm, layers } = snapshot;
  // Everything not named in the fields is carried over from the snapshot of this render.
  const change = (fields: Partial<PixelMapperSnapshot>) => onChange({ ...snapshot, ...fields });
  const options = layouts.map(({ id, name }) => ({ value: id, label: name }));
  // A layout that is gone gets a disabled entry of its own at the head of the options. Select can
  // then show the present value, but nobody can choose it again.
  const isMissing = !layouts.some(({ id }) => id === layoutId);
  return (
    <>
      <div className="look-fields">
        <Dial label="Layout">
          <Select
            value={layoutId}
            options={isMissing ? [{ value: layoutId, label: 'Missing layout', disabled: true }, ...options] : options}
            onChange={(next) => change({ layoutId: next })}
          />
        </Dial>
        <NumberDial label="BPM" min={20} max={300} value={bpm} onCommit={(next) => change({ bpm: next })} />
      </div>
      {layers.map((layer) => (
        <Layer
          key={layer.id}
          layer={layer}
          onChange={(fields) =>
            change({ layers: layers.map((other) => (other === layer ? { ...layer, ...fields } : other)) })
          }
        />
      ))}
    </>
  );
}

interface LayerProps {
  layer: PixelMapperLayer;
  /**
   * Only the changed fields. LookFields puts them into a copy of this layer and keeps the other
   * layers as the same objects, in the same order.
   */
  onChange(fields: Partial<PixelMapperLayer>): void;
}

/**
 * The checkbox sits in the summary, so a layer can be switched on or off while its settings are
 * folded away. A generator that is not in pixelGenerators is shown by its raw id.
 */
function Layer({ layer, onChange }: LayerProps) {
  const { name, enabled, generator } = layer;
  return (
    <details className="stored-layer">
      <summary>
        <CheckBox aria-label={`${name} enabled`} checked={enabled} onChange={(next) => onChange({ enabled: next })} />
        <b>{name}</b>
        <span>{pixelGenerators.find(({ id }) => id === generator)?.label ?? generator}</span>
        <Icon of={ChevronRight} />
      </summary>
      <PixelMapperLayerSettings layer={layer} showName onChange={onChange} />
    </details>
  );
}
