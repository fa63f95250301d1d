import { isPercentInChannelFunction } from '../fixtures/channel-functions';
import type { Attribute, AttributePreset } from '../records/fixture-types';

/** Percent by which a value may miss a range that it was rounded into. */
export const NEAR = 0.5;

/** The presets that a value stands for. Neighbours of a narrow slot count only where none has the value itself. */
export function presetsAt(attribute: Attribute, value: number): AttributePreset[] {
  const { presets = [], gdtf } = attribute;
  const within = (margin: number) =>
    presets.filter((preset) => {
      const set = gdtf?.channelSets?.find(({ label }) => label.trim() === preset.label.trim());
      if (!set) return Math.abs(value - preset.value) <= margin;
      return [value - margin, value, value + margin].some((near) => isPercentInChannelFunction(attribute, set, near));
    });
  const exact = within(0);
  return exact.length > 0 ? exact : within(NEAR);
}
