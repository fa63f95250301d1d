import { arraysEqual } from '../../../domain/core/identity';
import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { attributeFixtures } from './targets';

const chosenIds = (app: App) => attributeFixtures(app).map(({ id }) => id);

/** Does what a phone asks for, and remembers the phone when other fixtures are chosen afterwards. */
export function noteChooser(app: App, phone: string, command: () => void): void {
  const before = chosenIds(app);
  command();
  if (!arraysEqual(before, chosenIds(app))) remember(app, phone);
}

/** Remembers the desk when somebody selects there: who has emptied a selection shows in nothing else. */
export function followChoices(app: App): () => void {
  return watch(
    app.show,
    ({ show }) => show.fixtureSelectionOrder,
    () => {
      if (!isAsChosen(app)) remember(app, null);
    },
  );
}

function remember(app: App, phone: string | null): void {
  app.programmer.setState({ choice: { phone, fixtureIds: chosenIds(app) } });
}

const isAsChosen = (app: App) => arraysEqual(app.programmer.getState().choice.fixtureIds, chosenIds(app));

/** The phone that has chosen the fixtures as they are; null when it was the desk. */
export function choosingPhone(app: App): string | null {
  return isAsChosen(app) ? app.programmer.getState().choice.phone : null;
}

/** What the crew calls that phone. */
export function chooserName(app: App): string | undefined {
  const phone = choosingPhone(app);
  return phone ? phoneName(app, phone) : undefined;
}

export const phoneName = (app: App, phone: string): string =>
  app.services.getState().mavrinDevices?.find(({ id }) => id === phone)?.name || 'a phone';
