import { type MouseEvent, type PointerEvent, useRef, useState } from 'react';
import { clampNumber } from '../../../domain/core/numbers';
import { findNearestFreeStartAddress, universeSize } from '../../../domain/patch/addresses';
import type { DmxBreakPatch } from '../../../domain/records/patch';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { snapFixture } from '../../commands/patch/fixtures';

/** A hand that trembles less than this, in pixels, presses. */
const THRESHOLD = 4;

export interface FixtureDrag {
  fixtureId: string;
  dmxBreak: number;
  /** Where the fixture would go; nothing outside the universes. */
  target?: DmxBreakPatch;
}

/**
 * Lets fixtures be dragged to other addresses, by mouse, finger or pen. The handlers belong on what holds the universes:
 * a fixture is an element with `data-fixture` and the `data-break` that it stands for, a universe one with `data-universe`.
 */
export function useFixtureDrag(isEnabled: boolean, onStart: () => void) {
  const app = useApp();
  const [drag, setDrag] = useState<FixtureDrag | null>(null);
  const press = useRef<(FixtureDrag & { x: number; y: number; isDrag: boolean }) | null>(null);
  const isClickOfDrag = useRef(false);

  const end = () => {
    press.current = null;
    setDrag(null);
  };
  const handlers = {
    onPointerDown(event: PointerEvent) {
      // The next press is one of its own, however soon it comes.
      isClickOfDrag.current = false;
      const block = closest(event.target, '[data-fixture]');
      if (!isEnabled || event.button !== 0 || !block) return;
      block.setPointerCapture(event.pointerId);
      const { fixture: fixtureId = '', break: dmxBreak } = block.dataset;
      const { clientX: x, clientY: y } = event;
      press.current = { fixtureId, dmxBreak: Number(dmxBreak), x, y, isDrag: false };
      onStart();
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { current } = press;
      if (!current) return;
      current.isDrag ||= Math.hypot(clientX - current.x, clientY - current.y) >= THRESHOLD;
      if (!current.isDrag) return;
      const { fixtureId, dmxBreak } = current;
      const target = snapTargetAt(app, current, clientX, clientY);
      setDrag((before) => (before && isSamePlace(before.target, target) ? before : { fixtureId, dmxBreak, target }));
    },
    onPointerUp({ clientX, clientY }: PointerEvent) {
      const { current } = press;
      end();
      if (!current?.isDrag) return;
      // The browser calls the end of a drag a click, if it came to rest on the fixture.
      isClickOfDrag.current = true;
      setTimeout(() => {
        isClickOfDrag.current = false;
      });
      const target = snapTargetAt(app, current, clientX, clientY);
      if (target) snapFixture(app, current.fixtureId, target, current.dmxBreak);
    },
    onPointerCancel: end,
    onClickCapture(event: MouseEvent) {
      if (!isClickOfDrag.current) return;
      isClickOfDrag.current = false;
      event.stopPropagation();
    },
  };
  return { drag, handlers };
}

/** The free address nearest to a point of the page. */
function snapTargetAt(app: App, { fixtureId, dmxBreak }: FixtureDrag, x: number, y: number): DmxBreakPatch | undefined {
  const track = closest(document.elementFromPoint(x, y), '[data-universe]');
  if (!track) return undefined;
  const { left, width } = track.getBoundingClientRect();
  const wanted = 1 + (universeSize - 1) * (width > 0 ? clampNumber((x - left) / width, 0, 1) : 0);
  const universe = Number(track.dataset.universe);
  const { fixtures, personalities } = app.show.getState().show;
  const address = findNearestFreeStartAddress(fixtures, personalities, fixtureId, universe, wanted, dmxBreak);
  return address === undefined ? undefined : { universe, address };
}

const closest = (element: EventTarget | null, selector: string) =>
  element instanceof Element ? element.closest<HTMLElement>(selector) : null;

const isSamePlace = (a?: DmxBreakPatch, b?: DmxBreakPatch) => a?.universe === b?.universe && a?.address === b?.address;
