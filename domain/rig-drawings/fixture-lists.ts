/*
 * Makes the two lists beside a rig drawing, the fixture key and the fixture schedule, from the
 * lamps of a sheet to SVG text in millimetres. Lamps first become key entries and schedule rows;
 * layoutSheetPanels measures both and shares out the room, and the two draw functions then work
 * inside the panels it returns. They break lines and set the table again by the same helpers, so
 * they need the same entries, lamps and places that the layout was made with, or the heights won't
 * agree.
 */
import { groupBy } from '../core/maps';
import type { Personality } from '../records/fixture-types';
import type { Fixture, TrussChord } from '../records/patch';
import type { RigDrawingSettings } from '../records/rig-drawings';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { hangingPositionOptions, isTrussLayoutType, normaliseHangingPosition } from '../stage/trusses';
import { fixtureGelName } from '../visualiser/visualiser-settings';
import { addressesOf, numberText } from './labels';
import { type Box, drawBox, drawLine, drawText, mm, svgText } from './svg';
import { fixtureInk, placeFixtureSymbol } from './symbols';
import { estimateTextWidth, wrapText } from './text-fit';

// The key says which drawing is which lamp; the schedule lists every lamp of the sheet.

interface FixtureKeyEntry {
  label: string;
  quantity: number;
  personality?: Personality;
  colour: string;
}

/** One for each fixture type and gel. */
export function fixtureKeyEntries(
  fixtures: readonly Fixture[],
  personalities: readonly Personality[],
): FixtureKeyEntry[] {
  const types = byId(personalities);
  // Lamps whose type isn't in the show are grouped by maker, model and mode instead. The gel is
  // part of the key, so two equal lamps, one of them with a gel, make two entries.
  const groups = groupBy(fixtures, (fixture) => {
    const { personalityId, manufacturer, model, mode } = fixture;
    const type = types.has(personalityId) ? personalityId : `${manufacturer}:${model}:${mode}`;
    return `${type}:${fixtureGelName(fixture) ?? ''}`;
  });
  return [...groups.values()].flatMap((group) => {
    // The first lamp speaks for its group: maker, model and mode in the label are its own, even if
    // others of the same type have them written differently.
    const [fixture] = group;
    if (!fixture) return [];
    const gel = fixtureGelName(fixture);
    const name = leftToRight(typeName(fixture));
    const label = `${name} — ${leftToRight(fixture.mode)}${gel ? ` · ${gel}` : ''}`.trim();
    return [
      { label, quantity: group.length, personality: types.get(fixture.personalityId), colour: fixtureInk(fixture) },
    ];
  });
}

/** Some makers begin the names of their models with their own. */
function typeName({ manufacturer, model }: Fixture): string {
  // The space after the maker matters: "ACME Par" by ACME stays as it is, but "Acmelight" by Acme
  // becomes "Acme Acmelight". Without a maker, trim takes off the space that would lead the name.
  const isNamed = model.toLowerCase().startsWith(`${manufacturer.toLowerCase()} `);
  return isNamed ? model : `${manufacturer} ${model}`.trim();
}

/** Hebrew and Arabic names would draw the numbers after them to their other side. */
const leftToRight = (words: string) => (/[\u0590-\u08FF]/.test(words) ? `${words}\u200E` : words);

/**
 * Weights are shares of whichever columns are shown, so they needn't add up to 1. Without gel and
 * notes they add up to 0.55, and in a table 132 wide the fixture column gets 0.22 / 0.55 of it,
 * 52.8. The keys also make the type of a row.
 */
const columns = [
  { key: 'id', header: 'ID', weight: 0.065 },
  { key: 'fixture', header: 'FIXTURE', weight: 0.22 },
  { key: 'position', header: 'POSITION', weight: 0.16 },
  { key: 'address', header: 'ADDRESS', weight: 0.105 },
  { key: 'gel', header: 'GEL', weight: 0.14, optional: true },
  { key: 'notes', header: 'NOTES', weight: 0.2, optional: true },
] as const;

/** Where on its position a lamp hangs or stands. */
export interface HangingPlace {
  /** None where it hangs on no chord. */
  chord?: TrussChord;
  /** How far from where a rigger can put the end of a tape. */
  measured?: readonly string[];
}

/** Lines of a cell are parted by line breaks. */
type ScheduleRow = Record<(typeof columns)[number]['key'], string>;

