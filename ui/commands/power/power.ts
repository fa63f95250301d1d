/*
 * Changes the power distribution of a show and keeps the selection of the power window in step
 * with it. Each command works out its result from the current show, writes it through a labelled
 * show update, and only then touches the selection or the status line. Assigning a source to a
 * fixture goes through the general change of a fixture's power fields.
 */
import { counted } from '../../../domain/core/text';
import { applyAutoPowerPatch, autoPatchSocapexPower } from '../../../domain/power/auto-patch';
import {
  arePowerSourcesEdited,
  type EditedPowerSources,
  replacePowerSources,
} from '../../../domain/power/edit-sources';
import { createPowerSourcesFromPreset, powerSourcePresets } from '../../../domain/power/sources';
import type { Fixture } from '../../../domain/records/patch';
import type { PowerSource } from '../../../domain/records/power';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { powerDesk } from './desk';

export function addPowerSources(app: App, presetId: string): void {
  // Circuits have a parent and do not count: with one custom source and one trunk of six circuits,
  // the next number is 3, not 9.
  const roots = app.show.getState().show.powerSources.filter(({ parentSourceId }) => !parentSourceId);
  const added = createPowerSourcesFromPreset(presetId, roots.length + 1);
  const preset = powerSourcePresets.find(({ id }) => id === presetId);
  updateShow(app, (show) => void show.powerSources.push(...added), `Add ${preset?.label ?? 'power source'}`);
  const [first] = added;
  if (!first) return;
  powerDesk(app).setState({ selectedId: first.id });
  app.status.say(`Added ${first.name}${added.length > 1 ? ' with six fan-out circuits' : ''}`);
}

/**
 * An unknown fixture returns before the update. A field that `change` holds as undefined is
 * cleared, while one that it leaves out stays as it is.
 */
export function changeFixturePower(app: App, fixtureId: string, change: Partial<Fixture>, label: string): void {
  const place = app.show.getState().show.fixtures.findIndex(({ id }) => id === fixtureId);
  if (place < 0) return;
  updateShow(app, (show) => void Object.assign(show.fixtures[place] as Fixture, change), label);
}

/** On a circuit the fixture takes its names. Without a source it keeps those that it has. */
export function assignFixturePower(app: App, fixtureId: string, sourceId: string): void {
  const source = byId(app.show.getState().show.powerSources).get(sourceId);
  // Without a source or a circuit number this is a falsy value, and spreading it below adds no
  // fields.
  const names = source?.circuitNumber && {
    powerCircuit: `Circuit ${source.circuitNumber}`,
    powerBreakout: source.connector,
  };
  changeFixturePower(app, fixtureId, { powerSourceId: source?.id, ...names }, 'Assign fixture power');
}

/** What was edited of the sources that the editor took. Those that it left alone may have changed elsewhere since. */
export function savePowerSources(app: App, taken: readonly PowerSource[], edited: readonly PowerSource[]): void {
  const { show } = app.show.getState();
  // Untouched means the same object, not equal content: the editor must hand back what it did not
  // alter without copying it.
  const [now, untouched] = [byId(show.powerSources), new Set(taken)];
  // If A and B were taken and only B was replaced, the result is A as the show has it now and B as
  // edited. An untouched source deleted in the meantime stays deleted.
  const sources = edited.flatMap((source) => (untouched.has(source) ? (now.get(source.id) ?? []) : source));
  const change: EditedPowerSources = { ids: new Set(taken.map(({ id }) => id)), sources };
  if (!arePowerSourcesEdited(show, change)) return;
  updateShow(app, (draft) => replacePowerSources(draft, change), 'Edit power sources');
  const desk = powerDesk(app);
  const { selectedId } = desk.getState();
  // A selected source that the editor never took keeps its selection.
  const isGone = change.ids.has(selectedId) && !sources.some(({ id }) => id === selectedId);
  if (isGone) desk.setState({ selectedId: sources[0]?.id ?? '' });
}

export function autoPatchPower(app: App, fixturesPerCircuit: Readonly<Record<string, number>>): void {
  // The plan is made before the update, so the change to the show, the selection and the counts in
  // the message all come from the same plan.
  const patch = autoPatchSocapexPower(app.show.getState().show, fixturesPerCircuit);
  updateShow(app, (show) => applyAutoPowerPatch(show, patch), 'Auto patch fixture power');
  powerDesk(app).setState({ selectedId: patch.powerSources[0]?.id ?? '' });
  const [fixtures, trunks, circuits] = [
    counted(patch.assignments.length, 'fixture'),
    counted(patch.trunkCount, 'Socapex trunk'),
    counted(patch.circuitCount, 'circuit'),
  ];
  app.status.say(`Auto patched ${fixtures} across ${trunks} and ${circuits}`);
}
