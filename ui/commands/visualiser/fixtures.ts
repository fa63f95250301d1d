/*
 * Changes how fixtures stand, hang and look in the visualiser, starting from the scene panel or
 * from a location. The commands read the current show, work out placements from it, and apply them
 * to a draft in a single show update that can be undone. The geometry comes from the domain
 * functions; the order in which their results are applied is decided here. Afterwards the status
 * line tells what was done.
 */
import { counted } from '../../../domain/core/text';
import { followLocations } from '../../../domain/palettes/location-groups';
import type { FixtureVisualiserSettings } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { fixturesElsewhere } from '../../../domain/rig-drawings/hung-lamps';
import { describeMadeRoom } from '../../../domain/rig-drawings/made-room';
import { byId } from '../../../domain/show/show-index';
import { distributedPlacements } from '../../../domain/stage/distributing';
import {
  classificationLabel,
  classifyFixture,
  type FixtureTransformChange,
  transformMove,
} from '../../../domain/stage/fixture-transform';
import { leaveGaps } from '../../../domain/stage/gaps';
import { mirrorActiveLayout } from '../../../domain/stage/location-objects';
import { describeOnOtherTruss, hangOnOtherTruss, placesOnOtherTruss } from '../../../domain/stage/other-truss';
import type { DistributionMode } from '../../../domain/stage/positioning';
import { shownLayout } from '../../../domain/stage/shown-layout';
import { normaliseHangingPosition } from '../../../domain/stage/trusses';
import { normaliseFixtureVisualiserSettings } from '../../../domain/visualiser/visualiser-settings';
import type { App } from '../../app/app';
import { produce } from '../../app/produce';
import { updateShow } from '../../app/show-changes';
import { placing, rehanging } from './move';

/**
 * What the fields of the scene panel say, for one fixture or for several. Edits that follow each other at once, as when a
 * row of fixtures is aligned, are one undo step.
 */
export function updateFixtureTransforms(
  app: App,
  changes: readonly ({ id: string } & FixtureTransformChange)[],
  layoutId?: string,
): void {
  const { show } = app.show.getState();
  const layout = shownLayout(show, layoutId);
  const fixtures = byId(show.fixtures);
  // Changes for fixtures that are not in the show are dropped; if none remain, nothing is recorded
  // or said.
  const known = changes.filter(({ id }) => fixtures.has(id));
  const [first] = known;
  if (!layout || !first) return;
  const moves = known.flatMap(({ id, ...change }) => {
    const fixture = fixtures.get(id);
    const move = fixture && transformMove(show, layout, fixture, change);
    return move ? [{ id, ...move }] : [];
  });
  const place = placing(show, moves, layoutId);
  // The first change speaks for all: its location, chord and label are used for the whole group,
  // so callers should pass changes of the same kind together.
  const { locationId, trussChord } = first;
  const rehung = locationId === undefined ? [] : known.flatMap(({ id }) => fixtures.get(id) ?? []);
  const places = placesOnOtherTruss(show, rehung, locationId);
  const label = classificationLabel(first);
  const change = (draft: Show) => {
    if (label) {
      // The draft's fixtures are reached by their index in the old show, and only for the ids that
      // changed, so the others are not touched.
      const own = new Map(known.map(({ id, ...fields }) => [id, fields]));
      for (const [index, { id }] of show.fixtures.entries()) {
        const [fixture, fields] = [own.has(id) ? draft.fixtures[index] : undefined, own.get(id)];
        if (fixture && fields) classifyFixture(fixture, show, fields);
      }
      leaveGaps(draft, show.fixtures);
    }
    // Hanging on the other truss comes before the placing, so a position given explicitly is
    // written last and wins.
    hangOnOtherTruss(draft, places);
    place?.(draft);
  };
  const isRehung = locationId !== undefined || trussChord !== undefined;
  const ids = new Set(known.map(({ id }) => id));
  const chord = trussChord === undefined ? undefined : normaliseHangingPosition(trussChord);
  // The chord depends on where the fixtures end up, so the change is first tried on a copy and the
  // rehanging is worked out from that. The change therefore runs twice and must rely on nothing
  // but its draft and the values fixed above.
  const rehang = isRehung ? rehanging(produce(show, change), ids, chord) : undefined;
  const changeAll = (draft: Show) => {
    change(draft);
    rehang?.(draft);
    // Comes last, when classification, place and chord are settled, and gets the old fixtures to
    // compare with.
    followLocations(draft, show.fixtures);
  };
  updateShow(app, changeAll, label ?? 'Move fixtures in visualiser');
  const number = fixtures.get(first.id)?.fixtureNumber;
  const updated = known.length === 1 ? `fixture ${number} transform` : `${known.length} fixture transforms`;
  const done = describeOnOtherTruss(show, places, locationId) ?? `Updated ${updated}`;
  // Compares the old show with the one now in the store, so it has to come after the update.
  const madeRoom = describeMadeRoom(show, app.show.getState().show);
  app.status.say([madeRoom, done].filter(Boolean).join('. '));
}

/** Hangs the fixtures of a location evenly along it. */
export function distributeLocationFixtures(
  app: App,
  locationId: string,
  mode: DistributionMode,
  layoutId?: string,
): void {
  const { show } = app.show.getState();
  const fixtures = show.fixtures.filter((fixture) => fixture.locationId === locationId);
  const location = byId(show.patchLocations).get(locationId);
  const layout = shownLayout(show, layoutId);
  const suffix = mode === 'by-type' ? ' by type' : '';
  if (fixtures.length > 0 && location && layout) {
    // The layout being changed is passed as the active one, so that the lamps elsewhere are judged
    // by its placements even when the show has another one active.
    const elsewhere = fixturesElsewhere({ ...show, activeVisualiserLayoutId: layout.id }, location, fixtures);
    const placements = distributedPlacements(show, layout, location, mode, elsewhere);
    const distribute = (draft: Show) => {
      const changed = draft.visualiserLayouts.find(({ id }) => id === layout.id);
      // Fixtures without a new placement keep the one they have.
      if (changed) for (const [id, placement] of placements) changed.fixtures[id] = placement;
      // Mirrors the active layout once the placements are written; earlier it would mirror the old
      // ones.
      mirrorActiveLayout(draft);
    };
    updateShow(app, distribute, `Distribute location lights${suffix}`);
  }
  app.status.say(`Distributed ${counted(fixtures.length, 'light')}${suffix}`);
}

/** How the visualisers and drawings show a fixture. Its output stays as it is. */
export function setFixtureLook(app: App, fixtureId: string, settings: FixtureVisualiserSettings | undefined): void {
  const fixture = byId(app.show.getState().show.fixtures).get(fixtureId);
  // An unknown fixture leaves the show, the history and the status line alone.
  if (!fixture) return;
  const { fixtureNumber, name } = fixture;
  // Only the visualiser settings are replaced, as a whole and not merged with the earlier ones,
  // after being normalised.
  const change = ({ fixtures }: Show) => {
    const changed = fixtures.find(({ id }) => id === fixtureId);
    if (changed) changed.visualiserSettings = normaliseFixtureVisualiserSettings(settings);
  };
  updateShow(app, change, `Change beam and gel of ${name}`);
  app.status.say(`Updated visualiser settings for fixture ${fixtureNumber}`);
}
