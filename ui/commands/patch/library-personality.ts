import { type PatchWithDefaultsResult, patchWithDefaults } from '../../../domain/palettes/patch-with-defaults';
import { addFixtureType } from '../../../domain/patch/edit-patch';
import type { PatchRequest } from '../../../domain/patch/patch-fixtures';
import type { Personality } from '../../../domain/records/fixture-types';
import type { App } from '../../app/app';
import { produce } from '../../app/produce';
import { updateShow } from '../../app/show-changes';

/** Patches fixtures of a type of the library. When there is no room nothing changes, and the error says so. */
export function patchLibraryPersonality(
  app: App,
  personality: Personality,
  request: PatchRequest,
  label: string,
): PatchWithDefaultsResult {
  let result: PatchWithDefaultsResult | undefined;
  const patched = produce(app.show.getState().show, (draft) => {
    addFixtureType(draft, personality);
    result = patchWithDefaults(draft, personality, request);
  });
  updateShow(app, (draft) => Object.assign(draft, patched), label);
  return result as PatchWithDefaultsResult;
}
