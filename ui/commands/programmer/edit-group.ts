/*
 * Checks the draft of a group and writes it to the show in one update, button image included. A
 * refusal comes back as text for the user, and undefined means that the draft went through. All
 * checks come before the update, so a refused draft leaves no partial change.
 */
import { storeButtonImage, waitForImage } from '../../../domain/button-drawings/drawings';
import type { ButtonImage } from '../../../domain/records/button-drawings';
import type { Group } from '../../../domain/records/palettes';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';

export type GroupDraft = Pick<Group, 'name' | 'number' | 'fixtureIds'> & ButtonImage;

/** Stores what the editor of a group has made of it, or says what is wrong. */
export function saveGroup(app: App, id: string, draft: GroupDraft): string | undefined {
  const { name, number, fixtureIds } = draft;
  if (draft.isImageBusy) return waitForImage;
  if (!name.trim()) return 'Name cannot be empty';
  const { groups } = app.show.getState().show;
  // The group itself is left out, or saving it under its present number would be refused.
  if (groups.some((other) => other.id !== id && other.number === number)) return `Group ID ${number} is already used`;
  updateShow(
    app,
    (show) => {
      const group = show.groups.find((candidate) => candidate.id === id);
      if (!group) return;
      Object.assign(group, { name: name.trim(), number, fixtureIds });
      storeButtonImage(show, group, draft);
    },
    `Edit group ${number}`,
  );
  app.status.say(`Updated group ${number}`);
  return undefined;
}
