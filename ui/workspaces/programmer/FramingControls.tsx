import type { Attribute } from '../../../domain/records/fixture-types';
import { attributeRange } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import { changeAttributes, clearAttribute, moveAttribute, setAttribute } from '../../commands/programmer/attributes';
import { FramingShutterControl } from './FramingShutterControl';
import { useAttributeSummaries, useEditedFixtures } from './use-editor';

interface FramingControlsProps {
  attributes: readonly Attribute[];
  programmed: ReadonlySet<string>;
}

/** The framing shutters of all edited fixtures. */
export function FramingControls({ attributes, programmed }: FramingControlsProps) {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const summaries = useAttributeSummaries(attributes);
  const items = attributes.map((attribute, place) => {
    const { key, defaultValue } = attribute;
    const { value = 0, isMixed = false } = summaries[place] ?? {};
    return {
      attribute,
      value,
      mixed: isMixed,
      range: attributeRange(attribute),
      programmed: programmed.has(key),
      onChange: (next: number, options?: Parameters<typeof moveAttribute>[3]) => moveAttribute(app, key, next, options),
      onReset: () => setAttribute(app, key, defaultValue),
      onClear: () => clearAttribute(app, key),
    };
  });
  return (
    <FramingShutterControl
      items={items}
      resetKey={fixtures.map(({ id }) => id).join('\0')}
      onChangeMany={(changes, options) => {
        const moved = changes.map(({ item, ...change }) => ({ key: item.attribute.key, ...change }));
        changeAttributes(app, moved, options);
      }}
    />
  );
}
