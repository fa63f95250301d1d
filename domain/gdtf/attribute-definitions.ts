import { childElements, type XmlElement } from '../core/xml';
import type { Attribute, AttributeGroup } from '../records/fixture-types';
import { addElement, ensureChild } from './xml-editing';
import { firstDescendant, optionalAttribute, readText } from './xml-values';

/** What the format calls the attributes that the console knows by key. */
const namesByKey: ReadonlyMap<string, string> = new Map([
  ['dimmer', 'Dimmer'],
  ['pan', 'Pan'],
  ['tilt', 'Tilt'],
  ['strobe', 'StrobeFrequency'],
  ['shutter', 'Shutter1'],
  ['red', 'ColorAdd_R'],
  ['green', 'ColorAdd_G'],
  ['blue', 'ColorAdd_B'],
  ['white', 'ColorAdd_W'],
  ['amber', 'ColorAdd_RY'],
  ['uv', 'ColorAdd_UV'],
  ['cyan', 'ColorSub_C'],
  ['magenta', 'ColorSub_M'],
  ['yellow', 'ColorSub_Y'],
  ['zoom', 'Zoom'],
  ['focus', 'Focus1'],
  ['iris', 'Iris'],
  ['frost', 'Frost1'],
  ['gobo', 'Gobo1'],
  ['goboRotate', 'Gobo1PosRotate'],
  ['prism', 'Prism1'],
]);

/** For names that are made of ids and keys. */
export const plainName = (text: string) => text.replace(/\W/g, '_');

export const gdtfAttributeName = ({ key, gdtf }: Attribute) =>
  gdtf?.attributeName || (namesByKey.get(key) ?? `Custom_${plainName(key)}`);

const featureGroups: Partial<Record<AttributeGroup, string>> = {
  intensity: 'Dimmer',
  colour: 'Color',
  position: 'Position',
  gobo: 'Gobo',
  focus: 'Focus',
  control: 'Control',
};

const findNamed = (list: XmlElement, tag: string, name: string) =>
  childElements(list, tag).find((element) => element.getAttribute('Name') === name);

/** Sees to it that the description defines what a channel is about to name. */
export function ensureAttributeDefinition(
  definitions: XmlElement,
  name: string,
  { name: shownName, group, gdtf }: Pick<Attribute, 'name' | 'group' | 'gdtf'>,
  unit?: string,
): void {
  const attributes = ensureChild(definitions, 'Attributes');
  const known = findNamed(attributes, 'Attribute', name);
  if (known) {
    if (unit) known.setAttribute('PhysicalUnit', unit);
    return;
  }
  const groupName = gdtf?.featureGroup || (featureGroups[group] ?? 'Beam');
  const feature = gdtf?.feature?.split('.')[0] || groupName;
  const groups = ensureChild(definitions, 'FeatureGroups');
  const featureGroup =
    findNamed(groups, 'FeatureGroup', groupName) ??
    addElement(groups, 'FeatureGroup', { Name: groupName, Pretty: groupName });
  if (!findNamed(featureGroup, 'Feature', feature)) addElement(featureGroup, 'Feature', { Name: feature });
  addElement(attributes, 'Attribute', {
    Name: name,
    Pretty: shownName,
    Feature: `${readText(featureGroup, 'Name')}.${feature}`,
    PhysicalUnit: unit || 'None',
  });
}

export interface AttributeDefinition {
  featureGroup?: string;
  feature?: string;
  physicalUnit?: string;
}

/** By their names in lower case. */
export function readAttributeDefinitions(fixtureType: XmlElement): Map<string, AttributeDefinition> {
  const definitions = firstDescendant(fixtureType, 'AttributeDefinitions');
  if (!definitions) return new Map();
  const list = childElements(definitions, 'Attributes')[0] ?? definitions;
  return new Map(
    childElements(list, 'Attribute').map((element) => {
      const [featureGroup, ...feature] = readText(element, 'Feature').split('.');
      const physicalUnit = optionalAttribute(element, 'PhysicalUnit');
      return [
        readText(element, 'Name').toLowerCase(),
        { featureGroup: featureGroup || undefined, feature: feature.join('.') || undefined, physicalUnit },
      ];
    }),
  );
}
