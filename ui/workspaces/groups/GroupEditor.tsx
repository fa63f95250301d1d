import { useState } from 'react';
import { useApp } from '../../app/context';
import { type GroupDraft, saveGroup } from '../../commands/programmer/edit-group';
import { ItemNumberField } from '../../fields';
import { Field } from '../../shared';
import { ButtonImageSection } from '../drawings/ButtonImageSection';
import { FixtureColumn, OrderColumn } from '../effects/FixtureColumns';
import { ItemForm } from '../ItemForm';
import type { ItemEditorProps } from '../item-editor-props';

/** Who belongs to a group, and in which order. */
export function GroupEditor({ item: group, close }: ItemEditorProps<'group'>) {
  const app = useApp();
  const [title] = useState(`Edit Group ${group.number}`);
  const [draft, setDraft] = useState<GroupDraft>(group);
  const change = (fields: Partial<GroupDraft>) => setDraft((last) => ({ ...last, ...fields }));
  const { name, number, fixtureIds } = draft;
  return (
    <ItemForm
      title={title}
      subtitle="Identity and fixture membership"
      className="group-editor"
      onClose={close}
      save={() => saveGroup(app, group.id, draft)}
    >
      <div className="item-facts">
        <Field label="Name">
          <input required value={name} onChange={(event) => change({ name: event.currentTarget.value })} />
        </Field>
        <Field label="ID / slot">
          <ItemNumberField value={number} onCommit={(next) => change({ number: next })} />
        </Field>
        <ButtonImageSection image={draft} onChange={change} />
      </div>
      <FixtureColumn targets={fixtureIds} onChange={(next) => change({ fixtureIds: next })} />
      <OrderColumn
        targets={fixtureIds}
        none="No fixtures in this group."
        onChange={(next) => change({ fixtureIds: next })}
      />
    </ItemForm>
  );
}
