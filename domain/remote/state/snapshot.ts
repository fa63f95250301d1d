/*
 * Puts together the whole picture of the desk from one set of inputs. The builders for fixtures,
 * attributes, playbacks and show cues each get the same inputs and do not depend on each other's
 * results. The rest is picked field by field, so that just the named fields of pages, macros,
 * clocks and locations go along.
 */
import { isEffectOn } from '../../effects/run';
import { replacedByLocate } from '../../programmer/locate';
import { selectedFixturesInOrder } from '../../programmer/selection';
import { baseFixtureId } from '../../show/show-index';
import { sortedPatchLocations } from '../../stage/locations';
import type { MavrinStateSnapshot, RemoteUniverse } from '../snapshot';
import { remoteAttributes } from './attributes';
import { remoteFixtures } from './fixtures';
import type { StateInputs } from './inputs';
import { remoteCueLists, remoteGroups, remotePlaybacks } from './playbacks';
import { remoteShowCues } from './show-cues';

/** All that phones see of the desk. */
export function buildMavrinState(inputs: StateInputs): MavrinStateSnapshot {
  const { show, desk } = inputs;
  // Worked out once and used twice: as the list itself and, further down, for the average values
  // by key.
  const availableAttributes = remoteAttributes(inputs);
  return {
    showName: show.name,
    interfaceLocked: desk.interfaceLocked,
    desktopName: 'Kestrane',
    grandMaster: show.grandMaster,
    blackout: show.blackout,
    freezeOutput: show.freezeOutput,
    blind: inputs.programmer.blind,
    outputStatus: desk.outputStatus,
    unsentUniverses: desk.unsentUniverses,
    activePageId: desk.activePageId,
    fixtures: remoteFixtures(inputs),
    locations: sortedPatchLocations(show).map(({ id, name }) => ({ id, name })),
    groups: remoteGroups(inputs),
    availableAttributes,
    playbackPages: show.playbackPages
      .map(({ id, number, name }) => ({ id, number, name }))
      .sort((a, b) => a.number - b.number),
    playbacks: remotePlaybacks(inputs),
    cueLists: remoteCueLists(inputs),
    timecodeClocks: (show.timecodeClocks ?? []).map(({ id, name, source, listening }) => ({
      id,
      name,
      source,
      listening,
    })),
    macros: show.macros.map(({ id, number, name, mode }) => ({ id, number, name, mode })),
    showCues: remoteShowCues(inputs),
    selectedFixtureIds: selectedFixturesInOrder(show).map(({ id }) => id),
    heldBesides: countHeldBesides(inputs),
    losesPosition: replacedByLocate(show, inputs.programmer.values).includes('position'),
    highlightedFixtureId: desk.highlightedFixtureId,
    choosingPhone: desk.choosingPhone,
    clearedLight: desk.clearedLight,
    changedLight: desk.changedLight,
    heldLevels: desk.heldLevels,
    programmerAverage: Object.fromEntries(availableAttributes.map(({ key, value }) => [key, value])),
    universes: remoteUniverses(inputs),
  };
}

/**
 * Counts the unselected fixtures that have programmer values or belong to an effect that is on.
 * With a selected, values for a and a cell of b, and an effect on b, the answer is 1.
 */
function countHeldBesides({ show, programmer }: StateInputs): number {
  const moving = show.effects.filter(isEffectOn).flatMap(({ fixtureIds }) => fixtureIds);
  const held = new Set([...Object.keys(programmer.values), ...moving].map(baseFixtureId));
  // Going through the fixtures rather than taking the size of the set leaves out ids that no
  // fixture has any longer.
  return show.fixtures.reduce((count, { id, selected }) => count + (!selected && held.has(id) ? 1 : 0), 0);
}

/**
 * Empty before the first result. Channels of 0, 255 and 12 give two active ones. `Array.from`
 * matters for the later JSON, which would write a typed array as an object with numbered keys.
 */
function remoteUniverses({ output }: StateInputs): RemoteUniverse[] {
  return (output?.frames ?? []).map(({ universe, channels, sources }) => ({
    universe,
    activeChannels: channels.reduce((count, value) => count + (value > 0 ? 1 : 0), 0),
    channels: Array.from(channels),
    sources,
  }));
}
