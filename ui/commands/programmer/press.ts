import { isGroupFullySelected } from '../../../domain/programmer/selection';
import type { Group } from '../../../domain/records/palettes';
import type { App } from '../../app/app';
import { pressItem } from '../modes/items';
import { recordGroup } from './record/group';
import { selectGroup, toggleFixtureSelection } from './selection';

/** A press on a fixture, wherever it is shown: what the mode says, else it is selected or no longer. */
export function pressFixture(app: App, id: string): void {
  const fixture = app.show.getState().show.fixtures.find((entry) => entry.id === id);
  if (!fixture) return;
  const { name, fixtureNumber } = fixture;
  if (!pressItem(app, { kind: 'fixture', id, label: name, slot: fixtureNumber })) toggleFixtureSelection(app, id);
}

/** A press on a group. One that is selected as a whole is taken out of the selection. */
export function pressGroup(app: App, group: Group): void {
  const { id, name, number } = group;
  const record = () => recordGroup(app, { number });
  if (pressItem(app, { kind: 'group', id, label: name, slot: number, record })) return;
  selectGroup(app, group, isGroupFullySelected(app.show.getState().show, group));
}
