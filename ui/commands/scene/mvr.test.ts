/*
 * Checks what importing an MVR plan does to a show, also after the crew has changed it or when a
 * later plan follows. Plans are mostly XML strings that testMvr packs and importMvrIntoShow reads;
 * results are looked up in the show, the status line and the question dialog. State is shared only
 * within a test, through its own app, so the order of imports, edits and undos matters there. A
 * uuid that returns in a later plan means the same thing as before. Plans use millimetres with z
 * up, shows metres with y up: 4000, 2000, 6000 becomes x 4, y 6, z -2.
 */
import { expect, it } from 'vitest';
import { prepareMvrFixtureTypes } from '../../../domain/mvr/fixture-types';
import { importMvrFile } from '../../../domain/mvr/read';
import { at, model, testFixtureType, testLayer, testMvr } from '../../../domain/mvr/test-rig';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { Fixture, PatchLocation } from '../../../domain/records/patch';
import type { VisualiserLayoutPosition } from '../../../domain/records/visualiser';
import { buildPositionSheet } from '../../../domain/rig-drawings/position-plan';
import { buildWholeRigPlanSheet } from '../../../domain/rig-drawings/whole-rig';
import { byId } from '../../../domain/show/show-index';
import { normaliseShow } from '../../../domain/show-file/normalise';
import { setSceneObjectAxis } from '../../../domain/stage/edit-objects';
import { fixturePosition3D, stageXFromPercent } from '../../../domain/stage/placement';
import { autoPositionFixturesOnLocations } from '../../../domain/stage/positioning';
import { activePlacements } from '../../../domain/stage/shown-layout';
import { undoShow } from '../../app/history';
import { createTestApp, createTestPage, editShow } from '../../app/testing';
import { addFixtures, updateFixtures } from '../patch/fixtures';
import { updatePatchLocation } from '../patch/locations';
import { patchForm } from '../patch/patch-form';
import { changeRigPositionType, renameRigPosition, resizeRigPosition } from '../rig-drawings/positions';
import { updateFixtureTransforms } from '../visualiser/fixtures';
import { selectSceneObjects } from '../visualiser/selection';
import { editSelectedSceneObjects, setSceneObjectKind } from './edit';
import { exportMvrPackage } from './export-mvr';
import { importMvrIntoShow } from './import-mvr';

it('takes along what the lamps do that came from a manual', async () => {
  const page = createTestPage();
  const app = createTestApp({ page });
  // The source is a PDF, so there is no GDTF file to pass on. The export has to build a fixture
  // type from the personality itself, and the checks below read that type back.
  const names = { manufacturer: 'Acme', model: 'Beam', mode: '2ch', sourceFile: 'beam.pdf' };
  const personalities = [testPersonality('beam', 'dimmer pan', names)];
  const fixtures = [testFixture('a', { personalityId: 'beam' })];
  app.show.setState(({ show }) => ({ show: { ...show, personalities, fixtures }, fixtureLibrary: personalities }));

  // The second press comes while the first is under way.
  await Promise.all([exportMvrPackage(app), exportMvrPackage(app)]);
  // Both promises resolve, yet there is one download. Otherwise an impatient double press would
  // hand out the same package twice.
  expect(page.downloads).toHaveLength(1);
  const file = new File([page.downloads[0]?.show as Uint8Array<ArrayBuffer>], 'rig.mvr');
  const read = await importMvrFile(file);
  const [type] = await prepareMvrFixtureTypes(read);
  // Dimmer and pan take one channel each, hence the footprint of 2.
  expect(type).toMatchObject({ manufacturer: 'Acme', model: 'Beam', mode: '2ch', footprint: 2 });
  expect(type?.attributes.map(({ key }) => key)).toEqual(['dimmer', 'pan']);
  // The name is put together from manufacturer and model; beam.pdf leaves no trace in it.
  expect(read.fixtures[0]?.gdtfSpec).toBe('Acme@Beam.gdtf');

  // It comes back to the lamp and the library that it went out from.
  await importMvrIntoShow(app, file);
  // The lamp keeps its id, and library and show keep a single type. An import that did not
  // recognise its own export would add a second type under another id here.
  const { show, fixtureLibrary } = app.show.getState();
  expect(show.fixtures).toMatchObject([{ id: 'a', personalityId: 'beam' }]);
  expect([fixtureLibrary, show.personalities].map((types) => types.map(({ id }) => id))).toEqual([['beam'], ['beam']]);
});

it('gives the office back the colours that it has planned for lamps that mix them', async () => {
  const page = createTestPage();
  const app = createTestApp({ page });
  const names = { sourceFile: 'wash.gdtf', model: 'Wash', mode: 'Basic' };
  // The plan below brings no GDTF file along, so its lamp depends on this personality, whose names
  // agree with the GDTFSpec and GDTFMode there. Red, green and blue make it a lamp that mixes its
  // colours.
  const personalities = [testPersonality('wash', 'dimmer red green blue', names)];
  app.show.setState(({ show }) => ({ show: { ...show, personalities } }));
  const colour = '0.631241,0.325104,11.243878';
  const lamp = `<Fixture uuid="a"><GDTFSpec>wash.gdtf</GDTFSpec><GDTFMode>Basic</GDTFMode><Color>${colour}</Color></Fixture>`;
  await importMvrIntoShow(app, new File([testMvr({ layers: testLayer(lamp) }) as BlobPart], 'plan.mvr'));
  // A lamp that mixes colours gets no gel from the plan. The planned colour must still be kept
  // somewhere, or the export below would have nothing to give back.
  expect(app.show.getState().show.fixtures[0]?.visualiserSettings?.gel).toBeUndefined();
  await exportMvrPackage(app);
  const read = await importMvrFile(new File([page.downloads[0]?.show as Uint8Array<ArrayBuffer>], 'rig.mvr'));
  // The string is compared whole, so the colour has to return with all its decimals. A detour
  // through a screen colour would round them.
  expect(read.fixtures).toMatchObject([{ colour }]);
});

it('leaves no lamp, truss or group in a new show that is not in the plan', async () => {
  const app = createTestApp();
  // Kept for the comparison after the undo, because the import replaces these lamps with those of
  // the plan.
  const { fixtures } = app.show.getState().show;
  const aux = '<Position uuid="p" name="Front"/>';
  const plan = testMvr({ aux, layers: testLayer('<Fixture uuid="a" name="Key"><Position>p</Position></Fixture>') });
  await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  // toMatchObject wants an array of the same length, so this also proves that no other lamp is
  // left. The plan gives neither number nor address, and the lamp gets 1 for both.
  expect(app.show.getState().show.fixtures).toMatchObject([{ name: 'Key', fixtureNumber: 1, address: 1 }]);
  expect(app.show.getState().show.patchLocations.map(({ name }) => name)).toEqual(['Front']);
  // The only lamp has number 1, so there is a group for odd numbers and none for even ones.
  expect(app.show.getState().show.groups.map(({ name }) => name)).toEqual(['All Key', 'Front', 'Front Key', 'Odd Key']);
  undoShow(app);
  expect(app.show.getState().show.fixtures).toEqual(fixtures);
});

