import { clampInteger, toNumber } from '../../../domain/core/numbers';
import { trimmedText } from '../../../domain/core/text';
import { isPresent } from '../../../domain/macros/actions/checks';
import type { programmerActions } from '../../../domain/macros/actions/programmer';
import { buildGroupFromInput } from '../../../domain/palettes/group-names';
import { matchPersonality } from '../../../domain/patch/match-personality';
import type { PatchRequest } from '../../../domain/patch/patch-fixtures';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Palette } from '../../../domain/records/palettes';
import { describeMadeRoom } from '../../../domain/rig-drawings/made-room';
import { updateShow } from '../../app/show-changes';
import { patchLibraryPersonality } from '../patch/library-personality';
import { clearProgrammer } from '../programmer/clear';
import { locateFixtures } from '../programmer/locate';
import { recallPalette } from '../programmer/palettes/recall';
import { selectFixtures, selectGroup, selectOnlyGroup } from '../programmer/selection';
import { type ActionHandlers, findItem } from './handler';
import { namedFixtures, setValues } from './programmer-values';

function without(ids: readonly string[], others: readonly string[]): string[] {
  const gone = new Set(others);
  return ids.filter((id) => !gone.has(id));
}

export const programmerHandlers: ActionHandlers<keyof typeof programmerActions> = {
  'fixture.select'(app, { fixtureIds, fixtureNumbers, mode }) {
    const { show } = app.show.getState();
    const named = namedFixtures(show, fixtureIds, fixtureNumbers).map(({ id }) => id);
    const selected = selectedFixturesInOrder(show).map(({ id }) => id);
    const others = without(selected, named);
    if (mode === 'remove') selectFixtures(app, others);
    else if (mode === 'toggle') selectFixtures(app, [...others, ...without(named, selected)]);
    else selectFixtures(app, named, mode === 'add');
    return { fixtureIds: named };
  },

  'fixture.patch'(app, input) {
    // Patching reads each of these fields as if a stranger had written it.
    const request = { ...input } as PatchRequest;
    const personality = matchPersonality(app.show.getState().fixtureLibrary, request);
    if (!personality) {
      const { model, fixtureModel, personality: named, personalityId } = input;
      const wanted = [model, fixtureModel, named, personalityId].map(trimmedText).find(Boolean);
      if (!wanted) throw new Error('Choose a fixture-library personality to patch');
      throw new Error(`No fixture-library personality matches "${wanted}"`);
    }
    const { show } = app.show.getState();
    const label = `Patch ${clampInteger(input.count, 1)} ${personality.model} fixture(s)`;
    const patched = patchLibraryPersonality(app, personality, request, label);
    const { fixtures, location, createdLocation, patchedUniverses } = patched;
    const universes = `universe${patchedUniverses.length > 1 ? 's' : ''} ${patchedUniverses.join(', ')}`;
    const place = location ? ` at ${location.name}` : '';
    const done = `Patched ${fixtures.length} ${personality.model} fixture(s) in ${universes}${place}`;
    app.status.say([describeMadeRoom(show, app.show.getState().show), done].filter(Boolean).join('. '));
    return {
      personalityId: personality.id,
      fixtureIds: fixtures.map(({ id }) => id),
      fixtureNumbers: fixtures.map(({ fixtureNumber }) => fixtureNumber),
      locationId: location?.id,
      createdLocation,
      universes: patchedUniverses,
    };
  },

  'group.select'(app, { groupId, id, number, mode }) {
    const { groups } = app.show.getState().show;
    const group = findItem('Group', groups, [groupId, id], (entry) => entry.number === toNumber(number));
    if (mode === 'add' || mode === 'remove') selectGroup(app, group, mode === 'remove');
    else selectOnlyGroup(app, group);
    return { groupId: group.id };
  },

  'group.create'(app, input) {
    const { fixtures, groups } = app.show.getState().show;
    const group = buildGroupFromInput(input, fixtures, groups);
    const { id, number, name, fixtureIds } = group;
    updateShow(app, (show) => show.groups.push(group), `Create group ${number} ${name}`);
    return { groupId: id, number, name, fixtureIds };
  },

  'programmer.values.set': setValues,

  'programmer.clear'(app, { scope }) {
    clearProgrammer(app, scope === 'selected' ? 'selected' : 'all');
    return undefined;
  },

  'fixture.locate'(app) {
    locateFixtures(app);
    return undefined;
  },

  'palette.recall'(app, { paletteId, id, number, type }) {
    const { palettes } = app.show.getState().show;
    const isMeant = (entry: Palette) => entry.number === toNumber(number) && (!isPresent(type) || entry.type === type);
    const palette = findItem('Palette', palettes, [paletteId, id], isMeant);
    recallPalette(app, palette);
    return { paletteId: palette.id };
  },
};
