/*
 * Walks a GDTF tree and collects findings, each tied to a node and mostly to one of its
 * attributes. The checks of the root and the fixture type come first. Then all geometries are
 * listed, because shared names and circles of references can only be judged over the whole
 * document. A last walk runs the checks of single nodes, which add to one list through a shared
 * report function. The long walks are generators that yield now and then, and the list is the
 * return value of the outermost one.
 */
import { groupBy } from '../core/maps';
import type { Steps } from '../core/steps';
import { allowedChildren, hasChildRule, isGeometryKind } from './child-rules';
import { parseDmxValue } from './dmx-value';
import { gdtfFields } from './fields';
import { isLinkField, linkedNode, readLinkLists } from './links';
import type { GdtfDocument, GdtfField, GdtfFinding, GdtfNode } from './records';
import { attributeOf, childrenOf, fixtureTypeNode, ownText } from './tree';

// What is wrong in a description, and where. Nothing of it keeps anybody from editing on.

type Report = (node: GdtfNode, field: string, message: string, severity?: GdtfFinding['severity']) => void;

/** How many nodes are looked at before others may have a turn. */
const STEP = 500;

/** In steps: a large fixture takes longer than a page may be held. */
export function* findGdtfFaults(document: GdtfDocument): Steps<GdtfFinding[]> {
  const findings: GdtfFinding[] = [];
  const report: Report = ({ id }, field, message, severity = 'error') =>
    findings.push({ nodeId: id, field, message, severity });
  const { root } = document;
  const fixtureType = fixtureTypeNode(document);
  if (!fixtureType) return [{ nodeId: root.id, message: 'The document needs one fixture type.', severity: 'error' }];

  const version = ownText(root, 'DataVersion');
  if (version !== '1.2') {
    const known = version === undefined ? 'A description without a version' : `GDTF ${version}`;
    report(root, 'DataVersion', `${known} is preserved. This editor's field catalogue targets 1.2.`, 'warning');
  }
  // The value check passes over blank attributes, so a required one that is missing or blank is
  // reported only here.
  for (const name of ['Manufacturer', 'Name', 'FixtureTypeID']) {
    if (!attributeOf(fixtureType, name).trim()) report(fixtureType, name, `${name} is required.`);
  }

  yield* readLinkLists(document);
  const geometries = yield* listGeometries(root);
  // Geometries are counted over the whole document. Other kinds are counted among the children of
  // one parent, in the walk below.
  const names = countNames(geometries);
  const circles = yield* leadingIntoCircles(geometries);
  yield* visitElements(root, (node, place) => {
    checkPlacement(node, place, report);
    checkName(node, place, names, report);
    checkValues(document, node, place, report);
    // The set also holds the geometries around such a reference, but only the reference itself can
    // be corrected, so only it is reported.
    if (circles.has(node) && node.tag === 'GeometryReference') {
      report(node, 'Geometry', 'Geometry references form a cycle.');
    }
    checkChannels(node, report);
  });
  return findings;
}

/** What the children of one node have in common. */
interface Place {
  parent?: GdtfNode;
  /** The DMX mode that they belong to. */
  mode?: GdtfNode;
  /** How often each name occurs among those of each kind. */
  names: ReadonlyMap<string, number>;
}

/** Goes through all elements in the order of the file. */
function* visitElements(root: GdtfNode, visit: (node: GdtfNode, place: Place) => void): Steps<void> {
  let count = 0;
  // A stack of half-read child lists in place of recursion, so that deep nesting cannot exhaust
  // the call stack. An exhausted list is dropped and the walk goes on among the siblings of its
  // parent.
  const open = [{ nodes: [root].values(), place: { names: new Map() } as Place }];
  for (let level = open.at(-1); level; level = open.at(-1)) {
    const { value: node } = level.nodes.next();
    if (!node) {
      open.pop();
      continue;
    }
    visit(node, level.place);
    if (node.children.length > 0) {
      // Handed down to everything below. The mode element itself is visited with the place of its
      // parent, which is why the value check looks at the node's own tag first.
      const mode = node.tag === 'DMXMode' ? node : level.place.mode;
      const children = childrenOf(node);
      open.push({ nodes: children.values(), place: { parent: node, mode, names: countNames(children) } });
    }
    count += 1;
    if (count % STEP === 0) yield;
  }
}

