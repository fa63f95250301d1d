import { arraysEqual } from '../../../domain/core/identity';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { attributeFixtures } from './targets';

/** What a phone has chosen last. */
const choices = perApp((): { phone: string | null; fixtureIds: readonly string[] } => ({
  phone: null,
  fixtureIds: [],
}));

const chosenIds = (app: App) => attributeFixtures(app).map(({ id }) => id);

/** Does what a phone asks for, and remembers the phone when other fixtures are chosen afterwards. */
export function noteChooser(app: App, phone: string, command: () => void): void {
  const before = chosenIds(app);
  command();
  const fixtureIds = chosenIds(app);
  if (!arraysEqual(before, fixtureIds)) Object.assign(choices(app), { phone, fixtureIds });
}

/** The phone that has chosen the fixtures as they are; null when it was the desk. */
export function choosingPhone(app: App): string | null {
  const { phone, fixtureIds } = choices(app);
  return arraysEqual(fixtureIds, chosenIds(app)) ? phone : null;
}
