import { memoised } from '../../../domain/core/identity';
import { type EditorSection, editorSections } from '../../../domain/gdtf-document/child-rules';
import type { GdtfDocument, GdtfFinding, GdtfNode } from '../../../domain/gdtf-document/records';
import {
  attributeOf,
  childrenOf,
  collectSubtree,
  findGdtfNode,
  firstChild,
  fixtureTypeNode,
  isElement,
  nodeAncestors,
  pathTo,
} from '../../../domain/gdtf-document/tree';
import { type EditorSession, type EditorState, selectedNode, shownAt, singleSelection } from './session';

// Where somebody is in a description, and how they get elsewhere.

const sectionTests: readonly [section: EditorSection, ...kinds: string[]][] = [
  ['Geometry', 'Geometries', 'Models'],
  ['Physical descriptions', 'PhysicalDescriptions'],
  ['Wheels', 'Wheels'],
  ['Macros', 'FTMacros', 'FTMacro'],
  ['DMX', 'DMXModes'],
];

/** The section that a node belongs to: of a macro in a DMX mode, the macros. */
export function gdtfNodeSection(document: GdtfDocument, id: string): EditorSection {
  const kinds = new Set(pathTo(document, id)?.map(({ tag }) => tag));
  return sectionTests.find(([, ...own]) => own.some((kind) => kinds.has(kind)))?.[0] ?? 'Fixture';
}

function firstOfSection(document: GdtfDocument, section: EditorSection): GdtfNode | undefined {
  const fixtureType = fixtureTypeNode(document);
  if (section === 'Fixture') return fixtureType;
  if (section === 'Macros') {
    const modes = firstChild(fixtureType, 'DMXModes');
    const nodes = modes ? collectSubtree(modes) : [];
    return nodes.find(({ tag }) => tag === 'FTMacros') ?? nodes.find(({ tag }) => tag === 'DMXMode') ?? modes;
  }
  return editorSections[section].map((kind) => firstChild(fixtureType, kind)).find(Boolean);
}

/** Revisions have no names. */
export const dayOf = (node: GdtfNode): string => attributeOf(node, 'Date').slice(0, 10);

/** Opens a section with the first of what it shows. */
export function openSection({ store }: EditorSession, section: EditorSection): void {
  const { document } = store.getState();
  const fixtureType = fixtureTypeNode(document);
  const target = firstOfSection(document, section);
  const kinds = section === 'Geometry' ? ['Geometries'] : editorSections[section];
  const shown = target ? shownAt(document, target.id) : undefined;
  const expanded = new Set(shown?.expanded ?? [document.root.id, fixtureType?.id ?? '']);
  for (const child of childrenOf(fixtureType)) if (kinds.includes(child.tag)) expanded.add(child.id);
  store.setState({
    section,
    search: '',
    isAssetsOpen: false,
    expanded,
    ...(target && singleSelection(target.id)),
  });
}

/** Leads to what was found, and into its field. */
export function showFinding({ store }: EditorSession, { nodeId, field }: GdtfFinding): void {
  const { document, selectedIds } = store.getState();
  if (!findGdtfNode(document, nodeId)) return;
  store.setState({
    section: gdtfNodeSection(document, nodeId),
    isAssetsOpen: false,
    search: '',
    ...shownAt(document, nodeId),
    // Several that are selected stay so, for whoever comes back to one of them.
    selectedIds,
    focusOn: field ? { field } : 'row',
  });
}

export interface TreeRow {
  node: GdtfNode;
  level: number;
  isOpen: boolean;
  hasChildren: boolean;
}

type TreeView = Pick<EditorState, 'document' | 'selectedId' | 'isAllExpanded' | 'expanded' | 'search'>;

/** The rows that are to be seen, in the order of the file. */
export function treeRows({ document, selectedId, isAllExpanded, expanded, search }: TreeView): TreeRow[] {
  const rows: TreeRow[] = [];
  if (isAllExpanded || search) {
    const text = search.toLowerCase();
    if (text !== opened.text) opened = { text, branches: new WeakMap() };
    addOpened(document.root, 0, rows);
    return rows;
  }
  const above = new Set(nodeAncestors(document, selectedId).map(({ id }) => id));
  const add = (node: GdtfNode, level: number) => {
    const hasChildren = node.children.some(isElement);
    const isOpen = hasChildren && (expanded.has(node.id) || above.has(node.id));
    rows.push({ node, level, isOpen, hasChildren });
    if (isOpen) for (const child of node.children) if (isElement(child)) add(child, level + 1);
  };
  add(document.root, 0);
  return rows;
}

interface Branch {
  level: number;
  size: number;
  rows: readonly TreeRow[];
}

/** With the text that was looked for last. An edit leaves nearly all branches as they are. */
let opened = { text: '', branches: new WeakMap<GdtfNode, Branch>() };

