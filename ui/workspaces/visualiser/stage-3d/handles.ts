import { MathUtils, type Matrix4, type PerspectiveCamera, Quaternion, Vector2, Vector3 } from 'three/webgpu';
import { roundToTenth } from '../../../../domain/core/numbers';
import { releasePointerCaptureSafely, setPointerCaptureSafely } from '../../../shared/page/pointer-capture';
import type { StageEditing } from './state';

/** What a drag has done so far: a way in metres, or a turn about the middle of what is held. */
export interface HandleMove {
  way: Vector3;
  turn: Quaternion;
}

interface HandleEvents {
  /** Nothing when all goes back to where it was. */
  hold(move: HandleMove | undefined): void;
  letGo(move: HandleMove): void;
}

const axes = { x: new Vector3(1, 0, 0), y: new Vector3(0, 1, 0), z: new Vector3(0, 0, 1) };
type Axis = keyof typeof axes;
const names: readonly Axis[] = ['x', 'y', 'z'];

const svg = 'http://www.w3.org/2000/svg';
/** Pixels. */
const reach = 78;
const points = 48;

interface Grip {
  axis: Axis;
  pointerId: number;
  from: Vector2;
  move: HandleMove;
}

/** Arrows that move and rings that turn what is selected. They lie over the picture, wide enough for a finger. */
export class Handles {
  private readonly root = document.createElementNS(svg, 'svg');
  private readonly parts = new Map<Axis, { line: SVGPathElement; grip: SVGPathElement; letter: SVGTextElement }>();
  private readonly stop = new AbortController();
  private readonly middle = new Vector3();
  /** Where the arrows point. The rings stay with the stage. */
  private readonly ways = { x: axes.x.clone(), y: axes.y.clone(), z: axes.z.clone() };
  private camera?: PerspectiveCamera;
  private mode: StageEditing['mode'] = 'translate';
  private snap = false;
  private held?: Grip;

  constructor(
    private readonly area: HTMLElement,
    private readonly events: HandleEvents,
  ) {
    // There is nothing to hold before the first picture.
    this.root.classList.add('stage-3d-handles', 'hidden');
    this.root.setAttribute('aria-hidden', 'true');
    for (const axis of names) this.parts.set(axis, this.createPart(axis));
    area.append(this.root);
    addEventListener('keydown', this.key, { signal: this.stop.signal, capture: true });
  }

  get isHeld(): boolean {
    return this.held !== undefined;
  }

  /** Without a middle there is nothing to hold. */
  show(middle: Vector3 | undefined, turned: Matrix4, camera: PerspectiveCamera, { mode, snap }: StageEditing): void {
    this.root.classList.toggle('hidden', !middle);
    if (!middle) return;
    this.middle.copy(middle);
    turned.extractBasis(this.ways.x, this.ways.y, this.ways.z);
    this.camera = camera;
    this.mode = mode;
    this.snap = snap;
    const scale = this.metresPerPixel() * reach;
    for (const [axis, { line, grip, letter }] of this.parts) {
      const path = mode === 'translate' ? this.arrow(this.ways[axis], scale) : this.ring(axis, scale);
      line.setAttribute('d', path);
      grip.setAttribute('d', path);
      const end = this.onScreen(this.middle.clone().addScaledVector(this.letterWay(axis), scale * 1.2));
      letter.setAttribute('x', `${end.x}`);
      letter.setAttribute('y', `${end.y}`);
    }
  }

  dispose(): void {
    this.stop.abort();
    this.root.remove();
  }

  private createPart(axis: Axis) {
    const group = document.createElementNS(svg, 'g');
    group.dataset.handle = axis;
    const line = document.createElementNS(svg, 'path');
    line.classList.add('line');
    const grip = document.createElementNS(svg, 'path');
    grip.classList.add('grip');
    const letter = document.createElementNS(svg, 'text');
    letter.textContent = axis.toUpperCase();
    group.append(line, grip, letter);
    this.root.append(group);
    const { signal } = this.stop;
    group.addEventListener('pointerdown', (event) => this.down(event, group, axis), { signal });
    group.addEventListener('pointermove', this.drag, { signal });
    group.addEventListener('pointerup', (event) => this.up(event, group), { signal });
    group.addEventListener('pointercancel', () => this.cancel(), { signal });
    return { line, grip, letter };
  }

  private down(event: PointerEvent, group: SVGGElement, axis: Axis): void {
    if (event.button !== 0 || this.held) return;
    event.stopPropagation();
    setPointerCaptureSafely(group, event.pointerId);
    group.classList.add('held');
    const move = { way: new Vector3(), turn: new Quaternion() };
    this.held = { axis, pointerId: event.pointerId, from: this.placeOf(event), move };
  }

