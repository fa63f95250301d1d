import { groupBy } from '../core/maps';
import type { Personality } from '../fixtures/records';
import type { Fixture, TrussChord } from '../patch/records';
import type { Show } from '../show/records';
import { byId } from '../show/show-index';
import { hangingPositionOptions, isTrussLayoutType, normaliseHangingPosition } from '../visualiser/trusses';
import type { RigDrawingSettings } from './records';
import { type Box, drawBox, drawLine, drawText, mm, svgText } from './svg';
import { fixtureInk, placeFixtureSymbol } from './symbols';
import { estimateTextWidth, wrapText } from './text-fit';
import { fixtureGelName } from './visualiser-settings';

// The key says which drawing is which lamp; the schedule lists every lamp of the sheet.

export interface FixtureKeyEntry {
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
  const groups = groupBy(fixtures, (fixture) => {
    const { personalityId, manufacturer, model, mode } = fixture;
    const type = types.has(personalityId) ? personalityId : `${manufacturer}:${model}:${mode}`;
    return `${type}:${fixtureGelName(fixture) ?? ''}`;
  });
  return [...groups.values()].flatMap((group) => {
    const [fixture] = group;
    if (!fixture) return [];
    const gel = fixtureGelName(fixture);
    const label = `${fixture.manufacturer} ${fixture.model} — ${fixture.mode}${gel ? ` · ${gel}` : ''}`.trim();
    return [
      { label, quantity: group.length, personality: types.get(fixture.personalityId), colour: fixtureInk(fixture) },
    ];
  });
}

const columns = [
  { key: 'id', header: 'ID', weight: 0.065 },
  { key: 'fixture', header: 'FIXTURE', weight: 0.22 },
  { key: 'position', header: 'POSITION', weight: 0.16 },
  { key: 'address', header: 'ADDRESS', weight: 0.105 },
  { key: 'gel', header: 'GEL', weight: 0.14, optional: true },
  { key: 'notes', header: 'NOTES', weight: 0.2, optional: true },
] as const;

/** Lines of a cell are parted by line breaks. */
export type ScheduleRow = Record<(typeof columns)[number]['key'], string>;

export function fixtureScheduleRow(
  show: Pick<Show, 'patchLocations' | 'personalities'>,
  fixture: Fixture,
  chord?: TrussChord,
): ScheduleRow {
  const location = byId(show.patchLocations).get(fixture.locationId ?? '');
  const hanging = normaliseHangingPosition(chord ?? fixture.trussChord);
  const side = isTrussLayoutType(location?.layoutType)
    ? `${hangingPositionOptions.find(({ value }) => value === hanging)?.label} chord`
    : '';
  const mode = byId(show.personalities).get(fixture.personalityId)?.mode?.trim() || fixture.mode;
  const lines = (...parts: (string | undefined)[]) => parts.filter(Boolean).join('\n');
  return {
    id: `#${fixture.fixtureNumber}`,
    fixture: lines(`${fixture.manufacturer} ${fixture.model}`.trim(), mode),
    position: lines(location?.name, side) || '-',
    address: `U${fixture.universe}/${fixture.address}`,
    gel: fixtureGelName(fixture) ?? '',
    notes: fixture.notes ?? '',
  };
}

export interface ScheduleTable {
  columns: readonly (typeof columns)[number][];
  widths: number[];
  fontSize: number;
  lineHeight: number;
  /** The lines of each cell. */
  cells: string[][][];
  heights: number[];
  height: number;
}

const headHeight = 12;
const largestType = 1.9;

/** Letters shrink until the table is no higher than that. */
export function layoutScheduleTable(
  rows: readonly ScheduleRow[],
  width: number,
  maxHeight = Number.POSITIVE_INFINITY,
): ScheduleTable {
  const shown = columns.filter((column) => !('optional' in column) || rows.some((row) => row[column.key].trim()));
  const weights = shown.reduce((sum, { weight }) => sum + weight, 0);
  const widths = shown.map(({ weight }) => (width * weight) / weights);
  for (let fontSize = largestType, reductions = 0; ; fontSize *= 0.9, reductions += 1) {
    const lineHeight = 1.4 * fontSize;
    const cells = rows.map((row) =>
      shown.map(({ key }, column) => (row[key] ? wrapText(row[key], (widths[column] ?? 0) - 2.2, fontSize) : [''])),
    );
    const heights = cells.map((row) => Math.max(2, ...row.map((lines) => lines.length)) * lineHeight + fontSize);
    const height = heights.reduce((sum, one) => sum + one, headHeight);
    if (height <= maxHeight || reductions === 40) {
      return { columns: shown, widths, fontSize, lineHeight, cells, heights, height };
    }
  }
}

