import { snapshot } from '../core/snapshot';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';
import { type PatchRequest, patchFixtures } from './patch-fixtures';
import { remapFixtureReferences } from './remap-references';
import { allStoredCues, remapStoredValues } from './transfer-values';

interface DuplicateResult {
  source: Fixture;
  fixtures: Fixture[];
  nextUniverse: number;
  nextAddress: number;
}

/** Patches copies of a fixture that join everything it is in. Changes the show; throws what the operator should read. */
export function duplicatePatchedFixture(
  show: Show,
  fixtureId: string,
  { count, universe, address }: Pick<PatchRequest, 'count' | 'universe' | 'address'>,
): DuplicateResult {
  const source = show.fixtures.find((fixture) => fixture.id === fixtureId);
  if (!source) throw new Error('The selected fixture is no longer patched');
  const personality = snapshot(show.personalities).find((entry) => entry.id === source.personalityId);
  if (!personality) throw new Error(`The personality for fixture ${source.fixtureNumber} is unavailable`);
  const { locationId, trussChord } = source;
  const request = { count, universe, address, locationId, trussChord, createDefaults: false };
  const { fixtures, nextUniverse, nextAddress } = patchFixtures(show, personality, request);
  for (const copy of fixtures) copyFixtureSettings(source, copy);
  remapStoredValues(show, [source], fixtures, true);
  remapFixtureReferences(show, [source], fixtures, true);
  copyFixtureTimings(show, source.id, fixtures);
  return { source: { ...source }, fixtures, nextUniverse, nextAddress };
}

function copyFixtureSettings(source: Fixture, copy: Fixture): void {
  const { visualiserSettings } = source;
  Object.assign(copy, {
    typeColour: source.typeColour,
    typeIcon: source.typeIcon,
    locationId: source.locationId,
    trussChord: source.trussChord,
    powerConnector: source.powerConnector,
    powerSourceId: source.powerSourceId,
    powerCircuit: source.powerCircuit,
    powerBreakout: source.powerBreakout,
    powerLoadAmps: source.powerLoadAmps,
    networkProtocol: source.networkProtocol,
    networkPort: source.networkPort,
    notes: source.notes,
    visualiserSettings: visualiserSettings && {
      ...visualiserSettings,
      gel: visualiserSettings.gel && { ...visualiserSettings.gel },
    },
    selected: false,
    selectedSegmentIds: undefined,
    mvrUuid: undefined,
  } satisfies Partial<Fixture>);
}

function copyFixtureTimings(show: Show, sourceId: string, copies: readonly Fixture[]): void {
  for (const { fixtureTimings } of allStoredCues(show)) {
    if (!fixtureTimings) continue;
    for (const [target, timing] of Object.entries(fixtureTimings)) {
      if (baseFixtureId(target) !== sourceId) continue;
      for (const { id } of copies) fixtureTimings[id + target.slice(sourceId.length)] = { ...timing };
    }
  }
}
