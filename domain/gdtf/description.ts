import { childElements, parseXml, type XmlElement } from '../core/xml';
import type { ParsedGdtfFixture } from '../records/gdtf';
import { createAssetIndex, findFixturePictures } from './assets';
import { readAttributeDefinitions } from './attribute-definitions';
import { findGeometries, measureModels, parseGdtfGeometry, readEmitters, readModels } from './body';
import { readMode } from './modes';
import { readGdtfPower, readWeight } from './power';
import { listWarnings } from './warnings';
import { indexSlots, readWheels } from './wheels';
import { firstDescendant, optionalAttribute, readText } from './xml-values';

/**
 * Reads the description of a fixture, in any version of the format and from files that take it lightly: whatever is
 * missing has a default, and only a text that describes no fixture at all is refused.
 */
export function parseGdtfDescription(
  xml: string,
  fileName: string,
  images = createAssetIndex(),
  models = createAssetIndex(),
): ParsedGdtfFixture {
  const root = parseRoot(xml);
  const fixtureType = root.localName === 'FixtureType' ? root : firstDescendant(root, 'FixtureType');
  if (!fixtureType) throw new Error('The GDTF description.xml does not contain a FixtureType.');

  const wheels = readWheels(fixtureType, images);
  const geometries = findGeometries(fixtureType);
  const modeList = firstDescendant(fixtureType, 'DMXModes') ?? fixtureType;
  const surroundings = {
    attributes: readAttributeDefinitions(fixtureType),
    findSlot: indexSlots(wheels, modeList),
    images,
    geometries,
  };
  const modeElements = childElements(modeList, 'DMXMode');
  const modes = modeElements.map((element, index) => readMode(element, index, surroundings));
  const bodies = readModels(fixtureType, models);
  return {
    fileName,
    manufacturer: readText(fixtureType, 'Manufacturer', 'Imported'),
    name: readText(fixtureType, 'Name', fileName.replace(/\.gdtf$/i, '')),
    shortName: readText(fixtureType, 'ShortName'),
    longName: readText(fixtureType, 'LongName'),
    fixtureType: readText(fixtureType, 'FixtureType'),
    gdtfVersion: optionalAttribute(fixtureType, 'GDTFVersion') ?? readText(root, 'DataVersion'),
    uuid: ['FixtureTypeID', 'UUID', 'Guid'].map((name) => readText(fixtureType, name)).find(Boolean) ?? '',
    ...findFixturePictures(images, fixtureType),
    physicalDimensions: measureModels(bodies),
    weightKg: readWeight(fixtureType),
    power: readGdtfPower(fixtureType),
    models: bodies,
    geometries: geometries ? childElements(geometries).map((element) => parseGdtfGeometry(element)) : [],
    emitters: readEmitters(fixtureType),
    modes,
    wheels,
    warnings: listWarnings(modes, modeElements, wheels),
    xml,
  };
}

function parseRoot(xml: string): XmlElement {
  let root: XmlElement | null = null;
  try {
    root = parseXml(xml).documentElement;
  } catch {
    // What the parser says about lines and tags helps nobody who chose a file.
  }
  if (!root) throw new Error('The GDTF description.xml could not be parsed.');
  return root;
}
