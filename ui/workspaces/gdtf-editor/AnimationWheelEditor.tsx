import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, firstChild, ownText } from '../../../domain/gdtf-document/tree';
import { interpolateAnimationSystem } from '../../../domain/visualiser/animation-path';
import { Choice, classes, Key, Slider } from '../../shared';
import { arrowSteps } from '../../shared/page/arrow-steps';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import {
  addAnimationSystem,
  type PathPoint,
  type PathPointName,
  pathPointNames,
  pathViewSize,
  readBeamRadius,
  readPath,
  removeAnimationSystem,
  writeBeamRadius,
  writeCoordinate,
  writePathPoint,
} from './animation-path';
import { Card } from './Card';
import { useEdit, useEditorSlice } from './context';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import { assetUrl, findImageAsset } from './media';
import { lockPageScroll } from './scroll-lock';

const pointTitles: Readonly<Record<PathPointName, string>> = {
  P1: 'P1 · Out',
  P2: 'P2 · Half inserted',
  P3: 'P3 · Fully inserted',
};

/** An animation wheel draws its picture through the beam on a path of three points. */
export function AnimationWheelEditor({ slot }: { slot: GdtfNode }) {
  const system = firstChild(slot, 'AnimationSystem');
  const edit = useEdit();
  return (
    <Card
      title="Animation wheel"
      note="Set the beam radius and its path across the wheel image. Values are relative to the wheel radius."
    >
      {system ? (
        <>
          <PathEditor slot={slot} system={system} edit={edit} />
          <Key look="quiet" icon={X} onClick={() => edit((document) => removeAnimationSystem(document, system))}>
            Remove animation wheel
          </Key>
        </>
      ) : (
        <Key icon={Plus} onClick={() => edit((document) => addAnimationSystem(document, slot).document)}>
          Add animation wheel
        </Key>
      )}
    </Card>
  );
}

interface PathEditorProps {
  slot: GdtfNode;
  system: GdtfNode;
  edit(change: (document: GdtfDocument) => GdtfDocument): void;
}

function PathEditor({ slot, system, edit }: PathEditorProps) {
  const document = useEditorSlice((state) => state.document);
  const [chosen, choose] = useState<PathPointName>('P3');
  const [progress, setProgress] = useState(1);
  const [dragged, drag] = useState<PathPoint>();
  const stored = readPath(system);
  const path = stored.map((point, index) =>
    pathPointNames[index] === chosen ? (dragged ?? point) : point,
  ) as typeof stored;
  const radius = readBeamRadius(system);
  const size = pathViewSize(stored, radius);
  const image = findImageAsset(document, 'MediaFileName', attributeOf(slot, 'MediaFileName'));
  const line = Array.from({ length: 65 }, (_, step) => interpolateAnimationSystem(path, step / 64));
  const [beamX, beamY] = interpolateAnimationSystem(path, progress);
  return (
    <div className="path-editor">
      <svg viewBox={[-size, -size, 2 * size, 2 * size].join(' ')} role="img" aria-label="Animation wheel path editor">
        <circle r={1} className="wheel-disc" />
        {image !== undefined && <image href={assetUrl(document.assets, image)} x={-1} y={-1} width={2} height={2} />}
        <polyline className="wheel-path" points={line.map(([x, y]) => `${x},${-y}`).join(' ')} />
        <circle r={radius} cx={beamX} cy={-beamY} className="wheel-beam" />
        {pathPointNames.map((name, index) => (
          <PointHandle
            key={name}
            name={name}
            point={path[index] ?? [0, 0]}
            isChosen={name === chosen}
            // One that lies on the chosen one would hide it.
            isCovered={name !== chosen && distance(path[index], path[pathPointNames.indexOf(chosen)]) < 0.09}
            onChoose={() => choose(name)}
            onDrag={drag}
            onPlace={(point) => edit((current) => writePathPoint(current, system.id, name, point))}
          />
        ))}
      </svg>
      <div className="point-fields">
        <Choice<PathPointName>
          label="Point to move"
          tabs={pathPointNames.map((name) => ({ id: name, label: name }))}
          active={chosen}
          onSelect={choose}
        />
        <GdtfFieldEditor
          name="Radius"
          fieldType="Float"
          hint="Radius of the beam on the wheel, relative to the wheel radius."
          allowReset={false}
          value={ownText(system, 'Radius')}
          onCommit={(text = '') => edit((current) => writeBeamRadius(current, system, text))}
        />
        {pathPointNames.map((name, index) => (
          <div key={name} className="path-point">
            <h4>{pointTitles[name]}</h4>
            <div className="field-grid">
              {(['X', 'Y'] as const).map((axis, half) => (
                <GdtfFieldEditor
                  key={axis}
                  name={`${name} ${axis}`}
                  displayName={axis}
                  fieldType="Float"
                  allowReset={false}
                  numericStep={0.01}
                  value={String(Number((path[index]?.[half] ?? 0).toFixed(4)))}
                  onCommit={(text = '') =>
                    edit((current) => writeCoordinate(current, system, name, half as 0 | 1, text))
                  }
                />
              ))}
            </div>
          </div>
        ))}
        <div className="slide">
          <span>
            Beam position <b>{`${Math.round(100 * progress)}%`}</b>
          </span>
          <Slider aria-label="Beam position" min={0} max={1} step={0.01} value={progress} onChange={setProgress} />
        </div>
      </div>
      <p className="note">
        {image === undefined && 'Add a wheel image to see the path over it. '}
        Drag a point to move it. Select P1, P2 or P3 above when points overlap; arrow keys also move a selected point.
        The circle shows the beam area at the chosen position.
      </p>
    </div>
  );
}

