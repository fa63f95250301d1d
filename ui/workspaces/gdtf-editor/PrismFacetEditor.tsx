/*
 * Edits how each facet of a prism moves, turns and scales the beam, with two drawings and a set of
 * number fields and sliders. The rotation text of every facet is parsed into a matrix on each
 * render; handles and controls make a new matrix from it and hand it back as text through
 * onChange. Only the choice of a facet and the view size held during a drag are kept here. The
 * drawings have the beam in the middle and count y downwards, while the matrices count it upwards,
 * so each crossing between them flips the sign.
 */
import { type KeyboardEvent, type PointerEvent, useId, useRef, useState } from 'react';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { NumberField } from '../../fields';
import { classes, cssVariables, Field, Slider } from '../../shared';
import { arrowSteps } from '../../shared/page/arrow-steps';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { Card } from './Card';
import {
  type FacetMatrix,
  facetColourCss,
  facetProjectedAngle,
  facetProjectedScale,
  facetViewSize,
  formatFacetRotation,
  formatProjectionNumber,
  movedFacet,
  parseFacetRotation,
  turnedFacet,
} from './facets';
import { useGesture } from './use-gesture';

interface PrismFacetEditorProps {
  facets: readonly GdtfNode[];
  /** A name with "linear" in it has its faces side by side. */
  layout: string;
  /** All changes of one drag come with the same gesture. */
  onChange(facet: GdtfNode, rotation: string, gesture: object): void;
}

/** Radius of the beam in the views. */
const RADIUS = 120;

/** What a prism does to the beam, facet by facet. */
export function PrismFacetEditor({ facets, layout, onChange }: PrismFacetEditorProps) {
  const [place, choose] = useState(0);
  const gesture = useGesture();
  // While a facet is dragged, the view under it keeps its size.
  const [heldSize, holdSize] = useState<number>();
  const matrices = facets.map((facet) => parseFacetRotation(attributeOf(facet, 'Rotation')));
  // The facets may become fewer while a later one is chosen, and then the last one takes its
  // place. With no facets this is -1, and the check below ends the render.
  const chosen = Math.min(place, facets.length - 1);
  const facet = facets[chosen];
  const matrix = matrices[chosen];
  if (!facet || !matrix) return null;
  const shape = /linear/i.test(layout) ? 'linear' : 'circular';
  // The held size wins during a drag. Otherwise moving a facet outwards would enlarge the view
  // under the pointer, and the same pointer position would mean another offset.
  const size = heldSize ?? facetViewSize(matrices);
  // Numbers and handles keep their size in a view that shows more.
  const markScale = Math.max(1, size / (1.6 * RADIUS));
  // Puts 0 0, the middle of the beam, in the centre of the view.
  const viewBox = [-size, -size, 2 * size, 2 * size].join(' ');
  // The gesture is read when the change happens, not when the page is drawn, so that the changes
  // of one drag carry the same object. A marker passes its own facet, because it may move one that
  // is not yet the chosen one.
  const change = (next: FacetMatrix, own = facet) => onChange(own, formatFacetRotation(next), gesture.current.current);
  // Angle and scale are read together because turnedFacet sets both: each slider hands back the
  // other value unchanged.
  const angle = facetProjectedAngle(matrix);
  const scale = facetProjectedScale(matrix);
  // The offsets are the seventh and eighth numbers of the matrix, in radii of the beam, and count
  // as 0 when missing.
  const [, , , , , , x = 0, y = 0] = matrix;
  const name = attributeOf(facet, 'Name');
  return (
    <Card
      title="Prism facets"
      note="The left view shows equal physical prism faces and each facet’s projected image centre. The right view shows the selected projected beam, including its position, scale and rotation."
    >
      <p className="note">{`${facets.length} facets · ${shape} prism`}</p>
      <div className="prism-views">
        <svg viewBox={viewBox} role="img" aria-label={`${facets.length} ${shape} prism facet projections`}>
          <Faces facets={facets} shape={shape} chosen={chosen} />
          <Axes size={size} />
          {facets.map((own, index) => (
            <Marker
              key={own.id}
              matrix={matrices[index] ?? matrix}
              scale={markScale}
              place={index}
              colour={facetColourCss(own)}
              isChosen={index === chosen}
              onChoose={() => choose(index)}
              onMove={(toX, toY) => change(movedFacet(matrices[index] ?? matrix, toX, toY), own)}
              onBegin={gesture.handlers.onPointerDown}
              onHold={(isHeld) => holdSize(isHeld ? size : undefined)}
            />
          ))}
        </svg>
        <svg
          viewBox={viewBox}
          role="img"
          aria-label={`Facet ${chosen + 1} transformed beam projection and image orientation`}
        >
          <Axes size={size} />
          <circle
            r={RADIUS}
            className="projected-beam"
            transform={viewTransform(matrix)}
            style={cssVariables({ colour: facetColourCss(facet) })}
          />
          <Marker
            matrix={matrix}
            scale={markScale}
            place={chosen}
            colour={facetColourCss(facet)}
            isChosen
            onChoose={() => {}}
          />
        </svg>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row everywhere */}
      <div className="legend" role="group" aria-label="Select prism facet">
        {facets.map((own, index) => (
          <button
            key={own.id}
            type="button"
            className={classes('key', index === chosen && 'selected')}
            aria-pressed={index === chosen}
            onClick={() => choose(index)}
          >
            <i style={cssVariables({ colour: facetColourCss(own) })} />
            <span>{`${index + 1}. ${attributeOf(own, 'Name') || `Facet ${index + 1}`}`}</span>
            <small>{`${formatProjectionNumber(facetProjectedAngle(matrices[index] ?? matrix))}°`}</small>
          </button>
        ))}
      </div>
      <h4>{`Facet ${chosen + 1}${name && ` · ${name}`}`}</h4>
      <p className="note">Selected beam projection · offsets in beam radii</p>
      <div className="prism-controls">
        <Field label="Translation X">
          <NumberField
            step={0.01}
            value={Number(formatProjectionNumber(x))}
            {...gesture.handlers}
            onCommit={(next) => change(movedFacet(matrix, next, y))}
          />
        </Field>
        <Field label="Translation Y">
          <NumberField
            step={0.01}
            value={Number(formatProjectionNumber(y))}
            {...gesture.handlers}
            onCommit={(next) => change(movedFacet(matrix, x, next))}
          />
        </Field>
        <div className="slide">
          <span>
            Projected image rotation <b>{`${formatProjectionNumber(angle)}°`}</b>
          </span>
          <Slider
            aria-label="Projected image rotation"
            min={-180}
            max={180}
            step={0.1}
            value={angle}
            {...gesture.handlers}
            onChange={(next) => change(turnedFacet(matrix, next, scale))}
          />
        </div>
        <div className="slide">
          <span>
            Image scale <b>{`${formatProjectionNumber(scale)}×`}</b>
          </span>
          <Slider
            aria-label="Image scale"
            min={0.25}
            max={2}
            step={0.01}
            value={scale}
            {...gesture.handlers}
            onChange={(next) => change(turnedFacet(matrix, angle, next))}
          />
        </div>
        <p className="facet-colour">
          Facet colour <i style={cssVariables({ colour: facetColourCss(facet) })} />
          {attributeOf(facet, 'Color') || 'Default'}
        </p>
      </div>
      <p className="note">
        The arrow shows the projected image’s +X direction; the arc and degree label show its rotation. Translation and
        scale change only this projection view, not the physical face sizes.
      </p>
      <p className="note">
        GDTF offsets are measured in radii of the unaltered beam. Each facet’s rotation matrix controls the projected
        beam position, image rotation and scale.
      </p>
    </Card>
  );
}

