import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { letOthersIn } from '../../../../domain/core/steps';
import type { RigSheet } from '../../../../domain/records/rig-drawings';
import { sheetLayers } from '../../../../domain/rig-drawings/sheet-layers';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { drawingDesk } from '../../../commands/rig-drawings/drawing-desk';
import { sheetImageUrl } from '../../../commands/rig-drawings/sheet-picture';
import { classes } from '../../../shared';
import { fitZoom, pixelsPerMm, previewPageSize, type Zoom } from './zoom';

interface SheetPreviewProps {
  sheet: RigSheet | undefined;
  zoom: Zoom;
  onZoom(zoom: Zoom): void;
}

/** The paper. A hand moves it; the wheel with Ctrl, or two fingers, bring it closer at the place where they are. */
export function SheetPreview({ sheet, zoom, onZoom }: SheetPreviewProps) {
  const app = useApp();
  const generating = useSlice(drawingDesk(app), (state) => state.generating);
  const layers = useSheetImages(sheet?.svg);
  const [well, setWell] = useState<HTMLElement | null>(null);
  const { width, height } = previewPageSize(sheet ?? { svg: '', orientation: 'landscape' });
  const hands = useHands(well, zoom, width, onZoom);
  if (!sheet) {
    return (
      <div className="sheet-well">
        <p>Generate drawings to create a sheet for each rig position.</p>
      </div>
    );
  }
  const size =
    zoom === 'fit'
      ? { aspectRatio: `${width} / ${height}` }
      : { width: width * pixelsPerMm * zoom, height: height * pixelsPerMm * zoom };
  return (
    <div className={classes('sheet-place', sheet.stale && 'stale')}>
      <section
        ref={setWell}
        aria-label="Drawing preview"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the paper
        tabIndex={0}
        className={classes('sheet-well', zoom === 'fit' && 'fits')}
        {...hands}
      >
        {sheet.svg && layers.length > 0 ? (
          <div className="sheet-paper" role="img" aria-label={`${sheet.name}, drawing`} style={size}>
            {layers.map(({ src }) => (
              <img key={src} src={src} alt="" draggable={false} />
            ))}
          </div>
        ) : (
          !sheet.svg && (
            <p role="status">{generating ? 'Generating drawing…' : 'Use Regenerate to load this drawing.'}</p>
          )
        )}
      </section>
    </div>
  );
}

/**
 * The drawing as images, which run nothing. The last ones lie on top until the next are there. They are kept as they were
 * taken in, one after the other, or the page would take them in again, all at once; and so they are painted.
 */
function useSheetImages(svg = ''): readonly HTMLImageElement[] {
  const [shown, show] = useState<readonly HTMLImageElement[]>([]);
  const last = useRef(shown);
  last.current = shown;
  useEffect(() => {
    if (!svg) return;
    const urls: string[] = [];
    let isWanted = true;
    const load = async () => {
      const onTop = last.current;
      const images: HTMLImageElement[] = [];
      for (const layer of sheetLayers(svg)) {
        // A picture of the page with the one before it, and then a turn of its own.
        await new Promise(requestAnimationFrame);
        await letOthersIn();
        if (!isWanted) return;
        const image = new Image();
        image.src = sheetImageUrl(layer);
        urls.push(image.src);
        images.push(image);
        await image.decode().catch(() => {});
        if (isWanted) show([...images, ...onTop]);
      }
      if (isWanted) show(images);
    };
    load();
    return () => {
      isWanted = false;
      for (const url of urls) URL.revokeObjectURL(url);
    };
  }, [svg]);
  return shown;
}

interface Point {
  x: number;
  y: number;
}

function useHands(well: HTMLElement | null, zoom: Zoom, pageWidth: number, onZoom: (zoom: Zoom) => void) {
  const fingers = useRef(new Map<number, Point>());
  /** What lies under the hand while the paper changes its size, as a share of the paper. */
  const held = useRef<{ at: Point; share: Point } | null>(null);

  const zoomAt = (at: Point, factor: number) => {
    const paper = well?.querySelector('img')?.getBoundingClientRect();
    if (!paper?.width) return;
    held.current = { at, share: { x: (at.x - paper.left) / paper.width, y: (at.y - paper.top) / paper.height } };
    onZoom(fitZoom((paper.width / (pageWidth * pixelsPerMm)) * factor));
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the paper has its new size when the zoom is another
  useLayoutEffect(() => {
    const paper = well?.querySelector('img')?.getBoundingClientRect();
    const hold = held.current;
    held.current = null;
    if (!well || !paper || !hold) return;
    well.scrollLeft += paper.left + hold.share.x * paper.width - hold.at.x;
    well.scrollTop += paper.top + hold.share.y * paper.height - hold.at.y;
  }, [well, zoom]);

  const turn = useRef(zoomAt);
  turn.current = zoomAt;
  useEffect(() => {
    // React's own listener can't keep the browser from zooming the whole page.
    const wheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      turn.current({ x: event.clientX, y: event.clientY }, Math.exp(-event.deltaY / 400));
    };
    well?.addEventListener('wheel', wheel, { passive: false });
    return () => well?.removeEventListener('wheel', wheel);
  }, [well]);

  const release = ({ pointerId }: PointerEvent) => void fingers.current.delete(pointerId);
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return;
      fingers.current.set(event.pointerId, { x: event.clientX, y: event.clientY });
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove({ pointerId, clientX: x, clientY: y }: PointerEvent<HTMLElement>) {
      const last = fingers.current.get(pointerId);
      if (!last || !well) return;
      fingers.current.set(pointerId, { x, y });
      const other = [...fingers.current].find(([id]) => id !== pointerId)?.[1];
      if (other) {
        const spread = (finger: Point) => Math.max(1, Math.hypot(finger.x - other.x, finger.y - other.y));
        zoomAt({ x: (x + other.x) / 2, y: (y + other.y) / 2 }, spread({ x, y }) / spread(last));
        return;
      }
      well.scrollLeft -= x - last.x;
      well.scrollTop -= y - last.y;
    },
    onPointerUp: release,
    onPointerCancel: release,
  };
}
