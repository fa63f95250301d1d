import { capitalise } from '../../../../domain/core/text';
import type { SceneObject, SceneObjectKind } from '../../../../domain/records/scene';
import { useApp } from '../../../app/context';
import { editSelectedSceneObjects } from '../../../commands/scene/edit';
import { CommitSelect, TextField } from '../../../fields';
import { Field } from '../../../shared';
import { SceneNumber } from './SceneNumber';

const shapes = ['rectangular', 'circular', 'thrust', 'runway'];
const decks: readonly SceneObjectKind[] = ['stage', 'platform'];
const cloths: readonly SceneObjectKind[] = ['drape', 'leg', 'border', 'tab', 'cyc'];

/** What only stages or only cloths have. */
export function KindProperties({ object }: { object: SceneObject }) {
  const app = useApp();
  const { kind, properties = {}, locked: disabled } = object;
  const set = (name: string) => (value: string | number) =>
    editSelectedSceneObjects(app, (edited) => {
      edited.properties = { ...edited.properties, [name]: value };
    });
  const number = (name: string, missing: number) => {
    const value = properties[name];
    return typeof value === 'number' ? value : missing;
  };
  const text = (name: string, missing: string) => String(properties[name] ?? missing);
  if (decks.includes(kind)) {
    return (
      <section className="scene-kind">
        <Field label="Stage shape">
          <CommitSelect<string>
            value={text('shape', 'rectangular')}
            disabled={disabled}
            options={shapes.map((value) => ({ value, label: capitalise(value) }))}
            onCommit={set('shape')}
          />
        </Field>
        <SceneNumber
          label="Deck thickness m"
          min={0.01}
          step={0.01}
          value={number('deckThickness', 0.12)}
          disabled={disabled}
          onCommit={set('deckThickness')}
        />
        <Field label="Edge style">
          <TextField value={text('edgeStyle', 'square')} disabled={disabled} onCommit={set('edgeStyle')} />
        </Field>
      </section>
    );
  }
  if (!cloths.includes(kind)) return null;
  return (
    <section className="scene-kind">
      <SceneNumber
        label="Bottom height m"
        min={0}
        step={0.05}
        value={number('bottomHeight', 0)}
        disabled={disabled}
        onCommit={set('bottomHeight')}
      />
      <SceneNumber
        label="Pleating %"
        min={0}
        max={200}
        value={number('pleatingPercentage', 50)}
        disabled={disabled}
        onCommit={set('pleatingPercentage')}
      />
      <Field label="Fabric">
        <TextField value={text('fabric', '')} disabled={disabled} onCommit={set('fabric')} />
      </Field>
    </section>
  );
}
