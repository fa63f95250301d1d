import { arraysEqual } from '../../../domain/core/identity';
import { counted, messageOf, normaliseIdentityText } from '../../../domain/core/text';
import { mergeFixtureLibraries } from '../../../domain/fixtures/library-merge';
import { createPersonalitiesFromGdtf } from '../../../domain/gdtf/fixture-types';
import { takePlannedTypes } from '../../../domain/mvr/planned-types';
import {
  collectUsedPersonalityIds,
  listMissingPersonalities,
  relinkFixturePersonalities,
  resolveShowPersonalities,
} from '../../../domain/patch/used-types';
import type { Personality, PersonalityReference } from '../../../domain/records/fixture-types';
import type { ParsedGdtfFixture } from '../../../domain/records/gdtf';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { unmarkLibraryPersonalitiesDeleted } from '../../app/storage/fixture-library-cache';
import { createStore } from '../../app/store';
import type { ShowState } from '../../app/stores/show';
import { isPrimary } from '../../app/window-context';
import { numbersOf } from '../scene/lamp-notes';
import { readShareRevision } from './share-file';

// A show file names its fixture types only. On another computer some of them may be in no library: they are fetched from
// the online library when the operator asks for it, in the revisions that the show was made with.

/** The types that the open show lacks. Another show begins with a new one of these. */
export interface MissingTypes {
  types: PersonalityReference[];
  /** Why a type could not be fetched, by its id. */
  problems: ReadonlyMap<string, string>;
  /** The operator has asked for them. */
  isRequested: boolean;
  isFetching: boolean;
  isDismissed: boolean;
}

const nothing: MissingTypes = {
  types: [],
  problems: new Map(),
  isRequested: false,
  isFetching: false,
  isDismissed: false,
};

export const missingTypes = perApp(() => createStore(() => nothing));

interface Search {
  showId: string;
  /** None is asked for twice, until the operator or a login begins anew. */
  tried: Set<string>;
  /** The files by their revisions: several modes may be missing. */
  files: Map<number, ParsedGdtfFixture>;
}

const searches = perApp((): { current: Search } => ({ current: { showId: '', tried: new Set(), files: new Map() } }));

/** The show with what the library has for it. */
const restoreTypes = (show: Show, library: readonly Personality[]): Show =>
  takePlannedTypes(relinkFixturePersonalities(resolveShowPersonalities(show, library), library), library);

/** Gives the show what the library has, and finds out what it still lacks. */
export function followMissingTypes(app: App): () => void {
  let known: readonly unknown[] = [];
  const look = () => {
    const { show, fixtureLibrary } = app.show.getState();
    if (!isPrimary(app) || !app.window.getState().fixtureLibraryLoaded) return;
    const { personalities, personalityReferences, mvrScene } = show;
    // Every press on a fixture brings other fixtures, which are of the same types.
    const used = [...collectUsedPersonalityIds(show)];
    const inputs = [show.id, personalities, personalityReferences, mvrScene, fixtureLibrary, ...used];
    if (arraysEqual(inputs, known)) return;
    known = inputs;
    if (searches(app).current.showId !== show.id) {
      searches(app).current = { showId: show.id, tried: new Set(), files: new Map() };
      missingTypes(app).setState(nothing);
    }
    const present = byId(personalities);
    const isComplete = used.every((id) => present.has(id));
    const resolved = isComplete ? show : restoreTypes(show, fixtureLibrary);
    const types = isComplete ? [] : listMissingPersonalities(resolved, fixtureLibrary);
    if (types.length > 0 || missingTypes(app).getState().types.length > 0) missingTypes(app).setState({ types });
    if (resolved !== show) app.show.setState({ show: resolved, lastChange: 'cleanup' });
  };
  const stops = [
    app.show.subscribe(look),
    app.window.subscribe(look),
    app.bridge?.onGdtfShareConnected(() => retryMissingTypes(app)),
  ];
  look();
  return () => {
    for (const stop of stops) stop?.();
  };
}

/**
 * What new types in the library mean for the lamps that lacked theirs: some have it now, and for others somebody has to say
 * whether it is one of these.
 */
