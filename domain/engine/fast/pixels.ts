import type { PixelColour } from '../../pixel-mapper/records';
import type { RuntimeLevels } from '../../playback/records';
import { showIndex } from '../../show/show-index';
import { isSubtractiveKey } from '../attributes';
import type { PixelLook } from '../gather/pixel-looks';
import { applyMastersToPixelLayers } from '../master-colours';
import { isBlackPixel, mixPixels, pixelLookEntry, pixelPercent } from '../pixel-values';
import type { EffectStage } from './effect-stage';
import { fadesToFader, limit, type MergeEntry, replaces } from './merge-lists';
import { meanColour, type PixelTarget, pixelPlan, renderPoints } from './pixel-plan';

/** Lays a pattern over the fixtures and cells that are mapped to its canvas. */
export function applyPixelLook(stage: EffectStage, look: PixelLook, runtimeLevels: RuntimeLevels): void {
  const { show, plan, time, options, labels } = stage;
  const layout = showIndex(show).pixelMapperLayoutsById.get(look.snapshot.layoutId);
  if (!layout) return;
  const mapped = pixelPlan(show, plan, layout);
  const { pixelMapperLayerPhaseOffsets: offsets, pixelMapperAudioLevel } = options;
  const render = ({ snapshot, layerTime }: Pick<PixelLook, 'snapshot' | 'layerTime'>) => {
    const layers = applyMastersToPixelLayers(show, snapshot.layers, runtimeLevels, offsets, time);
    return renderPoints(mapped, layers, snapshot.bpm, layerTime, pixelMapperAudioLevel);
  };
  const colours = render(look);
  const others = (look.mixedWith ?? []).map((each) => ({ colours: render(each), share: each.share }));
  const colourOf = ({ points }: PixelTarget) => {
    const own = meanColour(colours, points);
    if (others.length === 0) return own;
    return mixPixels(
      own,
      others.map((each) => ({ colour: meanColour(each.colours, points), share: each.share })),
    );
  };
  // One record for all pixels: only its value and levels differ.
  const entry: MergeEntry = {
    value: 0,
    level: 0,
    blend: 1,
    dimmerLevel: 0,
    kind: (look.colourMode === 'replace' ? replaces : 0) | (look.faderMode === 'fade-to-fader' ? fadesToFader : 0),
    label: labels.number(look.source, look.valueSource, 'Pixel Mapper'),
    fadeFrom: Number.NaN,
    rank: look.rank,
    activatedAt: look.activatedAt,
  };
  for (const target of mapped.targets) writePixel(stage, look, target, colourOf(target), entry);
}

function writePixel(
  { value, source, labels, lists }: EffectStage,
  look: PixelLook,
  target: PixelTarget,
  colour: PixelColour,
  entry: MergeEntry,
): void {
  const isBlack = isBlackPixel(colour) && !look.leaving;
  for (const { key, slot, isColour } of target.attributes) {
    if (isBlack) {
      value[slot] = isColour && isSubtractiveKey(key) ? 100 : 0;
      source[slot] = entry.label;
      lists.writeOver(slot, 1);
      continue;
    }
    const percent = pixelPercent(colour, key, target.hasWhite, look.opacity);
    if (percent === undefined) continue;
    if (key === 'dimmer') {
      const share = limit(percent * look.level);
      if (look.leaving && share <= (value[slot] || 0)) continue;
      value[slot] = share;
      source[slot] = entry.label;
      continue;
    }
    const share = pixelLookEntry(percent, key, look, target.litByColour);
    if (!share) continue;
    entry.value = share.value;
    entry.level = share.level;
    entry.dimmerLevel = share.dimmerLevel ?? share.level;
    lists.add(slot, entry, true);
    lists.mergeColour(slot, value, source, labels);
  }
}