function* listGeometries(root: GdtfNode): Steps<GdtfNode[]> {
  const geometries: GdtfNode[] = [];
  yield* visitElements(root, (node) => {
    if (isGeometryKind(node.tag)) geometries.push(node);
  });
  return geometries;
}

/** Of these several may have the same name. */
const freelyNamed = new Set(['ChannelSet', 'SubChannelSet', 'Slot', 'WheelSlot']);

/**
 * All kinds of geometry share one set of names: an Axis “A” and a Beam “A” collide, a Model “A”
 * and a Wheel “A” do not. Counting and lookup must build the key alike.
 */
const scopeOf = ({ tag }: GdtfNode) => (isGeometryKind(tag) ? 'geometry' : tag);

function countNames(nodes: readonly GdtfNode[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const node of nodes) {
    if (freelyNamed.has(node.tag)) continue;
    const key = `${scopeOf(node)} ${attributeOf(node, 'Name')}`;
    counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return counts;
}

function checkPlacement(node: GdtfNode, { parent }: Place, report: Report): void {
  // Under a parent without a rule nothing is reported: for an unknown element with contents there
  // is one warning, for the element itself.
  if (!parent || !hasChildRule(parent.tag) || allowedChildren(parent.tag).includes(node.tag)) return;
  report(node, '', `Additional ${node.tag} data is preserved under ${parent.tag}.`, 'warning');
}

function checkName(node: GdtfNode, place: Place, geometries: ReadonlyMap<string, number>, report: Report): void {
  const name = attributeOf(node, 'Name');
  if (!name || !place.parent || freelyNamed.has(node.tag)) return;
  const names = isGeometryKind(node.tag) ? geometries : place.names;
  // The count includes the node itself, so above 1 means that another has the name, and every
  // holder gets a finding.
  if ((names.get(`${scopeOf(node)} ${name}`) ?? 0) > 1) {
    report(node, 'Name', `The name “${name}” is already used in this collection.`);
  }
}

function checkValues(document: GdtfDocument, node: GdtfNode, { mode }: Place, report: Report): void {
  const fields = gdtfFields(node.tag);
  if (!fields) return;
  // A mode may name what is in itself.
  const governing = node.tag === 'DMXMode' ? node : mode;
  for (const name in node.attrs) {
    const field = fields.get(name);
    const value = node.attrs[name] ?? '';
    if (!field || !value.trim()) continue;
    if (name === 'Highlight' && value === 'None') continue;
    if (name === 'DMXBreak' && node.tag === 'DMXChannel' && value === 'Overwrite') continue;
    const needed = neededInstead(field, value);
    if (needed) report(node, name, `${name} needs ${needed}.`);
    if (isLinkField(name, field.type) && linkedNode(document, name, value, governing) === undefined) {
      report(node, name, `${name} points to missing “${value}”.`, 'warning');
    }
  }
}

/**
 * Number alone would read empty text as 0 and “0x10” as 16. The pattern admits only decimal
 * notation, with blanks around it.
 */
const numberForm = /^\s*[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?\s*$/i;

const readNumber = (text: string) => (numberForm.test(text) ? Number(text) : Number.NaN);

function neededInstead({ type }: GdtfField, value: string): string | undefined {
  switch (type) {
    case 'Float':
      // Finite is still to be asked: “1e999” fits the pattern but overflows to Infinity.
      return Number.isFinite(readNumber(value)) ? undefined : 'a valid number';
    case 'Int':
    case 'Integer':
      return Number.isInteger(readNumber(value)) ? undefined : 'a valid integer';
    case 'Uint':
    case 'UInt':
      return Number.isInteger(readNumber(value)) && readNumber(value) >= 0 ? undefined : 'a valid integer';
    case 'DMXValue':
      return Number.isNaN(parseDmxValue(value)) ? 'a DMX value such as 128/1 or 32768/2s' : undefined;
    case 'GUID':
      return /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value) ? undefined : 'a UUID';
    case 'Matrix':
      return hasNumbers(value, 16) ? undefined : 'a 4 × 4 matrix';
    case 'Rotation':
      return hasNumbers(value, 9) ? undefined : 'a 3 × 3 matrix';
    default:
      return undefined;
  }
}

function hasNumbers(text: string, count: number): boolean {
  // Braces and commas only separate: what counts is how many numbers there are.
  // “{1,0,0}{0,1,0}{0,0}” has 8 and is no 3 × 3 matrix.
  const numbers = text.match(/[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?/gi) ?? [];
  return numbers.length === count && numbers.every((number) => Number.isFinite(Number(number)));
}

/**
 * The geometries from which references lead into a circle. Whatever leads only to parts that end is taken away, again
 * and again: what remains never ends.
 */
function* leadingIntoCircles(geometries: readonly GdtfNode[]): Steps<Set<GdtfNode>> {
  // A map keeps the last entry for a key. Reversed, the first geometry in the file wins where
  // several have one name.
  const byName = new Map(geometries.toReversed().map((node) => [ownText(node, 'Name'), node]));
  const leadingTo = new Map<GdtfNode, GdtfNode[]>();
  // For each geometry, how many of its ways onward have not yet been found to end. Ways lead to
  // the geometry that a reference names and to geometry children. A name that is not found adds
  // none.
  const open = new Map<GdtfNode, number>();
  for (const [count, node] of geometries.entries()) {
    const name = node.tag === 'GeometryReference' ? attributeOf(node, 'Geometry') : '';
    const next = [...(name ? [byName.get(name)] : []), ...node.children.filter(({ tag }) => isGeometryKind(tag))];
    open.set(node, 0);
    for (const geometry of next) {
      if (!geometry) continue;
      open.set(node, (open.get(node) ?? 0) + 1);
      const others = leadingTo.get(geometry);
      if (others) others.push(node);
      else leadingTo.set(geometry, [node]);
    }
    if (count % STEP === 0) yield;
  }
  const ended = geometries.filter((node) => open.get(node) === 0);
  // The list grows while it is read, and the loop reaches the added nodes too. Take an axis with
  // two references to a beam: the beam ends, each reference falls from 1 to 0, and the axis goes
  // from 2 to 0. An axis “A” holding a reference to “A” never gets below 1, so both stay in the
  // map.
  for (const node of ended) {
    open.delete(node);
    for (const former of leadingTo.get(node) ?? []) {
      const left = (open.get(former) ?? 0) - 1;
      open.set(former, left);
      if (left === 0) ended.push(former);
    }
  }
  return new Set(open.keys());
}

function checkChannels(node: GdtfNode, report: Report): void {
  if (node.tag === 'DMXChannel' && !hasValidOffset(attributeOf(node, 'Offset'))) {
    const message = 'Use one to four distinct offsets between 1 and 512, or None for a virtual channel.';
    report(node, 'Offset', message);
  } else if (node.tag === 'MacroDMXStep' && readNumber(attributeOf(node, 'Duration')) < 0) {
    report(node, 'Duration', 'A macro step duration cannot be negative.');
  } else if (node.tag === 'ChannelFunction' && readNumber(attributeOf(node, 'RealFade')) < 0) {
    report(node, 'RealFade', 'Real fade cannot be negative.');
  } else if (node.tag === 'LogicalChannel' && !isInOrder(childrenOf(node, 'ChannelFunction'))) {
    report(node, '', 'Functions in the same mode-master range must have increasing DMX start values.');
  }
}

function hasValidOffset(text: string): boolean {
  if (!text || text === 'None') return true;
  const offsets = text.split(',').map((part) => readNumber(part));
  // An empty part, as in “1,,2”, is NaN and fails as not whole.
  const areInRange = offsets.every((offset) => Number.isInteger(offset) && offset >= 1 && offset <= 512);
  return areInRange && offsets.length <= 4 && new Set(offsets).size === offsets.length;
}

function isInOrder(functions: readonly GdtfNode[]): boolean {
  // Only functions with the same three mode texts are compared with one another. JSON keeps the
  // texts apart, so different triples cannot run together into one key.
  const ranges = groupBy(functions, (node) =>
    JSON.stringify(['ModeMaster', 'ModeFrom', 'ModeTo'].map((name) => attributeOf(node, name))),
  );
  return [...ranges.values()].every((range) => {
    const starts = range.map((node) => parseDmxValue(ownText(node, 'DMXFrom') ?? '0/1', 4));
    // Equal starts are refused too, so two functions without a start in one range, both taken as
    // 0/1, are out of order. The negated comparison lets NaN pass: an unreadable start is not
    // counted as disorder.
    return starts.every((start, place) => place === 0 || !(start <= (starts[place - 1] ?? 0)));
  });
}
