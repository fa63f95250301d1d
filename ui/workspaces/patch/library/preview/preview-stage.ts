/*
 * Builds the scene that the 3D view draws for a preview: a single fixture at a fixed place, with
 * nothing selected and no other objects. Its model, kind, dimensions and beams are derived from
 * the personality, and the same output goes to the fixture and to each of its emitters.
 */
import type { Personality } from '../../../../../domain/records/fixture-types';
import { previewBeamSources, resolveFixtureBeams } from '../../../../../domain/visualiser/beam-sources';
import { classifyFixtureKind, resolveFixtureDimensions } from '../../../../../domain/visualiser/fixture-kinds';
import { buildGdtfFixtureModel } from '../../../../../domain/visualiser/gdtf-models';
import type { LampOutput } from '../../../../../domain/visualiser/lamp-output';
import { previewStart } from '../../../../../domain/visualiser/preview-output';
import type { StageState } from '../../../visualiser/stage-3d/state';

const middleOfTheRoom = { position: { x: 0, y: 5, z: 0 }, rotation: { x: 0, y: 0, z: 0 } };
/**
 * Shared by both selections, so they are the same object from one scene to the next.
 */
const nothing: readonly string[] = [];

/** The scene of a preview: the one lamp, hanging in the middle. Without an output it is dark. */
export function previewStage(
  personality: Personality,
  geometrySelection: string | undefined,
  output: LampOutput | undefined,
): StageState {
  const model = buildGdtfFixtureModel(personality);
  const beams = output ? previewBeamSources(personality, model) : resolveFixtureBeams(personality, model);
  // The scene needs an output in any case, so previewStart fills in. What keeps such a lamp dark
  // is FixtureModelPreview, which switches beams and haze off when it has no output.
  const shown = output ?? previewStart;
  // In the emitters the output is spread first, so that the id, geometry and radius of each beam
  // stand.
  return {
    fixtures: [
      {
        id: 'fixture-model-preview',
        geometrySelection,
        name: `${personality.manufacturer} ${personality.model}`.trim(),
        number: 1,
        kind: classifyFixtureKind(personality),
        selected: false,
        transform: middleOfTheRoom,
        physical: resolveFixtureDimensions(personality),
        model,
        output: shown,
        emitters: beams.map(({ id, geometry, physical }) => ({
          ...shown,
          id,
          geometry,
          sourceRadius: physical.beamRadius,
        })),
      },
    ],
    selectedFixtureIds: nothing,
    selectedShowObjectIds: nothing,
    showObjects: [],
    revision: 1,
  };
}
