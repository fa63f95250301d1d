/*
 * Edits the power sources of a show and the power fields of its fixtures. Each edit goes to the
 * show through updateShow under a label of its own. Where sources were added, replaced or patched
 * anew, the selection is set only afterwards, so that it names a source the show then holds. That
 * selection is kept per app in a store beside the show, not in it.
 */
import type { Fixture } from '../../../domain/patch/records';
import { autoPatchSocapexPower } from '../../../domain/power/auto-patch';
import { applyAutoPowerPatch, hasEditedSources, replacePowerSources } from '../../../domain/power/edit-sources';
import type { PowerSource } from '../../../domain/power/records';
import { createPowerSourcesFromPreset, powerSourcePresets } from '../../../domain/power/sources';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShow } from '../../app/show-changes';
import { createStore } from '../../app/store';

interface PowerDesk {
  /** The first source, while there is none of that id. */
  selectedId: string;
  collapsedIds: ReadonlySet<string>;
  /** How many fixtures of a type share a circuit, by the id of the type. */
  perCircuit: Readonly<Record<string, number>>;
}

export const powerDesk = perApp(() =>
  createStore<PowerDesk>(() => ({ selectedId: '', collapsedIds: new Set<string>(), perCircuit: {} })),
);

/**
 * Only a count of exactly 1 goes without the s: 1 gives "1 circuit", 0 gives "0 circuits".
 */
const several = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

export function addPowerSources(app: App, presetId: string): void {
  const { powerSources } = app.show.getState().show;
  // Sources under a parent don't count: two at the top with six circuits below one of them give 3.
  const number = powerSources.filter(({ parentSourceId }) => !parentSourceId).length + 1;
  const added = createPowerSourcesFromPreset(presetId, number);
  const [first] = added;
  const label = powerSourcePresets.find(({ id }) => id === presetId)?.label ?? 'power source';
  updateShow(app, (show) => void show.powerSources.push(...added), `Add ${label}`);
  // A preset that yields nothing leaves the selection and the status text as they were.
  if (!first) return;
  powerDesk(app).setState({ selectedId: first.id });
  app.status.say(`Added ${first.name}${added.length > 1 ? ' with six fan-out circuits' : ''}`);
}

export function changeFixturePower(app: App, fixtureId: string, change: Partial<Fixture>, label: string): void {
  updateShow(
    app,
    (show) => {
      const fixture = show.fixtures.find(({ id }) => id === fixtureId);
      // Keys that are present with the value undefined are copied too; that is how a field is
      // cleared. A key that is absent leaves its field alone.
      if (fixture) Object.assign(fixture, change);
    },
    label,
  );
}

/** Without a source the fixture keeps the names of its circuit and breakout. */
export function assignFixturePower(app: App, fixtureId: string, source: PowerSource | undefined): void {
  const { circuitNumber, connector } = source ?? {};
  // A source without a circuit number leaves the names alone as well, since the empty object
  // brings no keys. Number 4 gives "Circuit 4", and the breakout becomes the connector of the
  // source.
  const names = circuitNumber ? { powerCircuit: `Circuit ${circuitNumber}`, powerBreakout: connector } : {};
  changeFixturePower(app, fixtureId, { powerSourceId: source?.id, ...names }, 'Assign fixture power');
}

/** `edited` are the sources that were in the editor, `copy` is what became of them. */
export function savePowerSources(app: App, edited: ReadonlySet<string>, copy: PowerSource[]): void {
  const { powerSources } = app.show.getState().show;
  if (!hasEditedSources(powerSources, edited, copy)) return;
  updateShow(app, (show) => replacePowerSources(show, edited, copy), 'Edit power sources');
  const desk = powerDesk(app);
  const { selectedId } = desk.getState();
  // The selection moves only when the selected source was in the editor and hasn't come back from
  // it.
  if (!edited.has(selectedId) || copy.some(({ id }) => id === selectedId)) return;
  // Reads the show again, because powerSources above is still the list from before the update.
  const next = copy[0] ?? app.show.getState().show.powerSources[0];
  desk.setState({ selectedId: next?.id ?? '' });
}

export function autoPatchPower(app: App, perCircuit: Readonly<Record<string, number>>): void {
  const { show } = app.show.getState();
  // Worked out from the show as it stands before the update; the draft only takes over the
  // finished result.
  const patch = autoPatchSocapexPower(show, perCircuit);
  updateShow(app, (draft) => applyAutoPowerPatch(draft, patch), 'Auto patch fixture power');
  powerDesk(app).setState({ selectedId: patch.powerSources[0]?.id ?? '' });
  const circuits = several(patch.circuitCount, 'circuit');
  const trunks = several(patch.trunkCount, 'Socapex trunk');
  app.status.say(`Auto patched ${several(patch.assignments.length, 'fixture')} across ${trunks} and ${circuits}`);
}
