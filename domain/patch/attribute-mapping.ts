import { cmyKeys, isColourMixKey, needsVirtualDimmer, rgbKeys, virtualDimmerAttribute } from '../fixtures/attributes';
import { isWheel } from '../fixtures/wheels';
import type { Attribute, CelledType } from '../records/fixture-types';
import type { AttributeMapping, MappingReason } from '../records/patch';

interface AttributeMappingResult {
  mappings: AttributeMapping[];
  unmappedSourceKeys: string[];
  unmappedTargetKeys: string[];
}

const lowestScore = 58;

const synonyms = new Map([
  ['color', 'colour'],
  ['dimmer', 'intensity'],
  ['rotate', 'rotation'],
  ['rotating', 'rotation'],
  ['pos', 'position'],
  ['horizontal', 'pan'],
  ['vertical', 'tilt'],
]);

/** "ColorAdd_R1" gives "coloradd", "r", "1". */
export function attributeNameWords(text: string): string[] {
  return text
    .toLowerCase()
    .replace(/([a-z])(?=\d)|(\d)(?=[a-z])/g, '$& ')
    .split(/[^a-z0-9]+/)
    .filter(Boolean)
    .map((word) => synonyms.get(word) ?? word);
}

/** An attribute with the words of its names, which are compared again and again. */
interface NamedAttribute {
  attribute: Attribute;
  gdtfName: string;
  /** "Prism" of "Prism1PosRotate". */
  subject: string | undefined;
  names: { text: string; words: Set<string> }[];
}

function named(attribute: Attribute): NamedAttribute {
  const { key, name, gdtf } = attribute;
  const names = [key, name, gdtf?.attributeName, gdtf?.originalName, gdtf?.displayName, gdtf?.functionName];
  return {
    attribute,
    gdtfName: attributeNameWords(gdtf?.attributeName || gdtf?.originalName || '').join(' '),
    subject: /^([A-Z]+(?![a-z])|[A-Z]?[a-z]+)/.exec(gdtf?.attributeName ?? '')?.[0],
    names: names
      .filter((text) => text?.trim())
      .map((text) => attributeNameWords(text ?? ''))
      .map((words) => ({ text: words.join(' '), words: new Set(words) })),
  };
}

/** Fixture files say what each channel is for: the last two of a group may be a zoom and a focus. */
const isForAnother = (a: NamedAttribute, b: NamedAttribute) =>
  a.attribute.group !== 'colour' && a.subject !== undefined && b.subject !== undefined && a.subject !== b.subject;

/** How well one type's attribute stands for another's, 0 to 100. */
function scoreAttributeMatch(source: NamedAttribute, target: NamedAttribute): { score: number; reason: MappingReason } {
  if (source.attribute.key === target.attribute.key) return { score: 100, reason: 'key' };
  if (source.gdtfName && source.gdtfName === target.gdtfName) return { score: 96, reason: 'gdtf' };
  // A wheel that stands at home would put out a light that is called alike.
  if (isColourMixKey(source.attribute.key) || isColourMixKey(target.attribute.key)) return { score: 0, reason: 'name' };
  // Nor does a warmer white choose a colour, or a rotation a gobo.
  if (isWheel(source.attribute) !== isWheel(target.attribute)) return { score: 0, reason: 'name' };
  const similarity = nameSimilarity(source, target);
  const sameGroup = source.attribute.group === target.attribute.group;
  if (similarity === 1) return { score: sameGroup ? 94 : 86, reason: 'name' };
  if (isForAnother(source, target)) return { score: 0, reason: 'name' };
  if (sameGroup) return { score: 48 + 44 * similarity, reason: similarity > 0 ? 'name' : 'group' };
  return { score: 45 * similarity, reason: 'name' };
}

/** "Prism 1" and "Blade 1" have nothing in common, nor have all keys that come from a fixture file. */
const saysNothing = (word: string) => word === 'gdtf' || /^\d+$/.test(word);

function nameSimilarity(a: NamedAttribute, b: NamedAttribute): number {
  let best = 0;
  for (const one of a.names) {
    for (const other of b.names) {
      if (one.text === other.text) return 1;
      const shared = [...one.words].filter((word) => other.words.has(word));
      if (shared.every(saysNothing)) continue;
      best = Math.max(best, shared.length / (one.words.size + other.words.size - shared.length));
    }
  }
  return best;
}

