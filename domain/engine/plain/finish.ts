import { createRecord, ownValue } from '../../core/maps';
import { clampPercent } from '../../core/numbers';
import { isColourMixKey, isRgbKey, virtualDimmerAttribute } from '../../fixtures/attributes';
import { colourOfDimmer, fixtureUnits } from '../../fixtures/fixture-units';
import { hasFixtureOptions, limitToOption, optionValue } from '../../patch/fixture-options';
import type { Attribute } from '../../records/fixture-types';
import type { ChannelSource, ValueMap } from '../../records/light';
import type { RuntimeLevels } from '../../records/playback';
import type { Show } from '../../records/show';
import { type ShowIndex, showIndex, type Target } from '../../show/show-index';
import { activeColourMasters, hexColourPercent } from '../master-colours';
import { masterFixtureSet } from '../masters';
import { isDriven, type Picture, setNestedValue } from './values';

/** A value set on a whole fixture is its cells' own where they have none. */
export function passToCells(show: Show, picture: Picture): void {
  const { values, sources, mergeLists, written, leftToColour } = picture;
  for (const { id, fixture, unit, isCell } of showIndex(show).targets) {
    if (!isCell) continue;
    for (const key of unit.definitions.keys()) {
      const source = sources[fixture.id]?.[key];
      if (!isDriven(source) || isDriven(sources[id]?.[key])) continue;
      // The dimmer above has done it.
      const isDone = unit.isBehindDimmer && unit.definitions.get(key) === virtualDimmerAttribute;
      setNestedValue(values, id, key, isDone ? 100 : (values[fixture.id]?.[key] ?? 0));
      setNestedValue(sources, id, key, { ...source });
      setNestedValue(mergeLists, id, key, mergeLists[fixture.id]?.[key] ?? []);
      setNestedValue(written, id, key, written[fixture.id]?.[key] ?? 0);
      setNestedValue(leftToColour, id, key, leftToColour[fixture.id]?.[key] ?? 0);
    }
  }
}

/** Lets a dimmer value open fixtures without a dimmer channel in white, and colour alone show at its fader's level. */
export function applyVirtualDimmers(show: Show, picture: Picture): void {
  // Cells first: the colour of the whole fixture must not count as a dimmer value for theirs.
  for (const target of showIndex(show).targets.toReversed()) {
    if (target.unit.needsVirtualDimmer) applyVirtualDimmer(target, picture);
  }
}

function applyVirtualDimmer({ id, fixture, unit }: Target, picture: Picture): void {
  const { values, sources } = picture;
  const dimmer = values[id]?.dimmer ?? values[fixture.id]?.dimmer;
  const dimmerSource = sources[id]?.dimmer ?? sources[fixture.id]?.dimmer;
  const isSet = dimmer !== undefined || dimmerSource !== undefined;
  const colours = unit.attributes.filter(({ key }) => isColourMixKey(key));
  const driven = colours.filter(({ key }) => isDriven(sources[id]?.[key]));
  if (driven.length > 0) {
    const left = isSet ? (picture.leftToColour[id]?.dimmer ?? 0) : 1;
    if (left === 0) return;
    const level = unit.isBehindDimmer ? 1 : Math.max(...driven.map(({ key }) => colourLevel(picture, id, key)));
    setNestedValue(values, id, 'dimmer', (values[id]?.dimmer ?? 0) + 100 * level * left);
    for (const { key, group } of driven) {
      if (group !== 'intensity' || level === 0) continue;
      // Its fader is in the value already, and the dimmer brings it in once more.
      const value = clampPercent((values[id]?.[key] as number) / (1 - left + left * level));
      setNestedValue(values, id, key, value);
      setNestedValue(sources, id, key, { ...(sources[id]?.[key] as ChannelSource), value });
    }
    return;
  }
  if (!isSet) return;
  for (const colour of colours) {
    // A lamp with a dimmer keeps its last colour.
    if (unit.isBehindDimmer && sources[id]?.[colour.key]) continue;
    const value = colourOfDimmer(colour, unit);
    const source = sources[id]?.[colour.key] ?? {
      fixtureId: id,
      attribute: colour.key,
      source: dimmerSource?.source ?? 'Virtual Dimmer',
    };
    setNestedValue(values, id, colour.key, value);
    setNestedValue(sources, id, colour.key, { ...source, value });
  }
}

