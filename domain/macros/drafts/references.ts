/*
 * Describes the show and the desk as plain records for a model, next to fixed texts on how things
 * are authored. Each entry of the parts table is a function, so one part can be made by its name
 * without making the others. The helpers above the table cut attributes, segments and palettes
 * down to what a macro can refer to. Parts point to each other by id: a fixture carries its
 * personalityId, and the attributes are found under that id in another part.
 */
import { effectLibrary } from '../../effects/library';
import { isColourMixKey, virtualDimmerAttribute } from '../../fixtures/attributes';
import { findPersonality } from '../../fixtures/built-in-types';
import { chosenPresetValue } from '../../fixtures/channel-functions';
import { allPersonalityAttributes } from '../../fixtures/fixture-units';
import { drawerIds } from '../../layout/panel-kinds';
import { nextFreeGroupNumber } from '../../palettes/names';
import type { Attribute, Segment } from '../../records/fixture-types';
import type { Palette } from '../../records/palettes';
import type { Show } from '../../records/show';
import { fieldsWith } from '../../show/fields';
import type { MacroRun } from '../runs';
import { actionReferences } from './action-references';
import {
  cueListAuthoring,
  effectAuthoring,
  groupAuthoring,
  groupCreateInput,
  literals,
  patchAuthoring,
} from './authoring';

// What of the show a model may name in a macro. Each part is made only when a request calls for it: that of a big show
// takes its time.

export interface DeskInWords {
  /**
   * The active page and the macro runs are handed in beside the show, as the parts below do not
   * read them from it.
   */
  show: Show;
  activePageId: string;
  runs: readonly MacroRun[];
}

/** Fixture types with many of them are listed once for all their fixtures. */
export function describeAttributesForAi(show: Pick<Show, 'personalities'>, personalityId: string) {
  const attributes = allPersonalityAttributes(findPersonality(personalityId, show.personalities)).map(describe);
  const keys = new Set(attributes.map(({ key }) => key));
  // A type with red, green and blue but no dimmer gets the virtual dimmer as its last attribute,
  // so that a macro can set 'dimmer' on such lamps too. A type with neither a dimmer nor a mixing
  // colour is left as it is.
  const isLitByColour = !keys.has('dimmer') && [...keys].some(isColourMixKey);
  return isLitByColour ? [...attributes, describe(virtualDimmerAttribute)] : attributes;
}

function describe(attribute: Attribute) {
  const { key, name, group, min, max, homeValue, locateValue, presets = [], gdtf } = attribute;
  // Channel sets go before presets, but an empty list of them has length 0 and falls back to the
  // presets.
  const slots = gdtf?.channelSets?.length ? gdtf.channelSets : presets;
  // Entries with a blank label are left out, as a model could not call them by name.
  return {
    ...{ key, name, group, min, max, homeValue, locateValue },
    presets: slots
      .filter(({ label }) => label.trim() !== '')
      .map(({ label, value }) => ({ label, value: chosenPresetValue(attribute, value) })),
  };
}

/**
 * Segments list their own attributes as they are; the virtual dimmer is added for a type as a
 * whole and not here.
 */
const describeSegment = ({ id, name, attributes }: Segment) => ({ id, name, attributes: attributes.map(describe) });

function describePalette({ id, number, name, type, values, effects, pixelMapper }: Palette) {
  // The ids of the targets are given in full but values for the first three only, which bounds the
  // size: a palette for 200 targets lists 200 ids and 3 samples.
  const targetIds = Object.keys(values);
  // Unwraps each stored entry to its bare value and drops whatever else is kept with it.
  const valuesOf = (targetId: string) =>
    Object.fromEntries(Object.entries(values[targetId] ?? {}).map(([key, { value }]) => [key, value]));
  return {
    ...{ id, number, name, type, targetIds },
    sampleValues: targetIds.slice(0, 3).map((targetId) => ({ targetId, attributes: valuesOf(targetId) })),
    hasEffects: effects.length > 0,
    hasPixelMapper: pixelMapper !== undefined,
  };
}

