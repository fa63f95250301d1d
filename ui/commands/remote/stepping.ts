import { asText } from '../../../domain/core/read';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { stepHighlight } from '../programmer/highlight';
import { locateFixtures, moveLocate } from '../programmer/locate';
import { selectFixtures } from '../programmer/selection';

/** The selection through which a phone steps, since each step leaves only one fixture selected. */
const stepping = perApp((): { group?: { fixtureIds: string[]; activeFixtureId: string } } => ({}));

/** Those that the key of the phone has named: others may have chosen theirs by now. */
export function locateFromPhone(app: App, fixtureIds: unknown): void {
  const selected = selectedFixturesInOrder(app.show.getState().show).map(({ id }) => id);
  locateFixtures(app, Array.isArray(fixtureIds) ? fixtureIds.map(asText) : selected);
}

/**
 * On a ladder the lamp at hand is to shine, and not the one before. Others stay lit, and so does what somebody else has
 * located.
 */
function takeLocateAlong(app: App, phone: string, left: readonly string[], chosen: string): void {
  const { litBy } = app.programmer.getState().phoneLight;
  moveLocate(
    app,
    left.filter((id) => id !== chosen && litBy[id] === phone),
  );
}

export function clearRemoteSelection(app: App): void {
  stepping(app).group = undefined;
  selectFixtures(app, []);
  app.status.say('Mavrin cleared fixture selection');
}

/** Selects the next (1) or previous (-1) fixture alone: of the selection as it was, else of the whole show. */
export function stepMavrinFixture(app: App, direction: 1 | -1, phone: string): void {
  const { show } = app.show.getState();
  const selected = selectedFixturesInOrder(show).map(({ id }) => id);
  const [single] = selected.length === 1 ? selected : [];
  const list = listToWalk(app, selected, single);
  const candidates = list ?? show.fixtures.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber).map(({ id }) => id);
  const place = candidates.indexOf((list ? single : selected.at(-1)) ?? '');
  const from = place < 0 && direction < 0 ? 0 : place;
  const chosen = candidates[(from + direction + candidates.length) % candidates.length];
  if (chosen === undefined) return;
  stepping(app).group = list && { fixtureIds: list, activeFixtureId: chosen };
  selectFixtures(app, [chosen]);
  takeLocateAlong(app, phone, selected, chosen);
  app.status.say(`Mavrin selected fixture ${byId(show.fixtures).get(chosen)?.fixtureNumber}`);
}

/** Highlight goes through several selected fixtures. From a single one it takes the selection along to the next. */
export function stepMavrinHighlight(app: App, direction: 1 | -1, phone: string): void {
  const isOn = app.programmer.getState().highlightedFixtureId !== null;
  const isSingle = selectedFixturesInOrder(app.show.getState().show).length === 1;
  if (isOn && isSingle) stepMavrinFixture(app, direction, phone);
  else stepHighlight(app, direction);
}

function listToWalk(app: App, selected: string[], single: string | undefined): string[] | undefined {
  if (selected.length > 1) return selected;
  const { group } = stepping(app);
  if (!group || single !== group.activeFixtureId) return undefined;
  const fixtures = byId(app.show.getState().show.fixtures);
  const left = group.fixtureIds.filter((id) => fixtures.has(id));
  return left.length > 1 ? left : undefined;
}
