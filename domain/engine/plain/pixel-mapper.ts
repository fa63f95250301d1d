import { isColourMixKey, isSubtractiveKey } from '../../fixtures/attributes';
import { renderPixelMapperLayout } from '../../pixel-mapper/render';
import type { Attribute } from '../../records/fixture-types';
import type { RuntimeLevels } from '../../records/playback';
import type { Show } from '../../records/show';
import { showIndex, type Target } from '../../show/show-index';
import { valueInTheDark } from '../attributes';
import type { PixelLook } from '../gather/pixel-looks';
import { applyMastersToPixelLayers } from '../master-colours';
import { layOver, type MixedPixel, type PixelWrite, pixelPercent, pixelWrites } from '../pixel-values';
import type { EngineContribution, EngineOptions } from '../records';
import { mergeColourContribution } from './merge';
import { isDriven, type Picture, setNestedValue } from './values';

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
  const layout = index.pixelMapperLayoutsById.get(look.layoutId);
  if (!layout) return;
  const { pixelMapperLayerPhaseOffsets: offsets, pixelMapperAudioLevel } = options;
  const patterns = look.patterns.map(({ snapshot, layerTime, share }) => {
    const layers = applyMastersToPixelLayers(show, snapshot.layers, runtimeLevels, offsets, time);
    return { share, ...renderPixelMapperLayout(layout, layers, snapshot.bpm, layerTime, pixelMapperAudioLevel) };
  });
  const pixelsOf = (kind: 'cells' | 'fixtures', id: string): MixedPixel[] =>
    patterns.flatMap((pattern) => {
      const colour = pattern[kind].get(id);
      return colour ? [{ colour, share: pattern.share }] : [];
    });
  for (const fixtureId of patterns[0]?.fixtures.keys() ?? []) {
    const target = index.target(fixtureId);
    if (!target || target.personality.segments?.length) continue;
    writePixel(show, picture, target, pixelsOf('fixtures', fixtureId), look);
  }
  for (const cell of layout.cells) {
    const segments = index.target(cell.fixtureId)?.personality.segments ?? [];
    const pixels = pixelsOf('cells', cell.id);
    if (pixels.length === 0) continue;
    const chosen = cell.segment < 0 ? segments : segments.slice(cell.segment, cell.segment + 1);
    for (const { id } of chosen) {
      const target = index.target(`${cell.fixtureId}.${id}`);
      if (target) writePixel(show, picture, target, pixels, look);
    }
  }
}

function writePixel(
  show: Show,
  picture: Picture,
  target: Target,
  pixels: readonly MixedPixel[],
  look: PixelLook,
): void {
  for (const each of pixelWrites(pixels, look.presence)) writeColour(show, picture, target, each, look);
}

function writeColour(
  show: Show,
  picture: Picture,
  target: Target,
  { pixels, isBlack, presence }: PixelWrite,
  look: PixelLook,
): void {
  const { source, valueSource, rank, activatedAt, raisedAt, covers, faderMode, colourMode } = look;
  const valueGenerator = 'Pixel Mapper';
  const { id, fixture, unit } = target;
  // Nobody sees where the colours of a dark lamp rest.
  const isGiven = unit.attributes.some(
    ({ key, group }) =>
      (isColourMixKey(key) || group === 'intensity') &&
      isDriven(picture.sources[id]?.[key] ?? picture.sources[fixture.id]?.[key]),
  );
  const beneath = (attribute: Attribute) =>
    isGiven ? (picture.values[id]?.[attribute.key] as number) : valueInTheDark(attribute, unit);
  const write = (attribute: Attribute, goal: number) => {
    const { key } = attribute;
    const value = layOver(beneath(attribute), goal, presence);
    setNestedValue(picture.values, target.id, key, value);
    const labels = { source, valueSource, valueGenerator };
    setNestedValue(picture.sources, target.id, key, { fixtureId: target.id, attribute: key, value, ...labels });
  };
  const hasWhite = unit.own.has('white');
  for (const attribute of unit.attributes) {
    const { key, group } = attribute;
    if (isBlack) {
      if (isColourMixKey(key)) write(attribute, isSubtractiveKey(key) ? 100 : 0);
      else if (group === 'intensity' || key === 'dimmer') write(attribute, 0);
      continue;
    }
    const value = pixelPercent(pixels, key, hasWhite, look.opacity);
    if (value === undefined) continue;
    if (key === 'dimmer') {
      write(attribute, Math.max(0, Math.min(100, value * look.level)));
      continue;
    }
    const contribution: EngineContribution = {
      fixtureId: target.id,
      attribute: key,
      source,
      valueSource,
      valueGenerator,
      rank,
      activatedAt,
      raisedAt,
      covers,
      faderMode,
      colourMode,
      level: look.level,
      // Where colour alone makes light, a crossfade on the fader brings it in already.
      dimmerLevel: faderMode === 'fade-to-fader' ? 1 : look.level,
      value: layOver(beneath(attribute), value, presence),
    };
    mergeColourContribution(show, picture, contribution, true);
  }
}
