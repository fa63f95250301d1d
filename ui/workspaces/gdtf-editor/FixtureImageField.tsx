/*
 * Shows a fixture's PNG and SVG pictures, lets them be added, replaced or removed, and lets the
 * insertion point be set on the drawing. The point can be dragged, moved by keys, centred or
 * typed, and each way ends in an edit of the two offset attributes. During a drag the point lives
 * only in local state, which takes precedence over the stored one, so the document changes once,
 * on release. `InsertionPoint` converts between the screen and the drawing's own units.
 */
import { Crosshair, ImagePlus, X } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { setNodeAttribute } from '../../../domain/gdtf-document/editing';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, ownText } from '../../../domain/gdtf-document/tree';
import { Key } from '../../shared';
import { arrowSteps } from '../../shared/page/arrow-steps';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { useEdit, useEditorSlice } from './context';
import { FileKey } from './FileKey';
import { GdtfFieldEditor } from './GdtfFieldEditor';
import {
  assetUrl,
  checkFixtureImage,
  type DrawingBox,
  drawingBox,
  type FixtureImageFormat,
  fixtureImage,
  placeInDrawing,
  readDrawing,
  removeFixtureImage,
  setFixtureImage,
} from './media';
import { useFile } from './use-file';

/**
 * In units of the SVG drawing, not in pixels on the screen.
 */
type Point = readonly [x: number, y: number];

/**
 * X before Y, in the order of `Point`: the code below pairs names and coordinates by index.
 */
const offsetNames = ['ThumbnailOffsetX', 'ThumbnailOffsetY'] as const;

/** The fixture's photo and drawing, and the point by which the drawing is put on a plan. */
export function FixtureImageField({ node }: { node: GdtfNode }) {
  const document = useEditorSlice((state) => state.document);
  const png = fixtureImage(document, node, 'png');
  const svg = fixtureImage(document, node, 'svg');
  const box = drawingBox(readDrawing(document.assets, svg));
  // Set only during a drag; undefined means that the stored point is shown.
  const [dragged, drag] = useState<Point>();
  // A missing, empty or unreadable offset counts as 0, since `Number` gives 0 or NaN and `|| 0`
  // covers both. The text fields below show the attribute's own text instead, so a wrong entry
  // stays visible there.
  const stored = offsetNames.map((name) => Number(attributeOf(node, name)) || 0) as [number, number];
  const point = dragged ?? stored;
  const edit = useEdit();
  // Both attributes are set within a single edit, the second on the result of the first. Two
  // separate edits would let the point stand halfway between, with the new X and the old Y.
  const place = ([x, y]: Point) =>
    edit((current) =>
      setNodeAttribute(
        setNodeAttribute(current, node.id, offsetNames[0], String(x)),
        node.id,
        offsetNames[1],
        String(y),
      ),
    );
  return (
    <>
      <div className="media-pair">
        <figure className="media">
          <figcaption>Fixture image (PNG)</figcaption>
          <div className="media-frame">
            {png === undefined ? (
              'No PNG thumbnail linked'
            ) : (
              <img src={assetUrl(document.assets, png)} alt="Fixture thumbnail" />
            )}
          </div>
          <ImageKeys node={node} format="png" path={png} />
        </figure>
        <figure className="media">
          <figcaption>Fixture drawing (SVG)</figcaption>
          <div className="media-frame">
            {svg === undefined ? (
              'No SVG drawing linked'
            ) : (
              <div className="paper" style={{ aspectRatio: `${box.width} / ${box.height}` }}>
                <img src={assetUrl(document.assets, svg)} alt="Fixture drawing" draggable={false} />
                <InsertionPoint box={box} point={point} onDrag={drag} onPlace={place} />
              </div>
            )}
          </div>
          <ImageKeys node={node} format="svg" path={svg} />
          {svg !== undefined && (
            <div className="media-keys">
              <Key icon={Crosshair} onClick={() => place([box.x + box.width / 2, box.y + box.height / 2])}>
                Centre offset
              </Key>
            </div>
          )}
        </figure>
      </div>
      {svg !== undefined && <p className="note">{`Insertion point · X ${point[0]} · Y ${point[1]}`}</p>}
      <div className="field-grid wide">
        {(['X', 'Y'] as const).map((axis, index) => {
          // The index is 0 or 1 here, so the fallback is never used; it only satisfies the type.
          const name = offsetNames[index] ?? '';
          return (
            <GdtfFieldEditor
              key={axis}
              name={name}
              displayName={`Thumbnail Offset ${axis}`}
              fieldType="Float"
              hint={`${axis === 'X' ? 'Horizontal' : 'Vertical'} insertion point in the fixture SVG drawing, measured in SVG units.`}
              value={ownText(node, name)}
              onCommit={(text) => edit((current) => setNodeAttribute(current, node.id, name, text))}
            />
          );
        })}
      </div>
    </>
  );
}