/** Smaller branches are read again as fast; the rows of larger ones, for thirty undo steps, would fill the memory. */
const isWorthKeeping = (size: number) => size > 1000 && size < 10_000;

/** Adds every node that says the text, with all above it. Answers with how many there are in all. */
function addOpened(node: GdtfNode, level: number, rows: TreeRow[]): number {
  const { text, branches } = opened;
  const known = branches.get(node);
  if (known?.level === level) {
    for (const row of known.rows) rows.push(row);
    return known.size;
  }
  const start = rows.length;
  const hasChildren = node.children.some(isElement);
  rows.push({ node, level, isOpen: hasChildren, hasChildren });
  let size = 1;
  for (const child of node.children) if (isElement(child)) size += addOpened(child, level + 1, rows);
  if (rows.length === start + 1 && !says(node, text)) rows.length = start;
  if (isWorthKeeping(size)) branches.set(node, { level, size, rows: rows.slice(start) });
  return size;
}

const says = ({ tag, attrs }: GdtfNode, text: string) =>
  text === '' || `${tag} ${Object.values(attrs).join(' ')}`.toLowerCase().includes(text);

/** A press on a row: with Shift up to it, with Ctrl or Cmd this one more or less. */
export function selectTreeNode(
  { store }: EditorSession,
  node: GdtfNode,
  { isRange = false, isToggle = false }: { isRange?: boolean; isToggle?: boolean } = {},
): void {
  const state = store.getState();
  const { document, section } = state;
  const chosen = () => {
    if (isRange) return rangeTo(state, node);
    if (!isToggle) return singleSelection(node.id);
    const before = several(state) ?? [selectedNode(state).id];
    const ids = before.includes(node.id) ? before.filter((id) => id !== node.id) : [...before, node.id];
    return { selectedId: ids.includes(node.id) ? node.id : (ids.at(-1) ?? node.id), selectedIds: ids };
  };
  const expanded = node.children.some(isElement) ? new Set([...state.expanded, node.id]) : state.expanded;
  store.setState({
    ...chosen(),
    expanded,
    section: section === 'Summary' ? section : gdtfNodeSection(document, node.id),
  });
}

function rangeTo(state: EditorState, { id }: GdtfNode): Partial<EditorState> {
  const ids = treeRows(state).map(({ node }) => node.id);
  const [from, to] = [ids.indexOf(selectedNode(state).id), ids.indexOf(id)];
  if (from < 0 || to < 0) return { selectedId: id };
  return { selectedId: id, selectedIds: ids.slice(Math.min(from, to), Math.max(from, to) + 1) };
}

/** The selected nodes, when there are several to be edited at once. */
export function several({ selectedId, selectedIds }: EditorState): readonly string[] | undefined {
  return selectedIds.length > 1 && selectedIds.includes(selectedId) ? selectedIds : undefined;
}

/** Opens or closes a row. What is selected stays in sight. */
export function toggleTreeNode({ store }: EditorSession, { node, isOpen }: TreeRow): void {
  const state = store.getState();
  const expanded = new Set(state.expanded);
  if (isOpen) expanded.delete(node.id);
  else expanded.add(node.id);
  const hidesSelected =
    isOpen && nodeAncestors(state.document, selectedNode(state).id).some((above) => above.id === node.id);
  store.setState({ isAllExpanded: false, expanded, ...(hidesSelected && singleSelection(node.id)) });
}

export type Severity = GdtfFinding['severity'];

/** The worst of what was found in each node, and of what is inside it. */
export const listMarks = memoised(({ document, findings }: EditorState['checked']) => {
  const own = new Map<string, Severity>();
  const inside = new Map<string, Severity>();
  const mark = (marks: Map<string, Severity>, id: string, severity: Severity) => {
    if (marks.get(id) !== 'error') marks.set(id, severity);
  };
  for (const { nodeId, severity } of findings) {
    mark(own, nodeId, severity);
    for (const { id } of pathTo(document, nodeId) ?? []) mark(inside, id, severity);
  }
  return { own, inside };
});

/** What was found in the fields of each node. */
export const listFindings = memoised(({ findings }: EditorState['checked']) => {
  const nodes = new Map<string, Map<string, GdtfFinding[]>>();
  for (const finding of findings) {
    const fields = nodes.get(finding.nodeId) ?? new Map<string, GdtfFinding[]>();
    nodes.set(finding.nodeId, fields);
    const field = finding.field ?? '';
    fields.set(field, [...(fields.get(field) ?? []), finding]);
  }
  return nodes;
});

/** The DMX channel that the node is or stands in. */
export function channelOf(document: GdtfDocument, id: string): GdtfNode | undefined {
  return pathTo(document, id)?.findLast(({ tag }) => tag === 'DMXChannel');
}