function attributesWithVirtualDimmer({ attributes }: CelledType): readonly Attribute[] {
  return needsVirtualDimmer(attributes) ? [...attributes, virtualDimmerAttribute] : attributes;
}

const keysOf = (list: readonly NamedAttribute[]) => new Set(list.map(({ attribute }) => attribute.key));

const cellKeys = ({ segments = [] }: CelledType) =>
  new Set(segments.flatMap(({ attributes }) => attributes.map(({ key }) => key)));

/** Red light and its filter are called alike, and mean the opposite. */
function mapColourModels(source: ReadonlySet<string>, target: ReadonlySet<string>): AttributeMapping[] {
  const hasAll = (keys: ReadonlySet<string>, wanted: readonly string[]) => wanted.every((key) => keys.has(key));
  const models = [
    { from: rgbKeys, to: cmyKeys },
    { from: cmyKeys, to: rgbKeys },
  ];
  const changed = models.filter(({ from, to }) => hasAll(source, from) && hasAll(target, to) && !hasAll(target, from));
  return changed.flatMap(({ from, to }) =>
    from.map((sourceKey, index) => {
      return { sourceKey, targetKey: to[index] ?? sourceKey, confidence: 90, reason: 'colour-model' as const };
    }),
  );
}

/** Which attribute of the target type takes over from which of the source type. */
export function mapPersonalityAttributes(source: CelledType, target: CelledType): AttributeMappingResult {
  const sources = attributesWithVirtualDimmer(source).map(named);
  const targets = attributesWithVirtualDimmer(target).map(named);
  const [sourceKeys, targetKeys] = [keysOf(sources), keysOf(targets)];
  const sourceNames = new Set(sources.map(({ gdtfName }) => gdtfName).filter(Boolean));
  const [sourceCells, targetCells] = [cellKeys(source), cellKeys(target)];

  const colours = mapColourModels(new Set([...sourceKeys, ...sourceCells]), new Set([...targetKeys, ...targetCells]));
  const mapped = new Set(colours.map(({ sourceKey }) => sourceKey));
  const taken = new Set(colours.map(({ targetKey }) => targetKey));
  const mappings: AttributeMapping[] = [];
  const map = (sourceKey: string, targetKey: string, confidence: number, reason: MappingReason) => {
    mappings.push({ sourceKey, targetKey, confidence, reason });
    mapped.add(sourceKey);
    taken.add(targetKey);
  };

  /** What both types have, or both files call alike, stands for itself, whatever comes before it. */
  const belongsToAnother = (to: NamedAttribute, from: NamedAttribute) =>
    to.attribute.key !== from.attribute.key &&
    (sourceKeys.has(to.attribute.key) || (to.gdtfName !== from.gdtfName && sourceNames.has(to.gdtfName)));
  for (const from of sources) {
    const { key } = from.attribute;
    if (mapped.has(key)) continue;
    // What is set on the whole fixture reaches its cells: red must not turn a colour wheel as well.
    if (targetCells.has(key) && !targetKeys.has(key)) {
      map(key, key, 100, 'key');
      continue;
    }
    let best: { score: number; reason: MappingReason; key: string } | undefined;
    for (const to of targets) {
      if (taken.has(to.attribute.key) || belongsToAnother(to, from)) continue;
      const match = scoreAttributeMatch(from, to);
      if (match.score > (best?.score ?? -1)) best = { ...match, key: to.attribute.key };
    }
    if (best && best.score >= lowestScore) map(key, best.key, Math.round(best.score), best.reason);
  }

  // One attribute of a group left on either side: they mean each other.
  for (const group of new Set(sources.map(({ attribute }) => attribute.group))) {
    const lone = (list: readonly NamedAttribute[], used: ReadonlySet<string>) => {
      const left = list.filter(
        ({ attribute: { group: own, key } }) => own === group && !used.has(key) && !isColourMixKey(key),
      );
      return left.length === 1 ? left[0] : undefined;
    };
    const from = lone(sources, mapped);
    const to = lone(targets, taken);
    if (!from || !to || isForAnother(from, to) || isWheel(from.attribute) !== isWheel(to.attribute)) continue;
    map(from.attribute.key, to.attribute.key, 62, 'group');
  }
  return {
    mappings: [...mappings, ...colours],
    unmappedSourceKeys: [...sourceKeys].filter((key) => !mapped.has(key)),
    unmappedTargetKeys: [...targetKeys].filter((key) => !taken.has(key)),
  };
}
