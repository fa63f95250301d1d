import { identityMatrix } from '../core/matrix';
import { childElements, descendantElements, type XmlElement } from '../core/xml';
import type { GdtfBeam, GdtfEmitter, GdtfGeometry, GdtfModel, ParsedGdtfFixture } from '../records/gdtf';
import { findModelAsset, type GdtfAssetIndex } from './assets';
import { gdtfColourFromCie } from './colour';
import {
  descendantsWithin,
  firstDescendant,
  optionalAttribute,
  parseNumber,
  readFinite,
  readPositive,
} from './xml-values';

// What the fixture is made of: its parts and how they hang together, their 3D models, and its light sources.

/** No lamp comes near; a damaged file could go on until the memory ends. */
const deepestNesting = 200;

/** The numbers of each pair of braces, or nothing when one of them is none. */
export function parseBraces(text: string): number[][] | undefined {
  const groups = [...text.matchAll(/\{([^{}]*)\}/g)].map(([, group = '']) => group.split(',').map(parseNumber));
  return groups.flat().includes(undefined) ? undefined : (groups as number[][]);
}

/** Gives 16 numbers, column by column. Newer files write rows, older ones three axes and an offset. */
export function parseGdtfMatrix(text: string): number[] {
  const groups = parseBraces(text) ?? [];
  if (groups.length !== 4) return identityMatrix();
  if (groups.every((group) => group.length === 4)) {
    return [0, 1, 2, 3].flatMap((column) => groups.map((row) => row[column] ?? 0));
  }
  if (groups.every((group) => group.length === 3)) {
    return groups.flatMap((column, index) => [...column, index === 3 ? 1 : 0]);
  }
  return identityMatrix();
}

const geometryTags = new Set(
  [
    'geometry axis beam filter mediaserver display laser',
    'wiringobject inventory structure support geometryreference',
  ].flatMap((tags) => tags.split(' ')),
);

/** The order of the fields counts, see `GdtfGeometry`. */
export function parseGdtfGeometry(element: XmlElement, depth = 1): GdtfGeometry {
  const type = element.localName ?? '';
  const children = depth < deepestNesting ? childElements(element).filter(isGeometry) : [];
  return {
    name: element.getAttribute('Name') ?? type,
    type,
    model: optionalAttribute(element, 'Model'),
    reference: type === 'GeometryReference' ? optionalAttribute(element, 'Geometry') : undefined,
    beam: type === 'Beam' ? readBeam(element) : undefined,
    matrix: parseGdtfMatrix(element.getAttribute('Position') ?? element.getAttribute('Matrix') ?? ''),
    children: children.map((child) => parseGdtfGeometry(child, depth + 1)),
  };
}

const isGeometry = (element: XmlElement) =>
  element.hasAttribute('Name') || geometryTags.has((element.localName ?? '').toLowerCase());

function readBeam(element: XmlElement): GdtfBeam | undefined {
  const beam: GdtfBeam = {
    luminousFlux: readPositive(element, 'LuminousFlux'),
    colorTemperature: readPositive(element, 'ColorTemperature', 'ColourTemperature'),
    beamAngle: readPositive(element, 'BeamAngle'),
    fieldAngle: readPositive(element, 'FieldAngle'),
    beamRadius: readPositive(element, 'BeamRadius'),
    colorRenderingIndex: readPositive(element, 'ColorRenderingIndex', 'ColourRenderingIndex'),
    powerConsumption: readPositive(element, 'PowerConsumption'),
  };
  return Object.values(beam).some((value) => value !== undefined) ? beam : undefined;
}

/** The element that holds all geometries. */
export function findGeometries(fixtureType: XmlElement): XmlElement | undefined {
  return childElements(fixtureType, 'Geometries')[0] ?? firstDescendant(fixtureType, 'Geometries');
}

/** What the format calls length runs across the fixture. */
export function readModels(fixtureType: XmlElement, assets: GdtfAssetIndex): GdtfModel[] {
  return descendantsWithin(fixtureType, 'Models', 'Model').flatMap((element): GdtfModel[] => {
    const width = readPositive(element, 'Length');
    const depth = readPositive(element, 'Width');
    const height = readPositive(element, 'Height');
    if (!width || !depth || !height) return [];
    const file = optionalAttribute(element, 'File');
    return [
      {
        name: element.getAttribute('Name') ?? 'Model',
        width,
        depth,
        height,
        primitiveType: optionalAttribute(element, 'PrimitiveType'),
        file,
        ...findModelAsset(assets, file),
      },
    ];
  });
}

export function measureModels(models: readonly GdtfModel[]): ParsedGdtfFixture['physicalDimensions'] {
  if (models.length === 0) return undefined;
  const largest = (field: 'width' | 'height' | 'depth') =>
    models.reduce((size, model) => Math.max(size, model[field] ?? 0), 0);
  return { width: largest('width'), height: largest('height'), depth: largest('depth'), unit: 'm' };
}

export function readEmitters(fixtureType: XmlElement): GdtfEmitter[] {
  const physical = firstDescendant(fixtureType, 'PhysicalDescriptions');
  const list = physical && firstDescendant(physical, 'Emitters');
  if (!list) return [];
  return childElements(list, 'Emitter').flatMap((element, index): GdtfEmitter[] => {
    const name = (element.getAttribute('Name') ?? `Emitter ${index + 1}`).trim();
    if (!name) return [];
    return [
      {
        name,
        colour: gdtfColourFromCie(element.getAttribute('Color') ?? element.getAttribute('Colour')),
        dominantWavelength: readPositive(element, 'DominantWaveLength', 'DominantWavelength'),
        measurements: [...descendantElements(element, 'Measurement')].flatMap((measurement) => {
          const wavelength = readFinite(measurement, 'Physical');
          const luminousIntensity = readFinite(measurement, 'LuminousIntensity');
          if (wavelength === undefined || luminousIntensity === undefined || luminousIntensity < 0) return [];
          return [{ physical: wavelength, luminousIntensity }];
        }),
      },
    ];
  });
}
