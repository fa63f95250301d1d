import { type FormEvent, useState } from 'react';
import { highestUniverse } from '../../../domain/output/universes';
import { universeSize } from '../../../domain/patch/addresses';
import { useApp } from '../../app/context';
import { type CloneRequest, cloneFixture, firstClone } from '../../commands/patch/fixtures';
import { ItemEditorDialog } from '../../shared';
import { useFixtures } from './FixtureList';
import { FormNumber } from './FormNumber';
import { useFirstField } from './use-first-field';

interface CloneDialogProps {
  fixtureId: string;
  onClose(): void;
}

/** More of the same, which do at once all that the first one does. */
export function CloneDialog({ fixtureId, onClose }: CloneDialogProps) {
  const app = useApp();
  const [ids] = useState([fixtureId]);
  const [source] = useFixtures(ids);
  const [request, setRequest] = useState<CloneRequest>(() => firstClone(app, fixtureId));
  const count = useFirstField();
  const [problem, setProblem] = useState('');
  if (!source) return null;
  const { fixtureNumber, name, manufacturer, model, mode } = source.fixture;
  const { footprint } = source.personality;
  const { universe, address } = request;

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (cloneFixture(app, fixtureId, request)) onClose();
    else setProblem(app.status.store.getState().text);
  };
  const number = (field: keyof CloneRequest, max: number) => ({
    min: 1,
    max,
    value: request[field],
    onChange: (value: number) => setRequest({ ...request, [field]: value }),
  });
  return (
    <ItemEditorDialog
      title={`Clone Fixture ${fixtureNumber}`}
      subtitle={`Create new instances of ${name} and copy every authored reference to them`}
      className="clone-dialog"
      submitLabel="Clone"
      onClose={onClose}
      onSubmit={submit}
    >
      {problem && (
        <p className="editor-error" role="alert">
          {problem}
        </p>
      )}
      <FormNumber ref={count} label="Number of clones" {...number('count', universeSize)} />
      <FormNumber label="Start universe" {...number('universe', highestUniverse)} />
      <FormNumber
        label="Start address"
        {...number('address', universeSize)}
        onFullAddress={(place) => setRequest({ ...request, ...place })}
      />
      <section className="clone-summary">
        <h3>{name}</h3>
        <p>{`${manufacturer} ${model} - ${mode}`}</p>
        <p>{`${footprint} channel footprint · starts at universe ${universe}, address ${address}`}</p>
        <p className="caption">
          Occupied addresses are skipped automatically. Each clone is added alongside the source in groups, palettes,
          pixel maps, shapes, visualiser layouts and playback cue content.
        </p>
      </section>
    </ItemEditorDialog>
  );
}
