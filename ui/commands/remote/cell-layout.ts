/*
 * Carries out the remote commands that place, arrange and reset the cells of a fixture type. edit
 * leads from the fixture id to the type in the library, hands a laid-out form of it to the
 * command's own function and saves what comes back. When that function returns undefined the
 * command is refused and nothing is saved. The fields arrive unchecked, so each function tests
 * those it uses.
 */
import { ownValue } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import type { Fields } from '../../../domain/core/read';
import { normaliseIdentityText } from '../../../domain/core/text';
import {
  arrangeCellLayout,
  buildCellLayout,
  type CellArrangement,
  setCustomCellPositions,
} from '../../../domain/gdtf/cell-layout';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { savePersonalities } from '../fixture-types/save';
import { type CommandHandler, withText } from './handler';

/** Over all cells of a type, or over those that are selected. */
const arrangements: Readonly<Record<CellArrangement, 'all' | 'selected'>> = {
  left: 'selected',
  right: 'selected',
  top: 'selected',
  bottom: 'selected',
  horizontal: 'selected',
  vertical: 'selected',
  rotate: 'all',
  'mirror-x': 'all',
  'mirror-y': 'all',
};

/** Farther away there is no cell. */
const FARTHEST = 10_000;

/** Changes the type of the fixture in the library, and with it all fixtures of that type. */
const edit = (change: (type: Personality, fixture: Fixture, fields: Fields) => Personality | undefined) =>
  withText('fixtureId', (app, fixtureId, fields) => {
    const fixture = byId(app.show.getState().show.fixtures).get(fixtureId);
    const type = fixture && libraryType(app, fixture);
    // Laying out first gives cells a place even where the type has none stored. Moving cell b of
    // such a type to 7 therefore also stores cell a at 0.
    const changed = type && change(buildCellLayout(type), fixture, fields);
    if (changed) savePersonalities(app, [changed]);
  });

/** An id can lead to a type that is now something else: the names decide. */
function libraryType(app: App, fixture: Fixture): Personality | undefined {
  const { fixtureLibrary } = app.show.getState();
  const names = ({ manufacturer, model, mode }: Pick<Personality, 'manufacturer' | 'model' | 'mode'>) =>
    [manufacturer, model, mode].map(normaliseIdentityText);
  const wanted = names(fixture);
  // Empty names match nothing, not even each other; otherwise types without names would all look
  // alike.
  const isAlike = (type: Personality) => names(type).every((name, place) => name !== '' && name === wanted[place]);
  const named = byId(fixtureLibrary).get(fixture.personalityId);
  // The type with the right id wins if its names agree, then the first with the same names. If
  // neither exists, the id counts after all.
  return named && isAlike(named) ? named : (fixtureLibrary.find(isAlike) ?? named);
}

export const cellLayoutCommands: Record<`cellLayout.${'position' | 'reset' | 'transform'}`, CommandHandler> = {
  'cellLayout.position': edit((type, _, { segmentId, axis, value }) => {
    const cell = type.segments?.find(({ id }) => id === segmentId);
    if (!cell?.cellLayout || !isFiniteNumber(value) || Math.abs(value) > FARTHEST) return undefined;
    if (axis !== 'layoutX' && axis !== 'layoutY') return undefined;
    const { layoutX, layoutY } = cell.cellLayout;
    // The chosen axis comes last and replaces one of the two old coordinates, so the other one
    // stays.
    return setCustomCellPositions(type, { [cell.id]: { layoutX, layoutY, [axis]: value } });
  }),
  'cellLayout.reset': edit((type) => buildCellLayout(type, true)),
  'cellLayout.transform': edit((type, { selectedSegmentIds = [] }, { value }) => {
    // ownValue finds own keys only, so a name like "__proto__" is refused. Past this check the
    // value is surely one of the arrangements, which the cast below relies on.
    const over = ownValue(arrangements, String(value));
    if (!over) return undefined;
    const cells = over === 'all' ? (type.segments ?? []).map(({ id }) => id) : selectedSegmentIds;
    return arrangeCellLayout(type, cells, value as CellArrangement);
  }),
};
