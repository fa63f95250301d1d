/*
 * Shows the form in which one patched fixture is edited as a draft; the draft goes to the show
 * through `saveFixture` when the form saves. The fields, the break section and the override lists
 * read the same `draft` and hand partial changes to one `change`, which merges them. The type is
 * looked up from the draft, so choosing another personality at once changes which breaks and
 * attributes are offered. The type list is built from the stored fixture instead, so picking in it
 * doesn't alter its entries.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { allPersonalityAttributes } from '../../../domain/fixtures/fixture-units';
import { highestUniverse } from '../../../domain/output/universes';
import { draftFixture, type FixtureDraft, furtherBreaks } from '../../../domain/patch/edit-fixture';
import type { PersonalityReference } from '../../../domain/records/fixture-types';
import type { DmxBreakPatch, Fixture } from '../../../domain/records/patch';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { liveValuesOf, saveFixture } from '../../commands/patch/edit-fixture';
import { NumberField } from '../../fields';
import { Field, IconKey, Select } from '../../shared';
import type { SelectOption } from '../../shared/Select';
import { ItemForm } from '../ItemForm';
import type { ItemEditorProps } from '../item-editor-props';
import { AddressField } from './AddressField';
import { AddAttribute, AttributeOverrides, LampOverrides } from './AttributeOverrides';
import './fixture-editor.css';

/** Who a fixture is, where it is patched, and what it does otherwise than its type. */
export function FixtureEditor({ item: fixture, close }: ItemEditorProps<'fixture'>) {
  const app = useApp();
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  const live = liveValuesOf(app, fixture.id);
  // Kept from the first render, so the heading stays the same if the fixture's number changes
  // while the form is open: opened as 12 and renumbered to 15, it still says 12.
  const [title] = useState(`Edit Fixture ${fixture.fixtureNumber}`);
  // The initialiser runs once, on mount. Later changes to the fixture in the show don't flow into
  // the draft, and picking another personality leaves the other draft fields as they are.
  const [draft, setDraft] = useState(() =>
    draftFixture(fixture, findPersonality(fixture.personalityId, personalities), live),
  );
  // Merges into the latest draft, so two changes in one event both hold. The merge is shallow: a
  // nested record such as `dmxBreaks` must be passed whole, or its other entries are lost.
  const change = (fields: Partial<FixtureDraft>) => setDraft((last) => ({ ...last, ...fields }));
  const type = findPersonality(draft.personalityId, personalities);
  const types = useTypeOptions(fixture);
  const overrides = { draft, attributes: allPersonalityAttributes(type), live, change };
  return (
    <ItemForm
      title={title}
      subtitle="Identity, patch address and personality"
      className="two-columns fixture-editor"
      onClose={close}
      save={() => saveFixture(app, fixture, draft)}
    >
      <div className="item-facts">
        <Field label="Name" className="all">
          <input required value={draft.name} onChange={(event) => change({ name: event.currentTarget.value })} />
        </Field>
        <Field label="ID / slot">
          <NumberField
            value={draft.fixtureNumber}
            integer
            min={1}
            onCommit={(fixtureNumber) => change({ fixtureNumber })}
          />
        </Field>
        <Field label="Universe">
          <NumberField
            value={draft.universe}
            integer
            min={1}
            max={highestUniverse}
            onCommit={(universe) => change({ universe })}
          />
        </Field>
        <Field label="Start address">
          <AddressField value={draft.address} onCommit={change} />
        </Field>
        <Field label="Personality" className="all">
          <Select value={draft.personalityId} options={types} onChange={(personalityId) => change({ personalityId })} />
        </Field>
        <BreakFields breaks={furtherBreaks(type)} draft={draft} change={change} />
      </div>
      <section className="item-contents">
        <h3>Attribute overrides</h3>
        <LampOverrides draft={draft} change={change} />
        <AddAttribute {...overrides} aria-label="Add attribute" className="input add-override" />
        <AttributeOverrides label="Attribute overrides" {...overrides} />
        {draft.overridden.length === 0 && (
          <p className="caption">Add an attribute to configure its patched-fixture overrides.</p>
        )}
      </section>
    </ItemForm>
  );
}

