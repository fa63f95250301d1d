/*
 * Shows the patch form for one picked type and writes each edit straight into the shared store, so
 * there is no local draft to hand back on submit. Most fields only set their own value. The
 * universe and the auto-address switch go through commands, and an entered address is marked as
 * the user's own. From the show, the type and the wanted start it also works out whether the
 * fixtures would begin elsewhere, and warns before anything is patched.
 */
import { useMemo } from 'react';
import { breakFootprints } from '../../../domain/fixtures/break-address';
import { highestUniverse } from '../../../domain/output/universes';
import { describeMovedStart, findNextFreePatchPosition, universeSize } from '../../../domain/patch/addresses';
import { shortModelName } from '../../../domain/patch/fixture-types';
import type { Personality } from '../../../domain/records/fixture-types';
import { sortedPatchLocations } from '../../../domain/stage/locations';
import { hangingPositionOptions, isTrussLayoutType } from '../../../domain/stage/trusses';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { chosenLocationId, patchForm, setAutoAddress, setPatchUniverse } from '../../commands/patch/patch-form';
import { CheckBox, Field, Notice, Select } from '../../shared';
import { FixtureThumbnail } from './FixtureThumbnail';
import { FormNumber } from './FormNumber';
import { useFirstField } from './use-first-field';

interface PatchFieldsProps {
  personality: Personality;
  /** Why they could not be patched. */
  problem: string;
}

/** How many fixtures of the chosen type there are, and where they go. */
export function PatchFields({ personality, problem }: PatchFieldsProps) {
  const app = useApp();
  const store = patchForm(app);
  const form = useSlice(store, (state) => state);
  const show = useSlice(app.show, (state) => state.show);
  // Goes to the count field, the first one to fill in. The dialog keys this component by type id,
  // so picking another type mounts it anew.
  const count = useFirstField();
  const { manufacturer, model, mode } = personality;
  // One footprint for each DMX break, printed side by side: breaks of 16 and 3 channels read "16 +
  // 3 DMX channels".
  const channels = breakFootprints(personality).map(([, footprint]) => footprint);
  const short = shortModelName(model);
  // Worked out from the show and the form together, not taken straight from the form. The select
  // and the chord check below both use this result, so they can't disagree.
  const locationId = chosenLocationId(show, form);
  const locations = sortedPatchLocations(show);
  // Unassigned matches no location, so its layout type is undefined. Without chords the select is
  // disabled and shows "Not applicable", but the chord in the form is kept and shows again once a
  // truss is chosen.
  const hasChords = isTrussLayoutType(locations.find(({ id }) => id === locationId)?.layoutType);

  // Taken out as plain numbers so that the memo below depends on them and not on the whole form.
  // Typing a name prefix then doesn't search the show for a free position again.
  const { universe, address } = form;
  const moved = useMemo(() => {
    const wanted = { universe, address };
    // A number that is out of bounds for the moment has no place to search from. Address 0 in
    // universe 1 fails the check, so the text is empty and no warning appears.
    const isPlace = universe >= 1 && universe <= highestUniverse && address >= 1 && address <= universeSize;
    return isPlace ? describeMovedStart(wanted, findNextFreePatchPosition(show, personality, wanted)) : '';
  }, [show, personality, universe, address]);

  // Only for fields where the value alone is stored. Universe and address have handlers of their
  // own, because editing them touches more than one value.
  const number = (field: 'count' | 'startNumber') => ({
    value: form[field],
    // The computed key writes just this field; the store merges it and leaves the others as they
    // are.
    onChange: (value: number) => store.setState({ [field]: value }),
  });
  return (
    <section className="patch-fields" aria-label="New fixtures">
      <header className="type-header">
        <FixtureThumbnail personality={personality} />
        <div>
          <b>{`${manufacturer} ${model}`}</b>
          <p className="caption">{`${mode} · ${channels.join(' + ')} DMX channels`}</p>
        </div>
      </header>
      {problem && (
        <p className="editor-error" role="alert">
          {problem}
        </p>
      )}
      <FormNumber ref={count} label="Count" min={1} max={128} {...number('count')} />
      <FormNumber
        label="Universe"
        min={1}
        max={highestUniverse}
        value={universe}
        onChange={(value) => setPatchUniverse(app, personality, value)}
      />
      <FormNumber
        label="Address"
        min={1}
        max={universeSize}
        value={address}
        onChange={(value) => store.setState({ address: value, hasOwnAddress: true })}
        onFullAddress={(place) => store.setState({ ...place, hasOwnAddress: true })}
      />
      <FormNumber label="Start No." min={1} {...number('startNumber')} />
      <Field label="Location">
        <Select
          value={locationId}
          options={[
            { value: '', label: 'Unassigned' },
            ...locations.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={(id) => store.setState({ locationId: id })}
        />
      </Field>
      <Field label="Truss chord">
        <Select
          disabled={!hasChords}
          title={hasChords ? "Select the fixture's truss chord" : 'Choose a truss location to select a chord'}
          value={hasChords ? form.trussChord : ''}
          options={
            hasChords
              ? [...hangingPositionOptions, { value: 'alternate', label: 'Alternate' }]
              : [{ value: '', label: 'Not applicable' }]
          }
          onChange={(trussChord) => store.setState({ trussChord })}
        />
      </Field>
      <Field label="Name prefix" className="wide">
        <input
          placeholder={`${short} 1, ${short} 2...`}
          value={form.namePrefix}
          onChange={(event) => store.setState({ namePrefix: event.currentTarget.value })}
        />
      </Field>
      <div className="wide">
        <CheckBox
          label="Auto-address and avoid conflicts"
          checked={form.autoAddress}
          onChange={(autoAddress) => setAutoAddress(app, autoAddress)}
        />
        <CheckBox
          label="Create default groups and palettes"
          checked={form.createDefaults}
          onChange={(createDefaults) => store.setState({ createDefaults })}
        />
      </div>
      {moved && (
        <div className="wide">
          <Notice tone="warning">{moved}.</Notice>
        </div>
      )}
    </section>
  );
}
