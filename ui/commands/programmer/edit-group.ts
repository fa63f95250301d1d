import type { Group } from '../../../domain/palettes/records';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';

export type GroupDraft = Pick<Group, 'name' | 'number' | 'fixtureIds'>;

/** Stores what the editor of a group has made of it, or says what is wrong. */
export function saveGroup(app: App, id: string, { name, number, fixtureIds }: GroupDraft): string | undefined {
  if (!name.trim()) return 'Name cannot be empty';
  const { groups } = app.show.getState().show;
  if (groups.some((other) => other.id !== id && other.number === number)) return `Group ID ${number} is already used`;
  updateShow(
    app,
    (show) => {
      const group = show.groups.find((candidate) => candidate.id === id);
      if (group) Object.assign(group, { name: name.trim(), number, fixtureIds });
    },
    `Edit group ${number}`,
  );
  app.status.say(`Updated group ${number}`);
  return undefined;
}
