/*
 * Reads from the show what the table of values needs, and makes of it a lookup for fixtures and a
 * list of attribute options. Both are memoised, so they stay the same objects until their part of
 * the show changes; the memos of the filters and the memoised lines depend on that.
 */
import { useMemo } from 'react';
import { labelFromCamelCase } from '../../../domain/core/text';
import { ValueTargets } from '../../../domain/cues/value-targets';
import { attributeLabels } from '../../../domain/programmer/attribute-banks';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { SelectOption } from '../../shared/Select';

export function useValueTargets(): ValueTargets {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  const groups = useSlice(app.show, ({ show }) => show.groups);
  // Built from three separate slices, so an edit that leaves these three objects in place does not
  // build the lookup again.
  return useMemo(() => new ValueTargets({ fixtures, personalities, groups }), [fixtures, personalities, groups]);
}

/** Every attribute that a type of the show knows. */
export function useAttributeOptions(): readonly SelectOption<string>[] {
  const app = useApp();
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  // The key becomes the option's value because it is what a row stores; the label is only for
  // reading.
  return useMemo(
    () => [...attributeLabels(personalities)].map(([value, label]) => ({ value, label })),
    [personalities],
  );
}

/** A value may be for something that no type of the show has any more. */
export const attributeOption = (key: string, known: readonly SelectOption<string>[]): SelectOption<string> =>
  known.find(({ value }) => value === key) ?? { value: key, label: labelFromCamelCase(key) };
