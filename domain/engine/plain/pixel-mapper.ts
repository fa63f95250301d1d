import type { Attribute } from '../../fixtures/records';
import type { PixelColour } from '../../pixel-mapper/records';
import { renderPixelMapperLayout } from '../../pixel-mapper/render';
import type { RuntimeLevels } from '../../playback/records';
import type { Show } from '../../show/records';
import { showIndex, type Target } from '../../show/show-index';
import { isColourMixKey, isSubtractiveKey } from '../attributes';
import type { PixelLook } from '../gather/pixel-looks';
import { applyMastersToPixelLayers } from '../master-colours';
import { isBlackPixel, mixPixels, pixelLookEntry, pixelPercent } from '../pixel-values';
import type { EngineContribution, EngineOptions } from '../records';
import { mergeColourContribution } from './merge';
import { type Picture, setNestedValue } from './values';

/** Lays a pattern over the fixtures and cells that are mapped to its canvas. */
export function applyPixelMapperLook(
  show: Show,
  picture: Picture,
  look: PixelLook,
  runtimeLevels: RuntimeLevels,
  time: number,
  options: EngineOptions,
): void {
  const index = showIndex(show);
  const layout = index.pixelMapperLayoutsById.get(look.snapshot.layoutId);
  if (!layout) return;
  const { pixelMapperLayerPhaseOffsets: offsets, pixelMapperAudioLevel } = options;
  const render = ({ snapshot, layerTime }: Pick<PixelLook, 'snapshot' | 'layerTime'>) => {
    const layers = applyMastersToPixelLayers(show, snapshot.layers, runtimeLevels, offsets, time);
    return renderPixelMapperLayout(layout, layers, snapshot.bpm, layerTime, pixelMapperAudioLevel);
  };
  const { cells, fixtures } = render(look);
  const others = (look.mixedWith ?? []).map((each) => ({ ...render(each), share: each.share }));
  for (const kind of ['cells', 'fixtures'] as const) {
    const colours = { cells, fixtures }[kind];
    for (const [id, colour] of colours) {
      const mixed = others.map((each) => ({ colour: each[kind].get(id) ?? colour, share: each.share }));
      if (mixed.length > 0) colours.set(id, mixPixels(colour, mixed));
    }
  }
  for (const [fixtureId, colour] of fixtures) {
    const target = index.target(fixtureId);
    if (target && !target.personality.segments?.length) writePixel(show, picture, target, colour, look);
  }
  for (const cell of layout.cells) {
    const segments = index.target(cell.fixtureId)?.personality.segments ?? [];
    const colour = cells.get(cell.id);
    if (!colour) continue;
    const chosen = cell.segment < 0 ? segments : segments.slice(cell.segment, cell.segment + 1);
    for (const { id } of chosen) {
      const target = index.target(`${cell.fixtureId}.${id}`);
      if (target) writePixel(show, picture, target, colour, look);
    }
  }
}

function writePixel(show: Show, picture: Picture, target: Target, colour: PixelColour, look: PixelLook): void {
  const { source, valueSource, rank, activatedAt, faderMode, colourMode } = look;
  const valueGenerator = 'Pixel Mapper';
  const write = ({ key }: Attribute, value: number) => {
    setNestedValue(picture.values, target.id, key, value);
    setNestedValue(picture.written, target.id, key, 1);
    const labels = { source, valueSource, valueGenerator };
    setNestedValue(picture.sources, target.id, key, { fixtureId: target.id, attribute: key, value, ...labels });
  };
  const { attributes, needsVirtualDimmer } = target.unit;
  const hasWhite = target.unit.own.has('white');
  for (const attribute of attributes) {
    const { key, group } = attribute;
    if (isBlackPixel(colour) && !look.leaving) {
      if (isColourMixKey(key)) write(attribute, isSubtractiveKey(key) ? 100 : 0);
      else if (group === 'intensity' || key === 'dimmer') write(attribute, 0);
      continue;
    }
    const value = pixelPercent(colour, key, hasWhite, look.opacity);
    if (value === undefined) continue;
    if (key === 'dimmer') {
      const share = Math.max(0, Math.min(100, value * look.level));
      if (!look.leaving || share > (picture.values[target.id]?.[key] ?? 0)) write(attribute, share);
      continue;
    }
    const entry = pixelLookEntry(value, key, look, needsVirtualDimmer);
    if (!entry) continue;
    const contribution: EngineContribution = {
      fixtureId: target.id,
      attribute: key,
      source,
      valueSource,
      valueGenerator,
      rank,
      activatedAt,
      faderMode,
      colourMode,
      ...entry,
    };
    mergeColourContribution(show, picture, contribution, true);
  }
}
