/*
 * Runs the drawing surface: it turns pointer input into fabric objects, restyles what is selected
 * and keeps the history for undo. Pointer events go through begin, draw and finish, while freehand
 * strokes come from fabric's brush as finished paths. Completed changes end in takeSnapshot, which
 * stores the canvas as JSON, and undo and redo load such a snapshot again. Loading is queued and
 * asynchronous, and no snapshots are taken during it. The state is replaced through `set`, which
 * also tells the owner.
 */
import {
  ActiveSelection,
  Canvas,
  Ellipse,
  FabricObject,
  InteractiveFabricObject,
  Path,
  PencilBrush,
  Point,
  Rect,
} from 'fabric';
import { svgFromCanvas } from '../../../../domain/button-drawings/from-canvas';
import { createArrow, isArrow } from './arrow';
import { lineOptions, restyle, settle, styleOf } from './objects';
import { readSvg } from './read-svg';
import { type DrawingStyle, fillOf, firstStyle, strokeOf } from './style';

export type DrawingTool = 'select' | 'rectangle' | 'ellipse' | 'line' | 'curve' | 'freehand';

/** What the keys and fields around the canvas show. */
interface DrawingState {
  tool: DrawingTool;
  style: DrawingStyle;
  /**
   * How many objects are selected; the style follows an object only when this is 1.
   */
  selected: number;
  /** Nothing can be saved before the drawing is there. */
  isReady: boolean;
  canUndo: boolean;
  canRedo: boolean;
}

/**
 * The canvas and the dialog around it both begin with this, so they agree before the first call of
 * `tell`.
 */
export const firstState: DrawingState = {
  tool: 'select',
  style: firstStyle,
  selected: 0,
  isReady: false,
  canUndo: false,
  canRedo: false,
};

/**
 * The current picture counts as one of them, so at most 49 steps can be undone.
 */
const MOST_SNAPSHOTS = 50;
/**
 * The canvas never gets smaller than this: an area 500 wide still has a canvas of 600.
 */
const SMALLEST = { width: 600, height: 400 };
/**
 * A press without a drag leaves an arrow no longer than this, and `finish` throws it away.
 */
const SHORTEST_ARROW = 2;
/** A slider that moves is one change, and not as many as it has places. */
const BURST_MS = 500;

// Fabric writes these properties into its JSON as well. Without them an arrow would come back from
// undo as a plain group that isArrow doesn't recognise.
FabricObject.customProperties = ['id', 'buttonDrawingArrow'];
// White, as everything that is chosen. A finger hits more than it sees.
Object.assign(InteractiveFabricObject.ownDefaults, {
  ...{ cornerColor: '#fff8ea', borderColor: '#fff8ea', cornerStrokeColor: '#0b0c0e', transparentCorners: false },
  ...{ cornerSize: 12, touchCornerSize: 40, borderScaleFactor: 1.5 },
});

/** The objects of a drawing on their canvas, with the hand that draws them. */
export class DrawingCanvas {
  private readonly canvas: Canvas;
  private readonly observer: ResizeObserver;
  private state = firstState;
  /**
   * Oldest first, with `at` as the index of the one on show; -1 means that none has been taken
   * yet.
   */
  private snapshots: string[] = [];
  private at = -1;
  /** Objects that come and go while a snapshot is loaded are no changes. */
  private loading: Promise<unknown> = Promise.resolve();
  private isLoading = false;
  /**
   * Set from press to release. `from` stays where the press was, while `object` is replaced at
   * each move.
   */
  private drawn?: { from: Point; object: FabricObject };
  private burst = { of: '', until: 0 };

