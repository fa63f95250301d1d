import { capitalise } from '../../../../domain/core/text';
import { mixedColours } from '../../../../domain/palettes/look';
import { selectedTargetIds } from '../../../../domain/programmer/selection';
import type { Palette } from '../../../../domain/records/palettes';
import { baseFixtureId, targetAttribute } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { listed } from '../../playback/missing-parts';

// What a new palette holds other than somebody sees on the desk.

type Contents = Pick<Palette, 'type' | 'values'>;

export const notePaletteContents = (app: App, contents: Contents): string =>
  noteSeveralColours(app, contents) + noteHalfPositions(app, contents);

/** The hand may still hold the colours of lamps that are no longer selected. */
function noteSeveralColours(app: App, { type, values }: Contents): string {
  if (type !== 'colour' || mixedColours(values).length < 2) return '';
  const selected = new Set(selectedTargetIds(app.show.getState().show).map(baseFixtureId));
  const isOfSelected = Object.keys(values).every((id) => selected.has(baseFixtureId(id)));
  const others = isOfSelected ? '' : ', also for others in hand: for one colour press Clear twice before you mix it';
  return `. It holds a colour for each lamp${others}`;
}

/** Who turns only one of them still sees both on the desk, and expects the head to come back there. */
function noteHalfPositions(app: App, { type, values }: Contents): string {
  if (type !== 'position') return '';
  const { show } = app.show.getState();
  const missing = (['pan', 'tilt'] as const).filter((key) =>
    Object.entries(values).some(([id, own]) => !own[key] && targetAttribute(show, id, key)),
  );
  return missing.length > 0
    ? `. It leaves ${capitalise(listed(missing))} as it is: record in Fixture mode for both`
    : '';
}
