/*
 * Holds the inspector cards whose keys add, split, import or regroup nodes of the fixture
 * document. Each card reads its inputs, then hands a function from document to document to
 * `useAdd` or `useEdit`; the CSV card instead commits its result to the session itself, inside
 * `run`. The set and slot cards share the editor value `count`, while the pasted rows are kept
 * under `csvText`. The geometry card also walks the whole document to find out where a part may be
 * hung.
 */
import { Columns4, CopyPlus, Plus } from 'lucide-react';
import { useMemo } from 'react';
import {
  addArrangedObjects,
  addMacroStep,
  autoFillChannelSets,
  changeGeometryKind,
  geometryKindsFor,
} from '../../../domain/gdtf-document/batches';
import { allowedChildren, isGeometryKind } from '../../../domain/gdtf-document/child-rules';
import { moveNode } from '../../../domain/gdtf-document/editing';
import { gdtfKindLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { addCsvRows } from '../../../domain/gdtf-document/tables';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { NumberField } from '../../fields';
import { Field, Key, Select } from '../../shared';
import { Card } from './Card';
import { useAdd, useEdit, useEditor, useEditorSlice, useEditorValue, useRun } from './context';
import { DmxResponseGraph } from './DmxResponseGraph';
import { commit } from './session';

// Cards that make or change several nodes in one step.

export function MacroStepCard({ macro }: { macro: GdtfNode }) {
  // This goes through `useAdd` where the other cards use `useEdit` or `commit`, so it relies on
  // what `addMacroStep` returns being fit for `add`.
  const add = useAdd();
  return (
    <Card title="Fixture macro">
      <Key icon={Plus} onClick={() => add((document) => addMacroStep(document, macro))}>
        Add macro step
      </Key>
    </Card>
  );
}

export function SetTools({ node }: { node: GdtfNode }) {
  const edit = useEdit();
  // The number is kept under the key `count`, the same one that `ArrangedObjects` reads. Renaming
  // it in one card alone would part the two fields.
  const [count, setCount] = useEditorValue('count');
  return (
    <Card
      title="Channel set tools"
      note="Split this function into evenly spaced named sets. Existing sets are protected."
    >
      <div className="count-and-key">
        <Field label="Number of sets">
          <NumberField
            aria-label="Number of channel sets"
            integer
            min={1}
            max={256}
            value={count}
            onCommit={setCount}
          />
        </Field>
        <Key icon={Columns4} onClick={() => edit((document) => autoFillChannelSets(document, node.id, count))}>
          Auto-fill channel sets
        </Key>
      </div>
    </Card>
  );
}

export function ArrangedObjects({ node }: { node: GdtfNode }) {
  // The key hands over the node itself, whereas `SetTools` passes just `node.id`. The title knows
  // two cases: a `Wheel` gets slots, and whatever else this card is shown for is titled as prism
  // facets.
  const edit = useEdit();
  const [count, setCount] = useEditorValue('count');
  return (
    <Card
      title={node.tag === 'Wheel' ? 'Add wheel slots' : 'Arrange prism facets'}
      note="Add multiple entries in one undoable operation."
    >
      <div className="count-and-key">
        <Field label="Count">
          <NumberField integer min={1} max={256} value={count} onCommit={setCount} />
        </Field>
        <Key icon={CopyPlus} onClick={() => edit((document) => addArrangedObjects(document, node, count, 0))}>
          Add arranged objects
        </Key>
      </div>
    </Card>
  );
}

export function CsvRows({ node }: { node: GdtfNode }) {
  const session = useEditor();
  const run = useRun();
  const [text, setText] = useEditorValue('csvText');
  // The tag changes the wording and decides whether the graph is drawn. Both kinds of rows go
  // through the same `addCsvRows`, which gets the node and so can tell them apart by itself.
  const isProfile = node.tag === 'DMXProfile';
  return (
    <Card title={isProfile ? 'DMX response curve' : 'Spectral measurements'}>
      {isProfile && <DmxResponseGraph profile={node} />}
      <Field label="Paste numeric CSV rows">
        <textarea
          placeholder={isProfile ? 'DMX percentage; CFC0; CFC1; CFC2; CFC3' : 'Wavelength; Energy'}
          value={text}
          onChange={(event) => setText(event.currentTarget.value)}
        />
      </Field>
      <Key
        icon={Plus}
        onClick={() =>
          run(() => {
            // The document is read from the store at the click, so the rows are added to the
            // newest state and not to the one last drawn. The text is cleared after the commit: if
            // reading the rows throws, the next line is not reached and the pasted text stays to
            // be corrected.
            commit(session, addCsvRows(session.store.getState().document, node, text));
            setText('');
          })
        }
      >
        Add CSV rows
      </Key>
    </Card>
  );
}

interface GeometryHierarchyProps {
  node: GdtfNode;
  /**
   * Ordered from the outermost inwards: the last entry is the direct parent and is preselected in
   * the parent list. With fewer than two entries the parent field is left out.
   */
  above: readonly GdtfNode[];
}

/** What a part of the body is, and what it hangs on. */
export function GeometryHierarchy({ node, above }: GeometryHierarchyProps) {
  const edit = useEdit();
  const document = useEditorSlice((state) => state.document);
  // The walk visits the whole geometry tree, so its result is kept until the document or the node
  // is another object.
  const places = useMemo(() => possibleParents(document, node), [document, node]);
  return (
    <Card title="Geometry hierarchy">
      <div className="field-grid hierarchy">
        <Field label="Geometry type">
          <Select
            value={node.tag}
            options={geometryKindsFor(document, node).map((kind) => ({ value: kind, label: gdtfKindLabel(kind) }))}
            onChange={(kind) => edit((document) => changeGeometryKind(document, node, kind))}
          />
        </Field>
        {above.length > 1 && (
          <Field label="Parent geometry">
            <Select
              value={above.at(-1)?.id ?? ''}
              options={places}
              onChange={(id) => edit((document) => moveNode(document, node.id, id))}
            />
          </Field>
        )}
      </div>
    </Card>
  );
}

/**
 * Lists the nodes that may take `moved` as a child, each before its own descendants, with the path
 * of names as its label.
 */
function possibleParents({ root }: GdtfDocument, moved: GdtfNode) {
  const places: { value: string; label: string }[] = [];
  // `path` holds the names above the node. Each level builds a new array instead of pushing, so
  // siblings never see each other's names.
  const visit = (node: GdtfNode, path: readonly string[]) => {
    const isAbove = node.tag === 'GDTF' || node.tag === 'FixtureType';
    // Parts of the body stand nowhere else, and a description has many other nodes.
    if (node.id === moved.id || !(isAbove || node.tag === 'Geometries' || isGeometryKind(node.tag))) return;
    // The two outer nodes add nothing to the path. An empty name falls back to the label of the
    // kind: an unnamed geometry below “Base” reads as “Base / ” and then its kind.
    const names = isAbove ? path : [...path, attributeOf(node, 'Name') || gdtfKindLabel(node.tag)];
    // A node that can't take this tag is left out of the list, but its children are still visited,
    // since one of them may. Stopping at `moved` above skips its whole subtree, so a part is never
    // offered itself or its own descendants as a parent.
    if (allowedChildren(node.tag).includes(moved.tag)) places.push({ value: node.id, label: names.join(' / ') });
    for (const child of node.children) visit(child, names);
  };
  visit(root, []);
  return places;
}
