/*
 * Tests the power calculations from the fixture type up to the automatic patch. The first group
 * covers amps and watts of a type and a fixture, the second the repair, tree and sums of power
 * sources, and the last the filling of Socapex circuits along a truss. Most expected numbers
 * follow from a lamp of 575 W on 230 V, which draws exactly 2.5 A.
 */
import { describe, expect, it } from 'vitest';
import {
  applyPersonalityPower,
  applyPowerDefaults,
  fixturePowerWatts,
  personalityPowerLoad,
  setPersonalityPowerData,
  summariseLocationLoad,
} from '../fixtures/personality-power';
import { testFixture, testPersonality, testShow } from '../patch/test-records';
import { createPatchLocation } from '../stage/locations';
import { autoPatchSocapexPower, locationPositionFraction } from './auto-patch';
import { circuitLoadForType, computePhaseLoads, summariseLoadByFixtureType } from './loads';
import {
  createPowerSourcesFromPreset,
  describePowerSource,
  fixturesOnPowerSource,
  flattenPowerSourceTree,
  normalisePowerSources,
  totalCableLength,
} from './sources';

const lamp = testPersonality('lamp', 'dimmer', { metadata: { gdtfPower: { electricalPayloadWatts: 575 } } });

describe('load of a fixture type', () => {
  // Each row gives power data that overrides the lamp's, the voltage settled on and the amps. The
  // voltage moves into the accepted range, so 240 V gives 2.4 A and 120 V gives 4.79 A; a factor
  // of 3 is cut to 1, and zero watts give no load.
  it.each([
    [{}, 230, 2.5],
    [{ powerFactor: 0.9 }, 230, 2.78],
    [{ powerFactor: 3 }, 230, 2.5],
    [{ voltageRangeMin: 240 }, 240, 2.4],
    [{ voltageRangeMin: 100, voltageRangeMax: 120 }, 120, 4.79],
    [{ electricalPayloadWatts: 0 }, 230, undefined],
  ])('with %o', (power, nominalVoltage, loadAmps) => {
    const metadata = { gdtfPower: { electricalPayloadWatts: 575, ...power } };
    expect(personalityPowerLoad({ metadata })).toMatchObject({ nominalVoltage, loadAmps });
  });

  it('fills in what a fixture lacks, and replaces it on request', () => {
    const type = setPersonalityPowerData(lamp, { powerConnector: ' TRUE1 ', powerDrawWatts: 0 });
    // The lamp names no connector, so the blank one stays as it is, and the load of 3 A is kept
    // because it is already there.
    const fixture = applyPowerDefaults(testFixture('a', { powerConnector: ' ', powerLoadAmps: 3 }), lamp);
    expect(fixture).toMatchObject({ powerConnector: ' ', powerLoadAmps: 3 });
    expect(applyPersonalityPower(fixture, type)).toMatchObject({ powerConnector: 'TRUE1', powerLoadAmps: 0 });
    // The edited type was made from the lamp, which must not have changed with it.
    expect(lamp.metadata?.gdtfPower).toEqual({ electricalPayloadWatts: 575 });
  });

  it('gives the watts of the type until the load is edited', () => {
    // The fixed id lets the fixture below name this source, whose voltage turns 3 A into 690 W.
    const sources = createPowerSourcesFromPreset('custom', 1, () => 'run');
    const fixture = testFixture('a', { powerLoadAmps: 2.5, powerSourceId: 'run' });
    expect(fixturePowerWatts(fixture, lamp, sources)).toBe(575);
    expect(fixturePowerWatts({ ...fixture, powerLoadAmps: 3 }, lamp, sources)).toBe(690);
  });

  it('tells how many fixtures of a truss the sums leave out', () => {
    const heavy = setPersonalityPowerData(lamp, { weightKg: 20, powerDrawWatts: 575 });
    const bare = testPersonality('bare', 'dimmer');
    const fixtures = [heavy, heavy, lamp, bare].map(({ id: personalityId }, place) =>
      testFixture(`f${place}`, { personalityId: place < 2 ? 'heavy' : personalityId, locationId: 'truss' }),
    );
    const personalities = [{ ...heavy, id: 'heavy' }, lamp, bare];
    expect(summariseLocationLoad(testShow({ fixtures, personalities }), 'truss')).toEqual({
      ...{ fixtureCount: 4, powerDrawWatts: 1725, withoutPower: 1, weightKg: 40, withoutWeight: 2 },
    });
  });
});

