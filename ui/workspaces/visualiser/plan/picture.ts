import { sharedOutputSnapshotStore } from '../../../../domain/engine/snapshot-store';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { DmxFrame } from '../../../../domain/records/light';
import type { Show } from '../../../../domain/records/show';
import type { VisualiserLayout } from '../../../../domain/records/visualiser';
import { shownLayout } from '../../../../domain/stage/shown-layout';
import { PlanLights } from '../../../../domain/visualiser/plan-lights';
import type { App } from '../../../app/app';
import { watch } from '../../../app/store';
import type { FixtureShift } from '../../../commands/visualiser/move';
import { fitPlan, type PlanCamera, panPlan, type Size, toScreen, toStage, zoomPlan } from './camera';
import {
  type DrawnLamp,
  handleOf,
  handleSize,
  type MimicSize,
  mimicSize,
  type Picture,
  paintGround,
  paintHandle,
  paintLamp,
  paintLight,
  paintPool,
} from './paint';
import { createPlanScene, type PlanPoint, type PlanScene } from './scene';

export interface PlanOptions {
  layoutId: string | undefined;
  mimics: MimicSize;
  /** Keys float on its upper edge. */
  hasKeysAbove: boolean;
}

/** Pools are soft: a quarter of the pixels does. */
const poolScale = 0.25;
/** Metres of light around a lamp. */
const poolRadius = 2.2;
/** A panel that is narrower than this keeps its room for the lamps. */
const leastWidthForNames = 560;
/** A symbol is pressed within so many pixels, however small it is drawn. */
const reach = 20;

/** Whatever else runs in a show leaves the picture alone. */
const drawnParts = [
  'fixtures',
  'fixtureSelectionOrder',
  'groups',
  'patchLocations',
  'personalities',
  'sceneObjects',
  'visualiserLayouts',
  'activeVisualiserLayoutId',
] as const satisfies (keyof Show)[];

/**
 * Draws the plan of the stage: the ground, the light on it, the lamps, and what each one does. It follows the output and
 * the show by itself, so that neither passes through React, and draws only what has changed.
 */
export class PlanPicture {
  private readonly contexts: readonly [ground: Context, pools: Context, lamps: Context, lights: Context];
  private readonly lights = new PlanLights();
  private readonly font: string;
  private options: PlanOptions = { layoutId: undefined, mimics: 'large', hasKeysAbove: false };
  private size: Size = { width: 0, height: 0 };
  private camera: PlanCamera = { scale: 40, centre: { x: 0, y: 0 } };
  /** The operator has chosen what to look at. */
  private isAimed = false;
  private fitted = '';
  private scene: { key: readonly unknown[]; value: PlanScene } | undefined;
  private drawn: DrawnLamp[] = [];
  private held: FixtureShift | undefined;
  private cancelFrame: (() => void) | undefined;

  /** `element` holds four canvases. */
  constructor(
    private readonly app: App,
    private readonly element: HTMLElement,
  ) {
    const contexts = [...element.querySelectorAll('canvas')].map((canvas) => canvas.getContext('2d'));
    const [ground, pools, lamps, lights] = contexts;
    if (!ground || !pools || !lamps || !lights) throw new Error('The plan needs four canvases.');
    this.contexts = [ground, pools, lamps, lights];
    this.font = getComputedStyle(element).fontFamily;
  }

  /** Draws from now on. Answers with the way to stop. */
  start(): () => void {
    const { app } = this;
    const draw = () => this.drawSoon();
    const resized = new ResizeObserver(draw);
    resized.observe(this.element);
    const stops = [
      () => resized.disconnect(),
      app.show.subscribe(({ show }, before) => {
        if (drawnParts.some((part) => show[part] !== before.show[part])) draw();
      }),
      watch(app.programmer, (state) => state.highlightedFixtureId, draw),
      watch(app.modes, (state) => state.deleteMarks.fixture, draw),
      watch(app.modes, (state) => state.moveSource, draw),
      watch(app.window, (state) => state.locked, draw),
      sharedOutputSnapshotStore.subscribeAnimationFrame(() => {
        if (!this.cancelFrame && this.readLights()) this.drawLights();
      }),
    ];
    void document.fonts.ready.then(draw);
    draw();
    return () => {
      for (const stop of stops) stop();
      this.cancelFrame?.();
      this.cancelFrame = undefined;
    };
  }

