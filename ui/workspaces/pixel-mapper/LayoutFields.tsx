import { Trash2 } from 'lucide-react';
import type { PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import {
  deletePixelLayout,
  mapSelectedFixtures,
  renamePixelLayout,
  resizeLayout,
} from '../../commands/pixel-mapper/layouts';
import { NumberDial, TextField } from '../../fields';
import { Dial, IconKey, Key } from '../../shared';

/** Name and size of the layout, and what is on it. */
export function LayoutFields({ layout }: { layout: PixelMapperLayout }) {
  const app = useApp();
  const { id, name, width, height } = layout;
  const size = { integer: true, min: 1, max: 128, className: 'short' };
  return (
    <div className="layout-fields">
      <Dial label="Name">
        <TextField value={name} onCommit={(text) => renamePixelLayout(app, id, text)} />
      </Dial>
      <NumberDial
        {...size}
        label="Width"
        value={width}
        onCommit={(columns) => resizeLayout(app, layout, columns, height)}
      />
      <NumberDial {...size} label="Height" value={height} onCommit={(rows) => resizeLayout(app, layout, width, rows)} />
      <Key onClick={() => mapSelectedFixtures(app)}>Map Selected</Key>
      <IconKey icon={Trash2} look="quiet" label="Delete layout" onClick={() => deletePixelLayout(app, id)} />
    </div>
  );
}