it('gives the lamps of a plan their groups, palettes and layers, and a later plan only its new ones', async () => {
  const app = createTestApp();
  const files = [{ name: 'one.gdtf', data: testFixtureType('one') }];
  // Imports a plan with lamps 1 to count, whose uuids are their indexes. A later call with a
  // higher count therefore repeats the former lamps and adds new ones. The first two hang on FOH
  // in the layer "Front light", the rest on Back in the layer "Stage".
  const bring = async (count: number) => {
    const lamps = Array.from(
      { length: count },
      (_, index) =>
        `<Fixture uuid="${index}"><FixtureID>${index + 1}</FixtureID><GDTFSpec>one.gdtf</GDTFSpec><Address>${index + 1}</Address><Position>${index < 2 ? 'a' : 'b'}</Position></Fixture>`,
    );
    const aux = '<Position uuid="a" name="FOH"/><Position uuid="b" name="Back"/>';
    const layers = testLayer(lamps.slice(0, 2).join(''), 'Front light') + testLayer(lamps.slice(2).join(''), 'Stage');
    await importMvrIntoShow(app, new File([testMvr({ aux, layers, files }) as BlobPart], 'plan.mvr'));
    app.clock.advance(5000);
  };
  const showNow = () => app.show.getState().show;
  // Lists groups with the numbers of their lamps instead of ids, which are not known beforehand.
  // Groups of a single truss, such as those that begin with FOH, are left out.
  const groups = () => {
    const lamps = byId(showNow().fixtures);
    const ofType = showNow().groups.filter(({ name }) => name.endsWith(' Spot') && !/^(FOH|Back)/.test(name));
    return ofType.map(({ name, fixtureIds }) => `${name}: ${fixtureIds.map((id) => lamps.get(id)?.fixtureNumber)}`);
  };
  // The default is worked out at each call, so half() reads the show as it is now. Inside editShow
  // the show being edited is passed instead, so that a change to the result lands in that show.
  const half = (show = showNow()) => show.palettes.find(({ name }) => name === 'Dimmer 50%')?.values ?? {};
  await bring(3);
  expect(groups()).toEqual(['All Spot: 1,2,3', 'Odd Spot: 1,3', 'Even Spot: 2']);
  expect(showNow().fixtures.map(({ id }) => half()[id]?.dimmer?.value)).toEqual([50, 50, 50]);
  // One undo takes lamps, groups and palette values away together: an import is a single step in
  // the history.
  undoShow(app);
  expect([groups(), half()]).toEqual([[], {}]);

  await bring(3);
  editShow(app, (show) => {
    // The crew takes lamp 3 out of "All Spot" and sets lamp 1 to 40 in the palette. The next plan
    // repeats both lamps and must not put either back.
    show.groups.find(({ name }) => name === 'All Spot')?.fixtureIds.pop();
    Object.assign(half(show)[show.fixtures[0]?.id ?? '']?.dimmer ?? {}, { value: 40 });
  });
  await bring(4);
  // Only lamp 4 is new, so only it is added: to "All Spot" and "Even Spot", and to the palette
  // with 50. Lamp 3 stays out and lamp 1 stays at 40.
  expect(groups()).toEqual(['All Spot: 1,2,4', 'Odd Spot: 1,3', 'Even Spot: 2,4']);
  expect(showNow().fixtures.map(({ id }) => half()[id]?.dimmer?.value)).toEqual([40, 50, 50, 50]);

  // What is patched by hand is listed with the others of its truss.
  const [foh, back] = showNow().patchLocations.map(({ id }) => id);
  patchForm(app).setState({ locationId: foh });
  addFixtures(app);
  const layer = () => showNow().fixtures.at(-1)?.layerId;
  // The form names only a location. The layer comes from the lamps that hang there already, and it
  // follows when the lamp moves to the other truss.
  expect(layer()).toBe('Front light');
  updateFixtures(app, [showNow().fixtures.at(-1)?.id ?? ''], { locationId: back });
  expect(layer()).toBe('Stage');
});

it('says what a later plan has changed about lamps that hang already', async () => {
  const app = createTestApp();
  const files = ['one', 'two'].map((id) => ({ name: `${id}.gdtf`, data: testFixtureType(id) }));
  // Each lamp is given as uuid, address, x in millimetres, type and whether it is turned. The
  // result is the part of the status line before ". Imported", which holds what the import has to
  // report.
  const bring = async (...lamps: [uuid: string, address: number, x?: number, type?: string, isTurned?: boolean][]) => {
    const fixtures = lamps.map(([uuid, address, x = 0, type = 'one', isTurned = false]) => {
      const addresses = `<Addresses><Address>${address}</Address></Addresses>`;
      // The first two axes are reversed and the third is kept, which is half a turn about the
      // vertical.
      const place = at(x, 0, 5000, isTurned ? '{-1,0,0}{0,-1,0}{0,0,1}' : undefined);
      return `<Fixture uuid="${uuid}">${place}<GDTFSpec>${type}.gdtf</GDTFSpec>${addresses}</Fixture>`;
    });
    const plan = testMvr({ layers: testLayer(fixtures.join('')), files });
    await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
    return app.status.store.getState().text.split('. Imported')[0];
  };
  // The lamps in the messages go by their numbers, not by their addresses. Both lamps ask for
  // address 1 and none has a FixtureID, so they are numbered 1 and 2, and neighbours are drawn
  // together as 1-2.
  expect(await bring(['a', 1], ['b', 1])).toBe(
    'Overlapping addresses: 1-2. No number in this plan, now on free ones: 1-2. Without a location, choose one in Patch: 1-2',
  );
  // Only b has moved, from 1 to 11. What was said about missing numbers and locations is not
  // repeated for lamps that are known already.
  expect(await bring(['a', 1], ['b', 11])).toBe('Other addresses than before: 2');
  // A lamp that the plan leaves out stays in the show. That is why lamp 2 can be compared with its
  // former state when b returns in the next call.
  expect(await bring(['a', 21])).toBe('Other addresses than before: 1. Not in this plan, still patched: 2');
  // Lamp 1 has shifted by 40 mm and is not mentioned, whereas the 500 mm of lamp 2 count as
  // elsewhere. Address 0 of the new lamp c counts as no address at all.
  expect(await bring(['a', 21, 40], ['b', 11, 500, 'two'], ['c', 0])).toBe(
    'New: 3. Another type or mode than before: 2. Elsewhere than before: 2. No address or number in this plan, now on free ones: 3. Without a location, choose one in Patch: 3',
  );
  expect(await bring(['a', 21, 40])).toBe('Not in this plan, still patched: 2-3');
  // The place is the same as before, so only the turn is reported.
  expect(await bring(['a', 21, 40, 'one', true])).toBe(
    'Turned another way than before: 1. Not in this plan, still patched: 2-3',
  );

  // What the crew has set itself comes first, also where the plan has something new of the same lamp.
  await bring(['a', 21, 40], ['b', 51, 500, 'two', true]);
  editShow(app, (show) => {
    // Lamp 1 gets another address and place, lamp 2 another type. The next plan still has the
    // former values for these, so the differences can only come from the crew.
    const [first, second] = show.fixtures as [Fixture, Fixture];
    Object.assign(first, { universe: 2, address: 7 });
    second.personalityId = first.personalityId;
    Object.assign(activePlacements(show)[first.id]?.position3D as object, { x: 9 });
    // Two names of one turn.
    Object.assign(activePlacements(show)[first.id]?.rotation3D as object, { y: 360 });
    // The plan has lamp 2 at 180 degrees, so 90 is a real change. The 360 of lamp 1 is the same
    // turn as 0 and must not be reported.
    Object.assign(activePlacements(show)[second.id]?.rotation3D as object, { y: 90 });
  });
  // New in this plan is only that b goes from 51 to 21, where a is already. That gives the overlap
  // at 1.21 and "Other addresses than before". The missing c is lamp 3.
  await bring(['a', 21, 40], ['b', 21, 500, 'two', true]);
  // The whole list is compared, so the order counts too: first what the crew loses, with the
  // former value where it helps, then overlaps, and last what the office has changed.
  expect(app.dialogs.getState().question?.text?.split('\n')).toEqual([
    'Your own addresses replaced: 1 (was 2.7)',
    'Your own types or modes replaced: 2 (was Standard)',
    'Your own places replaced: 1',
    'Your own rotations replaced: 2',
    'Overlapping addresses: 1 (1.21), 2 (1.21)',
    'Other addresses than before: 2',
    'Not in this plan, still patched: 3',
  ]);

  // The office knows where the crew has hung it, and moves it on from there.
  editShow(app, (show) => {
    Object.assign(activePlacements(show)[show.fixtures[0]?.id ?? '']?.position3D as object, { x: 9 });
  });
  // Seen from the 9 m where the crew has put the lamp, the plan moves it on by 0.25 m.
  expect(await bring(['a', 21, 9250])).toContain('Elsewhere than before: 1');
});

