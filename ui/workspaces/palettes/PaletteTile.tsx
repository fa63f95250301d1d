import { Timer } from 'lucide-react';
import { memo } from 'react';
import { capitalise } from '../../../domain/core/text';
import { paletteRecallLabel } from '../../../domain/palettes/renumber';
import type { Palette } from '../../../domain/records/palettes';
import { useApp } from '../../app/context';
import { pressPalette } from '../../commands/programmer/palettes/press';
import { classes, control, Icon, type Marks, Tile } from '../../shared';
import { paletteTypeColour } from '../../shared/tables/attributes';
import { PalettePreview } from './PalettePreview';

interface PaletteTileProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource' | 'recalled' | 'idle'> {
  palette: Palette;
  isSpreadStart: boolean;
  isRecorded: boolean;
}

export const PaletteTile = memo(function PaletteTile({
  palette,
  isSpreadStart,
  isRecorded,
  ...marks
}: PaletteTileProps) {
  const app = useApp();
  const { number, name, hideName, type } = palette;
  const timing = describeTiming(palette);
  return (
    <Tile
      kind="palette"
      number={number}
      name={hideName ? undefined : name}
      tick={type === 'colour' ? undefined : paletteTypeColour(type)}
      selected={isSpreadStart}
      {...marks}
      className={classes(isRecorded && 'just-recorded')}
      aria-label={name}
      aria-pressed={marks.recalled}
      {...control(paletteRecallLabel(palette), 'palette:<type>:<number>:recall', palette)}
      onClick={() => pressPalette(app, palette)}
    >
      <PalettePreview palette={palette} />
      {timing && (
        <span className="own-timing" role="img" title={timing} aria-label={`Custom timing: ${timing}`}>
          <Icon of={Timer} small />
        </span>
      )}
    </Tile>
  );
});

/** The times that the palette has instead of the top bar's. */
function describeTiming({ fadeInTime, fadeOutTime, overlapTime, overlapDirection }: Palette): string {
  const seconds = (word: string, time: number | undefined) => time !== undefined && `${word} ${time.toFixed(1)}s`;
  return [
    seconds('Fade in', fadeInTime),
    seconds('Fade out', fadeOutTime),
    seconds('Overlap', overlapTime),
    overlapDirection && `${capitalise(overlapDirection)} direction`,
  ]
    .filter(Boolean)
    .join(', ');
}
