import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { useApp } from '../../../app/context';
import { useElementVisible } from '../../../shared/page/element-visible';
import { type PlanOptions, PlanPicture } from './picture';
import { usePlanHand } from './use-plan-hand';

interface PlanViewProps extends PlanOptions {
  ref: Ref<{ fitAll(): void }>;
}

/** The stage from above, with the lamps where they hang and stand. React only holds the canvases. */
export function PlanView({ layoutId, mimics, hasKeysAbove, ref }: PlanViewProps) {
  const app = useApp();
  const [element, setElement] = useState<HTMLElement | null>(null);
  const picture = useRef<PlanPicture>(undefined);
  const isVisible = useElementVisible(element);
  const hand = usePlanHand(() => picture.current, layoutId);
  useImperativeHandle(ref, () => ({ fitAll: () => picture.current?.fit() }), []);

  useEffect(() => {
    if (!element) return;
    const plan = new PlanPicture(app, element);
    picture.current = plan;
    // Where the wheel turns the picture, the page must not follow.
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      const { left, top } = element.getBoundingClientRect();
      const lines = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 30 : 1;
      plan.zoom({ x: event.clientX - left, y: event.clientY - top }, 1.0015 ** (-event.deltaY * lines));
    };
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      element.removeEventListener('wheel', turn);
      picture.current = undefined;
    };
  }, [app, element]);
  useEffect(() => {
    if (element) picture.current?.show({ layoutId, mimics, hasKeysAbove });
  }, [element, layoutId, mimics, hasKeysAbove]);
  useEffect(() => (element && isVisible ? picture.current?.start() : undefined), [element, isVisible]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing that a hand works on is no form
    <div
      ref={setElement}
      role="group"
      aria-label="Stage plan"
      aria-keyshortcuts="ArrowLeft ArrowRight ArrowUp ArrowDown [ ]"
      className="plan-view"
      data-touch-drag-scroll-ignore="true"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the lamps
      tabIndex={0}
      {...hand.handlers}
    >
      <canvas />
      <canvas />
      <canvas />
      <canvas />
      <span ref={hand.frame} className="plan-frame" hidden />
    </div>
  );
}