it('says which gels a later plan has changed', async () => {
  const app = createTestApp();
  // Gives one lamp for each colour, with its index as uuid, and returns the lines of the dialog.
  // These are undefined if no question is open.
  const bring = async (...colours: string[]) => {
    const lamps = colours.map(
      (colour, index) =>
        `<Fixture uuid="${index}"><FixtureID>${index + 1}</FixtureID><GDTFSpec>one.gdtf</GDTFSpec><Color>${colour}</Color></Fixture>`,
    );
    const files = [{ name: 'one.gdtf', data: testFixtureType('one') }];
    const plan = testMvr({ layers: testLayer(lamps.join('')), files });
    await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
    return app.dialogs.getState().question?.text?.split('\n');
  };
  const [amber, blue] = ['0.54,0.41,45', '0.157,0.078,6'];
  await bring(amber, amber);
  editShow(app, ({ fixtures }) => {
    // Only lamp 1 gets a gel of the crew. The next plan has amber for it again, so nothing but
    // this edit makes a difference there.
    Object.assign(fixtures[0] as Fixture, { visualiserSettings: { gel: { name: 'Congo', colour: '#200060' } } });
  });
  // The two lines keep the causes apart: lamp 1 loses a choice of the crew, while lamp 2 has gone
  // from amber to blue in the plan itself.
  expect(await bring(amber, blue)).toEqual(['Your own gels replaced: 1 (was Congo)', 'Other gels than before: 2']);
});

it('says which lamps and positions a later plan numbers and calls otherwise', async () => {
  const app = createTestApp();
  // The index is the uuid and decides which lamp is meant. The number can therefore change without
  // the lamp becoming another one.
  const bring = async (position: string, ...numbers: number[]) => {
    const lamps = numbers.map(
      (number, index) =>
        `<Fixture uuid="${index}" name="Key"><FixtureID>${number}</FixtureID><Address>${index + 1}</Address><Position>p</Position></Fixture>`,
    );
    const aux = `<Position uuid="p" name="${position}"/>`;
    const plan = testMvr({ aux, layers: testLayer(lamps.join('')) });
    await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
    return app.dialogs.getState().question?.text?.split('\n');
  };
  const groups = () => app.show.getState().show.groups.map(({ name }) => name);
  await bring('Front', 1, 2, 3, 4);
  // The first two lamps have swapped numbers, which uuids show and numbers alone would hide. Lamps
  // 3 and 4 have become 13 and 14; as both the new and the former numbers run on, they share one
  // entry.
  expect(await bring('Bridge 1', 2, 1, 13, 14)).toEqual([
    'Positions with another name than before: Bridge 1 (was Front)',
    'Other numbers than before: 1 (was 2), 2 (was 1), 13-14 (was 3-4)',
  ]);
  // The groups have taken the new name of the position. None is left under "Front", so the later
  // plan has renamed them and not made them a second time.
  expect(groups()).toEqual(['All Key', 'Bridge 1', 'Bridge 1 Key', 'Odd Key', 'Even Key']);
  renameRigPosition(app, app.show.getState().show.patchLocations[0]?.id ?? '', 'Bridge');
  editShow(app, ({ fixtures }) => {
    Object.assign(fixtures[0] as Fixture, { fixtureNumber: 7 });
  });
  // Names and numbers of the crew win over the plan: the show keeps Bridge and 7, and the dialog
  // only tells what the plan has instead. Addresses, places and types go the other way and are
  // replaced.
  expect(await bring('Bridge 2', 5, 1, 13, 14)).toEqual([
    'Positions with another name in this plan: Bridge (Bridge 2 there)',
    'Numbered otherwise in this plan: 7 (5 there)',
  ]);
  expect(app.show.getState().show.patchLocations[0]?.name).toBe('Bridge');
  editShow(app, ({ fixtures, patchLocations }) => {
    patchLocations.push({ id: 'side', name: 'Side', layoutType: 'straight-truss', lengthMeters: 3, order: 9 });
    Object.assign(fixtures[1] as Fixture, { locationId: 'side' });
  });
  // The location is again something that the plan decides. The lamp moved to Side is fixtures[1],
  // which has number 1 since the second plan.
  expect(await bring('Bridge 2', 5, 1, 13, 14)).toContain('Your own locations replaced: 1 (was Side)');
});