  /** `tell` hears of every change of the state. */
  constructor(
    area: HTMLElement,
    svg: string | undefined,
    private readonly tell: (state: DrawingState) => void,
  ) {
    const element = document.createElement('canvas');
    area.append(element);
    this.canvas = new Canvas(element, {
      ...{ preserveObjectStacking: true, uniformScaling: false, enablePointerEvents: true },
      ...{ selectionColor: 'rgb(255 248 234 / 0.08)', selectionBorderColor: '#fff8ea' },
    });
    const fill = () =>
      this.canvas.setDimensions({
        width: Math.max(SMALLEST.width, area.clientWidth),
        height: Math.max(SMALLEST.height, area.clientHeight),
      });
    fill();
    this.observer = new ResizeObserver(fill);
    this.observer.observe(area);
    this.listen();
    this.load(async () => {
      const { width, height } = this.canvas;
      if (svg) this.canvas.add(...(await readSvg(svg, { width, height, center: this.canvas.getCenterPoint() })));
    }).then(() => {
      // The editor may have been closed while the SVG was read. Otherwise this first snapshot is
      // the ground that undo can't go below.
      if (this.canvas.disposed) return;
      this.takeSnapshot();
      this.set({ isReady: true });
    });
  }

  dispose(): void {
    // Stops the observer first, so that no resize reaches a canvas that is disposed.
    this.observer.disconnect();
    this.canvas.dispose();
  }

  chooseTool(tool: DrawingTool): void {
    const isSelecting = tool === 'select';
    // An object that is still being drawn belongs to the tool before and goes without a snapshot.
    if (this.drawn) this.canvas.remove(this.drawn.object);
    this.drawn = undefined;
    this.canvas.discardActiveObject();
    this.canvas.isDrawingMode = tool === 'freehand';
    this.canvas.selection = isSelecting;
    // While drawing, a press on an existing object must begin a new one and not take hold of that
    // object.
    this.canvas.skipTargetFind = !isSelecting;
    this.canvas.defaultCursor = isSelecting ? 'default' : 'crosshair';
    this.set({ tool });
    this.prepareBrush();
    this.canvas.requestRenderAll();
  }

  /** What is selected follows at once. */
  changeStyle(changed: Partial<DrawingStyle>): void {
    const style = { ...this.state.style, ...changed };
    // The new style has to be in the state before the selected objects are replaced, since
    // replaceSelected reads it from there and the brush does too.
    this.set({ style });
    this.prepareBrush();
    // The joined keys name the burst, so a width slider sends 'strokeWidth' again and again and
    // makes one undo step. An arrowSize alone leaves a rectangle untouched, while lineStyle
    // restyles both rectangles and arrows.
    this.replaceSelected((object) => {
      // Heads are of no concern to anything else.
      const isForObject = isArrow(object) || Object.keys(changed).some((key) => !/^(start|end|arrow.*)$/.test(key));
      return isForObject ? restyle(object, style, changed) : object;
    }, Object.keys(changed).join());
  }

  sendToBack(): void {
    // Each object goes below all others, so the last one moved ends up lowest. With A and B
    // selected in that order, B goes first and A still lies below B.
    for (const object of this.canvas.getActiveObjects().toReversed()) this.canvas.sendObjectToBack(object);
    this.takeSnapshot();
  }

  bringToFront(): void {
    for (const object of this.canvas.getActiveObjects()) this.canvas.bringObjectToFront(object);
    this.takeSnapshot();
  }

  deleteSelected(): void {
    const objects = this.canvas.getActiveObjects();
    if (objects.length === 0) return;
    this.canvas.discardActiveObject();
    this.canvas.remove(...objects);
    this.takeSnapshot();
  }

  /**
   * An index outside the history finds no snapshot, and goTo then does nothing.
   */
  undo = (): void => this.goTo(this.at - 1);
  redo = (): void => this.goTo(this.at + 1);

  /** Nothing for an empty canvas. */
  toSvg(): string | undefined {
    if (this.canvas.isEmpty()) return undefined;
    this.canvas.discardActiveObject();
    return svgFromCanvas(this.canvas.toSVG({ suppressPreamble: true }));
  }

  private set(fields: Partial<DrawingState>): void {
    // A new object each time, because React skips a state that is identical to the last.
    this.state = { ...this.state, ...fields };
    this.tell(this.state);
  }

