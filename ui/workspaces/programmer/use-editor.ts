import { type PointerEvent, useMemo, useRef } from 'react';
import { animationSystemsByImage } from '../../../domain/programmer/animation-presets';
import {
  attributeBank,
  attributeBanks,
  fixtureAttributes,
  isFramingBladeAttribute,
  listBankAttributes,
} from '../../../domain/programmer/attribute-banks';
import { attributeTargets, summariseAttribute } from '../../../domain/programmer/attribute-values';
import { functionChoice } from '../../../domain/programmer/function-ranges';
import { sharesChannel } from '../../../domain/programmer/values';
import type { Attribute, Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { baseFixtureId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { editedFixtures, holdFixtures, letGoOfFixtures } from '../../commands/programmer/attributes';

export function useEditedFixtures() {
  const app = useApp();
  const highlighted = useSlice(app.programmer, (state) => state.highlightedFixtureId);
  const held = useSlice(app.programmer, (state) => state.heldFixtures);
  const edited = useSlice(app.show, ({ show }) => editedFixtures(show, highlighted));
  return held ?? edited;
}

/** What is dragged in the editor belongs to the fixtures that were edited when the first finger went down. */
export function useHeldFixtures() {
  const app = useApp();
  const fingers = useRef(new Set<number>()).current;
  return ({ button, isPrimary, pointerId }: PointerEvent) => {
    if (button !== 0) return;
    if (isPrimary) {
      fingers.clear();
      holdFixtures(app);
    }
    fingers.add(pointerId);
    const end = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      removeEventListener('pointerup', end);
      removeEventListener('pointercancel', end);
      fingers.delete(pointerId);
      if (fingers.size === 0) letGoOfFixtures(app);
    };
    addEventListener('pointerup', end);
    addEventListener('pointercancel', end);
  };
}

/** What the edited fixtures can do, and which of it the programmer holds. */
export function useAttributes() {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const types = useSlice(app.show, ({ show }) => show.personalities);
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  const bank = useSlice(app.programmer, (state) => state.activeBank);
  const attributes = useMemo(() => fixtureAttributes(types, fixtures), [types, fixtures]);
  const { controls, choices } = useMemo(() => {
    const first = fixtures.slice(0, 1);
    const { show } = app.show.getState();
    const levelOf = ({ key }: Attribute) => summariseAttribute(values, attributeTargets(show, first, key)).value;
    const own = listBankAttributes(attributes, bank);
    const found = new Map(own.map((attribute) => [attribute.key, functionChoice(attribute, attributes, levelOf)]));
    // Some attributes are there only while another one lets them. Blades have a control that sees to it.
    const isOffered = (attribute: Attribute) =>
      found.get(attribute.key)?.length !== 0 || (bank === 'beam' && isFramingBladeAttribute(attribute));
    return { controls: own.filter(isOffered), choices: found };
  }, [app, fixtures, attributes, bank, values]);
  const programmed = useMemo(() => {
    const ids = new Set(fixtures.map(({ id }) => id));
    const held = Object.keys(values).flatMap((targetId) =>
      ids.has(baseFixtureId(targetId)) ? [values[targetId]] : [],
    );
    const isHeld = ({ key }: Attribute) => held.some((entries) => entries && Object.hasOwn(entries, key));
    return new Set(attributes.filter(isHeld).map(({ key }) => key));
  }, [fixtures, attributes, values]);
  const sharing = useMemo(() => {
    const used = new Set(fixtures.map(({ personalityId }) => personalityId));
    const units = types.filter(({ id }) => used.has(id)).flatMap((type) => [type, ...(type.segments ?? [])]);
    return new Set(attributes.filter(({ key }) => sharesChannel(units, key)).map(({ key }) => key));
  }, [types, fixtures, attributes]);
  const banks = useMemo(
    () =>
      attributeBanks.map((id) => {
        const own = attributes.filter((attribute) => attributeBank(attribute) === id);
        return { id, isEmpty: own.length === 0, isProgrammed: own.some(({ key }) => programmed.has(key)) };
      }),
    [attributes, programmed],
  );
  const animations = useMemo(() => animationSystemsOf(types, fixtures), [types, fixtures]);
  return { fixtures, bank, banks, controls, choices, programmed, sharing, animations };
}

function animationSystemsOf(types: readonly Personality[], fixtures: readonly Fixture[]) {
  const ids = new Set(fixtures.map(({ personalityId }) => personalityId));
  return animationSystemsByImage(types.filter(({ id }) => ids.has(id)));
}

/** What the control of an attribute shows. */
export function useAttributeSummary(attribute: Attribute) {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  const targets = useMemo(
    () => attributeTargets(app.show.getState().show, fixtures, attribute.key),
    [app, fixtures, attribute],
  );
  return summariseAttribute(values, targets);
}
