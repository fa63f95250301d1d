/*
 * Runs the patch commands against a test desk and checks what an operator would notice: numbers
 * and addresses, the status line, the undo list and the values in the programmer. The desk starts
 * with five fixtures, numbered 1 to 4 and 9, in universe 1. Tests that patch or exchange need
 * further types, which a helper adds to the library first. Several tests go on from the state that
 * their earlier steps left, so the order of the steps inside them matters.
 */
import { describe, expect, it, test } from 'vitest';
import { draftFixture } from '../../../domain/patch/edit-fixture';
import { testPersonality } from '../../../domain/patch/test-records';
import type { Fixture, PatchLocation } from '../../../domain/records/patch';
import { generateRigSheets } from '../../../domain/rig-drawings/sheet-set';
import { byId } from '../../../domain/show/show-index';
import { createPatchLocation } from '../../../domain/stage/locations';
import { ensureTrussSceneObject } from '../../../domain/stage/own-trusses';
import { undoShow } from '../../app/history';
import { editShow, type TestApp } from '../../app/testing';
import { createDesk, programmed, saidBy, select, setProgrammerValue, showOf } from '../programmer/test-desk';
import { saveFixture } from './edit-fixture';
import {
  actionTargetIds,
  addFixtures,
  cloneFixture,
  exchangeFixtures,
  firstClone,
  putBackFixtures,
  updateFixtures,
} from './fixtures';
import {
  beginPatchForm,
  chosenLocationId,
  patchForm,
  pickFixtureType,
  setAutoAddress,
  setPatchUniverse,
} from './patch-form';

/**
 * The footprint of 30 explains the addresses expected below: 46, 76 and 106 lie 30 apart.
 */
const wash = testPersonality('wash', 'dimmer red green blue', { model: 'Wash', footprint: 30 });
/**
 * No universe can take this type, as one holds 512 channels. It serves the case where patching
 * must fail.
 */
const huge = testPersonality('huge', 'dimmer', { model: 'Wall', footprint: 600 });

/**
 * The types go into the fixture library and not into the personalities of the show, so a test can
 * tell a type that may be chosen from one that the show merely knows.
 */
function deskWithTypes(): TestApp {
  const app = createDesk();
  app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: [...fixtureLibrary, wash, huge] }));
  return app;
}

/**
 * The newest step is the last, so at(-1) is the label of the latest change.
 */
const undoLabels = (app: TestApp) => app.history.getState().undo.map(({ label }) => label);
/**
 * Gives texts such as "5 1.46" for fixture 5 at universe 1, address 46, in the order of the show's
 * fixtures.
 */
const places = (app: TestApp) =>
  showOf(app).fixtures.map((fixture) => `${fixture.fixtureNumber} ${fixture.universe}.${fixture.address}`);

