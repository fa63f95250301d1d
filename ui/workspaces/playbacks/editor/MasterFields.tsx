/*
 * Edits the master behind a handle: which one it is, its name and number, the range of the fader
 * and what it controls. All of it lives in the draft, so a shared master from the show is changed
 * here only as a copy. The type decides between two kinds of membership: a grand master lists what
 * is excluded, any other type lists what is included. The member lists are built as data and drawn
 * by one component, which reports complete id lists back.
 */
import { fixtureDisplayLabel } from '../../../../domain/patch/fixture-types';
import { createMasterDraft, type MasterDraft, type MasterMembership } from '../../../../domain/playback/editing';
import { masterTypeNames } from '../../../../domain/playback/masters';
import type { Show } from '../../../../domain/records/show';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { NumberField } from '../../../fields';
import { CheckBox, Field, Key, Select } from '../../../shared';
import type { DraftProps } from './PlaybackEditor';

/** The master that the fader moves, and what it controls. */
export function MasterFields({ draft, change }: DraftProps) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const { master, masterMin, masterMax } = draft;
  const { type } = master;
  // Copies the master before changing it. After choose, the draft may hold the very object from
  // the show, which must not be altered in place.
  const changeMaster = (fields: Partial<MasterDraft>) => change({ master: { ...master, ...fields } });
  // An existing master also gives its name to the handle. The blank entry matches none and starts
  // a new draft of the same type, with the handle's name left as it was.
  const choose = (id: string) => {
    const existing = show.masters.find((candidate) => candidate.id === id);
    change(existing ? { master: existing, name: existing.name } : { master: createMasterDraft(show, type) });
  };
  const isGrand = type === 'grand';
  // A master without an id is a new one and shows the "Create new" entry. Only masters of the same
  // type are offered, so the type cannot change here. The range is stored beside the master in the
  // draft, not in it.
  return (
    <>
      <div className="editor-fields">
        <Field label="Shared master">
          <Select
            value={master.id ?? ''}
            options={[
              { value: '', label: `Create new ${masterTypeNames[type]}` },
              ...show.masters
                .filter((candidate) => candidate.type === type)
                .map(({ id, number, name }) => ({ value: id, label: `${number} ${name}` })),
            ]}
            onChange={choose}
          />
        </Field>
        <Field label="Master name">
          <input required value={master.name} onChange={(event) => changeMaster({ name: event.currentTarget.value })} />
        </Field>
        <Field label="Master number">
          <NumberField
            value={master.number}
            integer
            min={1}
            commitWhileTyping
            onCommit={(number) => changeMaster({ number })}
          />
        </Field>
        <Field label="Fader minimum %">
          <NumberField
            value={masterMin}
            step={0.1}
            commitWhileTyping
            onCommit={(minimum) => change({ masterMin: minimum })}
          />
        </Field>
        <Field label="Fader maximum %">
          <NumberField
            value={masterMax}
            step={0.1}
            commitWhileTyping
            onCommit={(maximum) => change({ masterMax: maximum })}
          />
        </Field>
      </div>
      <h3>{isGrand ? 'Grand master exclusions' : 'Controlled items'}</h3>
      {isGrand && <p className="caption">Excluded fixtures continue to output at their resolved intensity.</p>}
      <div className="editor-members">
        {memberLists(show, isGrand).map(({ title, field, items, selected }) => (
          <Members
            key={field}
            title={title}
            items={items}
            selected={selected}
            chosen={master[field]}
            onChange={(ids) => changeMaster({ [field]: ids })}
          />
        ))}
      </div>
    </>
  );
}

/**
 * The field names the property of the master draft from which the ticks are read and to which they
 * are written.
 */
interface MemberList {
  title: string;
  field: MasterMembership;
  items: { id: string; label: string }[];
  /** Those that are selected on the desk. */
  selected?: string[];
}

function memberLists({ fixtures, groups, pixelMapper }: Show, isGrand: boolean): MemberList[] {
  const ofFixtures = fixtures.map((fixture) => ({ id: fixture.id, label: fixtureDisplayLabel(fixture) }));
  // Given to the fixture list alone, so only that one gets the key for ticking the selection.
  const selected = fixtures.filter((fixture) => fixture.selected).map(({ id }) => id);
  const ofGroups = groups.map(({ id, number, name }) => ({ id, label: `${number} ${name}` }));
  // A grand master works by exclusion and has no list of pixel mapper layers.
  if (isGrand) {
    return [
      { title: 'Fixtures', field: 'excludedFixtureIds', items: ofFixtures, selected },
      { title: 'Groups', field: 'excludedGroupIds', items: ofGroups },
    ];
  }
  // Layers are numbered by their place, starting at 1: the first is "1" and its name.
  const layers = pixelMapper.layers.map(({ id, name }, place) => ({ id, label: `${place + 1} ${name}` }));
  return [
    { title: 'Fixtures', field: 'fixtureIds', items: ofFixtures, selected },
    { title: 'Groups', field: 'groupIds', items: ofGroups },
    { title: 'Pixel mapper layers', field: 'pixelLayerIds', items: layers },
  ];
}

/**
 * The field stays with the parent, so that Members knows nothing of which property it edits.
 */
interface MembersProps extends Omit<MemberList, 'field'> {
  chosen: readonly string[];
  onChange(ids: string[]): void;
}

function Members({ title, items, selected = [], chosen, onChange }: MembersProps) {
  // A set for quick lookup while drawing; chosen itself keeps the order in which ids were ticked.
  const ids = new Set(chosen);
  // The key adds the selection to what is ticked without doubles: a, b chosen and b, c selected
  // gives a, b, c. It is disabled once the whole selection is ticked. Unticking filters one id out
  // and leaves the others in order, including ids that have no item in the list.
  return (
    <fieldset>
      <legend>{title}</legend>
      {selected.length > 0 && (
        <Key
          disabled={selected.every((id) => ids.has(id))}
          onClick={() => onChange([...new Set([...chosen, ...selected])])}
        >{`Tick ${selected.length} selected`}</Key>
      )}
      {items.map(({ id, label }) => (
        <CheckBox
          key={id}
          label={label}
          checked={ids.has(id)}
          onChange={(isChecked) => onChange(isChecked ? [...chosen, id] : chosen.filter((other) => other !== id))}
        />
      ))}
      {items.length === 0 && <p className="caption">None</p>}
    </fieldset>
  );
}