/** The types of the show, and the fixture's own also while it is missing. */
function useTypeOptions({ personalityId }: Fixture): SelectOption<string>[] {
  const app = useApp();
  const personalities = useSlice(app.show, ({ show }) => show.personalities);
  // Needed for the label of a type that the show doesn't hold; undefined if there is no reference
  // either.
  const reference = useSlice(app.show, ({ show }) => byId(show.personalityReferences).get(personalityId));
  const options = personalities.map((type) => ({ value: type.id, label: typeName(type) }));
  // Tests the stored fixture's type, not the draft's, so an absent type stays on offer after
  // another one was picked and the user can go back to it.
  if (personalities.some(({ id }) => id === personalityId)) return options;
  const label = reference ? `Missing: ${typeName(reference)}` : 'Missing personality';
  return [{ value: personalityId, label }, ...options];
}

/**
 * Needs just the three naming fields, so it serves full personalities and bare references alike.
 */
const typeName = ({ manufacturer, model, mode }: PersonalityReference) => `${manufacturer} ${model} - ${mode}`;

interface BreakFieldsProps {
  breaks: readonly string[];
  draft: FixtureDraft;
  change(fields: Partial<FixtureDraft>): void;
}

/** Parts of a fixture that have an address of their own. */
function BreakFields({ breaks, draft, change }: BreakFieldsProps) {
  const app = useApp();
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const { dmxBreaks } = draft;
  // Copies the record and sets one break, which leaves the others and the previous draft object
  // untouched.
  const patch = (dmxBreak: string, place: DmxBreakPatch) => change({ dmxBreaks: { ...dmxBreaks, [dmxBreak]: place } });
  const unpatch = (dmxBreak: string) => {
    // An unpatched break has no key at all, so the entry is taken out, not set to empty. From
    // breaks 2 and 3, unpatching 2 leaves a record with 3 alone.
    const { [dmxBreak]: _, ...others } = dmxBreaks;
    change({ dmxBreaks: others });
  };
  // Must come after the hooks above, as React needs the same hooks in the same order on each
  // render.
  if (breaks.length === 0) return null;
  return (
    <section className="fixture-breaks all" aria-label="Additional DMX breaks">
      <h3>Additional DMX breaks</h3>
      {breaks.map((dmxBreak) => {
        const place = dmxBreaks[dmxBreak];
        // Start values for a break with no place yet. With the draft in universe 4, typing address
        // 40 patches it to 4.40, while picking universe 6 first patches it to 6.1. An address
        // typed with its universe wins, as `next` is spread after `universe`.
        const { universe = draft.universe, address = 1 } = place ?? {};
        // One that was typed with the address may be missing in the show.
        const listed = new Set([...universes.map((entry) => entry.universe), ...(place ? [place.universe] : [])]);
        return (
          <fieldset key={dmxBreak}>
            <legend>{`Break ${dmxBreak}${place ? '' : ' · Not patched'}`}</legend>
            <Field label="Universe">
              <Select
                aria-label={`Break ${dmxBreak} universe`}
                value={place ? String(place.universe) : ''}
                options={[
                  { value: '', label: 'Not patched' },
                  ...[...listed].map((entry) => ({ value: String(entry), label: String(entry) })),
                ]}
                onChange={(next) => (next ? patch(dmxBreak, { universe: Number(next), address }) : unpatch(dmxBreak))}
              />
            </Field>
            <Field label="Start address">
              <AddressField
                aria-label={`Break ${dmxBreak} start address`}
                value={address}
                onCommit={(next) => patch(dmxBreak, { universe, ...next })}
              />
            </Field>
            {place && <IconKey icon={X} look="quiet" label="Unpatch break" onClick={() => unpatch(dmxBreak)} />}
          </fieldset>
        );
      })}
    </section>
  );
}
