/*
 * Keeps the bank, the values and the set keys of a preview's controls, all tied to one
 * personality. The lamp's output stays with the caller: set stores the new values and then reports
 * the output that follows from them.
 */
import { useMemo, useState } from 'react';
import { isSameData } from '../../../../../domain/core/identity';
import { createRecord } from '../../../../../domain/core/maps';
import { allPersonalityAttributes } from '../../../../../domain/fixtures/fixture-units';
import type { Attribute, AttributeFamily, Personality } from '../../../../../domain/records/fixture-types';
import type { LampOutput } from '../../../../../domain/visualiser/lamp-output';
import { type PreviewValues, previewOutputAfter, previewValue } from '../../../../../domain/visualiser/preview-output';

interface PreviewState {
  personality: Personality;
  attributes: readonly Attribute[];
  bank: AttributeFamily;
  values: PreviewValues;
  /** What the operator has set. */
  setKeys: ReadonlySet<string>;
}

const startOf = (personality: Personality): PreviewState => ({
  personality,
  attributes: allPersonalityAttributes(personality),
  bank: 'dimmer',
  values: createRecord(),
  setKeys: new Set(),
});

/**
 * An equal personality in a new object keeps what was set; the attributes are compared only when
 * id and mode agree.
 */
const isSameType = (a: Personality, b: Personality) =>
  a === b ||
  (a.id === b.id && a.mode === b.mode && isSameData(allPersonalityAttributes(a), allPersonalityAttributes(b)));

/** What the preview's controls have set. A type with other attributes begins anew. */
export function usePreviewValues(personality: Personality, output: LampOutput, onChange: (output: LampOutput) => void) {
  const [stored, setState] = useState(() => startOf(personality));
  // A fresh start is made during the render, without an effect, so old values never show on a new
  // type. It is stored only with the next choice or change, which is why both build on state and
  // not on stored.
  const state = useMemo(
    () => (isSameType(stored.personality, personality) ? stored : startOf(personality)),
    [stored, personality],
  );
  const { attributes, values, setKeys } = state;
  return {
    ...state,
    choose: (bank: AttributeFamily) => setState({ ...state, bank }),
    valueOf: (attribute: Attribute) => previewValue(attribute, values, output),
    /** The lamp follows the last of them. */
    set(changes: readonly (readonly [attribute: Attribute, value: number])[]) {
      // An empty list of changes does nothing, and the lamp is not reported.
      const changed = changes.at(-1)?.[0];
      if (!changed) return;
      const next = {
        ...state,
        values: createRecord([...Object.entries(values), ...changes.map(([{ key }, value]) => [key, value] as const)]),
        setKeys: new Set([...setKeys, ...changes.map(([{ key }]) => key)]),
      };
      setState(next);
      // Gets the values from next, since the state set above is seen only at the next render.
      onChange(previewOutputAfter(output, { ...next, attributes, changed }));
    },
  };
}
