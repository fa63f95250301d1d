import type { GdtfField, GdtfNode } from '../../../domain/gdtf-document/records';
import { findGdtfNode } from '../../../domain/gdtf-document/tree';
import { classes } from '../../shared';
import { Card } from './Card';
import { useEdit, useEditorSlice } from './context';
import { FixtureImageField } from './FixtureImageField';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import { GdtfMediaField } from './GdtfMediaField';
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

/** Long texts get wide fields, numbers stand close together. */
const isWide = (fields: readonly GdtfField[]) =>
  !fields.every(({ type }) => type === 'DMXValue' || type === 'Float' || type === 'Int');

export function FieldGroups({ node, groups }: { node: GdtfNode; groups: readonly FieldGroup[] }) {
  return groups.map(({ title, fields, hasImages }) => (
    <Card key={title} title={title}>
      {hasImages ? (
        <FixtureImageField node={node} />
      ) : (
        <div className={classes('field-grid', isWide(fields) && 'wide')}>
          {fields.map((field) => (
            <NodeField key={field.name} node={node} field={field} />
          ))}
        </div>
      )}
    </Card>
  ));
}

function NodeField({ node, field }: { node: GdtfNode; field: GdtfField }) {
  const edit = useEdit();
  const document = useEditorSlice((state) => state.document);
  const { findings } = useEditorSlice(({ checked }) => checked);
  const { tag } = node;
  const { name, type } = field;
  return (
    <GdtfFieldEditor
      name={name}
      value={shownValue(node, name)}
      impliedValue={impliedValue(document, node, name)}
      fieldType={type}
      enumField={type === 'Enum'}
      options={type === 'Enum' ? field.options : undefined}
      listOptions={() => fieldOptions(document, node, field)}
      hint={fieldHelp(tag, field)}
      displayName={fieldLabel(tag, name)}
      labelUnit={fieldUnit(tag, name)}
      findings={findings.filter(({ nodeId, field: own }) => nodeId === node.id && own === name)}
      assetContent={<GdtfMediaField node={node} name={name} />}
      onCommit={(text) => edit((document) => editField(document, node, name, text))}
    />
  );
}

/** The fields that several nodes have in common. */
export function SharedFields({ ids }: { ids: readonly string[] }) {
  const edit = useEdit();
  const document = useEditorSlice((state) => state.document);
  const nodes = ids.flatMap((id) => findGdtfNode(document, id) ?? []);
  const kind = nodes[0]?.tag ?? '';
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
