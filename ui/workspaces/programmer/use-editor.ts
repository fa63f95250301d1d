/*
 * Works out which fixtures the editor acts on and what its controls show for them. Fixtures held
 * during a drag take the place of the current selection or highlight, and all other hooks build on
 * that answer. What a control shows is read from the displayed output by a stable reader function,
 * and equal results keep their identity so that later memos are not computed again. useAttributes
 * joins these parts for the workspace, and freezes the offered functions while fixtures are held.
 */
import { type PointerEvent, useMemo, useRef } from 'react';
import { isSameData, memoised } from '../../../domain/core/identity';
import type { OutputEngineResult } from '../../../domain/engine/runtime';
import { animationSystemsByImage } from '../../../domain/programmer/animation-presets';
import {
  attributeBank,
  attributeBanks,
  fixtureAttributes,
  isFramingBladeAttribute,
  listBankAttributes,
} from '../../../domain/programmer/attribute-banks';
import {
  type AttributeSummary,
  attributeTargets,
  type Present,
  summariseAttribute,
} from '../../../domain/programmer/attribute-values';
import { functionChoice } from '../../../domain/programmer/function-ranges';
import { sharesChannel } from '../../../domain/programmer/values';
import type { Attribute, Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { baseFixtureId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { editedFixtures, holdFixtures, letGoOfFixtures } from '../../commands/programmer/attributes';
import { presentOf } from '../../commands/programmer/present';

/**
 * Held fixtures win until they are let go. A new selection or highlight made meanwhile reaches the
 * controls only after that.
 */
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
  // The pointers now down. The ref keeps one set for all renders, since a finger may be lifted
  // long after the render in which it went down.
  const fingers = useRef(new Set<number>()).current;
  return ({ button, isPrimary, pointerId }: PointerEvent) => {
    if (button !== 0) return;
    // A primary pointer starts a new gesture. Clearing drops an id whose end was never seen, which
    // would otherwise keep the set from becoming empty. Further fingers only join the hold.
    if (isPrimary) {
      fingers.clear();
      holdFixtures(app);
    }
    fingers.add(pointerId);
    // Listens on the window, because a drag may end outside the control. Whichever of the two
    // events comes first removes both listeners.
    const end = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      removeEventListener('pointerup', end);
      removeEventListener('pointercancel', end);
      fingers.delete(pointerId);
      // With fingers 1 and 2 down, lifting 1 leaves the hold in place, and lifting 2 ends it.
      if (fingers.size === 0) letGoOfFixtures(app);
    };
    addEventListener('pointerup', end);
    addEventListener('pointercancel', end);
  };
}

/**
 * Reads something from what the lamps do now. It renders again only when that says something else; `read` has to stay the
 * same function for as long as it reads the same.
 */
function usePresent<Answer extends readonly unknown[]>(read: (present: Present) => Answer): Answer {
  const app = useApp();
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other values are read anew, before the next picture of the lamps
  const answerAt = useMemo(() => {
    let last: Answer | undefined;
    return memoised(({ beneathHighlight }: OutputEngineResult) => {
      // The light comes last in the object, so it replaces any that presentOf supplies.
      const next = read({ ...presentOf(app), light: beneathHighlight.visualiserEngine });
      // Equal data gives back the earlier array, which keeps the memos that depend on it valid.
      if (last === undefined || !isSameData(last, next)) last = next;
      return last;
    });
  }, [app, read, values]);
  return useSlice(app.output, ({ displayed }) => answerAt(displayed));
}

/** What the controls of these attributes show. */
export function useAttributeSummaries(attributes: readonly Attribute[]): readonly AttributeSummary[] {
  const app = useApp();
  const fixtures = useEditedFixtures();
  // Finds the targets once for each set of fixtures and attributes. Callers should pass the same
  // array while nothing changes, or usePresent gets a new reader on every render.
  const read = useMemo(() => {
    const { show } = app.show.getState();
    const targets = attributes.map(({ key }) => attributeTargets(show, fixtures, key));
    return (present: Present) => targets.map((own) => summariseAttribute(present, own));
  }, [app, fixtures, attributes]);
  return usePresent(read);
}