it('says where lamps hung that a later plan has taken back', async () => {
  const app = createTestApp();
  // The scale of 8 stretches the model to 8 m. Centred on x 0, the truss runs from -4 to 4 m.
  const size = model('truss.glb', at(0, 0, 0, '{8,0,0}{0,0.3,0}{0,0,0.3}'));
  const truss = `<Truss uuid="t" name="Back">${at(0, 0, 6000)}<Geometries>${size}</Geometries><Position>p</Position></Truss>`;
  const lamps = [-3000, -1000, 1000].map(
    (x, index) =>
      `<Fixture uuid="${index}"><FixtureID>${index + 1}</FixtureID>${at(x, 0, 5800)}<Address>${index + 1}</Address><Position>p</Position></Fixture>`,
  );
  const plan = testMvr({ aux: '<Position uuid="p" name="Back"/>', layers: testLayer(truss + lamps.join('')) });
  const bring = () => importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  await bring();
  const { fixtures } = app.show.getState().show;
  // Moves the second and third lamp to x 3 m and leaves the first alone, so that it must not turn
  // up in the message.
  updateFixtureTransforms(
    app,
    fixtures.slice(1).map(({ id }) => ({ id, position: { x: 3 } })),
  );
  await bring();
  // The former place is told along the truss from its end at -4 m: 3 + 4 = 7.00 m. Both lamps had
  // the same one, so they share an entry.
  expect(app.dialogs.getState().question?.text).toBe('Your own places replaced: 2-3 (was at 7.00 m)');
});

it('says which trusses a later plan has put back, in one piece or two', async () => {
  const app = createTestApp();
  // The first letter of the name is the uuid of the position. Thus p1 and p2 are two pieces of one
  // truss, from -3 to 3 m, and w is a truss of its own.
  const piece = (name: string, x: number) =>
    `<Truss uuid="${name}" name="${name}">${at(x, 0, 7000)}<Geometries>${model('truss.glb', at(0, 0, 0, '{3,0,0}{0,0.3,0}{0,0,0.3}'))}</Geometries><Position>${name[0]}</Position></Truss>`;
  const lamp = (position: string, x: number) =>
    `<Fixture uuid="${position}${x}">${at(x, 0, 6800)}<Position>${position}</Position></Fixture>`;
  const plan = testMvr({
    aux: '<Position uuid="p" name="Pieces"/><Position uuid="w" name="Whole"/>',
    layers: testLayer(
      [
        piece('p1', -1500),
        piece('p2', 1500),
        piece('w', 9000),
        lamp('p', -2000),
        lamp('p', 2000),
        lamp('w', 9000),
      ].join(''),
    ),
  });
  const bring = () => importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  const raise = (...names: string[]) => {
    const { sceneObjects } = app.show.getState().show;
    selectSceneObjects(
      app,
      sceneObjects.filter(({ name }) => names.includes(name)).map(({ id }) => id),
    );
    // Sets the height of the selected objects in metres; y points up in the show, unlike in the
    // plan.
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', 7.5));
  };
  const told = () => app.dialogs.getState().question?.text?.split('\n')[0];
  await bring();
  await bring();
  // The same plan twice must not raise a question. This also keeps an older question from being
  // taken for the one checked below.
  expect(told()).toBeUndefined();
  // Only one of the two pieces is selected, yet the message has to speak of "Pieces" as a whole
  // and name it once.
  raise('p1', 'w');
  await bring();
  expect(told()).toBe(
    'Trusses elsewhere than before: Pieces (trim 7.00 m, was 7.50 m), Whole (trim 7.00 m, was 7.50 m)',
  );
});

it('says which trusses a later plan has made longer', async () => {
  const app = createTestApp();
  const bring = (metres: number) => {
    const size = model('truss.glb', at(0, 0, 0, `{${metres},0,0}{0,0.3,0}{0,0,0.3}`));
    const truss = `<Truss uuid="t" name="Back">${at(0, 0, 7000)}<Geometries>${size}</Geometries><Position>p</Position></Truss>`;
    const plan = testMvr({ aux: '<Position uuid="p" name="Back"/>', layers: testLayer(truss) });
    return importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  };
  await bring(9);
  // The uuid and the place are unchanged, so only the length can be reported, in the same line
  // that is used for trusses that have moved.
  await bring(12);
  expect(app.dialogs.getState().question?.text?.split('\n')[0]).toBe(
    'Trusses elsewhere than before: Back (12.00 m long, was 9.00 m)',
  );
});

it('names the trusses that a plan of a part of the rig takes away, also when no lamp has changed', async () => {
  const app = createTestApp();
  const size = model('truss.glb', at(0, 0, 0, '{8,0,0}{0,0.3,0}{0,0,0.3}'));
  const bring = (...names: string[]) => {
    const trusses = names.map((name, index) => {
      const place = at(0, 3000 * index, 6000);
      return `<Truss uuid="${name}" name="${name}">${place}<Geometries>${size}</Geometries><Position>p${name}</Position></Truss>`;
    });
    const aux = names.map((name) => `<Position uuid="p${name}" name="${name}"/>`).join('');
    // The lamp hangs on FOH, which is in both plans. Nothing changes for any lamp, so the question
    // below comes from the missing trusses alone.
    const lamp = `<Fixture uuid="lamp">${at(0, 0, 5800)}<Position>pFOH</Position></Fixture>`;
    const plan = testMvr({ aux, layers: testLayer(trusses.join('') + lamp) });
    return importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  };
  await bring('FOH', 'Bridge', 'Back');
  await bring('FOH');
  expect(app.dialogs.getState().question?.text).toBe(
    'Trusses no longer in this plan: Bridge, Back. Undo brings them back',
  );
});

it('calls a truss and its position alike, whichever the crew renames, and says how far upstage a later plan has it', async () => {
  const app = createTestApp();
  const shape = (size: string) => `<Geometries>${model('truss.glb', at(0, 0, 0, size))}</Geometries>`;
  // The stage is 8 m deep and centred on 0, so its front edge lies 4 m downstage. A truss at 1000
  // is 5.00 m from that edge, and at 1300 it is 5.30 m.
  const stage = `<SceneObject uuid="s" name="Stage">${shape('{10,0,0}{0,8,0}{0,0,0.5}')}</SceneObject>`;
  const bring = (upstage: number) => {
    const steel = shape('{3,0,0}{0,0.3,0}{0,0,0.3}');
    const truss = `<Truss uuid="t" name="Back">${at(0, upstage, 6000)}${steel}<Position>p</Position></Truss>`;
    const lamp = `<Fixture uuid="lamp" name="Key">${at(0, upstage, 5800)}<Position>p</Position></Fixture>`;
    const plan = testMvr({ aux: '<Position uuid="p" name="Back"/>', layers: testLayer(truss + lamp + stage) });
    return importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  };
  // The truss comes first in the layer, so sceneObjects[0] is the steel, and patchLocations[0] is
  // the position that it belongs to.
  const names = () => {
    const { sceneObjects, patchLocations } = app.show.getState().show;
    return [sceneObjects[0]?.name, patchLocations[0]?.name];
  };
  await bring(1000);
  app.clock.advance(5000);
  selectSceneObjects(app, [app.show.getState().show.sceneObjects[0]?.id ?? '']);
  editSelectedSceneObjects(app, (object) => Object.assign(object, { name: 'Rear' }));
  // Renaming the steel has renamed its position in the same step, since one undo brings both names
  // back.
  expect(names()).toEqual(['Rear', 'Rear']);
  undoShow(app);
  expect(names()).toEqual(['Back', 'Back']);
  renameRigPosition(app, app.show.getState().show.patchLocations[0]?.id ?? '', 'Bridge');
  expect(names()).toEqual(['Bridge', 'Bridge']);
  await bring(1300);
  // The plan still calls the truss Back, but the name given by the crew stays on both. Its place
  // is taken from the plan all the same.
  expect(names()).toEqual(['Bridge', 'Bridge']);
  expect(app.dialogs.getState().question?.text?.split('\n')[0]).toBe(
    'Trusses elsewhere than before: Bridge (5.30 m from front edge, was 5.00 m)',
  );
});

