import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { TrussChord } from '../../../../domain/records/patch';
import type { Vector3 } from '../../../../domain/records/scene';
import type { Axis } from '../../../../domain/stage/edit-objects';
import {
  type FixtureTransform,
  type FixtureTransformChange,
  fixtureTransform,
} from '../../../../domain/stage/fixture-transform';
import { sortedPatchLocations } from '../../../../domain/stage/locations';
import { shownLayout } from '../../../../domain/stage/shown-layout';
import { hangingPositionOptions, isTrussLayoutType, normaliseHangingPosition } from '../../../../domain/stage/trusses';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { updateFixtureTransforms } from '../../../commands/visualiser/fixtures';
import { selectSceneObject } from '../../../commands/visualiser/selection';
import { CommitSelect } from '../../../fields';
import { Field, Key } from '../../../shared';
import { ClassificationFields } from '../../rig-drawings/scene/ClassificationFields';
import { SceneNumber } from '../../rig-drawings/scene/SceneNumber';

const several = '__multiple__';

/** Where the selected fixtures hang. A value goes to all of them; what differs is empty. */
export function FixtureProperties({ layoutId }: { layoutId?: string }) {
  const app = useApp();
  // What runs changes the show all the time, and not where things hang.
  useSlice(app.show, ({ show }) => show.fixtures);
  useSlice(app.show, ({ show }) => show.visualiserLayouts);
  useSlice(app.show, ({ show }) => show.patchLocations);
  useSlice(app.show, ({ show }) => show.sceneObjects);
  const { show } = app.show.getState();
  const layout = shownLayout(show, layoutId);
  const fixtures = selectedFixturesInOrder(show);
  const transforms = layout ? fixtures.flatMap((fixture) => fixtureTransform(show, layout, fixture) ?? []) : [];
  const [first] = transforms;
  if (!first) return <p className="scene-nothing caption">Select a scene object or fixture.</p>;

  const isOne = transforms.length === 1;
  const change = (fields: FixtureTransformChange) =>
    updateFixtureTransforms(
      app,
      transforms.map(({ id }) => ({ id, ...fields })),
      layoutId,
    );
  const shared = (field: 'layerId' | 'classId' | 'locationId') => {
    const value = first[field] ?? '';
    return transforms.every((transform) => (transform[field] ?? '') === value) ? value : undefined;
  };
  const locationId = shared('locationId');
  const location = show.patchLocations.find(({ id }) => id === locationId);
  const object = show.sceneObjects.find(({ id }) => id === location?.sceneObjectId);
  const where = isOne && first.positionRelativeToLocation ? ` relative to ${location?.name ?? 'location'}` : '';
  return (
    <>
      <header>
        <h3>{isOne ? 'Fixture Properties' : `${transforms.length} Fixture Properties`}</h3>
      </header>
      <div className="scene-props goes-on" key={transforms.map(({ id }) => id).join()}>
        <p className="caption">
          {isOne ? `${first.fixtureNumber} ${first.name}` : 'Apply location and orientation to all selected fixtures'}
        </p>
        <section>
          <ClassificationFields
            label="Selected fixture layer and class"
            layerId={shared('layerId')}
            classId={shared('classId')}
            onLayer={(layerId) => change({ layerId })}
            onClass={(classId) => change({ classId })}
          />
          <div className="scene-with-key">
            <Field label="Location">
              <CommitSelect<string>
                value={locationId ?? several}
                options={[
                  ...(locationId === undefined
                    ? [{ value: several, label: 'Multiple locations', disabled: true }]
                    : []),
                  { value: '', label: 'Unassigned' },
                  ...sortedPatchLocations(show).map(({ id, name }) => ({ value: id, label: name })),
                ]}
                onCommit={(id) => id !== several && change({ locationId: id })}
              />
            </Field>
            {isOne && (
              <Key
                look="quiet"
                title="Select the scene object of this location"
                disabled={!object}
                onClick={() => object && selectSceneObject(app, object.id)}
              >
                Select
              </Key>
            )}
          </div>
          {isOne && (
            <ChordField
              transform={first}
              isOnTruss={isTrussLayoutType(location?.layoutType)}
              onCommit={(trussChord) => change({ trussChord })}
            />
          )}
        </section>
        <section className="scene-axes">
          <Axes
            heading={`Position${where}`}
            label={(axis) => `${axis.toUpperCase()} m`}
            values={transforms.map(({ position }) => position)}
            decimals={3}
            step={0.05}
            onCommit={(position) => change({ position })}
          />
          <Axes
            heading="Orientation"
            label={(axis) => `Rotate ${axis.toUpperCase()} °`}
            values={transforms.map(({ orientation }) => orientation)}
            decimals={2}
            step={1}
            min={-180}
            max={180}
            onCommit={(orientation) => change({ orientation })}
          />
        </section>
      </div>
    </>
  );
}

interface ChordFieldProps {
  transform: FixtureTransform;
  isOnTruss: boolean;
  onCommit(chord: TrussChord): void;
}

function ChordField({ transform, isOnTruss, onCommit }: ChordFieldProps) {
  return (
    <Field label="Chord">
      <CommitSelect<TrussChord | ''>
        aria-label={`Truss chord for fixture ${transform.fixtureNumber}`}
        value={isOnTruss ? normaliseHangingPosition(transform.trussChord) : ''}
        disabled={!isOnTruss}
        options={[{ value: '', label: 'Not applicable', disabled: isOnTruss }, ...hangingPositionOptions]}
        onCommit={(chord) => chord && onCommit(chord)}
      />
    </Field>
  );
}

const axes: readonly Axis[] = ['x', 'y', 'z'];

interface AxesProps {
  heading: string;
  label(axis: Axis): string;
  values: readonly Vector3[];
  decimals: number;
  step: number;
  min?: number;
  max?: number;
  onCommit(change: Partial<Vector3>): void;
}

function Axes({ heading, label, values, onCommit, ...field }: AxesProps) {
  return (
    <div>
      <h4>{heading}</h4>
      {axes.map((axis) => {
        const value = values[0]?.[axis] ?? 0;
        const isShared = values.every((other) => Math.abs(other[axis] - value) <= 1e-6);
        return (
          <SceneNumber
            key={axis}
            {...field}
            label={label(axis)}
            value={isShared ? value : undefined}
            onCommit={(number) => onCommit({ [axis]: number })}
          />
        );
      })}
    </div>
  );
}
