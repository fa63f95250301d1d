/*
 * Edits a draft of the options that the given fixtures share. The draft is opened once, changed
 * only in local state by the switches and attribute editors, and written to the show by the submit
 * handler, so closing the dialog in another way drops it. Child editors get the draft and one
 * function that merges partial changes into it.
 */
import { type FormEvent, useState } from 'react';
import { counted } from '../../../domain/core/text';
import { type FixtureOptionsForm, firstLiveValue } from '../../../domain/patch/edit-options';
import { useApp } from '../../app/context';
import { liveValue, openFixtureOptions, saveFixtureOptions } from '../../commands/patch/options';
import { Field, ItemEditorDialog } from '../../shared';
import { AddAttribute, AttributeOverrides, LampOverrides } from './AttributeOverrides';
import { FixtureList, useFixtures } from './FixtureList';

interface OptionsDialogProps {
  fixtureIds: readonly string[];
  onClose(): void;
}

/** Hung upside down, too bright, broken: what fixtures do otherwise than their type says. */
export function OptionsDialog({ fixtureIds, onClose }: OptionsDialogProps) {
  const app = useApp();
  // The initialiser runs on the first render only, so a later change of the ids leaves the open
  // draft alone. This object is also the yardstick for unsaved work: the dialog closes easily only
  // while the form is still this very object.
  const [opened] = useState(() => openFixtureOptions(app, fixtureIds));
  const [form, setForm] = useState(opened);
  const fixtures = useFixtures(form.fixtureIds);
  // Merges into the latest state, so two changes in one event both count. Each call makes a new
  // object, so setting a value back to what it was still counts as an edit.
  const change = (fields: Partial<FixtureOptionsForm>) => setForm((before) => ({ ...before, ...fields }));
  const overrides = {
    draft: form,
    attributes: form.attributes,
    // Live values are looked up when asked for and are not part of the draft.
    live: (key: string) => firstLiveValue(form.fixtureIds, key, liveValue(app)),
    change,
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    saveFixtureOptions(app, form);
    onClose();
  };
  return (
    <ItemEditorDialog
      title="Edit Fixture Options"
      subtitle={`${counted(fixtures.length, 'fixture')} selected`}
      className="options-dialog"
      submitLabel="Save Options"
      noValidate
      closesEasily={form === opened}
      onClose={onClose}
      onSubmit={submit}
    >
      <FixtureList label="Selected fixtures" fixtures={fixtures} />
      <div className="options-switches">
        <LampOverrides draft={form} change={change} />
        <Field label="Add attribute">
          <AddAttribute {...overrides} />
        </Field>
      </div>
      {form.overridden.length > 0 ? (
        <AttributeOverrides label="Attribute options" isWide {...overrides} />
      ) : (
        <p className="caption">Add an attribute to configure its patched-fixture behaviour.</p>
      )}
    </ItemEditorDialog>
  );
}