export function fixtureScheduleRow(
  show: Pick<Show, 'patchLocations' | 'personalities'>,
  fixture: Fixture,
  place?: HangingPlace,
): ScheduleRow {
  const location = byId(show.patchLocations).get(fixture.locationId ?? '');
  // A place without a chord means that the lamp hangs on none. The chord from the patch counts
  // only where no place is given at all.
  const hanging = place ? place.chord : normaliseHangingPosition(fixture.trussChord);
  const chord =
    isTrussLayoutType(location?.layoutType) && hanging
      ? `${hangingPositionOptions.find(({ value }) => value === hanging)?.label} chord`
      : '';
  // A type whose mode is blank counts like one without a mode, hence || and not ??.
  const mode = byId(show.personalities).get(fixture.personalityId)?.mode?.trim() || fixture.mode;
  const lines = (...parts: (string | undefined)[]) => parts.filter(Boolean).join('\n');
  return {
    id: numberText(fixture),
    fixture: lines(typeName(fixture), mode),
    position: lines(location?.name, chord, ...(place?.measured ?? [])) || '-',
    address: lines(...addressesOf(fixture)),
    gel: fixtureGelName(fixture) ?? '',
    notes: fixture.notes ?? '',
  };
}

interface ScheduleTable {
  columns: readonly (typeof columns)[number][];
  widths: number[];
  fontSize: number;
  lineHeight: number;
  /** Above and below the lines of a row together. */
  space: number;
  /** The lines of each cell. */
  cells: string[][][];
  heights: number[];
  /**
   * Includes the head, so it can be compared directly with the room for the whole table.
   */
  height: number;
}

/**
 * Title and column headers: the header band begins at 7.2 and is 4.8 high. The entries of the key
 * start from the same height.
 */
const headHeight = 12;
/**
 * For labels of 2.5 millimetres or less. Larger ones enlarge it in proportion: labels of 5 give
 * 3.8.
 */
const largestType = 1.9;
/** Before letters get smaller than this, rows close up. */
const smallestLegibleType = 1.5;

/** The schedule is set as large as the labels of the lamps. */
const scheduleTypeOf = ({ labelSizeMm }: Pick<RigDrawingSettings, 'labelSizeMm'>) =>
  largestType * Math.max(1, labelSizeMm / 2.5);

/**
 * Letters shrink until the table is no higher than that. A long one closes up first: each lamp gets one line, without the
 * name of the position, which is the title of the sheet.
 */
function layoutScheduleTable(
  rows: readonly ScheduleRow[],
  width: number,
  maxHeight = Number.POSITIVE_INFINITY,
  largest = largestType,
): ScheduleTable {
  // An optional column goes when it is blank in all rows, and the others share its width.
  const shown = columns.filter((column) => !('optional' in column) || rows.some((row) => row[column.key].trim()));
  const weights = shown.reduce((sum, { weight }) => sum + weight, 0);
  const widths = shown.map(({ weight }) => (width * weight) / weights);
  const layOut = (fontSize: number, isClose: boolean): ScheduleTable => {
    const lineHeight = 1.4 * fontSize;
    const space = isClose ? 0.5 * fontSize : fontSize;
    const cells = rows.map((row) =>
      shown.map(({ key }, column) => {
        const text = isClose ? inOneLine(key, row[key]) : row[key];
        // 2.2 is the margin of 1.1 on both sides of a cell; the drawing starts its text 1.1 from
        // the edge.
        return text ? wrapText(text, (widths[column] ?? 0) - 2.2, fontSize) : [''];
      }),
    );
    // An open row is at least two lines high even if it has one. At a size of 1.9 that makes 2 x
    // 2.66 + 1.9 = 7.22, and a closed row of one line takes 3.61, exactly half.
    const leastLines = isClose ? 1 : 2;
    const heights = cells.map((row) => Math.max(leastLines, ...row.map((lines) => lines.length)) * lineHeight + space);
    const height = heights.reduce((sum, one) => sum + one, headHeight);
    return { columns: shown, widths, fontSize, lineHeight, space, cells, heights, height };
  };
  let table = layOut(largest, false);
  // Tests the next size before taking it. From 1.9 this tries 1.71 and 1.539, and stops there
  // because 1.385 would be too small.
  while (table.height > maxHeight && table.fontSize * 0.9 >= smallestLegibleType) {
    table = layOut(table.fontSize * 0.9, false);
  }
  if (table.height <= maxHeight) return table;
  table = layOut(largest, true);
  // Starts again from the largest letters, now without a lower limit. The head doesn't shrink, so
  // in a room of 12 or less no size would ever fit; the count ends the loop, and the table is then
  // higher than asked.
  for (let reductions = 0; table.height > maxHeight && reductions < 40; reductions += 1) {
    table = layOut(table.fontSize * 0.9, true);
  }
  return table;
}