export function noteWaitingLamps(former: Pick<ShowState, 'show' | 'fixtureLibrary'>, library: Personality[]): string[] {
  const waiting = (show: Show, types: readonly Personality[]) => {
    const missing = new Set(listMissingPersonalities(show, types).map(({ id }) => id));
    return show.fixtures.filter(({ personalityId }) => missing.has(personalityId));
  };
  const before = waiting(former.show, former.fixtureLibrary);
  if (before.length === 0) return [];
  const still = waiting(restoreTypes(former.show, library), library);
  const restored = before.length - still.length;
  const models = [...new Set(still.map(({ model }) => model))].join(', ');
  return [
    ...(still.length > 0
      ? [
          `Still without a type: ${numbersOf(still, 4)} (${models}). If this is it, select them and press Exchange Selected`,
        ]
      : []),
    ...(restored > 0 ? [`${counted(restored, 'fixture')} had waited for this type and took it`] : []),
  ];
}

/** For this show only. */
export const dismissMissingTypes = (app: App) => missingTypes(app).setState({ isDismissed: true });

export function fetchMissingTypes(app: App): Promise<void> {
  missingTypes(app).setState({ isRequested: true });
  return retryMissingTypes(app);
}

/** Somebody has logged in: what could not be fetched before may be there now. */
export async function retryMissingTypes(app: App): Promise<void> {
  const search = searches(app).current;
  search.tried.clear();
  missingTypes(app).setState({ problems: new Map() });
  const { isRequested, isFetching } = missingTypes(app).getState();
  if (!isRequested || isFetching) return;
  missingTypes(app).setState({ isFetching: true });
  for (let next = nextType(app); next; next = nextType(app)) {
    search.tried.add(next.id);
    await fetchType(app, search, next);
    if (searches(app).current !== search) return;
  }
  missingTypes(app).setState({ isFetching: false });
}

function nextType(app: App): PersonalityReference | undefined {
  const { tried } = searches(app).current;
  const untried = missingTypes(app)
    .getState()
    .types.filter(({ id }) => !tried.has(id));
  return untried.find(({ sourceRevisionId }) => sourceRevisionId) ?? untried[0];
}

async function fetchType(app: App, search: Search, reference: PersonalityReference): Promise<void> {
  const { id, manufacturer, model, mode, sourceRevisionId } = reference;
  if (!sourceRevisionId || !app.bridge?.downloadGdtfShareRevision) {
    app.status.say(
      `Fixture personality ${manufacturer} ${model} (${mode}) is not in the local Fixture Library. Open a packaged show or import its GDTF file.`,
    );
    return;
  }
  try {
    const type = await makeType(app, search, reference);
    if (searches(app).current !== search) return;
    unmarkLibraryPersonalitiesDeleted(app.storage, [type]);
    app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: mergeFixtureLibraries(fixtureLibrary, [type]) }));
    app.status.say(`Restored ${manufacturer} ${model} (${mode}) from GDTF Share`);
  } catch (error) {
    if (searches(app).current !== search) return;
    const message = messageOf(error);
    missingTypes(app).setState(({ problems }) => ({ problems: new Map([...problems, [id, message]]) }));
    app.status.say(`Could not restore ${manufacturer} ${model}: ${message}`);
  }
}

/** The type as the show knows it. */
async function makeType(app: App, { files }: Search, reference: PersonalityReference): Promise<Personality> {
  const { id, manufacturer, model, mode, sourceRevisionId, sourceUuid, sourceFile } = reference;
  const rid = Number(sourceRevisionId);
  if (!Number.isSafeInteger(rid) || rid <= 0) throw new Error(`Invalid GDTF Share revision ${sourceRevisionId}`);
  const wanted = { rid, fixture: model, manufacturer, uuid: sourceUuid, fileName: sourceFile };
  const file =
    files.get(rid) ?? (await readShareRevision(app, wanted, `Could not download GDTF Share revision ${rid}`));
  files.set(rid, file);
  const found =
    file.modes.find((candidate) => candidate.id === mode) ??
    file.modes.find(({ name }) => normaliseIdentityText(name) === normaliseIdentityText(mode));
  if (!found) throw new Error(`GDTF Share revision ${rid} no longer contains mode ${mode}`);
  const [type] = createPersonalitiesFromGdtf(file, [found.name], app.clock.date());
  if (!type) throw new Error(`Could not import ${manufacturer} ${model} mode ${mode}`);
  return {
    ...type,
    id,
    sourceRevisionId,
    ...(sourceUuid && { sourceUuid }),
    ...(sourceFile && { sourceFile }),
  };
}