/** What the edited fixtures can do, and which of it the programmer holds. */
export function useAttributes() {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const types = useSlice(app.show, ({ show }) => show.personalities);
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  const bank = useSlice(app.programmer, (state) => state.activeBank);
  const attributes = useMemo(() => fixtureAttributes(types, fixtures), [types, fixtures]);
  const own = useMemo(() => listBankAttributes(attributes, bank), [attributes, bank]);
  const readFunctions = useMemo(() => {
    // The first edited fixture alone decides which functions are offered.
    const first = fixtures.slice(0, 1);
    return (present: Present) => {
      const levelOf = ({ key }: Attribute) =>
        summariseAttribute(present, attributeTargets(present.show, first, key)).value;
      // The answers stand in the order of `own`; the pairing by place below relies on it.
      return own.map((attribute) => functionChoice(attribute, attributes, levelOf));
    };
  }, [fixtures, attributes, own]);
  const functions = usePresent(readFunctions);
  // While a hand is on them, no cue takes one away.
  const isHeld = useSlice(app.programmer, ({ heldFixtures }) => heldFixtures !== null);
  const offered = useRef({ own, functions });
  // A new `own` replaces the pair even during a hold. Otherwise new attributes would be matched
  // with the old functions by place.
  if (!isHeld || offered.current.own !== own) offered.current = { own, functions };
  const { functions: shown } = offered.current;
  const { controls, choices } = useMemo(() => {
    // An empty list hides its attribute. An attribute with no list at all stays, since undefined
    // is not 0.
    const found = new Map(own.map(({ key }, place) => [key, shown[place]]));
    // Some attributes are there only while another one lets them. Blades have a control that sees to it.
    const isOffered = (attribute: Attribute) =>
      found.get(attribute.key)?.length !== 0 || (bank === 'beam' && isFramingBladeAttribute(attribute));
    return { controls: own.filter(isOffered), choices: found };
  }, [own, shown, bank]);
  // Covers all attributes, not just the active bank, because every tab shows whether its bank is
  // programmed.
  const programmed = useMemo(() => {
    const ids = new Set(fixtures.map(({ id }) => id));
    // Values are stored by target, so each target is traced back to its fixture before it is
    // compared with the edited ones.
    const held = Object.keys(values).flatMap((targetId) =>
      ids.has(baseFixtureId(targetId)) ? [values[targetId]] : [],
    );
    const isHeld = ({ key }: Attribute) => held.some((entries) => entries && Object.hasOwn(entries, key));
    return new Set(attributes.filter(isHeld).map(({ key }) => key));
  }, [fixtures, attributes, values]);
  const sharing = useMemo(() => {
    const used = new Set(fixtures.map(({ personalityId }) => personalityId));
    // The segments of a type are examined beside the type itself.
    const units = types.filter(({ id }) => used.has(id)).flatMap((type) => [type, ...(type.segments ?? [])]);
    return new Set(attributes.filter(({ key }) => sharesChannel(units, key)).map(({ key }) => key));
  }, [types, fixtures, attributes]);
  const banks = useMemo(
    () =>
      attributeBanks.map((id) => {
        // Banks without attributes stay in the list and are only marked as empty, so the tabs keep
        // their places.
        const own = attributes.filter((attribute) => attributeBank(attribute) === id);
        return { id, isEmpty: own.length === 0, isProgrammed: own.some(({ key }) => programmed.has(key)) };
      }),
    [attributes, programmed],
  );
  const animations = useMemo(() => animationSystemsOf(types, fixtures), [types, fixtures]);
  return { fixtures, bank, banks, controls, choices, programmed, sharing, animations };
}

/**
 * Limited to the types of the edited fixtures. PresetKeys looks up a preset's picture in the
 * result.
 */
function animationSystemsOf(types: readonly Personality[], fixtures: readonly Fixture[]) {
  const ids = new Set(fixtures.map(({ personalityId }) => personalityId));
  return animationSystemsByImage(types.filter(({ id }) => ids.has(id)));
}
