/*
 * Shows what the store says is selected. Several selected objects get their shared fields, and a
 * single one gets a heading, its actions, its field groups and the cards that suit its tag and the
 * open section. Position and facet edits made here build a new document from the current one and
 * pass it to commit. The panel also answers focus requests left in the store and clears them once
 * handled, so that the same request can be made again.
 */
import { type ReactNode, useEffect, useMemo, useRef } from 'react';
import { counted } from '../../../domain/core/text';
import { isGeometryKind } from '../../../domain/gdtf-document/child-rules';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import { gdtfKindLabel, gdtfNodeLabel, gdtfNodePathLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, nodeAncestors } from '../../../domain/gdtf-document/tree';
import { classes } from '../../shared';
import { AnimationWheelEditor } from './AnimationWheelEditor';
import { ArrangedObjects, CsvRows, GeometryHierarchy, MacroStepCard, SetTools } from './BatchCards';
import { ChannelRangePreview } from './ChannelRangePreview';
import { channelBytes } from './channel-range';
import { useEditor, useEditorSlice } from './context';
import { FieldGroups, SharedFields } from './FieldGroups';
import { Findings } from './Findings';
import { FixtureProperties } from './FixtureProperties';
import { InspectorActions } from './InspectorActions';
import { inspectorFieldGroups, nodeFields } from './inspector-fields';
import { MacroTimeline } from './MacroTimeline';
import { channelOf, several } from './navigation';
import { ObjectList } from './ObjectList';
import { describesLight, PhysicalDescriptionCard } from './PhysicalDescriptionCard';
import { PositionRotationEditor } from './PositionRotationEditor';
import { PrismFacetEditor } from './PrismFacetEditor';
import { commit, selectedNode, shownAt, singleSelection } from './session';
import { WheelSlotPreviews } from './WheelSlotPreviews';

/** Everything about what is selected. */
export function Inspector() {
  // The ref marks where a requested field is looked for, so fields elsewhere on the page are not
  // matched.
  const { store } = useEditor();
  const panel = useRef<HTMLElement>(null);
  const ids = useEditorSlice(several);
  const node = useEditorSlice(selectedNode);
  const focusOn = useEditorSlice((state) => state.focusOn);
  useEffect(() => {
    // A request for 'row' belongs to the object tree, which clears it itself, so it stays in the
    // store here.
    if (!focusOn || focusOn === 'row') return;
    // The field name becomes part of a quoted selector, so it is escaped; a quote in it would
    // otherwise make querySelector throw.
    const selector = focusOn === 'first field' ? '[data-field]' : `[data-field="${CSS.escape(focusOn.field)}"]`;
    const field = panel.current?.querySelector<HTMLElement>(selector);
    // Scrolling comes first and puts the field in the middle. Focusing then must not scroll, or
    // the browser could move it again.
    field?.scrollIntoView({ block: 'center' });
    field?.focus({ preventScroll: true });
    // Only a request for the first field selects the text, so that typing replaces it. A field
    // asked for by name gets focus alone, and so does a first field that is not an input.
    if (field instanceof HTMLInputElement && focusOn === 'first field') field.select();
    // Clearing happens even when no field matched. Left in place, 'first field' would be the same
    // value next time and the effect would not run again.
    store.setState({ focusOn: undefined });
  }, [focusOn, store]);
  // The key gives each node its own instance, so local state below, such as an open action panel
  // or a chosen object type, does not carry over to the next selection.
  return (
    <section ref={panel} className="panel inspector" aria-label="Inspector">
      {ids ? <SelectedNodes ids={ids} /> : <SelectedNode key={node.id} node={node} />}
    </section>
  );
}

function SelectedNodes({ ids }: { ids: readonly string[] }) {
  return (
    <>
      <header className="inspector-head">
        <div className="object-title">
          <h2>
            {`${ids.length} objects selected`}
            <small>Editing a shared field updates every selected object.</small>
          </h2>
        </div>
      </header>
      <div className="panel-body cards goes-on">
        <SharedFields ids={ids} />
      </div>
    </>
  );
}

/** From here on fields and what they mean stand beside each other. */
const manyFields = 6;

