/*
 * Shows the operating temperature, weight and leg height of the fixture type in one card. Each
 * table entry is looked up as a node below the physical descriptions: a node that exists gets one
 * field per attribute, a missing one gets keys that add it. Numbers are multiplied by the entry's
 * scale for display and by its inverse on commit, so the document keeps its own unit.
 */
import { Plus } from 'lucide-react';
import { addFixtureProperty, type FixtureProperty } from '../../../domain/gdtf-document/batches';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import { gdtfFields } from '../../../domain/gdtf-document/fields';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { childrenOf, firstChild, fixtureTypeNode, ownText } from '../../../domain/gdtf-document/tree';
import { Key } from '../../shared';
import { Card } from './Card';
import { useAdd, useEditor, useEditorSlice, useRun } from './context';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import { commit } from './session';

interface Property {
  title: string;
  kind: FixtureProperty;
  unit: string;
  /**
   * The label also goes lowercased into the key that adds a missing node, as in "Add leg height".
   */
  fields: readonly (readonly [attribute: string, label: string])[];
  /** So many of the shown unit are one of the stored. */
  scale?: number;
}

const properties: readonly Property[] = [
  {
    title: 'Operating temperature',
    kind: 'OperatingTemperature',
    unit: '°C',
    fields: [
      ['Low', 'Low'],
      ['High', 'High'],
    ],
  },
  { title: 'Weight', kind: 'Weight', unit: 'kg', fields: [['Value', 'Weight']] },
  { title: 'Leg height', kind: 'LegHeight', unit: 'mm', fields: [['Value', 'Leg height']], scale: 1000 },
];

/** They stand in one place, and need not be looked for in the whole description. */
function findProperty(document: GdtfDocument, kind: string): GdtfNode | undefined {
  const descriptions = childrenOf(fixtureTypeNode(document), 'PhysicalDescriptions');
  // Descriptions without such a node yield undefined, which find(Boolean) skips, so with several
  // matches the first in document order wins.
  return descriptions.map((own) => firstChild(firstChild(own, 'Properties'), kind)).find(Boolean);
}

const scaled = (text: string | undefined, factor: number) => {
  // Number('') would be 0, so blank text becomes NaN first. Blank, absent or unreadable text then
  // comes back as it was, which also lets a reset pass through as undefined.
  const value = text?.trim() ? Number(text) : Number.NaN;
  // A stored 0.15 with factor 1000 shows 150, and a typed 150 with factor 1/1000 gives 0.15 again.
  // Twelve digits cut off binary rounding noise, and the outer Number drops the trailing zeros
  // that toPrecision adds.
  return Number.isFinite(value) ? String(Number((value * factor).toPrecision(12))) : text;
};

/** What counts for the fixture as a whole, at hand in every part of its section. */
export function FixtureProperties() {
  const add = useAdd();
  const session = useEditor();
  const run = useRun();
  const document = useEditorSlice((state) => state.document);
  return (
    <Card title="Fixture properties" note="Temperature, weight and installation height for the complete fixture.">
      <div className="property-boxes">
        {properties.map(({ title, kind, unit, fields, scale = 1 }) => {
          const node = findProperty(document, kind);
          return (
            <div key={kind}>
              <h4>{title}</h4>
              <div className="field-grid">
                {fields.map(([attribute, label]) =>
                  node ? (
                    <GdtfFieldEditor
                      key={attribute}
                      name={attribute}
                      displayName={label}
                      ariaName={label}
                      fieldType="Float"
                      unitSuffix={unit}
                      hint={gdtfFields(kind)?.get(attribute)?.description}
                      value={scaled(ownText(node, attribute), scale)}
                      onCommit={(text) =>
                        run(() => {
                          // Read at commit time instead of taken from the render, so that changes
                          // made in between are not overwritten.
                          const current = session.store.getState().document;
                          commit(session, setNodeAttribute(current, node.id, attribute, scaled(text, 1 / scale)));
                        })
                      }
                    />
                  ) : (
                    <Key
                      key={attribute}
                      icon={Plus}
                      onClick={() => add((document) => addFixtureProperty(document, kind))}
                    >
                      {`Add ${label.toLowerCase()}`}
                    </Key>
                  ),
                )}
              </div>
            </div>
          );
        })}
      </div>
    </Card>
  );
}