const distance = ([x1, y1]: PathPoint = [0, 0], [x2, y2]: PathPoint = [0, 0]) => Math.hypot(x2 - x1, y2 - y1);

interface PointHandleProps {
  name: PathPointName;
  point: PathPoint;
  isChosen: boolean;
  isCovered: boolean;
  onChoose(): void;
  onDrag(point: PathPoint | undefined): void;
  onPlace(point: PathPoint): void;
}

function PointHandle({ name, point, isChosen, isCovered, onChoose, onDrag, onPlace }: PointHandleProps) {
  const [start, begin] = useState<{ point: PathPoint; at: PathPoint; isMoved: boolean }>();
  const isHeld = start !== undefined;
  // Also when the editor closes in the middle of it.
  useEffect(() => (isHeld ? lockPageScroll() : undefined), [isHeld]);
  const pointAt = (event: PointerEvent<SVGGElement>): PathPoint | undefined => {
    const toView = event.currentTarget.ownerSVGElement?.getScreenCTM()?.inverse();
    if (!toView) return undefined;
    const { x, y } = new DOMPoint(event.clientX, event.clientY).matrixTransform(toView);
    return [x, -y];
  };
  const press = (event: KeyboardEvent) => {
    const step = arrowSteps[event.key];
    if (!step) return;
    event.preventDefault();
    const by = event.shiftKey ? 0.1 : 0.01;
    onChoose();
    onPlace([point[0] + by * step[0], point[1] - by * step[1]]);
  };
  const end = () => {
    begin(undefined);
    onDrag(undefined);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: there are no buttons inside a drawing
    <g
      role="button"
      tabIndex={0}
      data-touch-drag-scroll-ignore="true"
      aria-label={`Move ${name}`}
      className={classes('path-handle', isChosen && 'selected')}
      transform={`translate(${point[0]} ${-point[1]})`}
      style={isCovered ? { pointerEvents: 'none' } : undefined}
      onKeyDown={press}
      onFocus={onChoose}
      onPointerDown={(event) => {
        const at = pointAt(event);
        onChoose();
        if (!at) return;
        setPointerCaptureSafely(event.currentTarget, event.pointerId);
        begin({ point, at, isMoved: false });
      }}
      onPointerMove={(event) => {
        const at = start && pointAt(event);
        if (!at || !(start.isMoved || distance(at, start.at) > 0.001)) return;
        if (!start.isMoved) begin({ ...start, isMoved: true });
        onDrag([start.point[0] + at[0] - start.at[0], start.point[1] + at[1] - start.at[1]]);
      }}
      onPointerUp={() => {
        if (start?.isMoved) onPlace(point);
        end();
      }}
      onPointerCancel={end}
    >
      <circle r={0.09} className="touch" />
      <circle r={0.045} className="dot" />
      <text x={0.07} y={-0.07}>
        {name}
      </text>
    </g>
  );
}
