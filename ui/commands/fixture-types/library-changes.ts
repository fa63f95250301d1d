/*
 * Makes the two changes that can take types out of the library: replacing the modes of an edited
 * document, and deleting types. Both check the show first, then write the library file, and touch
 * the state in memory only once the write has succeeded. Reasons for a refusal go to the status
 * line, except that a call with nothing to work on just returns false.
 */
import { messageOf } from '../../../domain/core/text';
import { mergeFixtureLibraries } from '../../../domain/fixtures/library-merge';
import { whyNoRoom } from '../../../domain/patch/room-for-types';
import { collectUsedPersonalityIds } from '../../../domain/patch/used-types';
import { isUseOf, listTypeUses } from '../../../domain/patch/uses';
import type { Personality } from '../../../domain/records/fixture-types';
import type { App } from '../../app/app';
import { persistFixtureLibrary } from '../../app/files/fixture-library';
import { markLibraryPersonalitiesDeleted } from '../../app/storage/fixture-library-cache';
import { cancelFixtureMacro } from '../macros/fixture-macros';
import { patchForm } from '../patch/patch-form';
import { canBeSaved, savePersonalities } from './save';

/**
 * Takes the modes that the GDTF editor has written, in place of those that it was opened with. What it says no to leaves
 * the library, its file and the show as they were.
 */
export async function applyGdtfDocument(
  app: App,
  types: readonly Personality[],
  replacedIds: readonly string[],
): Promise<boolean> {
  const refuse = (reason: string) => {
    app.status.say(reason);
    return false;
  };
  if (types.length === 0) return false;
  const empty = types.find((type) => !canBeSaved(type));
  if (empty) return refuse(`The mode ${empty.mode} has no channel that does anything.`);
  const { show, fixtureLibrary } = app.show.getState();
  const replaced = new Set(replacedIds);
  const kept = new Set(types.map(({ id }) => id));
  // An id that comes back is replaced, not removed. If head and spare are replaced by head and
  // heir, only spare counts as removed.
  const removed = fixtureLibrary.filter(({ id }) => replaced.has(id) && !kept.has(id));
  const used = collectUsedPersonalityIds(show);
  if (removed.some(({ id }) => used.has(id))) {
    return refuse('Repatch fixtures before deleting a mode used by this show or a fixture exchange.');
  }
  const without = (library: readonly Personality[]) => library.filter(({ id }) => !replaced.has(id));
  // Room is checked against the show's types as they would be afterwards: the replaced ones left
  // out and the new ones merged in.
  const obstacle = whyNoRoom(show, mergeFixtureLibraries(without(show.personalities), types), kept);
  if (obstacle) return refuse(obstacle);
  try {
    await persistFixtureLibrary(app, mergeFixtureLibraries(without(fixtureLibrary), types));
  } catch (error) {
    return refuse(`Could not save fixture library: ${messageOf(error)}`);
  }

  // Reads the show again, since lamps may have changed while the file was being written. Their
  // macros end before the type changes under them.
  for (const { id, personalityId } of app.show.getState().show.fixtures) {
    if (replaced.has(personalityId)) cancelFixtureMacro(app, id);
  }
  // Filters the library as it is now, not the one read before the write, so that types added
  // meanwhile stay. The new modes come in with the save below.
  app.show.setState((state) => ({ fixtureLibrary: without(state.fixtureLibrary) }));
  // Before the others are saved: one of them may have the name of a mode that went.
  markLibraryPersonalitiesDeleted(app.storage, removed, fixtureLibrary);
  return savePersonalities(app, [...types]);
}

/** Takes all of these out of the library, or none when a fixture needs one of them. */
export async function deleteFromLibrary(app: App, types: readonly Personality[]): Promise<boolean> {
  const { show, fixtureLibrary } = app.show.getState();
  const ids = new Set(types.map(({ id }) => id));
  // Ids that the library does not hold drop out here, and the messages name the first type that is
  // left.
  const deleted = fixtureLibrary.filter(({ id }) => ids.has(id));
  const [first] = deleted;
  if (!first) return false;
  const name = `${first.manufacturer} ${first.model}`;
  const uses = listTypeUses(show);
  if (deleted.some((type) => uses.some((use) => isUseOf(use, type)))) {
    app.status.say(
      `Cannot delete ${name}; one or more modes are used by the current patch or a temporary fixture exchange. Repatch or clear those references first.`,
    );
    return false;
  }
  const without = (library: readonly Personality[]) => library.filter(({ id }) => !ids.has(id));
  try {
    // The file comes first: if this fails, nothing has been marked or removed yet.
    await persistFixtureLibrary(app, without(fixtureLibrary));
  } catch (error) {
    app.status.say(`Could not save fixture library: ${messageOf(error)}`);
    return false;
  }
  markLibraryPersonalitiesDeleted(app.storage, deleted, fixtureLibrary);
  app.show.setState((state) => ({ fixtureLibrary: without(state.fixtureLibrary) }));
  const form = patchForm(app);
  // The patch form must not go on naming a type that has gone. It moves to the first type left, or
  // to a fixed id when the library is empty.
  if (ids.has(form.getState().personalityId)) {
    form.setState({ personalityId: app.show.getState().fixtureLibrary[0]?.id ?? 'generic-dimmer-1ch' });
  }
  app.status.say(`Deleted ${name} from the fixture library`);
  return true;
}
