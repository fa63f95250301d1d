import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import type { App } from '../../../app/app';
import { useApp } from '../../../app/context';
import { choosingPhone } from '../../../commands/remote/chooser';
import { type FixtureShift, shiftFixtures } from '../../../commands/visualiser/move';
import { leavesLampsInUse, pressOnStage, selectOnStage } from '../../../commands/visualiser/selection';
import { releasePointerCaptureSafely, setPointerCaptureSafely, slipOf } from '../../../shared/page/pointer-capture';
import type { DrawnLamp } from './paint';
import type { PlanPicture } from './picture';
import type { PlanPoint } from './scene';

/** Metres, and degrees. */
const steps = { way: 0.1, fineWay: 0.01, turn: 5, fineTurn: 1 };

/** Pixels. Paper and crew go by where lamps hang: one goes only when it is clearly pulled, and never by a hasty press. */
const pull = 16;

interface Grip {
  kind: 'lamp' | 'handle' | 'ground' | 'view';
  pointerId: number;
  from: PlanPoint;
  lamp?: DrawnLamp | undefined;
  adds: boolean;
  slip: number;
  hasMoved: boolean;
}

/** Fingers on the picture, by pointer: two of them move and zoom it. */
type Fingers = Map<number, PlanPoint>;

/**
 * Works on the plan with a mouse, with fingers or with keys. A press chooses a lamp, a drag on one moves the selection, a
 * drag on the ground draws a frame around lamps, the handle turns them. Escape puts all back.
 */
