import {
  type DmxRange,
  dmxMaximumValue,
  dmxValuePercent,
  findModeMasterAttribute,
  isPercentInChannelFunction,
  physicalValueAtDmx,
} from '../fixtures/channel-functions';
import { isWheel } from '../fixtures/wheels';
import type { Attribute, ChannelFunction } from '../records/fixture-types';
import { isSlowingLabel } from '../visualiser/slot-labels';

// Where a channel turns a gobo, and how fast. Many count from fast to slow, then from slow to fast the other way.

export const rotationLabel = /rotate|rotation|spin|speed|clockwise|\b(cw|ccw)\b/i;
export const stillLabel = /\b(off|none|stop|stopped|no\s+rot(ation)?|no\s+shake)\b/i;

/** An end of a named range in which a channel turns the gobo, or lets it stand. */
interface SpeedPoint {
  raw: number;
  speed: number;
  isStill: boolean;
  own: ChannelFunction;
  set: DmxRange & { label: string };
}

const turns = (gobo: Attribute, { attributeName, label, channelSets = [] }: ChannelFunction) =>
  /rot(?!ating)|spin/i.test(attributeName ?? label) ||
  (!isWheel(gobo) && channelSets.some((set) => rotationLabel.test(set.label)));

function speedPoints(gobo: Attribute): SpeedPoint[] {
  const { gdtf, name: label } = gobo;
  const maximum = dmxMaximumValue(gobo);
  const whole = gdtf?.channelSets?.length ? [{ dmxFrom: 0, dmxTo: maximum, ...gdtf, label }] : [];
  let end = -1;
  return (gdtf?.channelFunctions?.length ? gdtf.channelFunctions : whole).flatMap((own) => {
    // The same values again are those of another mode.
    if (!turns(gobo, own) || own.dmxFrom <= end) return [];
    end = own.dmxTo;
    const sets = own.channelSets?.length ? own.channelSets : [{ ...own, label: '' }];
    return sets.flatMap((set) =>
      [set.dmxFrom, set.dmxTo].map((raw) => {
        const speed = physicalValueAtDmx(gobo, raw, maximum, own) ?? 0;
        return { raw, speed, isStill: stillLabel.test(set.label), own, set };
      }),
    );
  });
}

/** Whether a gobo that this channel can turn stands still while nobody does so. */
export function restsStill(gobo: Attribute): boolean {
  return speedPoints(gobo).some(({ isStill, set }) => isStill && isPercentInChannelFunction(gobo, set, gobo.homeValue));
}

/**
 * From where on to where a gobo turns faster and faster one way, in percent: the last such range of its channel. Nothing where
 * the fixture file doesn't tell.
 */
export function speedRange(gobo: Attribute): [slow: number, fast: number] | undefined {
  const points = speedPoints(gobo);
  const last = points.findLastIndex(({ isStill }) => !isStill);
  const end = points[last];
  if (!end) return undefined;
  const first = points.findLastIndex(
    ({ isStill, own, speed }, index) => index < last && (isStill || own !== end.own || speed * end.speed < 0),
  );
  const run = points.slice(first + 1, last + 1);
  const [start = end, before] = [run[0], points[first]];
  const top = Math.max(...run.map(({ speed }) => Math.abs(speed)));
  // Files that leave the speeds out mean 0 to 1.
  const isKnown = top > 1;
  const slowsDown = isKnown
    ? Math.abs(start.speed) > Math.abs(end.speed)
    : isSlowingLabel(start.set.label.toLowerCase());
  if (!isKnown && !before && !slowsDown) return undefined;
  const percent = (raw: number) => dmxValuePercent(raw, gobo);
  if (slowsDown) return [percent(end.raw), percent(start.raw)];
  const fastest = run.findLast(({ speed, set }) => isKnown && set.label && Math.abs(speed) > 0.99 * top) ?? end;
  return [percent(slowEnd(start, before)), percent(fastest.raw)];
}

/** Beside the place where it stands, or where its direction changes. */
function slowEnd(start: SpeedPoint, before: SpeedPoint | undefined): number {
  if (before?.isStill) return before.set.dmxFrom;
  if (before?.own !== start.own) return start.raw;
  return before.raw + ((start.raw - before.raw) * before.speed) / (before.speed - start.speed);
}

/** The places of a wheel in which another channel turns the gobo. One that turns it already at home doesn't count. */
export function placesThatTurn<Gobo extends Attribute>(wheel: Gobo, gobos: readonly Gobo[]): DmxRange[] {
  return gobos.flatMap((gobo) => {
    const own = gobo.gdtf?.channelFunctions?.find((one) => turns(gobo, one));
    if (!own?.modeMaster || findModeMasterAttribute(own, gobos) !== wheel || !restsStill(gobo)) return [];
    return [{ dmxFrom: own.modeFrom ?? 0, dmxTo: own.modeTo ?? 0 }];
  });
}
