import { resolveMacroValue } from '../../../domain/macros/values';
import type { Show } from '../../../domain/records/show';
import { applyChange, findChange } from '../../../domain/show/changes';
import { readProperty, readPropertyPath, withProperty } from '../../../domain/show/property';
import { byId } from '../../../domain/show/show-index';
import { normaliseInSteps } from '../../../domain/show-file/normalise';
import { validateInSteps } from '../../../domain/show-file/validation';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { currentViews, showView } from '../../app/views';
import { takeStoredLevels } from '../playback/levels';
import type { ActionHandler } from './handler';

/**
 * Any value of the show. A copy with it is brought into shape and checked like a show from a file, while the lights run on;
 * what that has changed then goes into the show as it is by now.
 */
export const setShowProperty: ActionHandler<'show.property.set'> = async (app, input, { environment, scopes }) => {
  const parts = readPropertyPath(input.path);
  // Who may not write macros gets no other way to it.
  if (parts[0] === 'macros' && scopes && !scopes.includes('macro:write')) {
    throw new Error('Action show.property.set requires macro:write for macros');
  }
  const path = parts.join('.');
  const before = wholeShow(app);
  const wanted = withProperty(before, parts, (current) =>
    structuredClone(resolveMacroValue(input.value, current, environment)),
  );
  // All universes are there. By the count of them, those between would be made as well, unless somebody asks for that.
  const count = parts[0] === 'dmxUniverseCount' ? wanted.dmxUniverseCount : undefined;
  const whole = { ...wanted, dmxUniverseCount: count };
  const next = await app.clock.inSlices(normaliseInSteps(whole, app.show.getState().fixtureLibrary));
  const { valid, errors } = await app.clock.inSlices(validateInSteps(next));
  if (!valid) throw new Error(`Show property update was rejected: ${errors.join(' ')}`);
  const present = wholeShow(app);
  if (present.id !== before.id) throw new Error('Another show was opened meanwhile');
  const change = findChange(before, next);
  if (change) putIntoShow(app, present, applyChange(present, change) as Show, `Set ${path}`);
  return { path, value: readProperty(next, parts) };
};

/** Saved views belong to the window until the show is stored. */
function wholeShow(app: App): Show {
  return { ...app.show.getState().show, views: currentViews(app) };
}

function putIntoShow(app: App, before: Show, after: Show, label: string): void {
  updateShow(app, (draft) => Object.assign(draft, after), label);
  if (after.views !== before.views) {
    app.show.setState({ savedLayouts: after.views });
    const active = byId(after.views).get(app.show.getState().activeSavedLayoutId ?? '');
    if (active) showView(app, active);
  }
  const levelsOf = ({ level, flashLevel = 0 }: Show['playbacks'][number]) => `${level} ${flashLevel}`;
  const old = byId(before.playbacks);
  const moved = after.playbacks.filter((playback) => {
    const known = old.get(playback.id);
    return known && levelsOf(known) !== levelsOf(playback);
  });
  takeStoredLevels(
    app,
    moved.map(({ id }) => id),
  );
}