function inOneLine(column: keyof ScheduleRow, text: string): string {
  const lines = text.split('\n');
  // "Truss 1", "Front chord" and "1.2 m" become "Front chord, 1.2 m". A position with a single
  // line keeps it, so the cell doesn't end up empty.
  return column === 'position' && lines.length > 1 ? lines.slice(1).join(', ') : lines.join(' · ');
}

interface SheetPanels {
  drawing: Box;
  panelX: number;
  panelY: number;
  panelWidth: number;
  keyHeight: number;
  /** Below 1 when there are more entries than fit at their usual size. */
  keyScale: number;
  scheduleY: number;
  scheduleHeight: number;
  /** The largest letters of the schedule. */
  scheduleType: number;
}

const keyType = 2.55;
const keyLine = 3.5;
const keySymbol = { width: 6, height: 6 };
/**
 * Measured and drawn from this one text, so the width of the panel fits what is written in it.
 */
const keyText = ({ quantity, label }: FixtureKeyEntry) => `${quantity} x ${label}`;
/** The panel is as wide as its longest entry, so what is broken here is what really has no room. */
const keyLines = (entry: FixtureKeyEntry, panelWidth: number) =>
  estimateTextWidth(keyText(entry), keyType) <= panelWidth - 15
    ? [keyText(entry)]
    : wrapText(keyText(entry), panelWidth - 15, keyType);
/**
 * At least 8, which leaves room for the symbol of 6. Two lines of text take 9 and three take 12.5.
 */
const entryHeight = (lines: readonly string[]) => Math.max(8, keyLine * lines.length + 2);

/** Shares the room inside the border between the drawing and the two lists. */
export function layoutSheetPanels(
  settings: Pick<RigDrawingSettings, 'keyPosition' | 'labelSizeMm'>,
  content: Box,
  entries: readonly FixtureKeyEntry[],
  rows: readonly ScheduleRow[],
  showKey: boolean,
  showSchedule: boolean,
): SheetPanels {
  const isRight = settings.keyPosition === 'right';
  // 19 is the 15 that keyLines keeps free and 4 to spare, so the longest entry stays on one line
  // unless the panel is capped below.
  const keyWidth = showKey
    ? entries.reduce((widest, entry) => Math.max(widest, 19 + estimateTextWidth(keyText(entry), keyType)), 48)
    : 0;
  // At the right the panel takes at most 46 percent of the width, and that wins over the 132 which
  // a schedule asks for. At the bottom it has the full width.
  const panelWidth = isRight
    ? Math.min(Math.max(keyWidth, showSchedule ? 132 : 0), 0.46 * content.width)
    : content.width;
  const naturalKey = showKey
    ? Math.max(
        16,
        entries.reduce((sum, entry) => sum + entryHeight(keyLines(entry, panelWidth)), 10),
      )
    : 0;
  // The key leaves the schedule at least half of the room.
  const room = (isRight ? 1 : 0.48) * content.height * (showSchedule ? 0.5 : 1);
  // In a content 273 high with a schedule, the key gets up to 136.5 at the right and 65.52 at the
  // bottom. What is higher than that is scaled down, not cut.
  const keyHeight = Math.min(naturalKey, room);
  const type = scheduleTypeOf(settings);
  // Measured at its largest letters and without a limit, to learn how much room it would like. It
  // is set to the real height when it is drawn.
  const naturalSchedule = showSchedule ? layoutScheduleTable(rows, panelWidth, undefined, type).height : 0;
  // The outer minimum comes last, so a short table takes no more than it needs, and a hidden one
  // takes nothing despite the 18.
  const scheduleHeight = Math.min(Math.max(18, content.height - keyHeight), naturalSchedule);
  const keyScale = naturalKey > 0 ? keyHeight / naturalKey : 1;
  const shared = { panelWidth, keyHeight, keyScale, scheduleType: type };
  if (isRight) {
    return {
      ...shared,
      drawing: { ...content, width: Math.max(24, content.width - panelWidth) },
      panelX: content.x + content.width - panelWidth,
      panelY: content.y,
      scheduleY: content.y + keyHeight,
      scheduleHeight,
    };
  }
  // Both lists together get at most 48 percent of the height, and less if they need less, which
  // leaves the rest to the drawing. The key keeps its height and the schedule takes what remains.
  const height = Math.min(0.48 * content.height, keyHeight + scheduleHeight);
  const panelY = content.y + content.height - height;
  return {
    ...shared,
    drawing: { ...content, height: Math.max(24, content.height - height) },
    panelX: content.x,
    panelY,
    scheduleY: panelY + keyHeight,
    scheduleHeight: Math.max(0, height - keyHeight),
  };
}