export function usePlanHand(picture: () => PlanPicture | undefined, layoutId: string | undefined) {
  const app = useApp();
  const frame = useRef<HTMLSpanElement>(null);
  const grip = useRef<Grip | null>(null);
  const fingers = useRef<Fingers>(new Map());

  const letGo = () => {
    const { current } = grip;
    grip.current = null;
    picture()?.hold(undefined);
    showFrame(frame.current);
    return current;
  };
  const latestLetGo = useRef(letGo);
  useEffect(() => {
    latestLetGo.current = letGo;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a hand holds ends with the layout
  useEffect(() => () => void latestLetGo.current(), [layoutId]);

  const press = (event: PointerEvent<HTMLElement>) => {
    const plan = picture();
    if (!plan || event.target !== event.currentTarget) return;
    const { pointerId, pointerType, button, currentTarget } = event;
    const from = pointOf(event);
    if (pointerType === 'touch') fingers.current.set(pointerId, from);
    if (fingers.current.size > 1) letGo();
    else if (!grip.current) {
      event.preventDefault();
      currentTarget.focus({ preventScroll: true });
      const kind = button === 0 ? undefined : 'view';
      const turned = kind ? undefined : plan.handleAt(from);
      const lamp = turned ?? (kind ? undefined : plan.lampAt(from));
      const held = kind ?? (turned ? 'handle' : lamp ? 'lamp' : 'ground');
      grip.current = {
        ...{ kind: held, pointerId, from, lamp },
        adds: event.shiftKey || event.ctrlKey || event.metaKey,
        slip: held === 'lamp' ? pull : slipOf(pointerType),
        hasMoved: false,
      };
    }
    setPointerCaptureSafely(currentTarget, pointerId);
  };

  const move = (event: PointerEvent<HTMLElement>) => {
    const plan = picture();
    const to = pointOf(event);
    if (plan && fingers.current.size > 1) {
      spread(plan, fingers.current, event.pointerId, to);
      return;
    }
    const { current } = grip;
    if (!plan || event.pointerId !== current?.pointerId) return;
    const { from, kind } = current;
    current.hasMoved ||= Math.hypot(to.x - from.x, to.y - from.y) >= current.slip;
    if (!current.hasMoved) return;
    if (kind === 'view') {
      plan.pan({ x: to.x - from.x, y: to.y - from.y });
      current.from = to;
    } else if (kind === 'ground') showFrame(frame.current, from, to);
    else if (!app.window.getState().locked) plan.hold(heldLamps(app, plan, current, to, event.shiftKey));
  };

  const release = (event: PointerEvent<HTMLElement>) => {
    fingers.current.delete(event.pointerId);
    releasePointerCaptureSafely(event.currentTarget, event.pointerId);
    const plan = picture();
    if (!plan || event.pointerId !== grip.current?.pointerId) return;
    const to = pointOf(event);
    const done = letGo();
    if (!done) return;
    const { kind, lamp, adds, from, hasMoved } = done;
    if (!hasMoved) {
      if (kind === 'lamp' && lamp) pressOnStage(app, lamp.id);
      if (kind === 'ground' && plan.selectedLamps().length > 0) selectOnStage(app, { fixtureIds: [], additive: adds });
    } else if (kind === 'ground') {
      selectOnStage(app, { fixtureIds: plan.lampsWithin(from, to), additive: adds, framed: true });
    } else if (kind !== 'view') shiftFixtures(app, heldLamps(app, plan, done, to, event.shiftKey), layoutId);
  };

  const cancel = (event: PointerEvent<HTMLElement>) => {
    fingers.current.delete(event.pointerId);
    if (event.pointerId === grip.current?.pointerId) letGo();
  };

  const key = (event: KeyboardEvent<HTMLElement>) => {
    const plan = picture();
    if (!plan || event.target !== event.currentTarget || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Escape' && grip.current) {
      event.stopPropagation();
      letGo();
      return;
    }
    const way = ways[event.key];
    const ids = new Set(plan.selectedLamps().map(({ id }) => id));
    if (!way || grip.current) return;
    event.preventDefault();
    if (choosingPhone(app) && leavesLampsInUse(app)) return;
    const step = event.shiftKey ? steps.fineWay : steps.way;
    const turn = (way.turn ?? 0) * (event.shiftKey ? steps.fineTurn : steps.turn);
    shiftFixtures(app, { ids, way: { x: way.x * step, y: way.y * step }, turn }, layoutId, { goesOn: true });
  };

  return {
    frame,
    handlers: {
      onPointerDown: press,
      onPointerMove: move,
      onPointerUp: release,
      onPointerCancel: cancel,
      onKeyDown: key,
      onContextMenu: (event: { preventDefault(): void }) => event.preventDefault(),
    },
  };
}

const ways: Readonly<Record<string, PlanPoint & { turn?: number }>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
  '[': { x: 0, y: 0, turn: -1 },
  ']': { x: 0, y: 0, turn: 1 },
  '{': { x: 0, y: 0, turn: -1 },
  '}': { x: 0, y: 0, turn: 1 },
};

/** A lamp goes alone when it isn't selected, or when only a phone has selected it with others. */
function heldLamps(
  app: App,
  plan: PlanPicture,
  { kind, lamp, from }: Grip,
  to: PlanPoint,
  isFine: boolean,
): FixtureShift {
  const selected = choosingPhone(app) ? [] : plan.selectedLamps().map(({ id }) => id);
  const ids = new Set(lamp && !selected.includes(lamp.id) ? [lamp.id] : selected);
  if (kind !== 'handle' || !lamp) return { ids, way: plan.wayBetween(from, to), turn: 0 };
  const step = isFine ? steps.fineTurn : steps.turn;
  const angle = (Math.atan2(lamp.x - to.x, to.y - lamp.y) / Math.PI) * 180;
  return { ids, way: { x: 0, y: 0 }, turn: Math.round(angle / step) * step - lamp.rotation };
}

/** Two fingers hold two points of the stage. */
function spread(plan: PlanPicture, fingers: Fingers, pointerId: number, to: PlanPoint): void {
  const before = fingers.get(pointerId);
  const other = [...fingers].find(([id]) => id !== pointerId)?.[1];
  if (!before || !other) return;
  fingers.set(pointerId, to);
  const distance = (point: PlanPoint) => Math.max(20, Math.hypot(point.x - other.x, point.y - other.y));
  plan.pan({ x: (to.x - before.x) / 2, y: (to.y - before.y) / 2 });
  plan.zoom({ x: (to.x + other.x) / 2, y: (to.y + other.y) / 2 }, distance(to) / distance(before));
}

function pointOf(event: PointerEvent<HTMLElement>): PlanPoint {
  const { left, top } = event.currentTarget.getBoundingClientRect();
  return { x: event.clientX - left, y: event.clientY - top };
}

/** Follows the pointer without a part in React's drawing. */
function showFrame(frame: HTMLElement | null, from?: PlanPoint, to?: PlanPoint): void {
  if (!frame) return;
  frame.hidden = !from || !to;
  if (!from || !to) return;
  frame.style.left = `${Math.min(from.x, to.x)}px`;
  frame.style.top = `${Math.min(from.y, to.y)}px`;
  frame.style.width = `${Math.abs(to.x - from.x)}px`;
  frame.style.height = `${Math.abs(to.y - from.y)}px`;
}