describe('power sources', () => {
  it('come whole out of a damaged file', () => {
    // The trunk has its phase under another key and as text. The circuit has no phase of its own
    // and gets it from its number: (5 − 1) % 3 + 1 = 2. The last source loses a parent that isn't
    // in the list and a circuit number that isn't whole.
    const [trunk, circuit, lost] = normalisePowerSources([
      { id: 'trunk', phases: '2', voltage: -1, ratingAmps: 'x', assignable: false },
      { parentSourceId: 'trunk', circuitNumber: 5, presetId: 'socapex-16a' },
      { id: 'lost', parentSourceId: 'gone', circuitNumber: 1.5 },
    ]);
    expect(trunk).toMatchObject({
      name: 'Power source 1',
      connector: 'CEE 16A',
      voltage: 230,
      phase: 2,
      ratingAmps: 16,
    });
    expect(trunk).not.toHaveProperty('phases');
    expect(circuit).toMatchObject({ phase: 2, assignable: true, parentSourceId: 'trunk' });
    expect([lost?.parentSourceId, lost?.circuitNumber]).toEqual([undefined, undefined]);
  });

  it('form a tree that survives sources feeding each other', () => {
    let made = 0;
    const [trunk, ...circuits] = createPowerSourcesFromPreset('socapex-true1', 2, (prefix) => `${prefix}-${made++}`);
    const [first] = circuits;
    if (!trunk || !first) throw new Error('nothing made');
    trunk.cableLengthMetres = 20;
    first.cableLengthMetres = 5;
    // Two copies of the trunk that feed each other. They keep its 20 metres of cable, so the
    // length of either is 40: the walk takes both once and stops when it comes back to the start.
    const loop = ['x', 'y'].map((id) => ({ ...trunk, id, parentSourceId: id === 'x' ? 'y' : 'x' }));
    const sources = [trunk, ...circuits, ...loop];
    expect(circuits.map((circuit) => circuit.phase)).toEqual([1, 2, 3, 1, 2, 3]);
    expect(describePowerSource(first, sources)).toBe('Socapex 2 / Circuit 1 (powerCON TRUE1 TOP)');
    expect(totalCableLength(first, sources)).toBe(25);
    expect(totalCableLength(loop[0] ?? trunk, sources)).toBe(40);
    const rows = (collapsed: string[]) =>
      flattenPowerSourceTree(sources, new Set(collapsed)).map(({ source, depth }) => `${depth}${source.id}`);
    // One trunk, six circuits and the two sources of the loop. Collapsing the trunk hides its
    // circuits, but the loop still shows, starting at its first source.
    expect(rows([])).toHaveLength(9);
    expect(rows([trunk.id])).toEqual([`0${trunk.id}`, '0x', '1y']);
    const fixture = testFixture('a', { powerSourceId: first.id });
    expect(fixturesOnPowerSource(trunk.id, [fixture], sources)).toEqual(['a']);
    // Circuits 1 and 4 are both on phase 1, hence 2 × 16 = 32 A. The trunk and its copies have no
    // phase, but they can't be assigned either, so the unassigned capacity stays 0.
    expect(computePhaseLoads([{ ...fixture, powerLoadAmps: 4 }], sources)).toMatchObject({
      phases: { 1: { loadAmps: 4, capacityAmps: 32, fixtureCount: 1 } },
      unassigned: { capacityAmps: 0 },
      totalLoadAmps: 4,
    });
  });

  it('sum up by fixture type', () => {
    const fixtures = [2, 3, undefined].map((powerLoadAmps, index) => testFixture(`${index}`, { powerLoadAmps }));
    const [summary] = summariseLoadByFixtureType(fixtures.slice(0, 2));
    if (!summary) throw new Error('no summary');
    expect(summary).toMatchObject({ label: 'Acme Spot — Basic', minimumLoadAmps: 2, maximumLoadAmps: 3 });
    expect(circuitLoadForType(summary, 24)).toBe(6);
    // The third fixture has no known load, which is enough to leave the whole type without a
    // circuit load.
    expect(summariseLoadByFixtureType(fixtures).map((entry) => circuitLoadForType(entry, 2))).toEqual([undefined]);
  });
});