/** The catalogue in full, part by part in its order. */
export const referenceParts = {
  schemaVersion: () => 1,
  actionReferences: () => actionReferences,
  literals: () => literals,
  currentShow: ({ show: { id, name } }: DeskInWords) => ({ id, name }),
  currentOutput: ({ show: { blackout, freezeOutput, grandMaster } }: DeskInWords) => ({
    blackout,
    freezeOutput,
    grandMaster,
  }),
  currentPixelMapper: ({ show: { pixelMapper } }: DeskInWords) => ({
    enabled: pixelMapper.enabled,
    masterOpacity: pixelMapper.masterOpacity,
  }),
  // The selection is worked out from the flags on the fixtures, in patch list order.
  currentSelection: ({ show }: DeskInWords) => ({
    fixtureIds: show.fixtures.filter(({ selected }) => selected).map(({ id }) => id),
  }),
  fixtures({ show }: DeskInWords) {
    // Collected once up front, so that a fixture finds its segments by key and the types are not
    // searched again for each one.
    const segmentIds = new Map<string, string[]>();
    for (const { id, segments = [] } of show.personalities)
      segmentIds.set(
        id,
        segments.map((segment) => segment.id),
      );
    // A fixture whose type is not in the show, or has no segments, gets an empty list.
    return show.fixtures.map((fixture) => ({
      id: fixture.id,
      number: fixture.fixtureNumber,
      name: fixture.name,
      manufacturer: fixture.manufacturer,
      model: fixture.model,
      mode: fixture.mode,
      personalityId: fixture.personalityId,
      selected: fixture.selected,
      segmentIds: segmentIds.get(fixture.personalityId) ?? [],
      selectedSegmentIds: fixture.selectedSegmentIds ?? [],
    }));
  },
  // Only types that a fixture uses are described, in order of first use. Ten fixtures of one type
  // make one entry.
  personalities({ show }: DeskInWords) {
    const ids = new Set(show.fixtures.map(({ personalityId }) => personalityId));
    return [...ids].map((id) => {
      const { manufacturer, model, mode, segments = [] } = findPersonality(id, show.personalities);
      const attributes = describeAttributesForAi(show, id);
      return { id, manufacturer, model, mode, attributes, segments: segments.map(describeSegment) };
    });
  },
  groups: ({ show }: DeskInWords) =>
    show.groups.map(({ id, number, name, fixtureIds }) => ({ id, number, name, fixtureIds })),
  // The free number depends on the show and is set after the spread, so it wins over a field of
  // that name in the fixed text. Groups 1, 2 and 4 give 3.
  groupAuthoring: ({ show }: DeskInWords) => ({
    ...groupAuthoring,
    nextAvailableNumber: nextFreeGroupNumber(show.groups),
    groupCreateInput,
  }),
  // Lists every type stored in the show, used or not, but without attributes. A type that states
  // no source counts as 'native'.
  fixtureLibrary: ({ show }: DeskInWords) =>
    show.personalities.map(({ id, manufacturer, model, mode, shortName, footprint, sourceType = 'native' }) => ({
      ...{ id, manufacturer, model, mode, shortName, footprint, sourceType },
    })),
  patchLocations: ({ show }: DeskInWords) =>
    show.patchLocations.map(({ id, name, layoutType, order }) => ({ id, name, layoutType, order })),
  patchAuthoring: () => patchAuthoring,
  palettes: ({ show }: DeskInWords) => show.palettes.map(describePalette),
  cues: ({ show }: DeskInWords) => show.cues.map(({ id, number, name }) => ({ id, number, name })),
  // Steps are numbered from 0 by their place. An empty label falls back to the name of the cue, so
  // a step is not left nameless while its cue has one.
  cueLists: ({ show }: DeskInWords) =>
    show.cueLists.map(({ id, number, name, currentStepIndex, steps }) => ({
      ...{ id, number, name, currentStepIndex },
      steps: steps.map(({ id, cue, label }, index) => ({
        ...{ id, index, cueId: cue.id, cueNumber: cue.number, name: label || cue.name },
      })),
    })),
  cueListAuthoring: () => cueListAuthoring,
  // Exactly the page whose id equals the desk's activePageId is marked active; with an id that no
  // page has, none is.
  playbackPages: ({ show, activePageId }: DeskInWords) =>
    show.playbackPages.map(({ id, number, name }) => ({ id, number, name, active: id === activePageId })),
  playbacks: ({ show }: DeskInWords) =>
    show.playbacks.map(({ id, handleNumber, pageId, label, assignedType, assignedId }) => ({
      ...{ id, handle: handleNumber, pageId, label, assignedType, assignedId },
    })),
  effectDefinitions: () =>
    effectLibrary.map(({ id, name, category, attributes, controls, defaultParameters }) => ({
      ...{ id, name, category, attributes, controls, defaultParameters },
    })),
  effectAuthoring: () => effectAuthoring,
  // Holds all effects of the show, also those switched off, so 'enabled' has to be read along with
  // the name.
  runningEffects: ({ show }: DeskInWords) =>
    show.effects.map(({ id, name, definitionId, enabled }) => ({ id, name, definitionId, enabled })),
  macros: ({ show }: DeskInWords) =>
    show.macros.map(({ id, number, name, mode, parameters }) => ({
      ...{ id, number, name, mode },
      parameters: parameters.map(({ name, type, defaultValue }) => ({ name, type, defaultValue })),
    })),
  // Comes from the desk's runs, where one macro may appear several times under different run ids.
  macroRuns: ({ runs }: DeskInWords) =>
    runs.map(({ id, macroId, macroName, state }) => ({ id, macroId, macroName, state })),
  workspaces: () => drawerIds.map((id) => ({ id })),
  // Offers the fields marked with macros exactly true; a field without that mark is not listed as
  // writable.
  writableShowRoots: () => fieldsWith(({ macros }) => macros === true),
};

/**
 * Follows the keys of the table, so a new part extends this type by itself.
 */
export type ReferencePart = keyof typeof referenceParts;