  show(options: PlanOptions): void {
    this.options = options;
    this.drawSoon();
  }

  /** Shows the lamps where a hand has them, before it lets go; without one, where they are. */
  hold(held: FixtureShift | undefined): void {
    this.held = held;
    this.drawSoon();
  }

  fit(): void {
    this.isAimed = false;
    this.fitted = '';
    this.drawSoon();
  }

  zoom(at: PlanPoint, factor: number): void {
    this.aim(zoomPlan(this.camera, this.size, at, factor));
  }

  pan(way: PlanPoint): void {
    this.aim(panPlan(this.camera, way));
  }

  private aim(camera: PlanCamera): void {
    this.camera = camera;
    this.isAimed = true;
    this.drawSoon();
  }

  /** Metres between two points of the screen. */
  wayBetween(from: PlanPoint, to: PlanPoint): PlanPoint {
    const [a, b] = [from, to].map((point) => toStage(this.camera, this.size, point)) as [PlanPoint, PlanPoint];
    return { x: b.x - a.x, y: b.y - a.y };
  }

  /** The lamp that a finger means. */
  lampAt({ x, y }: PlanPoint): DrawnLamp | undefined {
    let nearest: DrawnLamp | undefined;
    let way = reach;
    for (const lamp of this.drawn) {
      const distance = Math.max(Math.abs(lamp.x - x), Math.abs(lamp.y - y));
      if (distance > way) continue;
      way = distance;
      nearest = lamp;
    }
    return nearest;
  }

  lampsWithin(a: PlanPoint, b: PlanPoint): string[] {
    const isInside = (lamp: PlanPoint, axis: 'x' | 'y') =>
      lamp[axis] >= Math.min(a[axis], b[axis]) && lamp[axis] <= Math.max(a[axis], b[axis]);
    return this.drawn.filter((lamp) => isInside(lamp, 'x') && isInside(lamp, 'y')).map(({ id }) => id);
  }

  /** The lamp with the handle, when the point is on it. Around the handle a lamp that stands there counts. */
  handleAt({ x, y }: PlanPoint): DrawnLamp | undefined {
    const lamp = this.turned();
    if (!lamp) return undefined;
    const handle = handleOf(lamp);
    const distance = Math.hypot(handle.x - x, handle.y - y);
    return distance <= handleSize || (distance <= reach && !this.lampAt({ x, y })) ? lamp : undefined;
  }

  selectedLamps(): DrawnLamp[] {
    return this.drawn.filter(({ selected }) => selected);
  }

  /** The last of the selection carries the handle. */
  private turned(): DrawnLamp | undefined {
    if (this.app.window.getState().locked) return undefined;
    const last = selectedFixturesInOrder(this.app.show.getState().show).at(-1);
    return last && this.drawn.find(({ id }) => id === last.id);
  }

  private drawSoon(): void {
    this.cancelFrame ??= this.app.clock.frame(() => {
      this.cancelFrame = undefined;
      this.draw();
    });
  }

  private draw(): void {
    const { show } = this.app.show.getState();
    const layout = shownLayout(show, this.options.layoutId);
    const { clientWidth: width, clientHeight: height } = this.element;
    if (!layout || width === 0 || height === 0) return;
    this.size = { width, height };
    const scene = this.sceneOf(show, layout);
    const hasNames = width >= leastWidthForNames;
    this.fitOnce(scene, layout, hasNames);
    this.drawn = this.place(scene);

    const [ground, , lamps] = this.contexts;
    const { camera, size, font } = this;
    const picture = (context: Context): Picture => ({ context, camera, size, font });
    clear(ground, size);
    paintGround(picture(ground), scene, hasNames);
    clear(lamps, size);
    for (const lamp of this.drawn) if (!lamp.selected) paintLamp(lamps, lamp, font);
    for (const lamp of this.drawn) if (lamp.selected) paintLamp(lamps, lamp, font);
    const turned = this.turned();
    if (turned) paintHandle(lamps, turned, (this.held?.turn ?? 0) !== 0);
    this.readLights();
    this.drawLights();
  }

