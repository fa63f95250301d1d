/*
 * Turns the document and one of its DMX modes into a personality and hands that to renderPreview,
 * along with the lamp output and a choice of mode. Building waits for a pause in the changes and
 * runs asynchronously, and a result that has been overtaken is dropped. Errors appear as a notice
 * and leave the last personality in place.
 */
import { useEffect, useId, useMemo, useState } from 'react';
import { messageOf } from '../../../domain/core/text';
import { previewPersonalityFromDocument } from '../../../domain/gdtf-document/fixture-types';
import { previewGeometryName } from '../../../domain/gdtf-document/labels';
import { attributeOf, childrenOf, firstChild, fixtureTypeNode } from '../../../domain/gdtf-document/tree';
import type { Personality } from '../../../domain/records/fixture-types';
import type { LampOutput } from '../../../domain/visualiser/lamp-output';
import { previewStart } from '../../../domain/visualiser/preview-output';
import { Field, Select } from '../../shared';
import { useEditor, useEditorSlice } from './context';
import { fileReader } from './editor-library';
import type { GdtfFixtureEditorProps } from './GdtfFixtureEditor';
import { selectedNode } from './session';

/**
 * Each change cancels the waiting build and starts the time anew, so edits less than 400 ms apart
 * lead to a single build.
 */
const BUILD_MS = 400;

/**
 * Used both at first and after a change of mode, so that each mode begins from the same output.
 */
const start = { ...previewStart, intensity: 1, zoom: 25 };

/** The fixture in space, a moment after each change. The last picture stays until there is a better one. */
export function GeometryStage({ renderPreview }: Pick<GdtfFixtureEditorProps, 'renderPreview'>) {
  const { app } = useEditor();
  const document = useEditorSlice((state) => state.document);
  const isReady = useEditorSlice((state) => state.isReady);
  const node = useEditorSlice(selectedNode);
  const [chosenId, choose] = useState<string>();
  const [personality, setPersonality] = useState<Personality>();
  const [notice, setNotice] = useState('');
  const [output, setOutput] = useState<LampOutput>(start);
  const modes = useMemo(() => childrenOf(firstChild(fixtureTypeNode(document), 'DMXModes'), 'DMXMode'), [document]);
  // If the chosen mode is gone, the first one takes its place, and without modes the id is empty.
  // The choice itself is kept, so it applies again if an undo brings the mode back.
  const modeId = (modes.find(({ id }) => id === chosenId) ?? modes[0])?.id ?? '';

  useEffect(() => {
    if (!isReady || !renderPreview) return;
    // Cancelling stops only a build that still waits. One already running is marked here, or its
    // late result could replace a newer one.
    let isOvertaken = false;
    const cancel = app.clock.after(BUILD_MS, async () => {
      try {
        // Without a mode, built is undefined, which clears the picture and asks for a mode.
        const [built] = modeId ? await previewPersonalityFromDocument(document, modeId, fileReader(app)) : [];
        if (isOvertaken) return;
        setPersonality(built);
        setNotice(built ? '' : 'Add a DMX mode to preview this fixture.');
      } catch (error) {
        if (!isOvertaken) setNotice(`Preview could not update: ${messageOf(error)}`);
      }
    });
    return () => {
      isOvertaken = true;
      cancel();
    };
  }, [app, document, isReady, modeId, renderPreview]);

  const label = useId();
  // Goes to renderPreview instead of being drawn here, so it appears only where the preview places
  // it.
  const modeControl = modes.length > 0 && (
    <Field label="DMX personality" className="stage-mode">
      <Select
        id={label}
        aria-label="Preview DMX personality"
        value={modeId}
        options={modes.map((mode) => ({ value: mode.id, label: attributeOf(mode, 'Name') || 'Unnamed mode' }))}
        onChange={(id) => {
          choose(id);
          // Its controls begin anew as well.
          setOutput(start);
        }}
      />
    </Field>
  );
  return (
    <section className="panel geometry-stage" aria-label="3D preview">
      {notice && (
        <p className="stage-notice" role="status">
          {notice}
        </p>
      )}
      {!notice && !personality && <p className="stage-notice">Preparing 3D preview…</p>}
      {personality && renderPreview?.(personality, output, previewGeometryName(document, node), setOutput, modeControl)}
      <p className="caption stage-note">
        Preview uses the Kestrane 3D visualiser and the selected DMX personality. All authored values remain in the
        exported file.
      </p>
    </section>
  );
}