export interface SheetPanels {
  drawing: Box;
  panelX: number;
  panelY: number;
  panelWidth: number;
  keyHeight: number;
  /** Below 1 when there are more entries than fit at their usual size. */
  keyScale: number;
  scheduleY: number;
  scheduleHeight: number;
}

const keyType = 2.55;
const keyLine = 3.5;
const keyText = ({ quantity, label }: FixtureKeyEntry) => `${quantity} x ${label}`;
const keyLines = (entry: FixtureKeyEntry, panelWidth: number) => wrapText(keyText(entry), panelWidth - 15, keyType);
const entryHeight = (lines: readonly string[]) => Math.max(8, keyLine * lines.length + 2);

/** Shares the room inside the border between the drawing and the two lists. */
export function layoutSheetPanels(
  settings: Pick<RigDrawingSettings, 'keyPosition' | 'showKey' | 'showSchedule'>,
  content: Box,
  entries: readonly FixtureKeyEntry[],
  rows: readonly ScheduleRow[],
  showKey = settings.showKey,
  showSchedule = settings.showSchedule,
): SheetPanels {
  const isRight = settings.keyPosition === 'right';
  const keyWidth = showKey
    ? entries.reduce((widest, entry) => Math.max(widest, 19 + estimateTextWidth(keyText(entry), keyType)), 48)
    : 0;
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
  const keyHeight = Math.min(naturalKey, room);
  const scheduleHeight = showSchedule
    ? Math.min(Math.max(18, content.height - keyHeight), layoutScheduleTable(rows, panelWidth).height)
    : 0;
  const shared = { panelWidth, keyHeight, keyScale: naturalKey > 0 ? keyHeight / naturalKey : 1 };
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
    const lines = keyLines(entry, width);
    const symbol = placeFixtureSymbol(entry.personality, 6.5, top - 1.3, 0, entry.colour, 6);
    const words = lines.map((line, place) => drawText(11.5, top + keyLine * place, 'key-row', line));
    top += entryHeight(lines);
    return `<g class="fixture-key-entry" data-row="${index + 1}">${symbol}${words.join('')}</g>`;
  });
  const scale = keyScale < 1 ? ` scale(${keyScale.toFixed(4)})` : '';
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
  chords?: ReadonlyMap<string, TrussChord>,
): string {
  if (!isShown) return '';
  const { panelX: x, panelWidth: width, scheduleY: top, scheduleHeight } = panels;
  const rows = fixtures.map((fixture) => fixtureScheduleRow(show, fixture, chords?.get(fixture.id)));
  const table = layoutScheduleTable(rows, width, scheduleHeight);
  const { fontSize, lineHeight } = table;
  const outline = { x, y: top, width, height: table.height };
  let edge = x;
  const edges = table.widths.map((column) => {
    edge += column;
    return edge - column;
  });

  let rowTop = top + headHeight;
  const body = table.cells.map((row, index) => {
    const height = table.heights[index] ?? 0;
    const band = index % 2 ? drawBox({ x, y: rowTop, width, height }, ' class="table-alt"') : '';
    const texts = row.map((lines, column) => {
      const place = ` x="${mm((edges[column] ?? x) + 1.1)}"`;
      const spans = lines.map(
        (line, at) => `<tspan${place}${at ? ` dy="${mm(lineHeight)}"` : ''}>${svgText(line)}</tspan>`,
      );
      const look = `class="table-cell ${table.columns[column]?.key}" style="font-size:${mm(fontSize)}px"`;
      return `<text y="${mm(rowTop + 1.5 * fontSize)}" ${look}>${spans.join('')}</text>`;
    });
    rowTop += height;
    return `${band}${texts.join('')}${drawLine(x, rowTop, x + width, rowTop, ' class="table-line"')}`;
  });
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