  private listen(): void {
    const { canvas } = this;
    canvas.on('mouse:down', ({ scenePoint }) => this.begin(scenePoint));
    canvas.on('mouse:move', ({ scenePoint }) => this.draw(scenePoint));
    canvas.on('mouse:up', () => this.finish());
    // The brush took over only colour and width, so the dashes and the other line options are
    // added once the path exists.
    canvas.on('path:created', ({ path }) => {
      path.set({ ...lineOptions(this.state.style), fill: 'transparent' });
      this.takeSnapshot();
    });
    // The canvas still holds the object until it has told everybody.
    canvas.on('object:modified', () => queueMicrotask(() => this.replaceSelected(settle)));
    for (const event of ['selection:created', 'selection:updated', 'selection:cleared'] as const) {
      canvas.on(event, () => this.showSelected());
    }
  }

  private showSelected(): void {
    const objects = this.canvas.getActiveObjects();
    const [only] = objects;
    // styleOf leaves out what the object doesn't have, such as the fill of a line, and those
    // fields keep their values. With none or several selected the style stays as it was.
    const style = only && objects.length === 1 ? { ...this.state.style, ...styleOf(only) } : this.state.style;
    this.set({ selected: objects.length, style });
  }

  private begin(from: Point): void {
    // A second press during a drawing is ignored. The select and freehand tools create nothing
    // here, so fabric handles them alone.
    const object = this.drawn ? undefined : this.create(from, from);
    if (!object) return;
    this.drawn = { from, object };
    this.canvas.add(object);
  }

  private draw(to: Point): void {
    if (!this.drawn) return;
    const { from, object: before } = this.drawn;
    // Made anew from the fixed start at every move, since an arrow's line, heads and angle all
    // depend on both ends.
    const object = this.create(from, to);
    if (!object) return;
    this.canvas.remove(before);
    this.canvas.add(object);
    this.drawn = { from, object };
  }

  private finish(): void {
    if (!this.drawn) return;
    const { object } = this.drawn;
    this.drawn = undefined;
    // The first item of an arrow is its line, as wide as the two ends are apart. A drag of 1.5 is
    // dropped, and one of 3 stays and gets a snapshot.
    const isNothing = isArrow(object) && object.item(0).width <= SHORTEST_ARROW;
    if (isNothing) this.canvas.remove(object);
    else this.takeSnapshot();
  }

  /** What the tool draws between two points. */
  private create(from: Point, to: Point): FabricObject | undefined {
    const { tool, style } = this.state;
    // Works for a drag in any direction: from (100, 80) to (40, 120) gives left 40, top 80, width
    // 60 and height 40.
    const { x: left, y: top } = from.min(to);
    const { x: width, y: height } = from.max(to).subtract(new Point(left, top));
    const options = { ...lineOptions(style), fill: fillOf(style), originX: 'left', originY: 'top', left, top } as const;
    switch (tool) {
      case 'rectangle':
        return new Rect({ ...options, width: Math.max(1, width), height: Math.max(1, height) });
      case 'ellipse':
        return new Ellipse({ ...options, rx: Math.max(1, width / 2), ry: Math.max(1, height / 2) });
      case 'line': {
        // An arrow keeps the style it is given as its own record, and that record has no fill.
        const { fill: _, isFillTransparent: _isFillTransparent, ...arrow } = style;
        return createArrow(from, to, arrow);
      }
      case 'curve': {
        // The control point lies above the higher end. From (0, 100) to (200, 200) the bend is 65
        // and the point is (100, 35); a level drag still bends by 24.
        const bend = Math.max(24, 0.65 * Math.abs(to.y - from.y));
        const middle = `${(from.x + to.x) / 2} ${Math.min(from.y, to.y) - bend}`;
        return new Path(`M ${from.x} ${from.y} Q ${middle} ${to.x} ${to.y}`, {
          ...lineOptions(style),
          fill: 'transparent',
        });
      }
      default:
        return undefined;
    }
  }

  /**
   * The brush holds copies of colour and width, so it has to be made again after each change of
   * style.
   */
  private prepareBrush(): void {
    const { style } = this.state;
    const brush = new PencilBrush(this.canvas);
    brush.decimate = 2;
    brush.color = strokeOf(style);
    brush.width = style.strokeWidth;
    this.canvas.freeDrawingBrush = brush;
  }

