import { isSubtractiveKey } from '../../fixtures/attributes';
import type { RuntimeLevels } from '../../records/playback';
import { showIndex } from '../../show/show-index';
import type { PixelLook } from '../gather/pixel-looks';
import { applyMastersToPixelLayers } from '../master-colours';
import { layOver, type PixelWrite, pixelPercent, pixelWrites } from '../pixel-values';
import { type EffectStage, sourceAt } from './effect-stage';
import { held } from './labels';
import { covers, fadesToFader, limit, type MergeEntry, replaces } from './merge-lists';
import { meanColour, type PixelTarget, pixelPlan, renderPoints } from './pixel-plan';

/** Lays a pattern over the fixtures and cells that are mapped to its canvas. */
export function applyPixelLook(stage: EffectStage, look: PixelLook, runtimeLevels: RuntimeLevels): void {
  const { show, plan, time, options, labels } = stage;
  const layout = showIndex(show).pixelMapperLayoutsById.get(look.layoutId);
  if (!layout) return;
  const mapped = pixelPlan(show, plan, layout);
  const { pixelMapperLayerPhaseOffsets: offsets, pixelMapperAudioLevel } = options;
  const patterns = look.patterns.map(({ snapshot, layerTime, share }) => {
    const layers = applyMastersToPixelLayers(show, snapshot.layers, runtimeLevels, offsets, time);
    return { colours: renderPoints(mapped, layers, snapshot.bpm, layerTime, pixelMapperAudioLevel), share };
  });
  // One record for all pixels: only its value differs.
  const entry: MergeEntry = {
    value: 0,
    level: look.level,
    blend: 1,
    arrived: 1,
    together: 0,
    // Where colour alone makes light, a crossfade on the fader brings it in already.
    dimmerLevel: look.faderMode === 'fade-to-fader' ? 1 : look.level,
    kind:
      (look.colourMode === 'replace' ? replaces : 0) |
      (look.faderMode === 'fade-to-fader' ? fadesToFader : 0) |
      (look.covers ? covers : 0),
    label: labels.number(look.source, look.valueSource, 'Pixel Mapper'),
    fadeFrom: Number.NaN,
    rank: look.rank,
    activatedAt: look.activatedAt,
    raisedAt: look.raisedAt ?? look.activatedAt,
    look: undefined,
  };
  for (const target of mapped.targets) {
    const pixels = patterns.map(({ colours, share }) => ({ colour: meanColour(colours, target.points), share }));
    for (const write of pixelWrites(pixels, look.presence)) writePixel(stage, look, target, write, entry);
  }
}

function writePixel(
  { plan, value, source, labels, lists }: EffectStage,
  look: PixelLook,
  target: PixelTarget,
  { pixels, isBlack, presence }: PixelWrite,
  entry: MergeEntry,
): void {
  // Nobody sees where the colours of a dark lamp rest.
  const isGiven = target.attributes.some(
    ({ slot }) => (source[slot] || sourceAt(source, plan.parent[slot] as number)) > held,
  );
  for (const { key, slot, isColour } of target.attributes) {
    const beneath = (isGiven ? value[slot] : plan.dark[slot]) as number;
    if (isBlack) {
      value[slot] = layOver(beneath, isColour && isSubtractiveKey(key) ? 100 : 0, presence);
      source[slot] = entry.label;
      continue;
    }
    const percent = pixelPercent(pixels, key, target.hasWhite, look.opacity);
    if (percent === undefined) continue;
    if (key === 'dimmer') {
      value[slot] = layOver(beneath, limit(percent * look.level), presence);
      source[slot] = entry.label;
      continue;
    }
    entry.value = layOver(beneath, percent, presence);
    lists.add(slot, entry, true);
    lists.mergeColour(slot, value, source, labels);
  }
}