/** 0..1: the highest level in the mix, and 1 for what was written over it. */
function colourLevel({ mergeLists, written }: Picture, targetId: string, key: string): number {
  const levels = (mergeLists[targetId]?.[key] ?? []).map(({ dimmerLevel, level }) => dimmerLevel ?? level);
  const mixed = Math.max(0, ...levels);
  return mixed + (1 - mixed) * (written[targetId]?.[key] ?? 0);
}

/** Pulls the colours of each master's fixtures toward its own. White, amber and UV stay. */
export function applyColourMasters(show: Show, picture: Picture, runtimeLevels: RuntimeLevels, time: number): void {
  const index = showIndex(show);
  for (const { master, colour, amount } of activeColourMasters(show, runtimeLevels, time)) {
    const { red, green, blue } = hexColourPercent(colour);
    const goals = { red, green, blue, cyan: 100 - red, magenta: 100 - green, yellow: 100 - blue };
    for (const fixtureId of masterFixtureSet(show, master)) {
      for (const target of colouredTargets(index, fixtureId)) {
        const { attributes } = target.unit;
        const keys = attributes.some(({ key }) => isRgbKey(key))
          ? (['red', 'green', 'blue'] as const)
          : (['cyan', 'magenta', 'yellow'] as const);
        for (const key of keys) {
          const attribute = attributes.find((candidate) => candidate.key === key);
          if (!attribute) continue;
          const current = picture.values[target.id]?.[key] ?? attribute.homeValue;
          const value = current + (goals[key] - current) * amount;
          setNestedValue(picture.values, target.id, key, value);
          setNestedValue(picture.sources, target.id, key, {
            fixtureId: target.id,
            attribute: key,
            source: `Colour master: ${master.name}`,
            valueSource: master.name,
            valueGenerator: 'Colour Master',
            value,
          });
        }
      }
    }
  }
}

/** The cells of a fixture that has any, else the fixture itself. */
function colouredTargets(index: ShowIndex, fixtureId: string): Target[] {
  const fixture = index.target(fixtureId);
  if (!fixture) return [];
  const [, ...cells] = fixtureUnits(fixture.personality);
  if (cells.length === 0) return [fixture];
  return cells.flatMap(({ suffix }) => index.target(fixtureId + suffix) ?? []);
}

/** Freeze, invert, curve, offset, limits and swap. Returns the values of these fixtures as they were before. */
export function applyFixtureOptions(show: Show, picture: Picture): ValueMap {
  const before: ValueMap = createRecord();
  for (const target of showIndex(show).targets) {
    if (!hasFixtureOptions(target.fixture)) continue;
    before[target.id] = createRecord(Object.entries(picture.values[target.id] ?? {}));
    applyTargetOptions(target, picture);
  }
  return before;
}

function applyTargetOptions({ id, fixture, unit }: Target, { values, sources }: Picture): void {
  const read = ({ key, homeValue }: Attribute) => values[id]?.[key] ?? homeValue;
  const write = ({ key }: Attribute, value: number) => {
    setNestedValue(values, id, key, value);
    const source = sources[id]?.[key];
    if (source) setNestedValue(sources, id, key, { ...source, value });
  };
  for (const attribute of unit.definitions.values()) {
    if (!unit.attributes.includes(attribute)) continue;
    const option = ownValue(fixture.attributeOptions, attribute.key);
    if (option || fixture.fixtureFrozen) {
      write(attribute, optionValue(attribute, option, Boolean(fixture.fixtureFrozen), read(attribute)));
    }
  }
  const pan = unit.attributes.find(({ key }) => key === 'pan');
  const tilt = unit.attributes.find(({ key }) => key === 'tilt');
  if (fixture.swapPanTilt && pan && tilt) {
    const panValue = read(pan);
    write(pan, read(tilt));
    write(tilt, panValue);
  }
  if (!fixture.fixtureFrozen) return;
  for (const attribute of unit.own.values()) {
    const frozen = ownValue(fixture.freezeValues, attribute.key);
    if (frozen !== undefined) write(attribute, limitToOption(frozen, attribute, fixture));
  }
}