it('keeps the steel of a plan as it was drawn, whatever somebody types for its location', async () => {
  const app = createTestApp();
  const truss = (uuid: string, x: number, position: string, size = '{3,0,0}{0,0.3,0}{0,0,0.3}') =>
    `<Truss uuid="${uuid}" name="${position}">${at(x, 0, 6200)}<Geometries>${model('truss.glb', at(0, 0, 0, size))}</Geometries><Position>${position}</Position></Truss>`;
  const names = ['Pieces', 'Whole', 'Tower', 'Bare'];
  const lamps = names.flatMap((name, index) =>
    [-1400, 1400].map((x) => {
      // The lamps of Tower hang above each other, at 5.6 and 8.4 m, while those of the other
      // positions hang side by side, 1.4 m to either side of the middle.
      const place = at(9000 * index + (name === 'Tower' ? 0 : x), 0, name === 'Tower' ? 7000 + x : 6000);
      return `<Fixture uuid="${name}${x}" name="Key">${place}<Position>${name}</Position></Fixture>`;
    }),
  );
  const steel = [
    ...[truss('a', -1500, 'Pieces'), truss('b', 1500, 'Pieces'), truss('c', 9000, 'Whole')],
    ...[truss('d', 18_000, 'Tower', '{0.3,0,0}{0,0.3,0}{0,0,3}')],
  ];
  const aux = names.map((name) => `<Position uuid="${name}" name="${name}"/>`).join('');
  const plan = testMvr({ aux, layers: testLayer([...steel, ...lamps].join('')) });
  await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  const showNow = () => app.show.getState().show;
  const shapes = () => showNow().sceneObjects.map(({ matrix, dimensions }) => ({ matrix, dimensions }));
  // Taken right after the import. Matrix and dimensions of the steel are compared with it after
  // each round of edits.
  const drawn = shapes();
  const locations = showNow().patchLocations;
  const [pieces = '', whole = '', tower = '', bare = ''] = locations.map(({ id }) => id);
  // A position can be linked to one scene object. Pieces consists of two and Bare of none, so
  // neither has a link, although Pieces does have steel.
  expect(locations.map(({ sceneObjectId }) => Boolean(sceneObjectId))).toEqual([false, true, true, false]);

  // Pieces is 3 + 3 = 6 m long. For Tower the length is the height of its top above the floor: its
  // steel starts at 6.2 m and is 3 m high, which makes 9.2 m.
  for (const [id, length, said] of [
    [pieces, 6, 'Pieces is still 6 m long, like its steel in the plan'],
    [whole, 3, 'Whole is still 3 m long, like its steel in the plan'],
    [tower, 9.2, 'Tower is still 9.2 m high, like its steel in the plan'],
  ] as const) {
    const name = byId(showNow().patchLocations).get(id)?.name ?? '';
    for (const resize of [
      () => updatePatchLocation(app, id, { lengthMeters: 12 }),
      () => resizeRigPosition(app, id, 1),
    ]) {
      // Empties the status line, so that the message has to come from this attempt and cannot be
      // left over from the one before.
      app.status.say('');
      resize();
      expect(app.status.store.getState().text).toBe(said);
    }
    // Edits that have nothing to do with length come next. Name and layout type are set back at
    // the end, so the position must look as before, and the steel must not have moved at any
    // point.
    updatePatchLocation(app, id, { name: 'Bridge' });
    updatePatchLocation(app, id, { order: 7 });
    changeRigPositionType(app, id, 'curve-up');
    updatePatchLocation(app, id, { layoutType: 'straight-truss', name });
    updatePatchLocation(app, id, { sceneObjectId: '' });
    expect(byId(showNow().patchLocations).get(id)).toMatchObject({ name, lengthMeters: length });
    expect(shapes()).toEqual(drawn);
  }
  const said = () => app.status.store.getState().text;
  const [own = ''] = showNow().sceneObjects.map(({ id }) => id);
  // The object is one of the two pieces that Pieces hangs on already. A link to it would stand for
  // half of the truss only, so the status line points to "Not linked" instead.
  updatePatchLocation(app, pieces, { sceneObjectId: own });
  expect(said()).toBe('"Not linked" keeps Pieces on its steel in the plan');
  const laid = byId(showNow().patchLocations).get(pieces);
  // The third object is the steel of Whole. Linking to foreign steel is possible and takes the two
  // lamps of Pieces along.
  updatePatchLocation(app, pieces, { sceneObjectId: showNow().sceneObjects[2]?.id ?? '' });
  expect(said()).toBe('2 fixtures hang elsewhere now');
  updatePatchLocation(app, pieces, { sceneObjectId: '' });
  // Taking the link off leads back to the steel of the plan, with each field of the position as it
  // was before.
  expect(byId(showNow().patchLocations).get(pieces)).toEqual(laid);
  // What no plan has drawn stays where its lamps hang, as long as somebody says.
  updatePatchLocation(app, bare, { name: 'Catwalk', lengthMeters: 12 });
  expect(byId(showNow().patchLocations).get(bare)).toMatchObject({ name: 'Catwalk', lengthMeters: 12 });
  expect(shapes()).toEqual(drawn);
});

