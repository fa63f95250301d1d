import type { PixelColour } from '../../pixel-mapper/records';
import type { RuntimeLevels } from '../../playback/records';
import { showIndex } from '../../show/show-index';
import { isSubtractiveKey } from '../attributes';
import type { PixelLook } from '../gather/pixel-looks';
import { applyMastersToPixelLayers } from '../master-colours';
import { isBlackPixel, pixelLookEntry, pixelPercent } from '../pixel-values';
import type { EffectStage } from './effect-stage';
import { fadesToFader, limit, type MergeEntry, replaces } from './merge-lists';
import { meanColour, type PixelTarget, pixelPlan, renderPoints } from './pixel-plan';

/** Lays a pattern over the fixtures and cells that are mapped to its canvas. */
export function applyPixelLook(stage: EffectStage, look: PixelLook, runtimeLevels: RuntimeLevels): void {
  const { show, plan, time, options, labels } = stage;
  const { layoutId, layers, bpm } = look.snapshot;
  const layout = showIndex(show).pixelMapperLayoutsById.get(layoutId);
  if (!layout) return;
  const mapped = pixelPlan(show, plan, layout);
  const mastered = applyMastersToPixelLayers(show, layers, runtimeLevels, options.pixelMapperLayerPhaseOffsets, time);
  const colours = renderPoints(mapped, mastered, bpm, look.layerTime, options.pixelMapperAudioLevel);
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
  for (const target of mapped.targets) writePixel(stage, look, target, meanColour(colours, target.points), entry);
}

function writePixel(
  { value, source, labels, lists }: EffectStage,
  look: PixelLook,
  target: PixelTarget,
  colour: PixelColour,
  entry: MergeEntry,
): void {
  const isBlack = isBlackPixel(colour);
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
      value[slot] = limit(percent * look.level);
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
