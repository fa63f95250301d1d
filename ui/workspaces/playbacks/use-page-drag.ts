/*
 * Turns pointer events on the page tabs into a new page order. Pressing notes the page, moving
 * looks for the tab below the pointer, and releasing moves the page there; a cancelled pointer
 * drops the drag without a move. The handlers belong on the elements that carry `data-page`, as
 * the press reads it from there.
 */
import { type PointerEvent, useState } from 'react';
import { useApp } from '../../app/context';
import { movePlaybackPage } from '../../commands/playback/pages';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';

interface PageDrag {
  id: string;
  /** The page beside which it would fall. */
  target?: { id: string; placement: 'before' | 'after' };
}

/** Drags a page among the tabs, by mouse or by finger. The tabs carry their page in `data-page`. */
export function usePageDrag(enabled: boolean) {
  const app = useApp();
  const [drag, setDrag] = useState<PageDrag | null>(null);

  // Searches by coordinates, since a captured pointer keeps reporting the tab where it began. On a
  // tab from 100 to 180, x = 150 lies past the middle at 140 and gives 'after'.
  const findTarget = ({ clientX, clientY }: PointerEvent): PageDrag['target'] => {
    const tab = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-page]');
    const id = tab?.dataset.page;
    if (!tab || !id) return undefined;
    const { left, width } = tab.getBoundingClientRect();
    return { id, placement: clientX > left + width / 2 ? 'after' : 'before' };
  };
  const begin = (event: PointerEvent<HTMLElement>) => {
    const id = event.currentTarget.dataset.page;
    if (!enabled || event.button !== 0 || !id) return;
    setPointerCaptureSafely(event.currentTarget, event.pointerId);
    setDrag({ id });
  };
  const move = (event: PointerEvent) => {
    // Away from the tabs the target becomes undefined, so a release there moves nothing.
    if (drag) setDrag({ id: drag.id, target: findTarget(event) });
  };
  const drop = () => {
    setDrag(null);
    if (drag?.target && drag.target.id !== drag.id)
      movePlaybackPage(app, drag.id, drag.target.id, drag.target.placement);
  };
  return {
    drag,
    handlers: { onPointerDown: begin, onPointerMove: move, onPointerUp: drop, onPointerCancel: () => setDrag(null) },
  };
}
