/*
 * Takes palettes through an edit without the editor: a stored palette becomes a draft, the draft
 * is checked for a problem, and its fields are written into a show. The tests share `red` and
 * change a few fields of a fresh draft of it, so that a result depends on those fields alone.
 */
import { expect, test } from 'vitest';
import type { ButtonDrawing } from '../records/button-drawings';
import type { Palette } from '../records/palettes';
import { createDefaultShow } from '../show-file/defaults';
import { applyPaletteDraft, draftPalette, findPaletteDraftProblem, type PaletteDraft } from './editing';

const red: Palette = {
  ...{ id: 'red', number: 1, name: 'Red', type: 'colour', mode: 'programmed', updatedAt: 1 },
  ...{ fadeInTime: 2, fadeOutTime: 2, overlapTime: 1, overlapDirection: 'inward', buttonSvg: '<svg/>' },
  values: { a: { red: { value: 100 } }, b: { red: { value: 50 } } },
  effects: [],
};
/**
 * Numbers are unique within a type only: 2 belongs to another colour palette and is refused to
 * `red`, while 3 belongs to a position palette and stays free.
 */
const palettes = [red, { ...red, id: 'blue', number: 2 }, { ...red, id: 'left', type: 'position' as const, number: 3 }];

// The first two rows have two faults each and pin the order of the checks: a busy image comes
// before an empty name, and that before a bad time.
test.each<[Partial<PaletteDraft>, string | undefined]>([
  [{ isImageBusy: true, name: '' }, 'Wait for the button image to finish, or Cancel to discard changes.'],
  [{ name: ' ', fadeInTime: Number.NaN }, 'Name cannot be empty'],
  [{ fadeInTime: Number.NaN }, 'Fade in time must be a number or blank'],
  [{ fadeOutTime: Number.NaN }, 'Fade out time must be a number or blank'],
  [{ overlapTime: Number.NaN }, 'Overlap must be a number or blank'],
  [{ number: 2 }, 'Palette ID 2 is already used'],
  [{ number: 3 }, undefined],
])('refuses %o', (fields, problem) => {
  expect(findPaletteDraftProblem(palettes, red, { ...draftPalette(red), ...fields })).toBe(problem);
});

test('what was edited is stored, drawings of others stay, and empty times are those of the desk again', () => {
  const drawing = (id: string): ButtonDrawing => ({ id, name: id, svg: '<svg></svg>', updatedAt: 1 });
  const show = { ...createDefaultShow(), palettes: [red], buttonDrawings: [drawing('elsewhere')] };
  const draft = draftPalette(red);
  // 0.26 is rounded to 0.3, and an overlap of 75 is cut to the limit of 10. Without its first row
  // the draft no longer holds target `a`.
  applyPaletteDraft(
    show,
    'red',
    {
      ...{ ...draft, name: ' Warm ', hideName: true, fadeInTime: 0.26, fadeOutTime: undefined, overlapTime: 75 },
      ...{ overlapDirection: undefined, rows: draft.rows.slice(1) },
      ...{ buttonDrawingId: 'sun', newDrawings: [drawing('sun')] },
    },
    9,
  );
  // Applying a draft drops `buttonSvg`, so the expected palette must not have it.
  const { buttonSvg: _, ...kept } = red;
  expect(show.palettes).toEqual([
    {
      ...{
        ...kept,
        name: 'Warm',
        hideName: true,
        fadeInTime: 0.3,
        fadeOutTime: undefined,
        overlapTime: 10,
        updatedAt: 9,
      },
      ...{ overlapDirection: undefined, recallScope: 'global', effectAction: 'start-stop', buttonDrawingId: 'sun' },
      values: { b: { red: { value: 50 } } },
    },
  ]);
  expect(show.buttonDrawings.map(({ id }) => id)).toEqual(['elsewhere', 'sun']);
});

test('a pixel-map palette keeps what its editor does not show', () => {
  const look = { layoutId: 'wall', bpm: 120, layers: [] };
  const show = { ...createDefaultShow(), palettes: [{ ...red, type: 'pixel-map' as const, pixelMapper: look }] };
  // Empty rows would clear the values of a palette of another type; here only `pixelMapper` is
  // taken from the contents.
  applyPaletteDraft(show, 'red', { ...draftPalette(red), rows: [], pixelMapper: { ...look, bpm: 90 } }, 9);
  expect(show.palettes[0]).toMatchObject({ values: red.values, pixelMapper: { bpm: 90 } });
});
