import { hashText } from '../core/hash';
import type { Fixture } from '../records/patch';
import type { RigSheet, RigShow } from '../records/rig-drawings';
import {
  drawFixtureKey,
  drawFixtureSchedule,
  fixtureKeyEntries,
  fixtureScheduleRow,
  type HangingPlace,
  layoutSheetPanels,
} from './fixture-lists';
import { drawScaleBar } from './scale-bar';
import { drawSheetFrame, pageSize, type SheetOrientation, type SheetTitle, wrapSheetSvg } from './sheet-frame';
import { rigSheetFingerprint } from './staleness';
import { type Box, drawBox, drawText, type ToSheet } from './svg';
import { wrapText } from './text-fit';
import { sheetVisibilityOverride } from './visibility';

export interface SheetPlan extends Omit<SheetTitle, 'scale' | 'fixtureCount'> {
  positionId: string;
  kind: RigSheet['kind'];
  projection?: RigSheet['projection'];
  orientation: SheetOrientation;
  fixtures: readonly Fixture[];
  hanging?: ReadonlyMap<string, HangingPlace>;
  /** Metres. `up` is the depth of a plan and the height of an elevation. */
  extent: { left: number; right: number; low: number; high: number };
  /** At least this much fits across. */
  leastWidth?: number;
  /** Holds as long as everything fits. */
  wantedScale?: number;
  /** Sentences over the scale. */
  notes?: readonly string[];
  clipId: string;
  /** What stands on the paper whatever the settings say. */
  lists?: { key: boolean; schedule: boolean };
  draw(area: DrawingArea): { drawing: string; scaleBar: { length?: number; from?: number } };
}

export interface DrawingArea {
  /** The frame of the drawing. */
  box: Box;
  toX: ToSheet;
  toY: ToSheet;
  mmPerMetre: number;
}

const margin = 14;
const noteType = 2.7;
/** Where a sentence needs several lines. */
const smallNoteType = 2.2;

/** In one line if they fit, and else each for itself, in as many as it takes: a rigger needs all of it. */
function layNotes(notes: readonly string[], { width }: Box): { lines: string[]; type: number } {
  const linesOf = (texts: readonly string[], type: number) => texts.flatMap((text) => wrapText(text, width - 16, type));
  const together = linesOf(notes.length > 0 ? [notes.join(' · ')] : [], noteType);
  if (together.length <= 1) return { lines: together, type: noteType };
  const own = linesOf(notes, noteType);
  if (own.length === notes.length) return { lines: own, type: noteType };
  return { lines: linesOf(notes, smallNoteType), type: smallNoteType };
}

/** A sheet with its frame, its lists and its scale around what is drawn. */
export function buildSheet(show: RigShow, plan: SheetPlan): RigSheet {
  const { settings } = show.rigDrawings;
  const { fixtures, orientation, positionId, clipId, hanging } = plan;
  const { key, schedule } = plan.lists ?? { key: settings.showKey, schedule: settings.showSchedule };
  const page = pageSize(settings, orientation);
  const frame = (scale: number) =>
    drawSheetFrame(show, settings, page, orientation, { ...plan, scale, fixtureCount: fixtures.length });
  const entries = fixtureKeyEntries(fixtures, show.personalities);
  const rows = schedule ? fixtures.map((fixture) => fixtureScheduleRow(show, fixture, hanging?.get(fixture.id))) : [];
  const panels = layoutSheetPanels(settings, frame(1).content, entries, rows, key, schedule);
  const box = panels.drawing;
  const assumed = show.isAudienceAssumed ? ['Where the audience sits is assumed'] : [];
  const { lines, type } = layNotes([...assumed, ...(plan.notes ?? [])], box);
  // The last one lies close over the scale, and the drawing keeps off the others.
  const above = 1.3 * type * Math.max(0, lines.length - 1);
  const free = { ...box, height: box.height - above };
  const look = type === noteType ? '' : ` style="font-size:${type}px"`;
  const notes = lines.map((line, index) =>
    drawText(box.x + 8, free.y + free.height - 11.8 + 1.3 * type * index, 'sheet-note', line, look),
  );
  const { scale, ...area } = placeDrawing(free, plan);
  const { drawing, scaleBar } = plan.draw({ ...area, box: free });
  const { length = 1, from } = scaleBar;
  // Right under what it measures, as long as it stays inside the frame.
  const rightmost = box.x + box.width - length * area.mmPerMetre - 8;
  const ruler = from === undefined ? undefined : Math.min(rightmost, Math.max(box.x + 8, area.toX(from)));
  const svg = wrapSheetSvg(
    page,
    [
      `<defs><clipPath id="${clipId}">${drawBox(box)}</clipPath></defs>`,
      drawBox(box, ' class="drawing-frame"'),
      `<g id="drawing" clip-path="url(#${clipId})">${drawing}</g>`,
      drawScaleBar(box, area.mmPerMetre, length, ruler),
      ...notes,
      drawFixtureKey(entries, panels, key),
      drawFixtureSchedule(show, fixtures, panels, schedule, hanging),
      frame(scale).border,
    ].join('\n'),
  );
  const override = sheetVisibilityOverride(show, positionId);
  const known = show.rigDrawings.sheets.find((sheet) => sheet.positionId === positionId);
  return {
    id: known?.id ?? `rig-sheet-${positionId}`,
    positionId,
    kind: plan.kind,
    ...(plan.projection && { projection: plan.projection }),
    name: plan.title,
    generatedAt: new Date().toISOString(),
    sourceFingerprint: rigSheetFingerprint(show, positionId),
    stale: false,
    paperSize: settings.paperSize,
    orientation,
    scale,
    fixtureCount: fixtures.length,
    svg,
    ...(override && { sceneVisibilityOverride: override }),
  };
}

/**
 * The drawing in the middle of its frame. The scale is a whole number, and drawn as exactly that: somebody will put a
 * ruler on it.
 */
function placeDrawing(
  box: Box,
  { extent, leastWidth = 1, wantedScale = 1 }: SheetPlan,
): Omit<DrawingArea, 'box'> & { scale: number } {
  const { left, right, low, high } = extent;
  const width = Math.max(1, box.width - 2 * margin);
  const height = Math.max(1, box.height - 2 * margin);
  const fit = Math.min(width / Math.max(1, right - left, leastWidth), height / Math.max(1, high - low));
  const scale = Math.max(1, Math.ceil(Math.max(1000 / fit, wantedScale) - 1e-6));
  const mmPerMetre = 1000 / scale;
  const originX = box.x + margin + Math.max(0, (width - (right - left) * mmPerMetre) / 2);
  const originY = box.y + margin + Math.max(0, (height - (high - low) * mmPerMetre) / 2);
  return {
    scale,
    mmPerMetre,
    toX: (x) => originX + (x - left) * mmPerMetre,
    toY: (up) => originY + (high - up) * mmPerMetre,
  };
}

/** Ids of positions come from files, and this one stands in an address. */
export const clipIdOf = (prefix: string, positionId: string) =>
  /^[\w-]+$/.test(positionId) ? `${prefix}-${positionId}` : `${prefix}-${hashText(positionId).toString(36)}`;
