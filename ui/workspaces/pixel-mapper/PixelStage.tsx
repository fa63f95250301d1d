import { type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import { applyMastersToPixelLayers } from '../../../domain/engine/master-colours';
import type { Point } from '../../../domain/pixel-mapper/placement';
import type { PixelMapperLayer, PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { pixelMapperAudio } from '../../app/pixel-audio';
import { useSlice } from '../../app/store';
import { cssVariables } from '../../shared';
import { useElementVisible } from '../../shared/page/element-visible';
import { cellUnder } from './hit';
import { PixelPreview } from './preview';
import { canvasPoint, useCanvasHand } from './use-canvas-hand';
import type { CellChoice } from './use-cell-selection';

interface PixelStageProps {
  choice: CellChoice;
  isEditing: boolean;
}

/** The picture as it goes to the lamps, with the cells on it. */
export function PixelStage({ choice, isEditing }: PixelStageProps) {
  const { layout } = choice;
  const preview = usePreview(choice);
  const hand = useCanvasHand(choice, isEditing);
  const [tip, setTip] = useState<{ cellId: string; x: number; y: number } | null>(null);
  const point = (event: PointerEvent<HTMLElement>) => {
    hand.handlers.onPointerMove(event);
    const cell = hand.isHolding() ? undefined : cellUnder(layout.cells, canvasPoint(event, layout));
    const { left, top } = event.currentTarget.getBoundingClientRect();
    setTip(cell ? { cellId: cell.id, x: event.clientX - left, y: event.clientY - top } : null);
  };
  const { rectangle } = hand;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing that a hand works on is no form
    <div
      role="group"
      aria-label="Pixel canvas"
      className="pixel-panel"
      style={cssVariables({ columns: layout.width, rows: layout.height })}
      data-editing={isEditing || undefined}
      tabIndex={isEditing ? 0 : undefined}
      {...hand.handlers}
      onPointerMove={point}
      onPointerLeave={() => setTip(null)}
    >
      <div ref={preview} role="img" aria-label="Pixel Mapper preview" className="pixel-preview-layers">
        <canvas className="picture" />
        <canvas className="cells" />
        <canvas />
      </div>
      {rectangle && <span className="marquee" style={areaOf(rectangle, layout)} />}
      {tip && <Tooltip choice={choice} {...tip} />}
    </div>
  );
}

function areaOf({ from, to }: { from: Point; to: Point }, { width, height }: PixelMapperLayout) {
  return {
    left: `${(Math.min(from.x, to.x) / width) * 100}%`,
    top: `${(Math.min(from.y, to.y) / height) * 100}%`,
    width: `${(Math.abs(to.x - from.x) / width) * 100}%`,
    height: `${(Math.abs(to.y - from.y) / height) * 100}%`,
  };
}

interface TooltipProps {
  choice: CellChoice;
  cellId: string;
  x: number;
  y: number;
}

function Tooltip({ choice, cellId, x, y }: TooltipProps) {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const cell = choice.layout.cells.find(({ id }) => id === cellId);
  const fixture = cell && byId(fixtures).get(cell.fixtureId);
  if (!fixture) return null;
  const { fixtureNumber, name, universe, address } = fixture;
  return (
    <div className="pixel-tooltip" role="tooltip" style={cssVariables({ x: `${x}px`, y: `${y}px` })}>
      {`${fixtureNumber} ${name}`}
      <small>{`Address U${universe}/${address}`}</small>
    </div>
  );
}

/** Draws as often as the screen does, and only while somebody can see it. */
function usePreview({ layout, ids }: CellChoice) {
  const app = useApp();
  const [element, setElement] = useState<HTMLElement | null>(null);
  const isVisible = useElementVisible(element);
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const known = useMemo(() => fixtures.map(({ id, fixtureNumber }) => `${id} ${fixtureNumber}`).join('\n'), [fixtures]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: selecting a fixture makes no new numbers
  const numbers = useMemo(() => new Map(fixtures.map(({ id, fixtureNumber }) => [id, fixtureNumber])), [known]);
  const scene = useRef({ layout, numbers, selected: ids });
  useEffect(() => {
    scene.current = { layout, numbers, selected: ids };
  });

  useEffect(() => {
    if (!element || !isVisible) return;
    const preview = new PixelPreview(element);
    const layersNow = masteredLayers(app);
    let cancel = () => {};
    const draw = () => {
      cancel = app.clock.frame(draw);
      const { bpm, previewMode } = app.show.getState().show.pixelMapper;
      const time = app.clock.now() / 1000;
      const { level: audioLevel } = pixelMapperAudio(app).getState();
      const showsPicture = previewMode === 'full';
      preview.draw({ ...scene.current, layers: layersNow(time), bpm, time, audioLevel, showsPicture });
    };
    draw();
    return () => cancel();
  }, [app, element, isVisible]);
  return setElement;
}

/** The live layers as the masters make them, worked out again only when something has changed or a colour fades. */
function masteredLayers(app: App): (time: number) => readonly PixelMapperLayer[] {
  let known: readonly unknown[] = [];
  let layers: readonly PixelMapperLayer[] = [];
  return (time) => {
    const { show } = app.show.getState();
    const { levels, layerPhaseOffsets } = app.playback.getState();
    const now = [show, levels, layerPhaseOffsets];
    const fades = show.masters.some(({ colourTransition }) => colourTransition !== undefined);
    if (fades || now.some((part, place) => part !== known[place])) {
      layers = applyMastersToPixelLayers(show, show.pixelMapper.layers, levels, layerPhaseOffsets, time);
      known = now;
    }
    return layers;
  };
}
