/*
 * Draws the editable fields of one node in titled groups, or the fields that several selected
 * nodes share. `FieldGroups` works out each field's value, implied value and findings from the
 * store and passes them to `NodeField`, which is memoized and so is drawn again only when one of
 * these differs. `SharedFields` edits all the selected nodes at once. Commits from both end in
 * `edit`, with a function that receives the document.
 */
import { memo } from 'react';
import type { GdtfField, GdtfFinding, GdtfNode } from '../../../domain/gdtf-document/records';
import { findGdtfNode } from '../../../domain/gdtf-document/tree';
import { classes } from '../../shared';
import { Card } from './Card';
import { useEdit, useEditor, useEditorSlice } from './context';
import { FixtureImageField } from './FixtureImageField';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import { GdtfMediaField, namesFiles } from './GdtfMediaField';
import {
  editField,
  editFields,
  type FieldGroup,
  fieldHelp,
  fieldLabel,
  fieldOptions,
  fieldUnit,
  impliedValue,
  sharedFields,
  shownValue,
} from './inspector-fields';
import { listFindings } from './navigation';

/** Long texts get wide fields, numbers stand close together. */
const isWide = (fields: readonly GdtfField[]) =>
  !fields.every(({ type }) => type === 'DMXValue' || type === 'Float' || type === 'Int');

/**
 * One shared array for fields without findings. A new `[]` at each render would be a different
 * prop each time, and the memoized fields would all be drawn again.
 */
const noFindings: readonly GdtfFinding[] = [];

export function FieldGroups({ node, groups }: { node: GdtfNode; groups: readonly FieldGroup[] }) {
  const document = useEditorSlice((state) => state.document);
  // Findings are looked up in two steps, by node and then by field name. A node without any gives
  // undefined, hence the optional call below.
  const findings = useEditorSlice(({ checked }) => listFindings(checked).get(node.id));
  return groups.map(({ title, fields, hasImages }) => (
    <Card key={title} title={title}>
      {hasImages ? (
        <FixtureImageField node={node} />
      ) : (
        <div className={classes('field-grid', isWide(fields) && 'wide')}>
          {fields.map((field) => (
            <NodeField
              key={field.name}
              id={node.id}
              tag={node.tag}
              field={field}
              value={shownValue(node, field.name)}
              impliedValue={impliedValue(document, node, field.name)}
              findings={findings?.get(field.name) ?? noFindings}
              owner={namesFiles(node, field.name) ? node : undefined}
            />
          ))}
        </div>
      )}
    </Card>
  ));
}

/**
 * The node itself is not passed, only its id and tag. An edit that replaces the node object would
 * otherwise change a prop of every field, though the value of just one is different.
 */
interface NodeFieldProps extends Pick<GdtfNode, 'id' | 'tag'> {
  field: GdtfField;
  value: string | undefined;
  impliedValue: string | undefined;
  findings: readonly GdtfFinding[];
  /** The node, when the field names files. */
  owner: GdtfNode | undefined;
}

/** An edit leaves most fields as they are, and then they aren't drawn again. */
const NodeField = memo(({ id, tag, field, value, impliedValue, findings, owner }: NodeFieldProps) => {
  const { store } = useEditor();
  const edit = useEdit();
  const { name, type } = field;
  // Runs when the options are asked for and reads the store at that moment. The field may not have
  // been drawn again since other nodes changed, so a document caught at render could offer
  // outdated choices. If the node is gone by then, the list is empty.
  const listOptions = () => {
    const { document } = store.getState();
    const node = findGdtfNode(document, id);
    return node ? fieldOptions(document, node, field) : [];
  };
  return (
    <GdtfFieldEditor
      name={name}
      value={value}
      impliedValue={impliedValue}
      fieldType={type}
      enumField={type === 'Enum'}
      options={type === 'Enum' ? field.options : undefined}
      listOptions={listOptions}
      hint={fieldHelp(tag, field)}
      displayName={fieldLabel(tag, name)}
      labelUnit={fieldUnit(tag, name)}
      findings={findings}
      assetContent={owner && <GdtfMediaField node={owner} name={name} />}
      onCommit={(text) => edit((document) => editField(document, { id, tag }, name, text))}
    />
  );
});

/** The fields that several nodes have in common. */
export function SharedFields({ ids }: { ids: readonly string[] }) {
  const edit = useEdit();
  const document = useEditorSlice((state) => state.document);
  // An id that is no longer in the document is dropped: `flatMap` flattens the empty array away.
  const nodes = ids.flatMap((id) => findGdtfNode(document, id) ?? []);
  // The first node's kind supplies the labels and units for all of them; without nodes it is an
  // empty string.
  const kind = nodes[0]?.tag ?? '';
  // The key of each row holds the field name, whether the values are mixed, and the ids. A change
  // in any of these mounts a fresh editor, so text typed for one selection can't carry over to the
  // next.
  const shared = sharedFields(nodes);
  return (
    <Card title="Object fields">
      {shared.length === 0 && <p className="note">These objects have no field in common.</p>}
      <div className="field-grid wide">
        {shared.map(({ field, value, mixed }) => (
          <div key={`${field.name} ${mixed === undefined} ${ids.join(' ')}`}>
            <GdtfFieldEditor
              name={field.name}
              value={value}
              fieldType={field.type}
              enumField={field.type === 'Enum'}
              options={field.options}
              hint={kind === 'Beam' ? fieldHelp(kind, field) : field.description || undefined}
              displayName={fieldLabel(kind, field.name)}
              labelUnit={fieldUnit(kind, field.name)}
              assetContent={mixed && <p className="mixed">{mixed}</p>}
              onCommit={(text) => edit((document) => editFields(document, ids, field.name, text))}
            />
          </div>
        ))}
      </div>
    </Card>
  );
}