interface ImageKeysProps {
  node: GdtfNode;
  format: FixtureImageFormat;
  /**
   * The linked file, or undefined if there is none. It decides between “Add” and “Replace” and
   * whether there is a key to remove it.
   */
  path: string | undefined;
}

function ImageKeys({ node, format, path }: ImageKeysProps) {
  const edit = useEdit();
  // Receives the chosen file with two functions, one that checks it and one that puts it into the
  // document. The second gets the current document as an argument and doesn't use the one from
  // this render.
  const takeFile = useFile();
  const name = format.toUpperCase();
  return (
    <div className="media-keys">
      <FileKey
        icon={ImagePlus}
        accept={format === 'png' ? '.png,image/png' : '.svg,image/svg+xml'}
        onFile={(chosen) =>
          takeFile(
            chosen,
            (file) => checkFixtureImage(format, file),
            (current, file, data) => setFixtureImage(current, node, format, file, data),
          )
        }
      >
        {`${path === undefined ? 'Add' : 'Replace'} ${name}`}
      </FileKey>
      {path !== undefined && (
        <Key icon={X} onClick={() => edit((document) => removeFixtureImage(document, node, format))}>
          {`Remove ${name}`}
        </Key>
      )}
    </div>
  );
}

interface InsertionPointProps {
  box: DrawingBox;
  point: Point;
  /**
   * Undefined ends the preview, and the stored point is shown again.
   */
  onDrag(point: Point | undefined): void;
  onPlace(point: Point): void;
}

function InsertionPoint({ box, point, onDrag, onPlace }: InsertionPointProps) {
  // Tells a mere click from a drag: `pressed` becomes `moved` with the first pointer movement, and
  // only a moved point is written on release.
  const [held, hold] = useState<'pressed' | 'moved'>();
  // Measures against the parent element, the sheet that the drawing fills, because the marker
  // itself moves. With a box from x -50 and 100 wide, on a sheet that starts at 200 and is 400
  // wide, a pointer at 300 is a quarter along and gives -50 + 25 = -25.
  const pointAt = (event: PointerEvent<HTMLElement>): Point => {
    const frame = event.currentTarget.parentElement?.getBoundingClientRect() ?? new DOMRect();
    // The share is kept within 0 to 1, so a pointer dragged past the edge leaves the point on the
    // edge.
    const along = (at: number, start: number, size: number) => Math.min(1, Math.max(0, (at - start) / size));
    return [
      Math.round(box.x + box.width * along(event.clientX, frame.left, frame.width)),
      Math.round(box.y + box.height * along(event.clientY, frame.top, frame.height)),
    ];
  };
  const press = (event: KeyboardEvent) => {
    const step = arrowSteps[event.key];
    // Other keys return before `preventDefault`, so Tab and the rest keep their usual effect.
    if (!step) return;
    event.preventDefault();
    // With Shift a step is ten units: a step of [1, 0] takes X from 12 to 22. Each key press is an
    // edit of its own.
    const by = event.shiftKey ? 10 : 1;
    onPlace([point[0] + by * step[0], point[1] + by * step[1]]);
  };
  return (
    <span
      role="slider"
      tabIndex={0}
      aria-label="Thumbnail insertion point"
      aria-valuenow={point[0]}
      aria-valuetext={`X ${point[0]}, Y ${point[1]}`}
      className="insertion-point"
      style={placeInDrawing(box, ...point)}
      onKeyDown={press}
      onPointerDown={(event) => {
        // With the pointer captured, moves and the release still reach the marker when the pointer
        // has left it, which happens easily with something so small.
        setPointerCaptureSafely(event.currentTarget, event.pointerId);
        hold('pressed');
      }}
      onPointerMove={(event) => {
        // Pointer moves also arrive when nothing is pressed; those are mere hovering.
        if (!held) return;
        hold('moved');
        onDrag(pointAt(event));
      }}
      onPointerUp={(event) => {
        // The place is measured again from the release itself, not taken from the last move.
        // Afterwards the local point is cleared, and the marker follows the document again.
        if (held === 'moved') onPlace(pointAt(event));
        hold(undefined);
        onDrag(undefined);
      }}
      onPointerCancel={() => {
        // A cancelled pointer writes nothing: clearing the local point puts the marker back where
        // the document has it.
        hold(undefined);
        onDrag(undefined);
      }}
    />
  );
}
