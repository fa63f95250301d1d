/*
 * Feeds the colour picker from the attributes of the edited fixtures. Mixing attributes become
 * channels with a level, a range and their own commands, while colour temperature attributes
 * become filters that carry only kind, level and range. A colour picked as a whole goes through
 * one command instead of one for each channel.
 */
import { classifyColourTemperature } from '../../../domain/core/colour-temperature';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import type { Attribute } from '../../../domain/records/fixture-types';
import { attributeRange } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import { clearAttribute, holdColour, moveAttribute, pickColour } from '../../commands/programmer/attributes';
import { ColourPicker } from './ColourPicker';
import { useAttributeSummaries } from './use-editor';

/**
 * True only if every key is there, so red and green without blue do not make a pad.
 */
const has = (attributes: readonly Attribute[], ...keys: string[]) =>
  keys.every((key) => attributes.some((attribute) => attribute.key === key));

/** True for what can be mixed on a pad. */
export const mixesColour = (attributes: readonly Attribute[]) =>
  has(attributes, 'red', 'green', 'blue') || has(attributes, 'cyan', 'magenta', 'yellow');

interface ColourControlsProps {
  attributes: readonly Attribute[];
  programmed: ReadonlySet<string>;
}

/** The colour of all edited fixtures. */
export function ColourControls({ attributes, programmed }: ColourControlsProps) {
  const app = useApp();
  const summaries = useAttributeSummaries(attributes);
  // Summaries are matched to attributes by position, so both lists must keep the same order. The
  // attribute has to be the very object from the list; without a summary its level is 0.
  const levelOf = (attribute: Attribute) => summaries[attributes.indexOf(attribute)]?.value ?? 0;
  const channels = attributes
    .filter(({ key }) => isColourMixKey(key))
    .map((attribute) => ({
      key: attribute.key,
      label: attribute.name,
      value: levelOf(attribute),
      ...attributeRange(attribute),
      programmed: programmed.has(attribute.key),
      onClear: () => clearAttribute(app, attribute.key),
      onChange: (value: number, options?: Parameters<typeof moveAttribute>[3]) =>
        moveAttribute(app, attribute.key, value, options),
    }));
  // An attribute without a kind yields an empty list and so disappears from the result.
  const filters = attributes.flatMap((attribute) => {
    const kind = classifyColourTemperature(attribute);
    return kind ? [{ kind, value: levelOf(attribute), ...attributeRange(attribute) }] : [];
  });
  return (
    <ColourPicker
      channels={channels}
      filters={filters}
      onChange={(colour, options) => pickColour(app, colour, options)}
      onHold={() => holdColour(app)}
    />
  );
}
