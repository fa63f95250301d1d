import { useMemo } from 'react';
import { labelFromCamelCase } from '../../../domain/core/text';
import { ValueTargets } from '../../../domain/cues/value-targets';
import { fixtureAttributes } from '../../../domain/programmer/attribute-banks';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { SelectOption } from '../../shared/Select';

export function useValueTargets(): ValueTargets {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  const groups = useSlice(app.show, ({ show }) => show.groups);
  return useMemo(() => new ValueTargets({ fixtures, personalities, groups }), [fixtures, personalities, groups]);
}

/** Every attribute that a type of the show knows. */
export function useAttributeOptions(): readonly SelectOption<string>[] {
  const app = useApp();
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  return useMemo(() => {
    const types = personalities.map(({ id }) => ({ personalityId: id }));
    return fixtureAttributes(personalities, types).map(({ key }) => attributeOption(key));
  }, [personalities]);
}

export const attributeOption = (key: string) => ({ value: key, label: labelFromCamelCase(key) });
