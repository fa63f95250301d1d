import { counted, messageOf } from '../../../domain/core/text';
import {
  findShareRevisionForFixture,
  type GdtfLibraryFixture,
  groupGdtfLibraryFixtures,
  matchRevisionModes,
} from '../../../domain/fixtures/revisions';
import { convertGdtfModes } from '../../../domain/gdtf/fixture-types';
import { whyNoRoomForSaved } from '../../../domain/patch/room-for-types';
import type { Personality } from '../../../domain/records/fixture-types';
import { byId } from '../../../domain/show/show-index';
import type { GdtfShareRevision } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import { canBeSaved, savePersonalities } from './save';
import { openShareBrowser } from './share-browser';
import { readShareRevision } from './share-file';

/** How far the update of the library's fixtures has come. */
interface ShareUpdate {
  busy: boolean;
  completed: number;
  total: number;
  /** What the last one could not do. */
  problem: string;
}

export const shareUpdate = perApp(() =>
  createStore<ShareUpdate>(() => ({ busy: false, completed: 0, total: 0, problem: '' })),
);

/** Fetches the newest revision of every fixture that came from the online library. Patched lamps go on with it. */
export async function updateGdtfShareFixtures(app: App): Promise<void> {
  const store = shareUpdate(app);
  if (store.getState().busy) return;
  const fixtures = groupGdtfLibraryFixtures(app.show.getState().fixtureLibrary);
  if (fixtures.length === 0) {
    app.status.say('No GDTF Share fixtures are available to update');
    return;
  }
  if (!app.bridge?.listGdtfShareFixtures) {
    store.setState({ problem: 'GDTF Share updates are only available in the desktop application.' });
    return;
  }
  store.setState({ busy: true, completed: 0, total: fixtures.length, problem: '' });
  app.status.say(`Checking ${counted(fixtures.length, 'GDTF Share fixture type')} for updates…`);
  try {
    const answer = await app.bridge.listGdtfShareFixtures();
    if (answer.ok && answer.list) {
      await updateFixtures(app, fixtures, answer.list);
    } else {
      openShareBrowser(app, answer.error || 'Could not load the GDTF Share fixture list. Sign in and try again.');
    }
  } catch (error) {
    store.setState({ problem: messageOf(error) });
  }
  store.setState({ busy: false });
}

async function updateFixtures(
  app: App,
  fixtures: readonly GdtfLibraryFixture[],
  revisions: readonly GdtfShareRevision[],
): Promise<void> {
  const newer = new Map<string, Personality>();
  const issues: string[] = [];
  let updated = 0;
  for (const fixture of fixtures) {
    const name = `${fixture.manufacturer} ${fixture.model}`;
    try {
      const matched = await readNewestModes(app, fixture, revisions);
      for (const type of matched) newer.set(type.id, type);
      updated += 1;
      const left = fixture.personalities.length - matched.length;
      if (left > 0) issues.push(`${name}: ${left} mode(s) could not be matched`);
    } catch (error) {
      issues.push(`${name}: ${messageOf(error)}`);
    }
    shareUpdate(app).setState(({ completed }) => ({ completed: completed + 1 }));
  }

  // What was deleted meanwhile stays so.
  const library = byId(app.show.getState().fixtureLibrary);
  const types = [...newer.values()].filter(({ id }) => library.has(id));
  const isSaved = types.length === 0 || savePersonalities(app, types);
  const count = counted(isSaved ? types.length : 0, 'personality', 'personalities');
  const what = counted(isSaved ? updated : 0, 'GDTF fixture type');
  const rest = issues.length > 0 ? `; ${counted(issues.length, 'issue')}` : '';
  app.status.say(`Updated ${count} across ${what}${rest}`);
  shareUpdate(app).setState({
    problem: isSaved ? tellIssues(issues) : 'The updated fixture types could not be saved.',
  });
}

/** Under the ids of the modes that they replace. */
async function readNewestModes(
  app: App,
  fixture: GdtfLibraryFixture,
  revisions: readonly GdtfShareRevision[],
): Promise<Personality[]> {
  const revision = findShareRevisionForFixture(fixture, revisions);
  if (!revision) throw new Error('no matching revision was found');
  const file = await readShareRevision(app, revision, 'download failed');
  const names = file.modes.map(({ name }) => name);
  const modes = await app.clock.inSlices(convertGdtfModes(file, names, app.clock.date()));
  const matched = matchRevisionModes(fixture.personalities, modes).filter(canBeSaved);
  if (matched.length === 0) throw new Error('none of its DMX modes matched the library personalities');
  const obstacle = whyNoRoomForSaved(app.show.getState().show, matched, 'the new mode');
  if (obstacle) throw new Error(obstacle.replace(/\.$/, ''));
  return matched;
}

const toldIssues = 3;

function tellIssues(issues: readonly string[]): string {
  if (issues.length === 0) return '';
  const more = issues.length - toldIssues;
  const told = issues.slice(0, toldIssues).join('; ');
  return `Some GDTF fixtures could not be fully updated. ${told}${more > 0 ? `; and ${more} more` : ''}.`;
}