/** The views have y downwards. */
const viewTransform = ([m0, m1 = 0, , m3 = 0, m4, , m6 = 0, m7 = 0]: FacetMatrix) =>
  `matrix(${[m0, -m1, -m3, m4, RADIUS * m6, -RADIUS * m7].join(' ')})`;

/**
 * Shows the beam before the prism as a circle of one radius, against which the offsets can be
 * read.
 */
function Axes({ size }: { size: number }) {
  return (
    <>
      <path className="limit" d={`M${-size} 0H${size}M0 ${-size}V${size}`} />
      <circle r={RADIUS} className="limit" />
    </>
  );
}

interface FacesProps {
  facets: readonly GdtfNode[];
  shape: 'linear' | 'circular';
  chosen: number;
}

/** The glass itself: all of its faces have the same size. */
function Faces({ facets, shape, chosen }: FacesProps) {
  const count = facets.length;
  // The first corner is at the top, and the next ones follow clockwise since y points down. With
  // four facets corner 0 is at 0 -120 and corner 1 at 120 0.
  const corner = (index: number) => {
    const angle = -Math.PI / 2 + (index * 2 * Math.PI) / count;
    return `${RADIUS * Math.cos(angle)} ${RADIUS * Math.sin(angle)}`;
  };
  const outline = (index: number) => {
    const width = (2 * RADIUS) / count;
    // Strips from left to right over the full height, which the clip path cuts to the circle.
    // Three facets give strips 80 wide that start at -120, -40 and 40.
    if (shape === 'linear') return `M${-RADIUS + index * width} ${-RADIUS}h${width}v${2 * RADIUS}h${-width}Z`;
    // A single face is the whole circle. Its two corners would coincide, and SVG leaves out an arc
    // whose ends are the same, so it is drawn as two halves.
    if (count === 1)
      return `M${-RADIUS} 0A${RADIUS} ${RADIUS} 0 1 1 ${RADIUS} 0A${RADIUS} ${RADIUS} 0 1 1 ${-RADIUS} 0Z`;
    // With two or more faces no sector is over half a circle, so the flag for the large arc stays
    // 0.
    return `M0 0L${corner(index)}A${RADIUS} ${RADIUS} 0 0 1 ${corner(index + 1)}Z`;
  };
  // Clip paths are found by id in the whole page, so two editors must not share one.
  const clip = useId();
  return (
    <g clipPath={`url(#${clip})`}>
      <clipPath id={clip}>
        <circle r={RADIUS} />
      </clipPath>
      {facets.map((facet, index) => (
        <path
          key={facet.id}
          d={outline(index)}
          className={classes('facet-face', index === chosen && 'selected')}
          style={cssVariables({ colour: facetColourCss(facet) })}
        />
      ))}
    </g>
  );
}

