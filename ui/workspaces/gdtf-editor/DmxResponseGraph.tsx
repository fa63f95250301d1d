/*
 * Plots the points that `responseCurve` reads from a DMX profile as a line in a fixed drawing of
 * 500 by 160.
 */
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { responseCurve } from './light-data';

/** How a dimmer follows its channel. */
export function DmxResponseGraph({ profile }: { profile: GdtfNode }) {
  const curve = responseCurve(profile);
  // The tiny floor keeps the division below from dividing by zero when the curve is empty or all
  // its values are 0.
  const largest = Math.max(1e-9, ...curve.map(({ value }) => value));
  // 0 to 100 percent run from x 20 to x 490. The y axis points down: value 0 lies at 140, the
  // largest at 15.
  const points = curve.map(({ percent, value }) => `${20 + 4.7 * percent},${140 - (value / largest) * 125}`);
  return (
    <svg className="chart" viewBox="0 0 500 160" role="img" aria-label="DMX response graph">
      <path className="axis" d="M20 15V140H490" />
      <polyline className="curve" points={points.join(' ')} />
    </svg>
  );
}