it('measures from a truss that its office has drawn as any other thing, as soon as somebody says what it is', async () => {
  const app = createTestApp();
  const size = at(0, 0, 0, '{4,0,0}{0,0.3,0}{0,0,0.3}');
  // The steel is drawn as plain scene objects and without a position. Two pieces of 4 m, centred
  // on -1 and 3 m, reach from -3 to 5 m, which makes 8 m.
  const pieces = [-1000, 3000].map(
    (x) =>
      `<SceneObject uuid="s${x}" name="Profile">${at(x, 100, 6200)}<Geometries>${model('truss.glb', size)}</Geometries></SceneObject>`,
  );
  const lamps = [0, 1000, 2500].map(
    (x) => `<Fixture uuid="l${x}" name="Key">${at(x, 0, 6000)}<Position>p</Position></Fixture>`,
  );
  const plan = testMvr({ aux: '<Position uuid="p" name="Back"/>', layers: testLayer([...pieces, ...lamps].join('')) });
  await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  const showNow = () => app.show.getState().show;
  // The sheet of a position says "assumed" as long as its measurements are not taken from steel.
  const isAssumed = () =>
    showNow().patchLocations.some((position) => buildPositionSheet(showNow(), position).svg.includes('assumed'));
  // The lamps span 2.5 m, from 0 to 2.5, and the length of 3.5 m is derived from them, as nothing
  // yet says that the profiles are a truss.
  expect([showNow().patchLocations[0]?.lengthMeters, isAssumed()]).toEqual([3.5, true]);
  // The crew flies it lower.
  editShow(app, (show) => {
    // Element 13 of the matrix is the height. Steel and lamps both come down by 2 m, from 6.2 to
    // 4.2 and from 6 to 4, so they still belong together.
    for (const object of show.sceneObjects) object.matrix[13] = 4.2;
    for (const place of Object.values(show.visualiserLayouts[0]?.fixtures ?? {})) {
      Object.assign(place, { elevation: 4, position3D: { ...place.position3D, y: 4 } });
    }
  });
  // Saying what the steel is must not move a lamp, so the layout is kept here to be compared
  // afterwards.
  const { visualiserLayout } = showNow();
  app.clock.advance(5000);
  selectSceneObjects(
    app,
    showNow().sceneObjects.map(({ id }) => id),
  );
  setSceneObjectKind(app, 'truss');
  expect([showNow().patchLocations[0]?.lengthMeters, isAssumed()]).toEqual([8, false]);
  expect(showNow().visualiserLayout).toEqual(visualiserLayout);
  // The lamps are 0.1 m downstage of the middle of the steel, which is 0.3 m deep. That puts them
  // on the front chord.
  expect(showNow().fixtures.map(({ trussChord }) => trussChord)).toEqual(['front', 'front', 'front']);
  undoShow(app);
  expect(isAssumed()).toBe(true);
});

it('turns the fronts of trusses to where somebody says that the audience sits, and puts it there', async () => {
  const app = createTestApp();
  const size = `<Geometries>${model('truss.glb', at(0, 0, 0, '{3,0,0}{0,0.3,0}{0,0,0.3}'))}</Geometries>`;
  const steel = [-1500, 1500].map(
    (x) => `<Truss uuid="s${x}" name="Back">${at(x, 0, 6000)}${size}<Position>p</Position></Truss>`,
  );
  const seats = `<SceneObject uuid="seats" name="Block 7">${at(0, 0, 0)}${size}</SceneObject>`;
  const plan = testMvr({ aux: '<Position uuid="p" name="Back"/>', layers: testLayer(steel.join('') + seats) });
  await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  // The sign is dropped because -180 and 180 are the same turn, and because toBe tells -0 from 0.
  // Without a rotation the result is 90, which fits neither check below.
  const front = () => Math.abs(Math.round(app.show.getState().show.patchLocations.at(-1)?.visualiserRotation ?? 90));
  expect(app.status.store.getState().text).toContain('does not tell where the audience sits');
  // The id of a scene object is the uuid from the plan, so the block of seats can be selected
  // directly.
  selectSceneObjects(app, ['seats']);
  setSceneObjectKind(app, 'audience');
  expect(front()).toBe(0);
  editSelectedSceneObjects(app, (object) => {
    // Element 14 is the depth, and negative means upstage. The audience now sits 12 m behind the
    // truss, so the front has to turn round.
    object.matrix[14] = -12;
  });
  expect(front()).toBe(180);
});

it('takes a truss in pieces as one without lamps too, under another one, and where the next plan has it', async () => {
  const app = createTestApp();
  const size = at(0, 0, 0, '{3,0,0}{0,0.3,0}{0,0,0.3}');
  // As in the names l1500 and d1, the first letter says which position a piece belongs to.
  const piece = (name: string, x: number, y: number, z: number, axes?: string) =>
    `<Truss uuid="${name}" name="${name}">${at(x, y, z, axes)}<Geometries>${model('truss.glb', size)}</Geometries><Position>${name[0]}</Position></Truss>`;
  const bring = (drape: string) => {
    const lit = [-1500, 1500].map((x) => piece(`l${x}`, x, 0, 7000)).join('');
    const lamp = `<Fixture uuid="lamp" name="Key">${at(0, 0, 6800)}<Position>l</Position></Fixture>`;
    const aux = '<Position uuid="l" name="Lit"/><Position uuid="d" name="Drape"/>';
    const plan = testMvr({ aux, layers: testLayer(lit + lamp + drape) });
    return importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  };
  const showNow = () => app.show.getState().show;
  const heights = () => showNow().sceneObjects.map(({ matrix }) => matrix[13]);
  const raise = (id: string, metres: number) => {
    selectSceneObjects(app, [id]);
    editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', metres));
  };
  // Two structures for four pieces show that each truss is drawn as one. The absence of
  // scene-truss shows that no piece is drawn a second time as loose steel.
  const expectDrawn = () => {
    const { svg } = buildWholeRigPlanSheet(showNow());
    expect([svg.match(/position-structure/g)?.length, svg.includes('scene-truss')]).toEqual([2, false]);
  };
  await bring(piece('d1', -1500, 0, 6000) + piece('d2', 1500, 0, 6000));
  expectDrawn();
  raise('d2', 5);
  // Only d2 was raised, but d1 comes along, even though no lamp hangs on this truss. The pieces of
  // Lit come first in the list and stay at 7.
  expect(heights()).toEqual([7, 7, 5, 5]);
  raise('l1500', 8);
  expect(heights()).toEqual([8, 8, 5, 5]);

  // Somebody hangs a lamp there, and the office turns the truss.
  editShow(app, (show) => {
    const locationId = show.patchLocations.find(({ name }) => name === 'Drape')?.id;
    show.fixtures.push(testFixture('own', { locationId }));
    autoPositionFixturesOnLocations(show, [locationId ?? '']);
  });
  const placeOfLamp = () => fixturePosition3D(activePlacements(showNow()).own as VisualiserLayoutPosition);
  expect(placeOfLamp().y).toBeCloseTo(5);
  const upstage = '{0,1,0}{-1,0,0}{0,0,1}';
  // The first axis now points upstage, so the truss runs in depth. Its pieces are centred on 500
  // and 3500, and its middle is therefore at 2000: x 4, z -2, where the lamp has to follow.
  await bring(piece('d1', 4000, 500, 6000, upstage) + piece('d2', 4000, 3500, 6000, upstage));
  expectDrawn();
  expect(placeOfLamp()).toEqual({ x: expect.closeTo(4), y: expect.closeTo(6), z: expect.closeTo(-2) });
  expect(app.dialogs.getState().question?.text).toContain('Drape (trim 6.00 m, was 5.00 m)');
  raise('d1', 5);
  // The plan has put Lit back from 8 to 7 m, and d1 again takes d2 along, now on the turned truss.
  // The lamp hung by hand comes down with them.
  expect(heights()).toEqual([7, 7, 5, 5]);
  expect(placeOfLamp().y).toBeCloseTo(5);

  // A show of an earlier version has the truss where the first plan had it.
  const stored = structuredClone(showNow());
  // Without its locationId the steel no longer says which position it belongs to. normaliseShow
  // still has to lay the position on it: x 4 m is 70 percent, where 50 is the middle of the stage.
  for (const object of stored.sceneObjects) object.locationId = undefined;
  Object.assign(stored.patchLocations.at(-1) as object, { visualiserX: 50, visualiserY: 50, visualiserRotation: 0 });
  expect(normaliseShow(stored).patchLocations.at(-1)).toMatchObject({ visualiserX: expect.closeTo(70) });
});

