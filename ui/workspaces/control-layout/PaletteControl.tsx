/*
 * Draws a palette as a button that is lit while the palette is recalled, and leaves the press to
 * `pressPalette`. What counts as recalled depends on the palette: one with effects is lit while
 * they run, one without while it is the last one recalled in the programmer.
 */
import type { ControlLayoutItem } from '../../../domain/records/layout';
import type { Palette } from '../../../domain/records/palettes';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { pressPalette, runningEffectPaletteIds } from '../../commands/programmer/palettes/press';
import { classes, cssVariables } from '../../shared';
import { paletteTypeColour } from '../../shared/tables/attributes';
import { ControlFace } from './ControlFace';

/** Recalls a palette and releases it again, as its tile does. */
export function PaletteControl({ item, palette }: { item: ControlLayoutItem; palette: Palette }) {
  const app = useApp();
  const hasEffects = palette.effects.length > 0;
  // Ignores the state it is handed and reads both stores itself, so one function can serve as the
  // selector for either.
  const runs = () =>
    runningEffectPaletteIds(app.show.getState().show.effects, app.output.getState().clockNow).has(palette.id);
  // An effect begins with a change of the show, and may end by itself.
  const began = useSlice(app.show, runs);
  // Looks again whenever the output changes, and so sees an effect run out with the clock while
  // the show stays the same. Either answer being false puts the light out.
  const goesOn = useSlice(app.output, runs);
  const isLast = useSlice(app.programmer, ({ recalledPaletteId }) => recalledPaletteId === palette.id);
  const isRecalled = hasEffects ? began && goesOn : isLast;
  return (
    <button
      type="button"
      className={classes('control-button', 'palette', isRecalled && 'recalled programmed-corner')}
      aria-pressed={isRecalled}
      aria-label={palette.name}
      style={cssVariables({ accent: paletteTypeColour(palette.type) })}
      onClick={() => pressPalette(app, palette)}
    >
      <ControlFace item={item} target={palette}>
        {palette.hideName ? undefined : palette.name}
      </ControlFace>
    </button>
  );
}
