import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayout } from '../../../domain/records/visualiser';
import { type LayoutChoice, layoutChoice } from '../../../domain/stage/layouts';
import { sortedPatchLocations } from '../../../domain/stage/locations';
import { Field, Key } from '../../shared';
import { ItemForm } from '../ItemForm';
import './layout-editor.css';

interface VisualiserLayoutEditorDialogProps {
  show: Show;
  layout: VisualiserLayout;
  canDelete: boolean;
  /** Says what is wrong, if it can't be saved. */
  onSave(edit: LayoutChoice & { name: string }): string | undefined;
  /** Answers whether it is gone. */
  onDelete(): Promise<boolean>;
  onClose(): void;
}

/** The name of a layout, and which part of the rig it shows. */
export function VisualiserLayoutEditorDialog({
  show,
  layout,
  canDelete,
  onSave,
  onDelete,
  onClose,
}: VisualiserLayoutEditorDialogProps) {
  const [name, setName] = useState(layout.name);
  const [choice, setChoice] = useState<LayoutChoice>(() => layoutChoice(layout));
  const remove = async () => {
    if (await onDelete()) onClose();
  };
  const pick = (field: keyof LayoutChoice) => ({
    chosen: choice[field],
    onChange: (ids: string[]) => setChoice((last) => ({ ...last, [field]: ids })),
  });
  const hasChoice = Object.values(choice).some((ids) => ids.length > 0);
  return (
    <ItemForm
      title="Edit Layout"
      subtitle="What this plan shows. Other layouts keep their own places."
      className="layout-editor"
      footerStart={
        canDelete && (
          <Key icon={Trash2} look="danger" onClick={remove}>
            Delete
          </Key>
        )
      }
      onClose={onClose}
      save={() => onSave({ name, ...choice })}
    >
      <Field label="Name" hint={hasChoice ? undefined : 'With nothing chosen below it shows the whole rig.'}>
        <input required className="input" value={name} onChange={(event) => setName(event.currentTarget.value)} />
      </Field>
      <Picks title="Rig positions" items={sortedPatchLocations(show)} {...pick('locationIds')} />
      <Picks title="Groups" items={show.groups} {...pick('groupIds')} />
      <Picks
        title="Fixtures"
        items={show.fixtures.map(({ id, fixtureNumber, name }) => ({ id, name: String(fixtureNumber), title: name }))}
        {...pick('individualFixtureIds')}
      />
    </ItemForm>
  );
}

interface PicksProps {
  title: string;
  items: readonly { id: string; name: string; title?: string }[];
  chosen: readonly string[];
  onChange(ids: string[]): void;
}

function Picks({ title, items, chosen, onChange }: PicksProps) {
  if (items.length === 0) return null;
  const known = new Set(chosen);
  const toggle = (id: string) => onChange(known.has(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
  return (
    <section>
      <h3>{title}</h3>
      <div className="layout-picks">
        {items.map((item) => (
          <Key key={item.id} latched={known.has(item.id)} title={item.title} onClick={() => toggle(item.id)}>
            {item.name}
          </Key>
        ))}
      </div>
    </section>
  );
}
