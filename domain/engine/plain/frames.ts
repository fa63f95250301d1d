import { createRecord } from '../../core/maps';
import { clampPercent } from '../../core/numbers';
import { fixtureBreakAddress } from '../../fixtures/break-address';
import { attributeChannels, dmxBreakOf, sharedChannels } from '../../fixtures/shared-channels';
import type { ChannelSource, DmxFrame } from '../../records/light';
import type { RuntimeLevels } from '../../records/playback';
import type { Programmer } from '../../records/programmer';
import type { Show } from '../../records/show';
import { showIndex, type Target } from '../../show/show-index';
import { lightKind, percentToRaw, scaleLight } from '../dmx-values';
import { fixtureMacroChannels, macroSource } from '../fixture-macros';
import { grandMasterFactor, masterFactor } from '../masters';
import { writtenAttribute } from './hold';
import type { Picture } from './values';

type Frames = ReadonlyMap<number, { channels: Uint8Array; sources: Record<number, ChannelSource> }>;

/** The bytes of every universe. Fixtures that overlap are written in show order. */
export function writeFrames(show: Show, picture: Picture, runtimeLevels: RuntimeLevels): DmxFrame[] {
  const frames = show.dmxUniverses.map(({ universe }) => ({
    universe,
    channels: new Uint8Array(512),
    sources: createRecord<ChannelSource>(),
  }));
  const byUniverse: Frames = new Map(frames.map((frame) => [frame.universe, frame]));
  for (const target of showIndex(show).targets) {
    if (!byUniverse.has(target.fixture.universe)) continue;
    const scale =
      (show.grandMaster / 100) *
      masterFactor(show, runtimeLevels, target.id, 'intensity') *
      grandMasterFactor(show, runtimeLevels, target.id);
    writeTarget(byUniverse, target, picture, scale, show.blackout);
  }
  return frames;
}

function writeTarget(
  frames: Frames,
  { id, fixture, unit, isCell }: Target,
  picture: Picture,
  scale: number,
  blackout: boolean,
): void {
  // What a whole fixture holds reaches the cells that have nothing of their own.
  const owner = (key: string) =>
    isCell && !picture.sources[id]?.[key] && picture.sources[fixture.id]?.[key] ? fixture.id : id;
  const sourceOf = (key: string) => picture.sources[owner(key)]?.[key];
  const shownValue = (key: string) => picture.values[owner(key)]?.[key];
  const dimmer = unit.needsVirtualDimmer ? clampPercent(shownValue('dimmer') ?? 0) / 100 : 1;

  for (const attributes of sharedChannels(unit.attributes)) {
    const attribute = writtenAttribute(attributes, sourceOf);
    const start = fixtureBreakAddress(fixture, dmxBreakOf(attribute));
    const frame = start && frames.get(start.universe);
    if (!frame || !isAddress(start.address + attribute.channel - 1)) continue;
    const value = scaleLight(
      shownValue(attribute.key) ?? attribute.homeValue,
      lightKind(attribute, unit),
      scale,
      dimmer,
      blackout,
    );
    const source = sourceOf(attribute.key) ?? {
      fixtureId: fixture.id,
      attribute: attribute.key,
      source: 'Home',
      valueSource: 'Home',
      valueGenerator: 'Default',
      value,
    };
    const { bits, channels } = attributeChannels(attribute);
    let raw = percentToRaw(value, bits);
    for (const channel of channels.toReversed()) {
      const address = start.address + channel - 1;
      if (channel > 0 && isAddress(address)) {
        frame.channels[address - 1] = raw % 256;
        frame.sources[address] = source;
      }
      raw = Math.floor(raw / 256);
    }
  }
}

const isAddress = (address: number) => address >= 1 && address <= 512;

/** Running fixture macros write raw bytes over everything else, also in a blackout. */
export function writeFixtureMacros(show: Show, programmer: Programmer, frames: DmxFrame[]): void {
  const byUniverse = new Map(frames.map((frame) => [frame.universe, frame]));
  for (const channel of fixtureMacroChannels(show, programmer)) {
    const frame = byUniverse.get(channel.universe);
    if (!frame) continue;
    (frame.channels as Uint8Array)[channel.address - 1] = channel.value;
    frame.sources[channel.address] = macroSource(channel);
  }
}