describe('the patch form', () => {
  // Numbers 1 to 4 are taken, so 5 is the first free one. The last of these four stands at address
  // 40 and fills 6 channels, which makes 46 the start.
  it('leads new fixtures of the chosen type to free numbers and addresses', () => {
    const app = deskWithTypes();
    const form = patchForm(app);
    beginPatchForm(app);
    pickFixtureType(app, wash);
    expect(form.getState()).toMatchObject({ personalityId: 'wash', startNumber: 5, universe: 1, address: 46 });
    form.setState({ count: 2, namePrefix: 'Side' });
    expect(addFixtures(app)).toBe(true);
    expect(saidBy(app)).toBe('Patched 2 Wash fixture(s) in universe 1; default groups and palettes created or updated');
    // The first five entries are the desk's own fixtures; new ones are added behind them.
    expect(places(app).slice(5)).toEqual(['5 1.46', '6 1.76']);
    expect(showOf(app).fixtures.at(-1)?.name).toBe('Side 2');
    expect(form.getState()).toMatchObject({ startNumber: 7, universe: 1, address: 106 });
    expect(undoLabels(app).at(-1)).toBe('Patch 2 Wash fixture(s)');

    // Beginning again clears the type, count and name prefix, while the start number stays at the
    // next free one.
    beginPatchForm(app);
    expect(form.getState()).toMatchObject({ personalityId: '', count: 1, startNumber: 7, namePrefix: '' });
  });

  // Fixture 1 already stands at address 10. The request is moved and not refused, and both facts
  // share one status line: first where patching begins, then what was patched.
  it('says where new fixtures begin when there is no room at the typed address', () => {
    const app = deskWithTypes();
    pickFixtureType(app, wash);
    patchForm(app).setState({ universe: 1, address: 10 });
    addFixtures(app);
    expect(saidBy(app)).toMatch(/^No room at 1\.10: patching begins at 1\.46\. Patched 1 Wash/);
    expect(places(app).at(-1)).toBe('5 1.46');
  });

  it('says first when the new fixtures stay dark', () => {
    const app = deskWithTypes();
    // Without this, picking the type would look for an address itself. The test needs a start in
    // universe 2, which has no route.
    setAutoAddress(app, false);
    pickFixtureType(app, wash);
    patchForm(app).setState({ universe: 2, address: 1 });
    addFixtures(app);
    expect(saidBy(app)).toMatch(/^Universe 2 isn't sent: see Universe Routing\. Patched 1 Wash/);
    // Only the universe changes here, so the warning stands without a "Patched" sentence behind
    // it.
    updateFixtures(app, [showOf(app).fixtures.at(-1)?.id ?? ''], { universe: 3 });
    expect(saidBy(app)).toBe("Universe 3 isn't sent: see Universe Routing");
    // Universe 1 is sent, and a footprint of 30 at address 400 ends at 429. With the trouble gone,
    // the warning is withdrawn and the line falls back to "Ready".
    updateFixtures(app, [showOf(app).fixtures.at(-1)?.id ?? ''], { universe: 1, address: 400 });
    expect(saidBy(app)).toBe('Ready');
  });

  it('takes back what it said about a number when the next one fits, and nothing that others have said', () => {
    const app = deskWithTypes();
    const [first, second] = showOf(app).fixtures;
    // Returns the status line after the move, so each expectation below depends on what the
    // earlier moves left there.
    const move = (address = 0) => {
      updateFixtures(app, [first?.id ?? ''], { address });
      return saidBy(app);
    };
    // The address of the second fixture is occupied, which provokes the refusal that the next move
    // has to clear.
    expect(move(second?.address)).toMatch(/^No room at/);
    expect(move(400)).toBe('Ready');
    // Stands for a message from elsewhere. A move that succeeds may clear a patch complaint, but
    // must leave this one.
    app.status.say('Imported');
    expect(move(420)).toBe('Imported');
  });

  it('changes nothing when the fixtures have no room, and there is nothing to undo', () => {
    const app = deskWithTypes();
    // Keeps the show and the undo labels together, so one comparison at the end covers both.
    const before = [showOf(app), undoLabels(app)];
    pickFixtureType(app, huge);
    expect(addFixtures(app)).toBe(false);
    expect(saidBy(app)).toBe('Wall has an invalid 600-channel footprint');
    expect([showOf(app), undoLabels(app)]).toEqual(before);
  });

  it('keeps an address that was typed until it is to find one itself', () => {
    const app = deskWithTypes();
    const form = patchForm(app);
    // With automatic addressing off, picking a type leaves 3.7 as typed. Turning it on searches at
    // once and replaces it with 1.46.
    setAutoAddress(app, false);
    form.setState({ universe: 3, address: 7 });
    pickFixtureType(app, wash);
    expect(form.getState()).toMatchObject({ universe: 3, address: 7 });
    setAutoAddress(app, true);
    expect(form.getState()).toMatchObject({ universe: 1, address: 46 });
    // Picking the type that is already chosen lets go of it, hence the empty personality.
    pickFixtureType(app, wash);
    expect(form.getState()).toMatchObject({ personalityId: '', namePrefix: '' });
  });

  it('begins another universe at its first free address, unless one was typed', () => {
    const app = deskWithTypes();
    const form = patchForm(app);
    pickFixtureType(app, wash);
    // Nothing is patched in universe 2, so its first free address is 1.
    setPatchUniverse(app, wash, 2);
    expect(form.getState()).toMatchObject({ universe: 2, address: 1 });
    // The flag marks the address as typed by hand; with it, the change to universe 3 keeps 200.
    form.setState({ address: 200, hasOwnAddress: true });
    setPatchUniverse(app, wash, 3);
    expect(form.getState()).toMatchObject({ universe: 3, address: 200 });
  });

  it('goes back to the usual location when the chosen one is gone', () => {
    const app = createDesk();
    const { patchLocations } = showOf(app);
    const usual = patchLocations[0]?.id;
    // An undefined or unknown id falls back to the first location. An empty string is a choice of
    // its own, meaning no location, and has to survive.
    const chosen = (locationId?: string) => chosenLocationId(showOf(app), { ...patchForm(app).getState(), locationId });
    expect([chosen(), chosen('gone'), chosen('')]).toEqual([usual, usual, '']);
  });
});

it('a change that begins at a selected fixture reaches all of them, in one step', () => {
  const app = createDesk();
  select(app, '1', '3', 'bar');
  // Fixture 2 is outside the selection, so the action stays with it alone. Fixture 3 is inside, so
  // its action reaches 1, 3 and the bar, which has number 9.
  expect(actionTargetIds(app, '2')).toEqual(['2']);
  const steps = undoLabels(app).length;
  updateFixtures(app, actionTargetIds(app, '3'), { universe: 2 });
  // Addresses stay as they were, since the change names only the universe.
  expect(places(app)).toEqual(['1 2.10', '2 1.20', '3 2.30', '4 1.40', '9 2.100']);
  expect(undoLabels(app)).toHaveLength(steps + 1);
  undoShow(app);
  expect(places(app)).toEqual(['1 1.10', '2 1.20', '3 1.30', '4 1.40', '9 1.100']);
});

it('says when a lamp that was given to another location still stands where it was', () => {
  const app = createDesk((show) => {
    // The truss lies around 50, 50. Fixture 1 at 10, 10 is far from it, and fixture 2 at 60, 51 is
    // near enough to count as hanging there, so the message names just the first.
    const foh: PatchLocation = { ...createPatchLocation(), id: 'foh', name: 'FOH', visualiserX: 50, visualiserY: 50 };
    ensureTrussSceneObject(show, foh);
    show.patchLocations = [foh];
    // The second one hangs there already.
    const places = { '1': { x: 10, y: 10, rotation: 0 }, '2': { x: 60, y: 51, rotation: 0 } };
    for (const { fixtures } of show.visualiserLayouts) Object.assign(fixtures, places);
  });
  updateFixtures(app, ['1', '2'], { locationId: 'foh' });
  expect(saidBy(app)).toBe('Fixture 1 still stands at its old place in the plan: move it to FOH in the Visualiser');
  updateFixtures(app, ['1', '2'], { locationId: undefined });
  expect(saidBy(app)).toBe('Changed 2 fixtures');
  // A change of chord gives no reason for the warning, and the earlier message about two fixtures
  // gives way to "Ready".
  updateFixtures(app, ['1'], { trussChord: 'front' });
  expect(saidBy(app)).toBe('Ready');
});

it('says when lamps that hang by a drawing make room for others', () => {
  const app = deskWithTypes();
  // Starts with an empty truss: no fixture has a location or a stored place in the plan, so the
  // counts below come from what this test hangs there.
  editShow(app, (show) => {
    show.patchLocations = [{ id: 'foh', name: 'FOH', layoutType: 'straight-truss', lengthMeters: 10, order: 1 }];
    for (const layout of show.visualiserLayouts) layout.fixtures = {};
    for (const fixture of show.fixtures) fixture.locationId = undefined;
  });
  const patch = (count: number) => {
    pickFixtureType(app, wash);
    patchForm(app).setState({ count, locationId: 'foh' });
    addFixtures(app);
    return saidBy(app);
  };
  const move = (id = '', locationId?: string) => {
    // Clears the line first, so an empty result proves that the move itself said nothing.
    app.status.say('');
    updateFixtures(app, [id], { locationId });
    return saidBy(app);
  };
  // No drawing exists yet, so lamps may shift without a word about printing.
  expect([patch(2), patch(2)]).toEqual([expect.stringMatching(/^Patched/), expect.stringMatching(/^Patched/)]);
  const sheets = generateRigSheets(showOf(app), ['foh']);
  // From here on a stored sheet shows the four lamps at FOH, and moving one of them is worth a
  // message.
  editShow(app, (show) => void show.rigDrawings.sheets.push(...sheets));
  // The first one stays at its end.
  expect(patch(4)).toMatch(/^3 fixtures at FOH moved to make room: print the drawings again\. Patched 4/);
  // The next one hangs where another left.
  expect(move(showOf(app).fixtures.at(-4)?.id)).toBe('');
  expect(move('1', 'foh')).toBe('');
  // The gap is filled by now, so another lamp makes others shift. The pattern leaves their number
  // open.
  expect(move('2', 'foh')).toMatch(/^\d fixtures at FOH moved to make room: print the drawings again$/);
  // Whatever hangs between the first and the last one moves up.
  updateFixtures(app, ['1'], { fixtureNumber: 99 });
  // Nine is everything at FOH: 2 + 2 + 4 patched, one taken away, and fixtures 1 and 2 added.
  // Number 99 sends the first lamp to the other end, so no lamp keeps its place.
  expect(saidBy(app)).toBe('9 fixtures at FOH moved: print the drawings again');
});

it('clones follow their source, and without room there is nothing to undo', () => {
  const app = createDesk((show) => {
    show.groups = [{ id: 'all', number: 1, name: 'All', fixtureIds: ['1', '2', '3'] }] as typeof show.groups;
  });
  // The proposal follows right behind the source: 20 + 6 channels gives 26. From 506 the next
  // start would be 512, where 6 channels no longer fit, so it goes to address 1 of the next
  // universe.
  expect(firstClone(app, '2')).toEqual({ count: 1, universe: 1, address: 26 });
  updateFixtures(app, ['2'], { address: 506 });
  expect(firstClone(app, '2')).toEqual({ count: 1, universe: 2, address: 1 });
  app.clock.advance(1000);
  expect(cloneFixture(app, '2', { count: 2, universe: 1, address: 10 })).toBe(true);
  expect(saidBy(app)).toBe('Cloned fixture 2 as 5, 6');
  // Address 10 belongs to fixture 1, which fills 10 to 15. The clones therefore start at 16 and
  // 22.
  expect(places(app).slice(5)).toEqual(['5 1.16', '6 1.22']);
  // The clones join the group directly behind their source, not at its end, so effects that run in
  // group order keep them together.
  expect(showOf(app).groups[0]?.fixtureIds.map((id) => byId(showOf(app).fixtures).get(id)?.fixtureNumber)).toEqual([
    1, 2, 5, 6, 3,
  ]);
  expect(undoLabels(app).at(-1)).toBe('Clone fixture 2');

  const before = [showOf(app), undoLabels(app)];
  // A universe has room for 85 clones of 6 channels, far fewer than the 512 wanted, and the search
  // starts too high to find enough universes.
  expect(cloneFixture(app, '2', { count: 512, universe: 63999, address: 1 })).toBe(false);
  expect(saidBy(app)).toContain('No 6-channel gap is available from universe');
  expect([showOf(app), undoLabels(app)]).toEqual(before);
});

it('an exchange takes what the programmer holds along, and so does the way back', () => {
  const app = deskWithTypes();
  setProgrammerValue(app, '2', 'red', 70);
  expect(exchangeFixtures(app, ['2'], { personalityId: 'unknown', mode: 'temporary' })).toBe(false);
  expect(exchangeFixtures(app, ['2'], { personalityId: 'wash', mode: 'temporary' })).toBe(true);
  // Looked up by its type, because the exchange gives the replacement an id that the test can't
  // know beforehand.
  const replacement = showOf(app).fixtures.find(({ personalityId }) => personalityId === 'wash');
  expect(replacement).toMatchObject({ fixtureNumber: 2, name: 'Wash 2' });
  // The programmer stores values by fixture id, so the value has to move to the new id or it would
  // be lost.
  expect(programmed(app)).toMatchObject({ [`${replacement?.id} red`]: 70 });

  // Fixture 1 was not exchanged, so there is nothing to put back and the call reports failure.
  expect(putBackFixtures(app, ['1'])).toBe(false);
  expect(saidBy(app)).toBe('No temporary fixture exchanges are selected');
  expect(putBackFixtures(app, [replacement?.id ?? ''])).toBe(true);
  expect(saidBy(app)).toBe('Put back 1 fixture(s) and restored their previous personalities');
  // The key has the old id again, and the exact comparison shows that nothing remains under the
  // replacement's id.
  expect(programmed(app)).toEqual({ '2 red': 70 });
});

test('the editor of a fixture makes it another type, which must be in the library', () => {
  const app = deskWithTypes();
  const [fixture] = showOf(app).fixtures as [Fixture];
  // "lost" is known to the show but missing from the library, which is the case that saving must
  // refuse.
  editShow(app, (show) => show.personalities.push(wash, { ...wash, id: 'lost' }));
  const draft = draftFixture(fixture, wash, () => undefined);
  const before = showOf(app);
  const changed = { ...draft, name: 'Lead', address: 200 };
  // Saving returns the reason for a refusal as text, and undefined when it worked.
  expect(saveFixture(app, fixture, { ...changed, personalityId: 'lost' })).toBe('Fixture personality was not found');
  // Compares identity, not content: a refused save must leave the very same show object.
  expect(showOf(app)).toBe(before);
  expect(saveFixture(app, fixture, { ...changed, personalityId: 'wash' })).toBeUndefined();
  expect(showOf(app).fixtures[0]).toMatchObject({ id: fixture.id, name: 'Lead', model: 'Wash', address: 200 });
  // Takes back the change of type, so the next save starts from the original fixture and can show
  // that its type colour stays.
  undoShow(app);
  expect(saveFixture(app, fixture, { ...changed, universe: 4 })).toBeUndefined();
  expect(saidBy(app)).toBe("Universe 4 isn't sent: see Universe Routing. Updated fixture 1");
  expect(showOf(app).fixtures[0]).toMatchObject({ name: 'Lead', universe: 4, typeColour: fixture.typeColour });
});