export function drawFixtureKey(entries: readonly FixtureKeyEntry[], panels: SheetPanels, isShown: boolean): string {
  if (!isShown) return '';
  const { panelX: x, panelY: y, panelWidth: width, keyHeight, keyScale } = panels;
  let top = headHeight;
  const rows = entries.map((entry, index) => {
    // Broken for the unscaled width, just as in the layout: scaling happens to the whole group
    // afterwards.
    const lines = keyLines(entry, width);
    const symbol = placeFixtureSymbol(entry.personality, 6.5, top - 1.3, 0, entry.colour, keySymbol);
    const words = lines.map((line, place) => drawText(11.5, top + keyLine * place, 'key-row', line));
    top += entryHeight(lines);
    return `<g class="fixture-key-entry" data-row="${index + 1}">${symbol}${words.join('')}</g>`;
  });
  const scale = keyScale < 1 ? ` scale(${keyScale.toFixed(4)})` : '';
  // The frame stands outside the scaled group and has its true size. The line under the title is
  // inside, so its length is divided by the scale first: at 0.5 a panel of 132 needs 264 to reach
  // the edge.
  return [
    drawBox({ x, y, width, height: keyHeight }, ' class="plan-box"'),
    `<g transform="translate(${mm(x)} ${mm(y)})${scale}">`,
    drawText(3, 5.5, 'box-title', 'FIXTURE KEY'),
    drawLine(0, 7.2, width / keyScale, 7.2, ' class="table-line"'),
    ...rows,
    '</g>',
  ].join('');
}

export function drawFixtureSchedule(
  show: Pick<Show, 'patchLocations' | 'personalities'>,
  fixtures: readonly Fixture[],
  panels: SheetPanels,
  isShown: boolean,
  hanging?: ReadonlyMap<string, HangingPlace>,
): string {
  if (!isShown) return '';
  const { panelX: x, panelWidth: width, scheduleY: top, scheduleHeight } = panels;
  const rows = fixtures.map((fixture) => fixtureScheduleRow(show, fixture, hanging?.get(fixture.id)));
  // Laid out anew, now with the height that the panel really has, so letters may be smaller than
  // those it was measured with.
  const table = layoutScheduleTable(rows, width, scheduleHeight, panels.scheduleType);
  const { fontSize, lineHeight, space } = table;
  // As high as the table, not as its panel, so the frame ends with the last row.
  const outline = { x, y: top, width, height: table.height };
  let edge = x;
  // Adds up the widths while mapping; the result is the left edge of each column.
  const edges = table.widths.map((column) => {
    edge += column;
    return edge - column;
  });

  let rowTop = top + headHeight;
  const body = table.cells.map((row, index) => {
    const height = table.heights[index] ?? 0;
    // Stripes every second row, beginning with the second. It is put before the texts because
    // later SVG elements cover earlier ones.
    const band = index % 2 ? drawBox({ x, y: rowTop, width, height }, ' class="table-alt"') : '';
    const texts = row.map((lines, column) => {
      // Each line repeats x, or it would go on where the line before it ended. Lines after the
      // first also move down by dy.
      const place = ` x="${mm((edges[column] ?? x) + 1.1)}"`;
      const spans = lines.map(
        (line, at) => `<tspan${place}${at ? ` dy="${mm(lineHeight)}"` : ''}>${svgText(line)}</tspan>`,
      );
      const look = `class="table-cell ${table.columns[column]?.key}" style="font-size:${mm(fontSize)}px"`;
      // The baseline of the first line: half of the row's space stays above the letters, the other
      // half below the last line.
      return `<text y="${mm(rowTop + fontSize + space / 2)}" ${look}>${spans.join('')}</text>`;
    });
    // Moved on before the line is drawn, which therefore closes this row. The next one starts from
    // it.
    rowTop += height;
    return `${band}${texts.join('')}${drawLine(x, rowTop, x + width, rowTop, ' class="table-line"')}`;
  });
  // The order is the order of painting. The outline comes once more at the end, as stripes and
  // header band cover the frame drawn first. The first column edge is skipped, because it lies on
  // that outline.
  return [
    '<g class="fixture-schedule-table">',
    drawBox(outline, ' class="plan-box"'),
    drawText(x + 3, top + 5.2, 'box-title', 'FIXTURE SCHEDULE'),
    drawBox({ x, y: top + 7.2, width, height: 4.8 }, ' class="table-head-bg"'),
    ...table.columns.map(({ header }, column) =>
      drawText((edges[column] ?? x) + 1.1, top + 10.5, 'table-header', header),
    ),
    ...body,
    ...edges.slice(1).map((at) => drawLine(at, top + 7.2, at, top + table.height, ' class="table-line"')),
    drawBox(outline, ' class="schedule-outline"'),
    '</g>',
  ].join('');
}
