import { roundToHundredth } from '../core/numbers';
import type { Attribute } from '../records/fixture-types';
import type { ChannelSource } from '../records/light';
import type { Show } from '../records/show';
import { targetAttribute, targetFixture } from '../show/show-index';

/** Who drives a channel, as the DMX viewer shows it. */
export interface ChannelDescription {
  fixtureLine: string;
  attributeLine: string;
  sourceLine: string;
  /** The three lines, joined by line breaks. */
  title: string;
}

/** Up to two decimals, without trailing zeros. */
export function formatPercent(value: number): string {
  return `${roundToHundredth(value)}%`;
}

/** Where a value comes from and what made it, for records that tell it only by their label. */
export function channelValueSource(source: ChannelSource): { valueSource: string; valueGenerator: string } {
  const { source: label } = source;
  if (source.valueSource || source.valueGenerator) {
    return { valueSource: source.valueSource || label, valueGenerator: source.valueGenerator || 'Direct' };
  }
  if (label.startsWith('Programmer effect')) return { valueSource: 'Programmer', valueGenerator: 'Effect' };
  if (label.startsWith('Programmer')) {
    return { valueSource: 'Programmer', valueGenerator: label.includes('palette') ? 'Preset' : 'Direct' };
  }
  if (label.startsWith('Pixel Mapper')) {
    const name = label.replace(/^Pixel Mapper:?\s*/, '');
    const live = name === '' || name === 'Live';
    return { valueSource: live ? 'Programmer' : name, valueGenerator: 'Pixel Mapper' };
  }
  if (label === 'Home') return { valueSource: 'Home', valueGenerator: 'Default' };
  if (label === 'LTP hold') return { valueSource: 'LTP Hold', valueGenerator: 'Held Value' };
  return { valueSource: label, valueGenerator: 'Direct' };
}

export function describeDmxChannelSource(
  show: Show,
  source: ChannelSource | undefined,
  dmxValue: number,
): ChannelDescription {
  if (!source?.fixtureId || !source.attribute) {
    return describe('Unpatched channel', `No attribute - DMX ${dmxValue}`, 'No value source - No generator');
  }
  const fixture = targetFixture(show, source.fixtureId);
  const attribute = channelAttribute(show, source);
  const { valueSource, valueGenerator } = channelValueSource(source);
  return describe(
    fixture ? `${fixture.fixtureNumber} - ${fixture.model} - ${fixture.name}` : source.fixtureId,
    `${attribute?.name || source.attribute} - ${formatPercent(source.value)} - DMX ${dmxValue}`,
    `${valueSource} - ${valueGenerator}`,
  );
}

/** As the cell defines it, else as its fixture does. */
export function channelAttribute(show: Show, { fixtureId, attribute }: ChannelSource): Attribute | undefined {
  const fixture = targetFixture(show, fixtureId);
  return targetAttribute(show, fixtureId, attribute) ?? (fixture && targetAttribute(show, fixture.id, attribute));
}

function describe(fixtureLine: string, attributeLine: string, sourceLine: string): ChannelDescription {
  return { fixtureLine, attributeLine, sourceLine, title: [fixtureLine, attributeLine, sourceLine].join('\n') };
}
