import { lazy, Suspense } from 'react';
import type { Personality } from '../../../../domain/records/fixture-types';
import { useApp } from '../../../app/context';
import { applyGdtfDocument, deleteFromLibrary } from '../../../commands/fixture-types/library-changes';
import type { GdtfFixtureEditorProps } from '../../gdtf-editor/GdtfFixtureEditor';
import { FixtureModelPreview } from './preview/FixtureModelPreview';

const GdtfFixtureEditor = lazy(() => import('../../gdtf-editor/GdtfFixtureEditor'));

interface GdtfEditingProps {
  /** All modes of a fixture of the library; without them a new one is described. */
  personalities?: readonly Personality[];
  /** The library has taken the modes. */
  onApplied?(): void;
  onClose(): void;
}

const renderPreview: GdtfFixtureEditorProps['renderPreview'] = (
  personality,
  output,
  geometry,
  onChange,
  modeControl,
) => (
  <FixtureModelPreview
    personality={personality}
    previewOutput={output}
    selectedGeometry={geometry}
    onPreviewOutputChange={onChange}
    modeControl={modeControl}
  />
);

/** Describes a fixture channel by channel, and takes the result into the library. */
export function GdtfEditing({ personalities, onApplied, onClose }: GdtfEditingProps) {
  const app = useApp();
  return (
    <Suspense>
      <GdtfFixtureEditor
        personalities={personalities}
        renderPreview={renderPreview}
        onApply={async (types, replacedIds) => {
          const isApplied = await applyGdtfDocument(app, types, replacedIds);
          if (isApplied) onApplied?.();
          return isApplied;
        }}
        onDeleteLibrary={personalities && ((types) => deleteFromLibrary(app, types))}
        onClose={onClose}
      />
    </Suspense>
  );
}