describe('automatic Socapex patch', () => {
  const truss = { ...createPatchLocation(), id: 'truss', lengthMeters: 12 };

  it('fills circuits by type along each location', () => {
    // Thirteen spots and one other lamp hang on the truss, and the last spot has a location that
    // doesn't exist. At two spots per circuit the truss needs 7 + 1 = 8 circuits and so two
    // trunks; the stray spot adds a circuit and a trunk, which makes 9 and 3.
    const fixtures = Array.from({ length: 15 }, (_, index) =>
      testFixture(`f${index}`, {
        fixtureNumber: index + 1,
        locationId: index < 14 ? 'truss' : 'gone',
        personalityId: index === 13 ? 'other' : 'spot',
      }),
    );
    // Turns metres from the middle of the truss into a layout position: its 12 metres span 48
    // units around 50.
    const x = (metres: number) => 50 + (metres / 12) * 48;
    const positions = Object.fromEntries(
      fixtures.slice(0, 14).map((fixture, i) => [fixture.id, { x: x(i - 6.5), y: 50 }]),
    );
    const show = testShow({ fixtures, patchLocations: [truss], visualiserLayout: positions as never });
    const patch = autoPatchSocapexPower(show, { spot: 2 }, (prefix) => `${prefix}-${show.powerSources.length}`);
    expect(patch).toMatchObject({ locationCount: 2, trunkCount: 3, circuitCount: 9 });
    const trunks = patch.powerSources.filter((source) => !source.assignable);
    expect(trunks.map((trunk) => [trunk.name, trunk.cableLengthMetres])).toEqual([
      ['1 Truss 1 Socapex', 10],
      ['2 Truss 1 Socapex', 10],
      ['3 Unassigned Socapex', 10],
    ]);
    // The seventh circuit on the truss is the first of the second trunk, so the numbering starts
    // again there, and once more for the spot without a location.
    expect(patch.assignments.slice(-3).map((entry) => [entry.fixtureId, entry.powerCircuit])).toEqual([
      ['f12', 'Circuit 1'],
      ['f13', 'Circuit 2'],
      ['f14', 'Circuit 1'],
    ]);
    // Six metres of truss to the first lamp, one to the middle pair.
    expect(patch.powerSources.slice(1, 5).map((source) => source.cableLengthMetres)).toEqual([10, 5, 5, 5]);
  });

  // On the straight truss, 26 is the start of the 48 units around 50, and 62 gives (62 − 26) / 48
  // = 0.75. The boom is read along y instead, where 74 is the far end.
  it.each([
    ['straight-truss', { x: 26, y: 0 }, 0],
    ['straight-truss', { x: 62, y: 0 }, 0.75],
    ['vertical-boom', { x: 0, y: 74 }, 1],
    ['circle-truss', { x: 90, y: 50 }, 0.5],
    ['upstage-floor', { x: 50, y: 0 }, 0.5],
  ] as const)('reads the place on a %s at %o', (layoutType, position, fraction) => {
    expect(locationPositionFraction(position, layoutType, 12, 50, 50)).toBe(fraction);
  });
});