function SelectedNode({ node }: { node: GdtfNode }) {
  const document = useEditorSlice((state) => state.document);
  const section = useEditorSlice((state) => state.section);
  // The list ends with the nearest ancestor, which is why the last entry is taken as the parent.
  // It is empty for the outermost node, and parent is then undefined.
  const above = useMemo(() => nodeAncestors(document, node.id), [document, node.id]);
  const parent = above.at(-1);
  // Objects directly under GDTF or FixtureType get no path line, and neither does a node without a
  // parent; the value is then falsy and the caption is skipped.
  const path =
    parent && parent.tag !== 'GDTF' && parent.tag !== 'FixtureType' && gdtfNodePathLabel(document, parent.id);
  const groups = inspectorFieldGroups(node, section);
  const children = childrenOf(node);
  const is = (...kinds: string[]) => kinds.includes(node.tag);
  const isFixture = is('FixtureType');
  // Groups of 2, 3 and 1 fields add up to 6, which is just enough for two columns.
  const fieldCount = groups.reduce((sum, group) => sum + group.fields.length, 0);
  // The Geometry section stays in one column however many fields there are. Elsewhere the listed
  // tags get two columns even with few fields.
  const isBeside =
    section !== 'Geometry' && (fieldCount >= manyFields || is('Slot', 'Emitter', 'Filter', 'ColorSpace', 'Gamut'));
  // Only direct Facet children of a slot count. Other tags get an empty list, which keeps the
  // facet editor away.
  const facets = is('Slot') ? childrenOf(node, 'Facet') : [];

  // These cards come before the columns and span both of them when the layout is split.
  const wide: ReactNode = (
    <>
      {section === 'Physical descriptions' && <FixtureProperties />}
      {section === 'Summary' && <Findings />}
      {section === 'Wheels' && <WheelSlotPreviews node={node} />}
      {is('FTMacro') && <MacroStepCard macro={node} />}
      {facets.length > 0 && isBeside && <Facets node={node} facets={facets} />}
    </>
  );
  const tools = is('ChannelFunction') && <SetTools node={node} />;
  const body = isGeometryKind(node.tag) && (
    <>
      <GeometryHierarchy node={node} above={above} />
      <Position node={node} />
    </>
  );
  // These cards follow the fields in both layouts. The closing hint appears only for a node with
  // neither children nor fields; it asks nodeFields rather than the groups, because the groups
  // also depend on the open section.
  const meaning = (
    <>
      {is('Slot') && <AnimationWheelEditor slot={node} />}
      {describesLight(node) && <PhysicalDescriptionCard node={node} />}
      {is('LogicalChannel', 'ChannelFunction') && <Range node={node} siblings={parent?.children ?? []} />}
      {children.length > 0 && !(isFixture && section === 'Fixture') && <ObjectList parent={node} />}
      {is('Measurement', 'DMXProfile') && <CsvRows node={node} />}
      {is('Wheel', 'Slot') && <ArrangedObjects node={node} />}
      {is('FTMacro') && <MacroTimeline macro={node} />}
      {children.length === 0 && nodeFields(node).length === 0 && (
        <p className="caption">Choose an object type above, then use the matching Add action to create it.</p>
      )}
    </>
  );
  // A fixture with 5 groups puts 2 in the left column and 3 in the right. For other nodes the
  // count takes in every group, so the second slice is empty and the right column holds only tools
  // and cards.
  const count = isFixture ? 2 : groups.length;
  const label = gdtfNodeLabel(node);
  const kind = gdtfKindLabel(node.tag);
  return (
    <>
      <header className="inspector-head">
        <div className="object-title">
          {path && <p className="caption">{path}</p>}
          <h2>
            <span>{label}</span>
            <small>
              <span className={kind === label ? 'repeated' : undefined}>{`${kind} · `}</span>
              {counted(children.length, 'object')}
            </small>
          </h2>
        </div>
        <InspectorActions node={node} parent={parent} />
      </header>
      <div className={classes('panel-body cards goes-on', isBeside && 'beside')}>
        {wide}
        {isBeside ? (
          <>
            <div className="column">
              <FieldGroups node={node} groups={groups.slice(0, count)} />
            </div>
            <div className="column">
              {tools}
              <FieldGroups node={node} groups={groups.slice(count)} />
              {meaning}
            </div>
          </>
        ) : (
          <>
            {tools}
            {body}
            <FieldGroups node={node} groups={groups} />
            {meaning}
          </>
        )}
      </div>
    </>
  );
}

function Position({ node }: { node: GdtfNode }) {
  // The document is read from the store when the matrix is committed, not when the editor was
  // drawn, so edits made in between are kept.
  const session = useEditor();
  return (
    <PositionRotationEditor
      position={attributeOf(node, 'Position')}
      onCommit={(matrix) =>
        commit(session, setNodeAttribute(session.store.getState().document, node.id, 'Position', matrix))
      }
    />
  );
}

function Facets({ node, facets }: { node: GdtfNode; facets: readonly GdtfNode[] }) {
  const session = useEditor();
  return (
    <PrismFacetEditor
      facets={facets}
      layout={attributeOf(node, 'Name')}
      onChange={(facet, rotation, gesture) => {
        // Changes can follow each other before the next render, so each one starts from the
        // store's document; one captured while rendering could drop the change before it. The
        // gesture goes along to commit with every change.
        const { document } = session.store.getState();
        commit(session, setNodeAttribute(document, facet.id, 'Rotation', rotation), { gesture });
      }}
    />
  );
}

function Range({ node, siblings }: { node: GdtfNode; siblings: readonly GdtfNode[] }) {
  const { store } = useEditor();
  const document = useEditorSlice((state) => state.document);
  // Only a ChannelFunction is shown among its siblings; a LogicalChannel passes an empty list. On
  // selection the later spreads win over earlier keys, so the order of the three parts matters.
  return (
    <ChannelRangePreview
      selected={node}
      siblings={node.tag === 'ChannelFunction' ? siblings : []}
      bytes={channelBytes(channelOf(document, node.id))}
      onSelect={({ id }) => store.setState({ section: 'DMX', ...shownAt(document, id), ...singleSelection(id) })}
    />
  );
}