it('takes a boom in pieces as one with its lamps, wherever somebody or the next plan moves it', async () => {
  const app = createTestApp();
  // Each piece is 2 m high and starts at the height of its place, so the two at 1 and 3 m form one
  // boom from 1 to 5 m.
  const size = at(0, 0, 0, '{0.05,0,0}{0,0.05,0}{0,0,2}');
  const bring = (x: number) => {
    const pieces = [1000, 3000].map(
      (height) =>
        `<Truss uuid="b${height}" name="b${height}">${at(x, 0, height)}<Geometries>${model('truss.glb', size)}</Geometries><Position>b</Position></Truss>`,
    );
    const lamp = `<Fixture uuid="lamp" name="Side">${at(x + 100, 0, 3500)}<Position>b</Position></Fixture>`;
    const aux = '<Position uuid="b" name="Boom"/>';
    const plan = testMvr({ aux, layers: testLayer([...pieces, lamp].join('')) });
    return importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  };
  // Position, both pieces and the lamp have to agree after each move. The lamp hangs 100 mm beside
  // the pipe, hence x + 0.1.
  const expectAt = (x: number) => {
    const { show } = app.show.getState();
    const [boom] = show.patchLocations.filter(({ name }) => name === 'Boom');
    expect(boom?.layoutType).toBe('vertical-boom');
    expect(stageXFromPercent(boom?.visualiserX ?? 0)).toBeCloseTo(x);
    expect(show.sceneObjects.map(({ matrix }) => matrix[12])).toEqual([expect.closeTo(x), expect.closeTo(x)]);
    const [placement] = Object.values(activePlacements(show));
    expect(placement?.position3D?.x).toBeCloseTo(x + 0.1);
  };
  await bring(-5000);
  expectAt(-5);
  selectSceneObjects(app, [app.show.getState().show.sceneObjects[0]?.id ?? '']);
  // Moves one piece only; the other one, the position and the lamp are expected to follow.
  editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'x', -4));
  expectAt(-4);
  // Onto a riser.
  const heightOf = () => app.show.getState().show.patchLocations.find(({ name }) => name === 'Boom')?.lengthMeters ?? 0;
  const former = heightOf();
  editSelectedSceneObjects(app, (object) => setSceneObjectAxis(object, 'y', (object.matrix[13] ?? 0) + 0.5));
  // The length of a boom is the height of its top, so lifting it by half a metre makes it half a
  // metre longer.
  expect(heightOf() - former).toBeCloseTo(0.5);
  await bring(-3000);
  expectAt(-3);
  expect(app.dialogs.getState().question?.text).toContain('Booms elsewhere than before: Boom');

  editShow(app, (show) => {
    const locationId = show.patchLocations.find(({ name }) => name === 'Boom')?.id;
    show.fixtures.push(testFixture('own', { locationId, fixtureNumber: 99 }));
    // Spreads all lamps of the boom anew, including the one from the plan, which loses its offset
    // of 0.1 m.
    autoPositionFixturesOnLocations(show, [locationId ?? '']);
  });
  // It reaches from 1 to 5 m.
  const places = Object.values(activePlacements(app.show.getState().show)).map((place) => fixturePosition3D(place));
  // Two lamps divide the 4 m into thirds: 1 + 4/3 = 7/3 and 1 + 8/3 = 11/3.
  const thirds = [7 / 3, 11 / 3].map((y) => ({ x: expect.closeTo(-3), y: expect.closeTo(y), z: expect.closeTo(0) }));
  expect(places).toEqual(thirds);
});

