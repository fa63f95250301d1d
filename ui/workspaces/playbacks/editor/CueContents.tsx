/*
 * Edits the stored values, effects and pixel mapper snapshot of a cue with one editor for each.
 * The parts share one contents object, which the parent owns.
 */
import { noContents, type StoredContents } from '../../../../domain/cues/stored-contents';
import { PixelMapperSnapshotEditor } from '../../stored-contents/PixelMapperSnapshotEditor';
import { Stack } from '../../stored-contents/Stack';
import { StoredEffectsEditor } from '../../stored-contents/StoredEffectsEditor';
import { StoredValueRows } from '../../stored-contents/StoredValueRows';

interface CueContentsProps {
  contents: StoredContents | undefined;
  onChange(contents: StoredContents): void;
}

/** What the handle's cue holds. */
export default function CueContents({ contents = noContents, onChange }: CueContentsProps) {
  // Each editor reports just its own part, and the others are copied along, so onChange receives
  // the whole contents. Starting from undefined, the first edit builds on noContents.
  const change = (fields: Partial<StoredContents>) => onChange({ ...contents, ...fields });
  return (
    <Stack>
      <StoredValueRows showSource rows={contents.rows} onChange={(rows) => change({ rows })} />
      <StoredEffectsEditor effects={contents.effects} onChange={(effects) => change({ effects })} />
      <PixelMapperSnapshotEditor snapshot={contents.pixelMapper} onChange={(pixelMapper) => change({ pixelMapper })} />
    </Stack>
  );
}
