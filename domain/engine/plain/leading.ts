import { createRecord } from '../../core/maps';
import { clampPercent } from '../../core/numbers';
import type { EffectInstance } from '../../records/effects';
import type { PositionValues, ValueMap } from '../../records/light';
import type { Show } from '../../records/show';
import { showIndex } from '../../show/show-index';
import { drivenBy } from '../effect-outputs';
import { besideWay, leadingLeft } from '../leading';
import type { LtpPlaybackState } from '../records';
import { type HeldValues, holdPicture } from './hold';
import { isDriven, type Picture, setNestedValue } from './values';

/** Notes how far lit heads stand beside their way now that these effects have begun or ended. */
export function noteBeside(
  show: Show,
  { values }: Picture,
  places: Readonly<Record<string, PositionValues>>,
  held: HeldValues,
  turned: readonly EffectInstance[],
  { leading, seen }: LtpPlaybackState,
  time: number,
): void {
  const driven = turned.flatMap((effect) => drivenBy(show, effect));
  const isTurned = (id: string, key: string) =>
    driven.some(({ target, attribute }) => target.id === id && attribute.key === key);
  const beside: ValueMap = createRecord();
  for (const { id, fixture, unit } of showIndex(show).targets) {
    for (const { key } of unit.attributes) {
      const place = key === 'pan' || key === 'tilt' ? places[id]?.[key] : undefined;
      if (place === undefined || !seen.lit.has(fixture.id)) continue;
      if (!isTurned(id, key) && !isTurned(fixture.id, key) && leading.beside?.[id]?.[key] === undefined) continue;
      const [shown, rested] = [held.shown[id]?.[key] ?? place, held.values[id]?.[key] ?? place];
      setNestedValue(beside, id, key, besideWay(values[id]?.[key] as number, place, shown, rested));
    }
  }
  Object.assign(leading, { beside, at: time });
}

/** Also back to where nobody drives them. */
export function leadHeads(picture: Picture, { leading }: LtpPlaybackState, time: number): void {
  const { values, sources } = picture;
  const left = leadingLeft(leading, time);
  for (const [id, keys] of Object.entries(leading.beside ?? {})) {
    for (const [key, by] of Object.entries(keys)) {
      const place = values[id]?.[key];
      if (place === undefined) continue;
      const value = clampPercent(place + by * left);
      const source = sources[id]?.[key];
      holdPicture(picture, id, key, value);
      if (isDriven(source)) setNestedValue(sources, id, key, { ...source, value });
    }
  }
}