it('hangs lamps from another pipe as they hung from their old truss, and says so on its sheet', async () => {
  const app = createTestApp();
  // These are the cosine and sine of 20 degrees: the pipe turns by 20 degrees about the vertical
  // and runs further upstage with growing x.
  const askew = '{0.9397,0.342,0}{-0.342,0.9397,0}{0,0,1}';
  const steel = (name: string, place: string, width: number) =>
    `<Truss uuid="${name}" name="${name}">${place}<Geometries>${model('truss.glb', at(0, 0, 0, `{12,0,0}{0,${width},0}{0,0,${width}}`))}</Geometries><Position>${name}</Position></Truss>`;
  const lamp = (name: string, x: number, y: number, z: number, position: string) =>
    `<Fixture uuid="${name}" name="${name}">${at(x, y, z)}<Position>${position}</Position></Fixture>`;
  const things = [
    ...[steel('Box', at(0, 0, 5350), 0.3), steel('Tube', at(0, 3000, 6000), 0.05)],
    steel('Askew', at(0, 6000, 7200, askew), 0.05),
    ...[lamp('a', -1000, -150, 5250, 'Box'), lamp('b', 2000, 150, 5250, 'Box'), lamp('c', 4000, 150, 5250, 'Box')],
    lamp('own', -1000, 3000, 5900, 'Tube'),
  ];
  const aux = ['Box', 'Tube', 'Askew'].map((name) => `<Position uuid="${name}" name="${name}"/>`).join('');
  const plan = testMvr({ aux, layers: testLayer(things.join('')) });
  await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
  app.clock.advance(5000);
  const showNow = () => app.show.getState().show;
  const [box = '', tube = '', other = ''] = showNow().patchLocations.map(({ id }) => id);
  const [a = '', b = '', c = '', own = ''] = showNow().fixtures.map(({ id }) => id);
  // Gives x, y and z in metres to the millimetre, then the turn in whole degrees and the chord.
  // One comparison thus covers all that hanging a lamp elsewhere can change.
  const placeOf = (id: string) => {
    const placement = activePlacements(showNow())[id] as VisualiserLayoutPosition;
    const { x, y, z } = fixturePosition3D(placement);
    const turn = Math.round(placement.rotation);
    return [
      ...[x, y, z].map((metres) => Math.round(metres * 1000) / 1000),
      turn,
      byId(showNow().fixtures).get(id)?.trussChord,
    ];
  };
  const sheetOf = (id: string) =>
    buildPositionSheet(showNow(), byId(showNow().patchLocations).get(id) as PatchLocation).svg;
  expect(placeOf(a)).toEqual([-1, 5.25, 0.15, 0, 'front']);

  // 10 cm under both, and beside the lamp that hangs there already.
  updateFixtureTransforms(app, [{ id: a, locationId: tube }]);
  expect(app.status.store.getState().text).toBe('Fixture 1 hangs on Tube now');
  // The lamp hung 0.1 m under the box at 5.35 and now hangs as far under the tube at 6. It would
  // keep its x of -1, but the other lamp is there, so it moves half a metre aside.
  expect(placeOf(a)).toEqual([-0.5, 5.9, -3, 0, 'middle']);
  // The tube is 12 m long and starts at -6 m, so x -0.5 is 5.50 m along it.
  expect(sheetOf(tube)).toContain('at 5.50 m');
  expect(sheetOf(tube)).not.toMatch(/chord|below truss|Still to be placed/);
  // Lamps b and c are still on the box, 0.15 m upstage of its middle, so its sheet has chords to
  // show.
  expect(sheetOf(box)).toContain('Rear chord');
  // A tube has no sides.
  app.clock.advance(5000);
  // The same request goes to a lamp on the tube and one on the box. The first stays in the middle,
  // and the second goes from z -0.15 to 0.15.
  updateFixtures(app, [own, b], { trussChord: 'front' });
  expect([placeOf(own), placeOf(b)]).toEqual([
    [-1, 5.9, -3, 0, 'middle'],
    [2, 5.25, 0.15, 0, 'front'],
  ]);

  app.clock.advance(5000);
  updateFixtures(app, [b, c], { locationId: other });
  expect(app.status.store.getState().text).toBe('2 fixtures hang on Askew now');
  // Both lamps keep their x, and the depth follows the pipe: 6 m and 0.364 m more for each metre
  // of x, so 6.728 at 2 and 7.456 at 4. They turn with the pipe by 20 degrees and hang 0.1 m under
  // 7.2.
  const turned = [
    [2, 7.1, -6.728, -20, 'middle'],
    [4, 7.1, -7.456, -20, 'middle'],
  ];
  expect([placeOf(b), placeOf(c)]).toEqual(turned);
  undoShow(app);
  // The undo takes back the move to Askew and no more: the lamp is on the front chord, where the
  // step before had put it.
  expect(placeOf(b)).toEqual([2, 5.25, 0.15, 0, 'front']);
  // Somebody takes it there first, as far as the plan goes.
  updateFixtureTransforms(app, [{ id: b, worldPosition: { x: 2, z: -6.728 } }]);
  // In plan view the lamp is already under the pipe, but its height, turn and chord are still
  // those of the box. Hanging it must give the same result as the direct way.
  updateFixtureTransforms(app, [{ id: b, locationId: other }]);
  expect(placeOf(b)).toEqual(turned[0]);
});

it('keeps the groups of trusses true, however lamps get there, and those of the crew as they are', async () => {
  const app = createTestApp();
  const bring = async (positions: string) => {
    // Each letter is the position of one lamp, and its index gives uuid, number and address: "aab"
    // has lamps 1 and 2 on FOH and 3 on Back.
    const lamps = [...positions].map(
      (position, index) =>
        `<Fixture uuid="${index}" name="Key"><FixtureID>${index + 1}</FixtureID><Address>${index + 1}</Address><Position>${position}</Position></Fixture>`,
    );
    const aux = `<Position uuid="a" name="FOH"/><Position uuid="b" name="Back"/>`;
    const plan = testMvr({ aux, layers: testLayer(lamps.join('')) });
    await importMvrIntoShow(app, new File([plan as BlobPart], 'plan.mvr'));
    app.clock.advance(5000);
  };
  const showNow = () => app.show.getState().show;
  const numberOf = (id: string) => byId(showNow().fixtures).get(id)?.fixtureNumber;
  // Shows the groups by name with the numbers of their lamps. All, Odd and Even are left out, as
  // they do not depend on where a lamp hangs.
  const groups = () =>
    Object.fromEntries(
      showNow().groups.flatMap(({ name, fixtureIds }) =>
        /^(All|Odd|Even) /.test(name) ? [] : [[name, fixtureIds.map(numberOf).join()]],
      ),
    );
  await bring('aaabbb');
  const imported = { FOH: '1,2,3', 'FOH Key': '1,2,3', Back: '4,5,6', 'Back Key': '4,5,6' };
  expect(groups()).toEqual(imported);
  const ids = showNow().fixtures.map(({ id }) => id);
  const [foh = '', back = ''] = showNow().patchLocations.map(({ id }) => id);

  updateFixtures(app, ids.slice(3, 5), { locationId: foh });
  // The lamps leave the groups of their old truss in the same step as they join those of the new
  // one, and a single undo has to restore both sides.
  expect(groups()).toEqual({ FOH: '1,2,3,4,5', 'FOH Key': '1,2,3,4,5', Back: '6', 'Back Key': '6' });
  undoShow(app);
  expect(groups()).toEqual(imported);

  // A group that is empty for a while is still that of its truss.
  updateFixtureTransforms(
    app,
    ids.slice(0, 3).map((id) => ({ id, locationId: back })),
  );
  // The emptied groups stay in the show. If they were deleted, the lamps arriving below would find
  // no group to join.
  expect(groups()).toEqual({ FOH: '', 'FOH Key': '', Back: '1,2,3,4,5,6', 'Back Key': '1,2,3,4,5,6' });
  app.clock.advance(5000);
  patchForm(app).setState({ locationId: foh, startNumber: 9, createDefaults: false });
  addFixtures(app);
  // Lamp 9, patched by hand, joins the group of its truss but not the one for the Key lamps there.
  expect(groups()).toMatchObject({ FOH: '9', 'FOH Key': '' });

  await bring('aabbbb');
  // The plan brings lamps 1 and 2 back to FOH and leaves 3 on Back. Lamp 9 is not in the plan and
  // keeps its place in the group.
  expect(groups()).toEqual({ FOH: '1,2,9', 'FOH Key': '1,2', Back: '3,4,5,6', 'Back Key': '3,4,5,6' });

  // Somebody wants to have one less in one of them, and another order in the other.
  editShow(app, (show) => {
    for (const group of show.groups) {
      if (group.name === 'FOH') group.fixtureIds.pop();
      if (group.name === 'Back') group.fixtureIds.reverse();
    }
  });
  updateFixtures(app, ids.slice(0, 1), { locationId: back });
  // The crew has removed a lamp from FOH, so that group is its own now and still lists lamp 1,
  // which has left. Back has only been put in another order: it is kept up to date, with the new
  // lamp at the end. The untouched Key groups stay sorted by number.
  expect(groups()).toEqual({ FOH: '1,2', 'FOH Key': '2', Back: '6,5,4,3,1', 'Back Key': '1,3,4,5,6' });
});
