import { type RefObject, useEffect, useRef } from 'react';
import { type PreviewMoment, previewMoment } from '../../../domain/effects/preview';
import { effectRunDuration } from '../../../domain/effects/run';
import type { EffectDefinition, EffectInstance, EffectTarget } from '../../../domain/records/effects';
import { useApp } from '../../app/context';
import { readEnginePhases } from '../../app/output/engine-phases';
import { useElementVisible } from '../../shared/page/element-visible';

/** So many heights a bar can have. */
export const barSteps = 56;

/** Seconds in which the engine answers to an edit, if it runs at all. */
const longestWait = 0.2;

/**
 * Moves the playhead and the bars of a preview. They are written onto the elements: nothing is rendered anew for them, and
 * nothing happens while the preview is out of sight or the effect stands still.
 */
export function usePreviewMotion(
  preview: HTMLElement | null,
  effect: EffectInstance,
  definition: EffectDefinition,
  targets: readonly EffectTarget[],
  attributes: readonly string[],
): RefObject<PreviewMoment | undefined> {
  const { clock } = useApp();
  const shown = useRef<PreviewMoment>(undefined);
  const isVisible = useElementVisible(preview);
  useEffect(() => {
    if (!isVisible || !preview) return undefined;
    const playhead = preview.querySelector<HTMLElement>('.playhead');
    const rows = [...preview.querySelectorAll<HTMLCanvasElement>('.bars > canvas')];
    const end = effect.startedAt + effectRunDuration(effect, targets.length);
    const editedAt = clock.now() / 1000;
    let cancel: (() => void) | undefined;
    const draw = () => {
      const now = clock.now() / 1000;
      const engine = readEnginePhases(clock);
      const isRunning = effect.enabled && effect.pausedAt === undefined && now < end;
      cancel = isRunning ? clock.frame(draw) : undefined;
      // What the engine said before the effect was edited would be counted on at the new speed.
      if (isRunning && engine.time < editedAt && now < editedAt + longestWait) return;
      const moment = previewMoment(effect, definition, targets, attributes, Math.min(now, end), engine);
      shown.current = moment;
      if (playhead) playhead.style.translate = `${moment.place * 100}%`;
      for (const [row, canvas] of rows.entries()) drawBars(canvas, moment.levels, row);
    };
    draw();
    return () => cancel?.();
  }, [preview, isVisible, clock, effect, definition, targets, attributes]);
  return shown;
}

/** A target has one pixel of its row, which is stretched to its place. At 0 the bar can still be seen. */
function drawBars(canvas: HTMLCanvasElement, levels: number[][], row: number): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  context.clearRect(0, 0, levels.length, barSteps);
  context.fillStyle = canvas.dataset.colour ?? '';
  for (const [target, level] of levels.entries()) {
    const height = Math.round(Math.max(0.07, level[row] ?? 0) * barSteps);
    context.fillRect(target, barSteps - height, 1, height);
  }
}
