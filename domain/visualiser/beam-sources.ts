import { remember } from '../core/identity';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { segmentGeometryName } from '../gdtf/cell-layout';
import { masterDimmerChannel } from '../gdtf/dimmers';
import { lastNamePart } from '../gdtf/geometries';
import type { Attribute, Personality } from '../records/fixture-types';
import type { GdtfBeam } from '../records/gdtf';
import { resolveFixtureDimensions } from './fixture-kinds';
import { type GdtfFixtureModel, type ModelBeam, modelBeams } from './gdtf-models';

/** A place where light leaves a fixture. */
export interface FixtureBeam {
  id: string;
  name: string;
  /** The part of the model that shines; nothing for a type without a model. */
  geometry?: string;
  /** Sizes are in metres, angles in degrees, light in lumens. */
  physical: GdtfBeam & { beamRadius: number };
  /** What this beam alone does. */
  attributes: readonly Attribute[];
  /** What it shares with the fixture's other beams. */
  fallbackAttributes: readonly Attribute[];
  /** As `Segment`: the channel that dims the cell, null for none, absent for the automatic choice. */
  masterDimmerChannel?: number | null;
}

const known = new WeakMap<Personality, { model?: GdtfFixtureModel; beams: readonly FixtureBeam[] }>();

/**
 * One beam for each cell; of a fixture without cells one for each place at which its model shines, or a single one.
 * Unchanged types give the very same beams.
 */
export function resolveFixtureBeams(personality: Personality, model?: GdtfFixtureModel): readonly FixtureBeam[] {
  const last = known.get(personality);
  if (last && last.model === model) return last.beams;
  return remember(known, personality, { model, beams: findBeams(personality, model) }).beams;
}

function findBeams(personality: Personality, model?: GdtfFixtureModel): FixtureBeam[] {
  const { attributes, segments = [] } = personality;
  const beams = model ? modelBeams(model) : [];
  const physical = physicalOf(personality);
  if (segments.length > 0) {
    return segments.map((segment) => {
      const geometry = segmentGeometryName(segment);
      return {
        id: segment.id,
        name: segment.name,
        geometry: geometry || undefined,
        physical: physical(findBeam(beams, geometry)?.beam),
        attributes: segment.attributes,
        fallbackAttributes: attributes,
        masterDimmerChannel: segment.masterDimmerChannel,
      };
    });
  }
  const places: readonly Partial<ModelBeam>[] = beams.length > 0 ? beams : [{ name: model?.beamGeometry }];
  const master = masterDimmerChannel(personality);
  return places.map(({ name, beam }, index) => ({
    id: `beam-${index + 1}`,
    name: name ?? 'Beam',
    geometry: name,
    physical: physical(beam),
    attributes,
    fallbackAttributes: [],
    masterDimmerChannel: master,
  }));
}

/** For looking at a type: wherever its model shines, driven by all that the type can do. */
export function previewBeamSources(personality: Personality, model?: GdtfFixtureModel): readonly FixtureBeam[] {
  const beams = model ? modelBeams(model) : [];
  if (beams.length === 0) return resolveFixtureBeams(personality, model);
  const { attributes, segments = [] } = personality;
  const all = [...attributes, ...segments.flatMap((segment) => segment.attributes)];
  const physical = physicalOf(personality);
  return beams.map(({ name, beam }, index) => ({
    id: `preview-beam-${index + 1}`,
    name,
    geometry: name,
    physical: physical(beam),
    attributes: all,
    fallbackAttributes: [],
  }));
}

function findBeam(beams: readonly ModelBeam[], geometry: string): ModelBeam | undefined {
  const name = lastNamePart(geometry).toLowerCase();
  return beams.find(({ above }) => above.has(name)) ?? beams[0];
}

/** A lens that nobody has measured fills half of the smaller side. */
function physicalOf(personality: Personality) {
  const { width, depth } = resolveFixtureDimensions(personality);
  return (beam: GdtfBeam = {}) => {
    const radius =
      isFiniteNumber(beam.beamRadius) && beam.beamRadius > 0 ? beam.beamRadius : Math.min(width, depth) / 4;
    return { ...beam, beamRadius: clampNumber(radius, 0.001, 4) };
  };
}
