import { createContext, type DragEvent, type MouseEvent, type PointerEvent, useContext } from 'react';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { createStore, type Store, useSlice } from '../../app/store';
import { type OutputDrag, outputDragType, putOnUniverse, readOutputDrag } from '../../commands/output/drag';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';

// A device, a port or a route goes onto a universe in three ways: dragged with the mouse, also from another window;
// dragged with a finger; or taken with one press and put down with another, which is what keys can do.

interface HandState {
  held: { drag: OutputDrag; label: string; from: HTMLElement } | null;
  /** The universe under it. */
  over: number | null;
  /** Where the finger is that drags it. */
  finger: { x: number; y: number } | null;
}

export interface Hand {
  store: Store<HandState>;
  /** Takes something; the same again lets go of it. */
  take(drag: OutputDrag, label: string, from: HTMLElement): void;
  letGo(): void;
  putDown(universe: number): void;
  /** Drags with a finger or pen from this press on. */
  followFinger(event: PointerEvent<HTMLElement>, drag: OutputDrag, label: string): void;
}

const empty: HandState = { held: null, over: null, finger: null };
/** A finger that trembles less than this, in pixels, presses. */
const threshold = 6;
/** So near to the edge of the list, it moves on. */
const edge = 56;

export function createHand(app: App): Hand {
  const store = createStore<HandState>(() => empty);
  const letGo = () => {
    const { held } = store.getState();
    store.setState(empty);
    // The task is over, and so is what the desk has said about it.
    if (held && app.status.store.getState().text === taskOf(held.label)) app.status.say('Ready');
  };
  const putDown = (universe: number) => {
    const { held } = store.getState();
    letGo();
    if (!held) return;
    putOnUniverse(app, held.drag, universe);
    held.from.focus();
  };
  return {
    store,
    letGo,
    putDown,
    take(drag, label, from) {
      if (store.getState().held?.from === from) return letGo();
      store.setState({ ...empty, held: { drag, label, from } });
      app.status.say(taskOf(label));
    },
    followFinger(event, drag, label) {
      if (event.pointerType === 'mouse' || !event.isPrimary) return;
      const from = event.currentTarget;
      const start = { x: event.clientX, y: event.clientY };
      const end = new AbortController();
      const { signal } = end;
      let finger = start;
      let stopScrolling: (() => void) | undefined;
      setPointerCaptureSafely(from, event.pointerId);

      const follow = () => {
        const card = document.elementFromPoint(finger.x, finger.y)?.closest<HTMLElement>('[data-output-universe]');
        const over = card ? Number(card.dataset.outputUniverse) : null;
        store.setState({ held: { drag, label, from }, over, finger });
      };
      const move = ({ clientX: x, clientY: y }: globalThis.PointerEvent) => {
        finger = { x, y };
        if (!stopScrolling && Math.hypot(x - start.x, y - start.y) < threshold) return;
        stopScrolling ??= app.clock.every(16, () => {
          if (scrollAtEdge(finger)) follow();
        });
        follow();
      };
      const stop = (isDropped: boolean) => {
        end.abort();
        stopScrolling?.();
        if (!stopScrolling) return;
        const { over } = store.getState();
        if (isDropped && over !== null) putDown(over);
        else letGo();
        ignoreNextClick();
      };
      from.addEventListener('pointermove', move, { signal });
      from.addEventListener('pointerup', () => stop(true), { signal });
      from.addEventListener('pointercancel', () => stop(false), { signal });
    },
  };
}

export const taskOf = (label: string) => `Choose a universe for ${label}`;

/** True when the list of universes has moved under the finger. */
function scrollAtEdge({ x, y }: { x: number; y: number }): boolean {
  const list = document.querySelector('.output-universes');
  if (!list) return false;
  const { left, right, top, bottom } = list.getBoundingClientRect();
  if (x < left || x > right) return false;
  const before = list.scrollTop;
  if (y < top + edge) list.scrollTop -= 12;
  else if (y > bottom - edge) list.scrollTop += 12;
  return list.scrollTop !== before;
}

/** The browser calls the end of a drag a press on what was dragged. */
function ignoreNextClick(): void {
  const end = new AbortController();
  addEventListener('click', (event) => event.stopPropagation(), { capture: true, signal: end.signal });
  setTimeout(() => end.abort());
}

export const HandContext = createContext<Hand | null>(null);

export function useHand(): Hand {
  const hand = useContext(HandContext);
  if (!hand) throw new Error('Nothing can be taken here.');
  return hand;
}

/** Makes an element something that can be dragged with the mouse, and a key in it what takes it otherwise. */
export function useSource(drag: OutputDrag, label: string, isEnabled = true) {
  const hand = useHand();
  const id = JSON.stringify(drag);
  const isHeld = useSlice(hand.store, ({ held }) => held !== null && JSON.stringify(held.drag) === id);
  return {
    isHeld,
    dragged: {
      draggable: isEnabled,
      onDragStart(event: DragEvent<HTMLElement>) {
        event.stopPropagation();
        event.dataTransfer.setData(outputDragType, id);
        event.dataTransfer.effectAllowed = 'move';
        const from = event.currentTarget;
        // The browser ends a drag whose element changes while it begins.
        setTimeout(() => hand.store.setState({ held: { drag, label, from } }));
      },
      onDragEnd: hand.letGo,
    },
    taken: {
      'aria-pressed': isHeld,
      onClick: (event: MouseEvent<HTMLElement>) => isEnabled && hand.take(drag, label, event.currentTarget),
      onPointerDown: (event: PointerEvent<HTMLElement>) => isEnabled && hand.followFinger(event, drag, label),
    },
  };
}

/** What a universe does with things that are dragged over it with the mouse. */
export function useTarget(universe: number) {
  const app = useApp();
  const { store, letGo } = useHand();
  return {
    isOver: useSlice(store, ({ over }) => over === universe),
    handlers: {
      'data-output-universe': universe,
      onDragOver(event: DragEvent) {
        if (!event.dataTransfer.types.includes(outputDragType)) return;
        event.preventDefault();
        if (store.getState().over !== universe) store.setState({ over: universe });
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) store.setState({ over: null });
      },
      onDrop(event: DragEvent) {
        const drag = readOutputDrag(event.dataTransfer.getData(outputDragType));
        letGo();
        if (!drag) return;
        event.preventDefault();
        putOnUniverse(app, drag, universe);
      },
    },
  };
}