interface MarkerProps {
  matrix: FacetMatrix;
  scale: number;
  place: number;
  colour: string;
  isChosen: boolean;
  onChoose(): void;
  /** In radii of the beam. Without it the marker stays where it is. */
  onMove?(x: number, y: number): void;
  /**
   * Starts a new gesture, so the moves that follow belong together. Called once for a press of the
   * pointer or a key, not for each move.
   */
  onBegin?(): void;
  /**
   * Tells the editor to keep the view size while the marker is dragged, and to let go of it at the
   * end.
   */
  onHold?(isHeld: boolean): void;
}

/** Where the middle of the picture goes, and how it is turned. */
function Marker({ matrix, scale, place, colour, isChosen, onChoose, onMove, onBegin, onHold }: MarkerProps) {
  // A ref, because pointer moves need the value at once and nothing drawn depends on it. Without
  // it, mere hovering would move the marker.
  const isDragged = useRef(false);
  const [, , , , , , x = 0, y = 0] = matrix;
  const angle = facetProjectedAngle(matrix);
  const radians = (angle * Math.PI) / 180;
  const reach = 0.32 * RADIUS;
  // The sine is negated because y points down: at 90° the arc ends at 0 -38.4, straight above the
  // middle.
  const arcEnd = `${reach * Math.cos(radians)} ${-reach * Math.sin(radians)}`;
  const follow = (event: PointerEvent<SVGGElement>) => {
    // Converts from the screen to the units of the drawing, whatever size it is shown at. It is
    // taken from the whole drawing, since the marker has a translation of its own that would
    // falsify the result.
    const toView = event.currentTarget.ownerSVGElement?.getScreenCTM()?.inverse();
    if (!isDragged.current || !toView) return;
    const point = new DOMPoint(event.clientX, event.clientY).matrixTransform(toView);
    // From units to beam radii, with y flipped: the point 60 -30 gives 0.5 and 0.25. The rounding
    // matches the numbers shown in the fields.
    onMove?.(Number(formatProjectionNumber(point.x / RADIUS)), Number(formatProjectionNumber(-point.y / RADIUS)));
  };
  // Serves both release and cancel, so an interrupted drag does not leave the view size held.
  const end = () => {
    isDragged.current = false;
    onHold?.(false);
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Enter' || event.key === ' ') onChoose();
    else {
      const step = arrowSteps[event.key];
      // Returns before the default action is stopped, so Tab and other keys keep working. A marker
      // without onMove ignores the arrows too.
      if (!step || !onMove) return;
      // A key that is held down repeats, and all its steps stay in the gesture of the first press.
      if (!event.repeat) onBegin?.();
      onChoose();
      const by = event.shiftKey ? 0.1 : 0.01;
      // The rounding removes the remainders of binary fractions: 0.2 plus 0.1 would be stored as
      // 0.30000000000000004. The second step is subtracted because it counts downwards.
      onMove(Number((x + step[0] * by).toFixed(8)), Number((y - step[1] * by).toFixed(8)));
    }
    // Keeps the arrow keys and the space bar from scrolling the page.
    event.preventDefault();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: there are no buttons inside a drawing
    <g
      role="button"
      tabIndex={0}
      data-touch-drag-scroll-ignore="true"
      aria-label={`Move facet ${place + 1} projection`}
      className={classes('facet-marker', isChosen && 'selected', onMove && 'movable')}
      transform={`translate(${RADIUS * x} ${-RADIUS * y})`}
      style={cssVariables({ colour })}
      onKeyDown={press}
      onPointerDown={(event) => {
        // The marker in the right view only shows the result and can't be dragged.
        if (!onMove) return;
        // With the capture, moves keep arriving here when the pointer runs ahead of the marker or
        // leaves the drawing.
        setPointerCaptureSafely(event.currentTarget, event.pointerId);
        isDragged.current = true;
        onChoose();
        onBegin?.();
        onHold?.(true);
      }}
      onPointerMove={follow}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <circle r={26 * scale} className="touch" />
      <path className="limit" d={`M0 0H${0.62 * RADIUS}`} />
      {Math.abs(angle) >= 0.5 && (
        <path className="arc" d={`M${reach} 0A${reach} ${reach} 0 0 ${angle > 0 ? 0 : 1} ${arcEnd}`} />
      )}
      <path className="arrow" d={`M0 0H${0.82 * RADIUS}m-9 -6l9 6l-9 6`} transform={`rotate(${-angle})`} />
      <g transform={`scale(${scale})`}>
        <circle r={11} className="dot" />
        <text textAnchor="middle" y={4.5}>
          {place + 1}
        </text>
        {isChosen && (
          <text className="angle" x={reach * 0.6} y={angle > 0 ? 20 : -14}>
            {`${formatProjectionNumber(angle)}°`}
          </text>
        )}
      </g>
    </g>
  );
}
