import { isSameData } from '../../../domain/core/identity';
import { counted } from '../../../domain/core/text';
import { type FixtureDetails, withFixtureDetails } from '../../../domain/fixtures/fixture-details';
import { personalityIdentityKey } from '../../../domain/fixtures/identity';
import { countPatched, isUseOf, listTypeUses } from '../../../domain/patch/uses';
import type { Personality } from '../../../domain/records/fixture-types';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { markLibraryPersonalitiesDeleted } from '../../app/storage/fixture-library-cache';
import { patchForm } from '../patch/patch-form';
import { savePersonalities } from './save';

const picturesOf = ({ thumbnailUrl, thumbnailFileName, symbolUrl, symbolFileName }: Personality) => ({
  thumbnailUrl,
  thumbnailFileName,
  symbolUrl,
  symbolFileName,
});

/** Takes an edited mode into the library. The modes of a fixture share its pictures, so all of them get other ones. */
export function saveMode(app: App, mode: Personality): boolean {
  const { fixtureLibrary } = app.show.getState();
  const former = byId(fixtureLibrary).get(mode.id);
  const pictures = picturesOf(mode);
  if (!former || isSameData(pictures, picturesOf(former))) return savePersonalities(app, [mode]);
  const others = fixtureLibrary.filter(
    (other) => other !== former && personalityIdentityKey(other) === personalityIdentityKey(mode),
  );
  return savePersonalities(app, [mode, ...others.map((other) => ({ ...other, ...pictures }))]);
}

/** Gives all modes of a fixture what they have in common. */
export function saveFixtureDetails(app: App, modes: readonly Personality[], details: FixtureDetails): boolean {
  const updatedAt = new Date(app.clock.date()).toISOString();
  const current = byId(app.show.getState().fixtureLibrary);
  const saved = modes.map((mode) => ({ ...withFixtureDetails(current.get(mode.id) ?? mode, details), updatedAt }));
  if (!savePersonalities(app, saved)) return false;
  const count = counted(saved.length, 'personality', 'personalities');
  app.status.say(`Updated ${details.manufacturer} ${details.model} and ${count}`);
  return true;
}

/** Takes a type out of the library, unless fixtures need it. */
export async function deleteFixtureType(app: App, id: string): Promise<boolean> {
  const type = byId(app.show.getState().fixtureLibrary).get(id);
  if (!type) return false;
  const name = `${type.manufacturer} ${type.model}`;
  const reason = whyNeeded(app, type);
  if (reason) {
    const text = `Cannot delete ${name}; ${reason}`;
    app.status.say(text);
    ask(app, { title: 'Fixture type in use', text, action: 'OK', isNotice: true });
    return false;
  }
  const title = `Delete fixture type ${name} ${type.mode}?`;
  if (!(await ask(app, { title, action: 'Delete', isDangerous: true }))) return false;
  markLibraryPersonalitiesDeleted(app.storage, [type], app.show.getState().fixtureLibrary);
  app.show.setState(({ fixtureLibrary }) => ({ fixtureLibrary: fixtureLibrary.filter((other) => other.id !== id) }));
  const form = patchForm(app);
  const [first] = app.show.getState().fixtureLibrary;
  if (form.getState().personalityId === id) form.setState({ personalityId: first?.id ?? 'generic-dimmer-1ch' });
  app.status.say(`Deleted fixture type ${name}`);
  return true;
}

function whyNeeded(app: App, type: Personality): string | undefined {
  const { fixtures, personalities, fixtureExchanges } = app.show.getState().show;
  const patched = countPatched(listTypeUses({ fixtures, personalities, fixtureExchanges: [] }), [type]);
  if (patched > 0) return `${patched} patched fixture(s) use it. Repatch or delete those fixtures first.`;
  const exchanges = fixtureExchanges.filter((exchange) =>
    listTypeUses({ fixtures: [], personalities, fixtureExchanges: [exchange] }).some((use) => isUseOf(use, type)),
  ).length;
  if (exchanges === 0) return undefined;
  const word = exchanges === 1 ? 'exchange' : 'exchanges';
  return `${exchanges} temporary fixture ${word} need this personality for Put Back.`;
}
