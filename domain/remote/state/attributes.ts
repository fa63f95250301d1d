/*
 * Turns the attributes of the highlighted or selected fixtures into plain records with a value, a
 * range, presets and channel functions. `remoteAttributes` gathers and orders the attributes, then
 * builds one preset maker from the fixture types and hands it on, so that presets and channel sets
 * get their labels, colours and pictures by one rule. Their values pass through `chosen` before
 * they reach it. `animatedSlots` also serves the slimming of the show, which must keep the same
 * pictures that are looked up here.
 */
import { createRecord } from '../../core/maps';
import { channelFunctionDmxRange, chosenPresetValue, findModeMasterAttribute } from '../../fixtures/channel-functions';
import { functionName, rangeName } from '../../fixtures/wheels';
import { resetValue } from '../../gdtf/shutters';
import {
  attributeBank,
  attributeBanks,
  attributeFamily,
  compareControls,
  fixtureAttributes,
} from '../../programmer/attribute-banks';
import { attributeTargets, summariseAttribute } from '../../programmer/attribute-values';
import { selectedFixturesInOrder } from '../../programmer/selection';
import type { Attribute, ChannelFunction, Personality } from '../../records/fixture-types';
import type { AnimationSystem, WheelSlotLook } from '../../records/gdtf';
import type { Fixture } from '../../records/patch';
import type { ProgrammerValues } from '../../records/programmer';
import { baseFixtureId, fixturePersonality } from '../../show/show-index';
import { animationSystemViewBox } from '../../visualiser/animation-path';
import type { RemoteAttribute, RemoteChannelFunction, RemotePreset } from '../snapshot';
import type { StateInputs } from './inputs';

/** What the phone can set: of the highlighted fixture, else of all that are selected. */
export function remoteAttributes({ show, programmer, light, desk }: StateInputs): RemoteAttribute[] {
  const { highlightedFixtureId } = desk;
  // A highlighted id that no fixture has gives an empty list, and so no attributes, rather than
  // falling back to the selection.
  const fixtures =
    highlightedFixtureId === null
      ? selectedFixturesInOrder(show)
      : show.fixtures.filter(({ id }) => id === highlightedFixtureId);
  const unsorted = fixtureAttributes(show.personalities, fixtures);
  // The order of `attributeBanks` decides first, then `compareControls` within a bank. An
  // attribute whose bank is not in that list drops out. Sorting in place touches just the array
  // that `filter` has made.
  const attributes = attributeBanks.flatMap((bank) =>
    unsorted.filter((attribute) => attributeBank(attribute) === bank).sort(compareControls),
  );
  const present = { show, values: programmer.values, light };
  const programmed = programmedKeys(programmer.values, fixtures);
  // A set, so that many fixtures of one type have their wheels searched once.
  const types = new Set(fixtures.map((fixture) => fixturePersonality(show, fixture)));
  const presetOf = presetMaker(types);
  return attributes.map((attribute) => {
    const { key, name, presets = [], gdtf } = attribute;
    const targets = attributeTargets(show, fixtures, key);
    const { value, isMixed } = summariseAttribute(present, targets);
    return {
      key,
      name,
      group: attributeFamily(attribute),
      bank: attributeBank(attribute),
      value,
      mixed: isMixed,
      programmed: programmed.has(key),
      defaultValue: resetValue(attribute),
      ...rangeOf(attribute),
      presets: presets.map((preset) => presetOf(chosen(attribute, preset))),
      channelFunctions: (gdtf?.channelFunctions ?? []).map((one) =>
        remoteChannelFunction(one, attribute, attributes, presetOf),
      ),
    };
  });
}

/**
 * A value may be held for a single cell, under an id made of the fixture's and the cell's. Reduced
 * to its fixture, one such value is enough to mark the key as programmed.
 */
function programmedKeys(values: ProgrammerValues, fixtures: readonly Fixture[]): Set<string> {
  const ids = new Set(fixtures.map(({ id }) => id));
  const held = Object.entries(values).filter(([targetId]) => ids.has(baseFixtureId(targetId)));
  return new Set(held.flatMap(([, inner]) => Object.keys(inner)));
}

function rangeOf(attribute: Attribute): { min: number; max: number } {
  const { min, max, gdtf } = attribute;
  const { dmxFrom, dmxTo } = gdtf ?? {};
  // Compared with undefined because 0 is a valid DMX start. One missing end is enough to fall back
  // to the attribute's own range.
  return dmxFrom === undefined || dmxTo === undefined
    ? { min, max }
    : channelFunctionDmxRange(attribute, { dmxFrom, dmxTo });
}

type PresetMaker = (item: WheelSlotLook & { label: string; value: number }) => RemotePreset;

function remoteChannelFunction(
  channelFunction: ChannelFunction,
  attribute: Attribute,
  attributes: readonly Attribute[],
  presetOf: PresetMaker,
): RemoteChannelFunction {
  const { value, modeFrom = 0, modeTo = 0, channelSets = [] } = channelFunction;
  const master = findModeMasterAttribute(channelFunction, attributes);
  // Without a master attribute `modes` is undefined too, so the spread below adds nothing and the
  // three mode fields stay away together.
  const modes = master && channelFunctionDmxRange(master, { dmxFrom: modeFrom, dmxTo: modeTo });
  return {
    label: functionName(channelFunction, attribute.gdtf?.channelFunctions ?? []),
    value,
    ...channelFunctionDmxRange(attribute, channelFunction),
    ...(master && modes && { modeMasterKey: master.key, modeMin: modes.min, modeMax: modes.max }),
    channelSets: channelSets.map((set) => presetOf(chosen(attribute, set))),
  };
}

const chosen = <Preset extends { value: number }>(attribute: Attribute, preset: Preset): Preset => ({
  ...preset,
  value: chosenPresetValue(attribute, preset.value),
});

/** Pictures go along only where they turn in front of the light: a phone shows the piece that the light sees. */
function presetMaker(types: ReadonlySet<Personality>): PresetMaker {
  const systems = createRecord<AnimationSystem>();
  // Where several slots share a picture, the animation system of the first one stands.
  for (const slot of [...types].flatMap(animatedSlots)) systems[slot.imageUrl] ??= slot.animationSystem;
  return ({ label, slotName, value, colour, imageUrl, animationSystem }) => {
    // The item's own animation system goes first, then that of a wheel slot with the same picture.
    // Without a picture or a view box, both animation fields are left out.
    const viewBox = imageUrl && animationSystemViewBox(animationSystem ?? systems[imageUrl]);
    return {
      label: rangeName({ label, slotName }),
      value,
      colour: colour?.hex,
      ...(viewBox && { animationImageUrl: imageUrl, animationViewBox: viewBox }),
    };
  };
}

/** The places on the wheels of a type that have a picture and turn. */
export function animatedSlots({ metadata }: Personality) {
  return (metadata?.wheels ?? [])
    .flatMap(({ slots }) => slots)
    .flatMap((slot) => {
      const { imageUrl, animationSystem } = slot;
      return imageUrl && animationSystem ? [{ ...slot, imageUrl, animationSystem }] : [];
    });
}
