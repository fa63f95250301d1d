import * as options from '../../../domain/patch/edit-options';
import { outputKey } from '../../../domain/patch/fixture-options';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { carryOut } from '../carry-out';

/** The options of these fixtures, to be edited together. */
export function openFixtureOptions(app: App, fixtureIds: readonly string[]): options.FixtureOptionsForm {
  return options.readFixtureOptions(app.show.getState().show, fixtureIds, liveValue(app));
}

export function saveFixtureOptions(app: App, form: options.FixtureOptionsForm): void {
  carryOut(app, options.saveFixtureOptions(app.show.getState().show, form, liveValue(app)));
}

export function liveValue(app: App): options.LiveValues {
  const output = latestOutput(app);
  const fixtures = byId(app.show.getState().show.fixtures);
  return (fixtureId, key) => output.value(fixtureId, outputKey(fixtures.get(fixtureId) ?? {}, key));
}
