/*
 * Opens and saves the options of one or more fixtures that are edited together. Reading merges the
 * attributes of all their types, marks those that some fixture has configured, and fills the form
 * from the first fixture and the live values. Saving works out the new fields of each fixture from
 * the show before anything changes; the edit it returns only writes them to the draft.
 */
import { createRecord, ownValue } from '../core/maps';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { Attribute } from '../records/fixture-types';
import type { Fixture, FixtureAttributeOption } from '../records/patch';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { byId } from '../show/show-index';
import { isAttributeOptionConfigured } from './attribute-options';
import type { AttributeOverride, OverridesDraft } from './edit-fixture';
import { freezeValueFor, valuesToFreeze } from './fixture-options';

/** The options of several fixtures, as they are edited together. */
export interface FixtureOptionsForm extends OverridesDraft {
  fixtureIds: readonly string[];
  /** All that the fixtures have, by name. */
  attributes: readonly Attribute[];
}

/** What comes of an attribute at this moment, in percent. */
export type LiveValues = (fixtureId: string, key: string) => number | undefined;

/** What the first of the fixtures that has the attribute does with it. */
export function firstLiveValue(fixtureIds: readonly string[], key: string, liveValue: LiveValues): number | undefined {
  for (const id of fixtureIds) {
    const value = liveValue(id, key);
    // A live value of 0 counts: only undefined passes the question on to the next fixture.
    if (value !== undefined) return value;
  }
  return undefined;
}

/** The form opens with the options of the first fixture. */
export function readFixtureOptions(
  show: Pick<Show, 'fixtures' | 'personalities'>,
  fixtureIds: readonly string[],
  liveValue: LiveValues,
): FixtureOptionsForm {
  // Ids that the show does not know drop out here, so the first fixture is the first one found, in
  // the order asked for.
  const fixtures = fixtureIds.flatMap((id) => byId(show.fixtures).get(id) ?? []);
  const types = byId(show.personalities);
  const usedTypes = new Set(fixtures.flatMap(({ personalityId }) => types.get(personalityId) ?? []));
  const attributes = new Map<string, Attribute>();
  for (const type of usedTypes) {
    for (const attribute of allPersonalityAttributes(type)) {
      // Where two types share a key, the type of the earlier fixture wins, and its home value is
      // the fallback below.
      if (!attributes.has(attribute.key)) attributes.set(attribute.key, attribute);
    }
  }
  const stored = new Map<string, FixtureAttributeOption>();
  for (const { attributeOptions } of fixtures) {
    // The earliest fixture that stores an option for a key decides whether the key counts as
    // overridden, even if the first fixture has none.
    for (const [key, option] of Object.entries(attributeOptions ?? {})) if (!stored.has(key)) stored.set(key, option);
  }
  const overridden = [...stored].flatMap(([key, option]) => {
    const attribute = attributes.get(key);
    return attribute && isAttributeOptionConfigured(option, attribute) ? [key] : [];
  });
  const [first] = fixtures;
  const ids = fixtures.map(({ id }) => id);
  // Stored options come from the first fixture alone. If only the second has the key, the record
  // starts with nothing but a value: the live one, else the home value, else 0.
  const recordOf = (key: string): AttributeOverride => ({
    ...ownValue(first?.attributeOptions, key),
    value: firstLiveValue(ids, key, liveValue) ?? attributes.get(key)?.homeValue ?? 0,
  });
  return {
    fixtureIds: ids,
    attributes: [...attributes.values()].sort((a, b) => a.name.localeCompare(b.name)),
    overridden,
    overrides: createRecord(overridden.map((key) => [key, recordOf(key)])),
    swapPanTilt: Boolean(first?.swapPanTilt),
    fixtureFrozen: Boolean(first?.fixtureFrozen),
  };
}

/**
 * Gives every fixture the options of the form that its type has, in place of its own. One whose type is missing keeps
 * them: nobody sees them in the form.
 */
export function saveFixtureOptions(show: Show, form: FixtureOptionsForm, liveValue: LiveValues): ShowEdit {
  const wanted = new Set(form.fixtureIds);
  const types = byId(show.personalities);
  const updated = new Map<string, Partial<Fixture>>();
  for (const fixture of show.fixtures) {
    if (!wanted.has(fixture.id)) continue;
    const type = types.get(fixture.personalityId);
    updated.set(
      fixture.id,
      type
        ? optionsOf(fixture, allPersonalityAttributes(type), form, liveValue)
        : { fixtureFrozen: form.fixtureFrozen },
    );
  }
  const fixtures = updated.size === 1 ? 'fixture' : 'fixtures';
  const status = `Updated fixture options for ${updated.size} ${fixtures}`;
  if (updated.size === 0) return { status };
  return {
    undoLabel: `Edit options of ${updated.size} ${fixtures}`,
    status,
    apply(draft) {
      // Places are those in the show, so the draft must still hold the same fixtures in the same
      // order. Fields that are undefined are written too and clear what was there.
      for (const [place, { id }] of show.fixtures.entries()) {
        const fields = updated.get(id);
        if (fields) Object.assign(draft.fixtures[place] as Fixture, fields);
      }
    },
  };
}

function optionsOf(
  fixture: Fixture,
  attributes: readonly Attribute[],
  { overridden, overrides, swapPanTilt, fixtureFrozen }: FixtureOptionsForm,
  liveValue: LiveValues,
): Partial<Fixture> {
  const own = new Map(attributes.map((attribute) => [attribute.key, attribute]));
  const listed = overridden.flatMap((key) => {
    const override = ownValue(overrides, key);
    return override ? [[key, override] as const] : [];
  });
  const options = listed.flatMap(([key, override]) => {
    const attribute = own.get(key);
    return attribute ? [[key, optionOf(override, attribute)] as const] : [];
  });
  // The new record replaces all former options, so a key taken off the list is gone. Swapping is
  // kept only for a type with both pan and tilt; otherwise undefined is written.
  const fields: Partial<Fixture> = {
    attributeOptions: createRecord(options),
    swapPanTilt: (swapPanTilt && own.has('pan') && own.has('tilt')) || undefined,
    fixtureFrozen,
  };
  // Without a freeze the field stays out, and the fixture keeps the freeze values it had.
  if (fixtureFrozen) {
    const live = (key: string) => liveValue(fixture.id, key);
    const given = listed.map(([key, { value }]) => [key, value] as const);
    fields.freezeValues = valuesToFreeze(fixture, own.keys(), live, given);
  }
  return fields;
}

/**
 * The value belongs to the form and is not stored. With value 40, freezeValue 10 and frozen set,
 * the 10 is dropped and a new freeze value is worked out from 40; without frozen none is stored.
 */
function optionOf(
  { value, freezeValue: _, ...option }: AttributeOverride,
  attribute: Attribute,
): FixtureAttributeOption {
  return option.frozen ? { ...option, freezeValue: freezeValueFor(attribute, option, value) } : option;
}