  private readonly drag = (event: PointerEvent): void => {
    const { held } = this;
    if (event.pointerId !== held?.pointerId) return;
    event.stopPropagation();
    const to = this.placeOf(event);
    held.move = this.mode === 'translate' ? this.moveAlong(held, to) : this.turnAbout(held, to);
    this.events.hold(held.move);
  };

  private up(event: PointerEvent, group: SVGGElement): void {
    const { held } = this;
    if (event.pointerId !== held?.pointerId) return;
    event.stopPropagation();
    releasePointerCaptureSafely(group, event.pointerId);
    this.end();
    const hasMoved = held.move.way.lengthSq() > 0 || Math.abs(held.move.turn.w) < 1 - 1e-9;
    if (hasMoved) this.events.letGo(held.move);
  }

  private cancel(): void {
    if (!this.held) return;
    this.end();
    this.events.hold(undefined);
  }

  private readonly key = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || !this.held) return;
    event.preventDefault();
    event.stopPropagation();
    this.cancel();
  };

  private end(): void {
    this.held = undefined;
    for (const group of this.root.children) group.classList.remove('held');
  }

  /** As far along the axis as the pointer went along its picture. */
  private moveAlong({ axis, from }: Grip, to: Vector2): HandleMove {
    const start = this.onScreen(this.middle);
    const unit = this.metresPerPixel() * reach;
    const onScreen = this.onScreen(this.middle.clone().addScaledVector(this.ways[axis], unit)).sub(start);
    // An axis that points at the eye can't be followed.
    const square = Math.max(onScreen.lengthSq(), 100);
    let metres = (to.clone().sub(from).dot(onScreen) / square) * unit;
    if (this.snap) metres = roundToTenth(metres);
    return { way: this.ways[axis].clone().multiplyScalar(metres), turn: new Quaternion() };
  }

  private turnAbout({ axis, from }: Grip, to: Vector2): HandleMove {
    const middle = this.onScreen(this.middle);
    const angleOf = (place: Vector2) => Math.atan2(-(place.y - middle.y), place.x - middle.x);
    const isTowardsEye = this.camera && axes[axis].dot(this.camera.position.clone().sub(this.middle)) >= 0;
    let angle = MathUtils.radToDeg(angleOf(to) - angleOf(from)) * (isTowardsEye ? 1 : -1);
    if (this.snap) angle = Math.round(angle / 15) * 15;
    return { way: new Vector3(), turn: new Quaternion().setFromAxisAngle(axes[axis], MathUtils.degToRad(angle)) };
  }

  private arrow(axis: Vector3, length: number): string {
    const from = this.onScreen(this.middle);
    const to = this.onScreen(this.middle.clone().addScaledVector(axis, length));
    const way = to.clone().sub(from);
    if (way.length() < 6) return '';
    const back = way.clone().normalize().multiplyScalar(-11);
    const side = new Vector2(-back.y, back.x).multiplyScalar(0.45);
    const wing = (sign: number) => to.clone().add(back).addScaledVector(side, sign);
    const [left, right] = [wing(1), wing(-1)];
    return `M${from.x} ${from.y}L${to.x} ${to.y}M${left.x} ${left.y}L${to.x} ${to.y}L${right.x} ${right.y}`;
  }

  private ring(axis: Axis, radius: number): string {
    const [first, second] = names.filter((name) => name !== axis).map((name) => axes[name]);
    if (!first || !second) return '';
    const corners = Array.from({ length: points }, (_, index) => {
      const angle = (index / points) * 2 * Math.PI;
      const place = this.middle
        .clone()
        .addScaledVector(first, Math.cos(angle) * radius)
        .addScaledVector(second, Math.sin(angle) * radius);
      const { x, y } = this.onScreen(place);
      return `${x} ${y}`;
    });
    return `M${corners.join('L')}Z`;
  }

  /** Beside its arrow, or on its ring. */
  private letterWay(axis: Axis): Vector3 {
    if (this.mode === 'translate') return this.ways[axis];
    const next = names[(names.indexOf(axis) + 1) % names.length] ?? 'x';
    return axes[next];
  }

  private metresPerPixel(): number {
    const { camera } = this;
    if (!camera) return 0.01;
    const forward = camera.getWorldDirection(new Vector3());
    const distance = Math.max(0.1, this.middle.clone().sub(camera.position).dot(forward));
    return (2 * distance * Math.tan(MathUtils.degToRad(camera.fov) / 2)) / (this.area.clientHeight || 1);
  }

  private onScreen(place: Vector3): Vector2 {
    const { x, y } = place.clone().project(this.camera as PerspectiveCamera);
    const { clientWidth, clientHeight } = this.area;
    return new Vector2(((x + 1) / 2) * clientWidth, ((1 - y) / 2) * clientHeight);
  }

  private placeOf({ clientX, clientY }: PointerEvent): Vector2 {
    const { left, top } = this.area.getBoundingClientRect();
    return new Vector2(clientX - left, clientY - top);
  }
}