  /** Gives each selected object for another, or for itself, in the same place and still selected. */
  private replaceSelected(change: (object: FabricObject) => FabricObject, burst?: string): void {
    const { canvas } = this;
    const objects = canvas.getActiveObjects();
    if (objects.length === 0) return;
    // Deselecting and selecting below fire events that run showSelected, so the style is
    // remembered here and put back for several objects.
    const { style } = this.state;
    // Objects that are selected together have their places in the selection.
    canvas.discardActiveObject();
    const changed = objects.map((object) => {
      // Read before the removal, so that the replacement takes the same layer and doesn't jump to
      // the front.
      const place = canvas.getObjects().indexOf(object);
      const next = change(object);
      if (next !== object) {
        canvas.remove(object);
        canvas.insertAt(place, next);
      }
      return next;
    });
    const [only] = changed;
    // A single object is made active itself and not wrapped in a selection, so that the fields can
    // show its own look.
    canvas.setActiveObject(changed.length === 1 && only ? only : new ActiveSelection(changed, { canvas }));
    if (changed.length > 1) this.set({ style });
    this.takeSnapshot(burst);
  }

  /** One of the same `burst` takes the place of the last. */
  private takeSnapshot(burst = ''): void {
    this.canvas.requestRenderAll();
    if (this.isLoading) return;
    const active = this.canvas.getActiveObject();
    // Within a selection the places are the selection's.
    const snapshot = JSON.stringify(active instanceof ActiveSelection ? this.whileDeselected(active) : this.canvas);
    // Nothing really changed, as when a field is set to the value it had; a step that undoes
    // nothing would confuse.
    if (snapshot === this.snapshots[this.at]) return;
    const now = performance.now();
    // The time starts over with each change, so a burst lasts as long as its pauses stay under 500
    // ms.
    const goesOn = burst !== '' && burst === this.burst.of && now < this.burst.until;
    this.burst = { of: burst, until: now + BURST_MS };
    // Also drops everything that could be redone. At index 3 a new change keeps four snapshots and
    // becomes the fifth; one that goes on with a burst keeps three and replaces the fourth.
    const kept = this.snapshots.slice(0, this.at + (goesOn ? 0 : 1));
    this.snapshots = [...kept, snapshot].slice(-MOST_SNAPSHOTS);
    this.showPlace(this.snapshots.length - 1);
  }

  private whileDeselected(selection: ActiveSelection): object {
    const objects = selection.getObjects();
    const { state } = this;
    this.canvas.discardActiveObject();
    const snapshot = this.canvas.toObject();
    this.canvas.setActiveObject(new ActiveSelection(objects, { canvas: this.canvas }));
    // Deselecting told the owner that nothing is selected, so the state from before is told again.
    this.set(state);
    return snapshot;
  }

  private showPlace(at: number): void {
    this.at = at;
    this.set({ canUndo: at > 0, canRedo: at < this.snapshots.length - 1 });
  }

  private goTo(at: number): void {
    const snapshot = this.snapshots[at];
    // Loading would take away the object under the pointer, so undo waits until it is finished.
    if (!snapshot || this.drawn) return;
    // Ends the burst, so that the next move of a slider adds a snapshot and doesn't replace the
    // one just returned to.
    this.burst.until = 0;
    // The place moves at once, before the loading: two quick undos from 5 go to 4 and then 3, and
    // their loads follow in that order.
    this.showPlace(at);
    this.load(async () => {
      this.canvas.discardActiveObject();
      await this.canvas.loadFromJSON(snapshot);
    });
  }

  private load(work: () => Promise<unknown>): Promise<unknown> {
    // Each piece of work waits for the one before, so two loads never fill the canvas at the same
    // time.
    this.loading = this.loading.then(async () => {
      // Checked when its turn comes, as the canvas may have been disposed while the work waited.
      if (this.canvas.disposed) return;
      this.isLoading = true;
      try {
        await work();
      } finally {
        // Reset even when the work fails, or no later change would ever get a snapshot.
        this.isLoading = false;
        this.canvas.requestRenderAll();
      }
    });
    return this.loading;
  }
}
