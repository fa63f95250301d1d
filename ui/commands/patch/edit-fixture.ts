import { findPersonality } from '../../../domain/fixtures/built-in-types';
import {
  applyFixtureDraft,
  type FixtureDraft,
  findFixtureProblem,
  type LiveValue,
} from '../../../domain/patch/edit-fixture';
import { matchUniverses } from '../../../domain/patch/patch-fixtures';
import type { Fixture } from '../../../domain/records/patch';
import type { App } from '../../app/app';
import { carryOutPatch, replaceFixturePersonality } from './fixtures';
import { liveValue } from './options';

export function liveValuesOf(app: App, fixtureId: string): LiveValue {
  return (key) => liveValue(app)(fixtureId, key);
}

/** Stores what the editor of a fixture has made of it, or says what is wrong. */
export function saveFixture(app: App, fixture: Fixture, draft: FixtureDraft): string | undefined {
  const { show, fixtureLibrary } = app.show.getState();
  const { id, personalityId } = fixture;
  const type = findPersonality(draft.personalityId, show.personalities);
  const next = applyFixtureDraft(fixture, draft, type, liveValuesOf(app, id));
  const problem = findFixtureProblem(show, next);
  if (problem) return problem;
  if (next.personalityId !== personalityId) {
    if (!fixtureLibrary.some((entry) => entry.id === next.personalityId)) return 'Fixture personality was not found';
    // Why it is not possible stands in the status line, which the editor covers.
    const isReplaced = replaceFixturePersonality(app, id, next.personalityId, next);
    return isReplaced ? undefined : app.status.store.getState().text;
  }
  carryOutPatch(app, {
    undoLabel: `Edit ${next.name}`,
    status: `Updated fixture ${next.fixtureNumber}`,
    apply(changed) {
      const patched = changed.fixtures.find((entry) => entry.id === id);
      if (patched) Object.assign(patched, next);
      matchUniverses(changed);
    },
  });
  return undefined;
}