  private sceneOf(show: Show, layout: VisualiserLayout): PlanScene {
    const { fixtures, groups, patchLocations, sceneObjects } = show;
    const key = [layout, fixtures, groups, patchLocations, sceneObjects];
    if (!this.scene || key.some((part, place) => part !== this.scene?.key[place])) {
      this.scene = { key, value: createPlanScene(show, layout) };
    }
    return this.scene.value;
  }

  /** Again for another size, layout or rig, as long as nobody has zoomed. Lamps that move leave the picture alone. */
  private fitOnce(scene: PlanScene, { id }: VisualiserLayout, hasNames: boolean): void {
    const { width, height } = this.size;
    const fitted = `${id} ${width} ${height} ${scene.lamps.length} ${scene.places.length}`;
    if (this.isAimed || fitted === this.fitted) return;
    this.fitted = fitted;
    const [ground] = this.contexts;
    ground.font = `500 12px ${this.font}`;
    const names = hasNames ? scene.places.map(({ name }) => ground.measureText(name).width) : [];
    this.camera = fitPlan(scene, this.size, Math.min(width / 4, Math.max(0, ...names)), this.options.hasKeysAbove);
  }

  private place(scene: PlanScene): DrawnLamp[] {
    const { held, camera, size, options } = this;
    const { highlightedFixtureId } = this.app.programmer.getState();
    const { deleteMarks, moveSource } = this.app.modes.getState();
    const marked = new Set(deleteMarks.fixture);
    return scene.lamps.map(({ fixture, freeFrom, rotation, ...point }) => {
      const { id, fixtureNumber, selected } = fixture;
      const own = held?.ids.has(id) ? held : undefined;
      return {
        ...toScreen(camera, size, own ? { x: point.x + own.way.x, y: point.y + own.way.y } : point),
        id,
        number: fixtureNumber,
        size: mimicSize(options.mimics, camera.scale, freeFrom),
        rotation: rotation + (own?.turn ?? 0),
        selected,
        highlighted: id === highlightedFixtureId,
        deleteMarked: marked.has(id),
        moveSource: moveSource?.kind === 'fixture' && moveSource.id === id,
      };
    });
  }

  private readLights(): boolean {
    const snapshot = sharedOutputSnapshotStore.getSnapshot()?.snapshot;
    const { show } = this.app.show.getState();
    if (!snapshot || !this.scene) return false;
    const frames = new Map<number, DmxFrame>();
    for (const frame of snapshot.visualiserEngine.frames) frames.set(frame.universe, frame);
    return this.lights.read(
      show,
      this.scene.value.lamps.map(({ fixture }) => fixture),
      frames,
    );
  }

  private drawLights(): void {
    const [, pools, , lights] = this.contexts;
    clear(pools, this.size, poolScale);
    clear(lights, this.size);
    pools.globalCompositeOperation = 'screen';
    for (const lamp of this.drawn) {
      const light = this.lights.light(lamp.id);
      if (light.level === 0) continue;
      paintPool(pools, lamp, poolRadius * this.camera.scale, light);
      paintLight(lights, lamp, light);
    }
  }
}

type Context = CanvasRenderingContext2D;

/** Empties the canvas and makes it as large as the picture; it is drawn in the page's pixels. */
function clear(context: Context, { width, height }: Size, detail = window.devicePixelRatio || 1): void {
  const { canvas } = context;
  const [columns, rows] = [Math.ceil(width * detail), Math.ceil(height * detail)];
  if (canvas.width !== columns) canvas.width = columns;
  if (canvas.height !== rows) canvas.height = rows;
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.clearRect(0, 0, columns, rows);
  context.setTransform(columns / width, 0, 0, rows / height, 0, 0);
}
