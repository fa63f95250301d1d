import { rgbPercentToHex } from '../../../domain/core/colour';
import { counted } from '../../../domain/core/text';
import { effectDefinitionById } from '../../../domain/effects/library';
import { averageValues } from '../../../domain/palettes/colour';
import {
  type BeamKind,
  classifyBeamPalette,
  findPaletteGoboImage,
  mixedColours,
  paletteBeamAmount,
  paletteRange,
  paletteSwatch,
  summarisePaletteValues,
} from '../../../domain/palettes/look';
import { attributeBanks, classifyAttributeKey } from '../../../domain/programmer/attribute-banks';
import type { EffectInstance } from '../../../domain/records/effects';
import type { Palette } from '../../../domain/records/palettes';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Aim, ButtonDrawingArtwork, Gel, Icon, Level, Preview } from '../../shared';
import { attributeFamilyIcons } from '../../shared/tables/attributes';
import { BeamIllustration } from './BeamIllustration';
import { PixelPalettePreview } from './PixelPalettePreview';

/** What a palette will do, as a small picture. */
export function PalettePreview({ palette }: { palette: Palette }) {
  const { type, values, effects, buttonDrawingId, buttonSvg, pixelMapper } = palette;
  if (buttonDrawingId || buttonSvg) return <Artwork drawingId={buttonDrawingId} svg={buttonSvg} />;
  if (type === 'pixel-map') return <PixelPalettePreview look={pixelMapper} />;
  if (type === 'effects') return <EffectsPreview effects={effects} />;
  if (type === 'colour' || type === 'all') {
    return <Swatch palette={palette} />;
  }
  if (type === 'position') return <Aim pan={paletteRange(palette, 'pan')} tilt={paletteRange(palette, 'tilt')} />;
  const summary = summarisePaletteValues(palette);
  const averages = averageValues(values);
  const [first = 0] = averages.values();
  if (type === 'gobo' || (type === 'beam' && averages.has('gobo'))) {
    return <GoboPreview palette={palette} average={averages.get('gobo') ?? first} />;
  }
  const kind = classifyBeamPalette(palette);
  if (kind) {
    // How far a focus is shows in its own value, not in the zoom.
    const [, average] = [...averages].find(([key]) => key.toLowerCase().includes(kind)) ?? [];
    return <BeamPreview palette={palette} kind={kind} average={average ?? summary.zoom} />;
  }
  return <Level level={type === 'intensity' ? summary.dimmer : Math.max(summary.zoom, summary.focus)} />;
}

function Swatch({ palette }: { palette: Palette }) {
  const app = useApp();
  const several = mixedColours(palette.values);
  const colours = several.length > 1 ? several.slice(0, 6) : [paletteSwatch(palette, app.show.getState().show)];
  const stripes = colours.map(({ red, green, blue }, place) => {
    const edge = (at: number) => `${(100 * at) / colours.length}%`;
    return `${rgbPercentToHex(red, green, blue)} ${edge(place)} ${edge(place + 1)}`;
  });
  return <Gel colour={`linear-gradient(90deg, ${stripes.join(', ')})`} />;
}

function Artwork({ drawingId, svg }: { drawingId: string | undefined; svg: string | undefined }) {
  const app = useApp();
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  return <ButtonDrawingArtwork drawings={drawings} drawingId={drawingId} ownSvg={svg} />;
}

function BeamPreview({ palette, kind, average }: { palette: Palette; kind: BeamKind; average: number }) {
  const app = useApp();
  const amount = paletteBeamAmount(palette, kind, app.show.getState().show) ?? (kind === 'iris' ? 100 : average);
  return (
    <Preview>
      <BeamIllustration kind={kind} width={amount} title={`${palette.name} beam illustration`} />
    </Preview>
  );
}

function GoboPreview({ palette, average }: { palette: Palette; average: number }) {
  const app = useApp();
  const url = useSlice(app.show, ({ show }) => findPaletteGoboImage(palette, show)?.imageUrl);
  if (!url) return <Preview>{`Gobo ${Math.round(average)}%`}</Preview>;
  const { label } = findPaletteGoboImage(palette, app.show.getState().show) ?? {};
  return (
    <Preview>
      <img className="gobo" src={url} alt={label} title={label} draggable={false} />
    </Preview>
  );
}

/** An icon for each bank that the effects move. */
function EffectsPreview({ effects }: { effects: readonly EffectInstance[] }) {
  const keys = effects.flatMap(({ definitionId, parameters }) => {
    const driven = effectDefinitionById(definitionId)?.attributes ?? [];
    return driven.length > 0 ? driven : Object.keys(parameters.baseValues);
  });
  const driven = new Set(keys.map(classifyAttributeKey));
  const banks = driven.size > 0 ? attributeBanks.filter((bank) => driven.has(bank)) : (['control'] as const);
  return (
    <Preview>
      {banks.map((bank) => (
        <Icon key={bank} of={attributeFamilyIcons[bank]} small />
      ))}
      <span title={effects.map(({ name }) => name).join(', ')}>{counted(effects.length, 'effect')}</span>
    </Preview>
  );
}
