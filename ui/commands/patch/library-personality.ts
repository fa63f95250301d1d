import type { Personality } from '../../../domain/fixtures/records';
import { addFixtureType } from '../../../domain/patch/edit-patch';
import { type PatchRequest, type PatchResult, patchFixtures } from '../../../domain/patch/patch-fixtures';
import type { App } from '../../app/app';
import { produce } from '../../app/produce';
import { updateShow } from '../../app/show-changes';

/** Patches fixtures of a type of the library. When there is no room nothing changes, and the error says so. */
export function patchLibraryPersonality(
  app: App,
  personality: Personality,
  request: PatchRequest,
  label: string,
): PatchResult {
  let result: PatchResult | undefined;
  const patched = produce(app.show.getState().show, (draft) => {
    addFixtureType(draft, personality);
    result = patchFixtures(draft, personality, request);
  });
  updateShow(app, (draft) => Object.assign(draft, patched), label);
  return result as PatchResult;
}
