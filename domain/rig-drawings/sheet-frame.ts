import { counted, twoDigits } from '../core/text';
import type { RigDrawingSettings } from '../records/rig-drawings';
import type { Show } from '../records/show';
import { paperSizes } from './drawings';
import { sheetStyle } from './sheet-style';
import { type Box, drawBox, drawLine, drawText, mm } from './svg';
import { drawFittedText } from './text-fit';

export type SheetOrientation = 'landscape' | 'portrait';

interface PageSize {
  width: number;
  height: number;
}

export function pageSize(
  { paperSize }: Pick<RigDrawingSettings, 'paperSize'>,
  orientation: SheetOrientation,
): PageSize {
  const size = Object.hasOwn(paperSizes, paperSize) ? paperSizes[paperSize] : undefined;
  if (!size) throw new Error(`There is no paper size "${paperSize}". Choose one in the settings of the drawings.`);
  const { width, height } = size;
  return orientation === 'landscape' ? { width: height, height: width } : { width, height };
}

/** "Auto" lays the paper as the rig lies. */
export function resolveOrientation(
  { orientation }: Pick<RigDrawingSettings, 'orientation'>,
  extentX: number,
  extentZ: number,
): SheetOrientation {
  if (orientation !== 'auto') return fixedOrientation({ orientation });
  return extentX >= extentZ ? 'landscape' : 'portrait';
}

/** For sheets that don't follow the shape of what they show. */
export const fixedOrientation = ({ orientation }: Pick<RigDrawingSettings, 'orientation'>): SheetOrientation =>
  orientation === 'portrait' ? 'portrait' : 'landscape';

export function wrapSheetSvg({ width, height }: PageSize, content: string): string {
  const names = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';
  const size = `width="${width}mm" height="${height}mm" viewBox="0 0 ${width} ${height}"`;
  const paper = drawBox({ x: 0, y: 0, width, height }, ' fill="#fff"');
  return `<svg ${names} ${size}><style>${sheetStyle}</style>${paper}${content}</svg>`;
}

export interface SheetTitle {
  title: string;
  drawingType: string;
  /** "seen from below", where it isn't what everybody expects. */
  viewpoint?: string;
  /** N of 1:N. */
  scale: number;
  sheetNumber: number;
  fixtureCount: number;
}

const edge = 5;
const blockHeight = 23;
const column = 31;

/** Where the logo goes when the sheet becomes a picture. */
export const logoPlace = 'href="kestrane:logo"';

/** The border of a sheet with its title block, and the room that it leaves. */
export function drawSheetFrame(
  show: Pick<Show, 'name' | 'patchLocations'>,
  settings: RigDrawingSettings,
  page: PageSize,
  orientation: SheetOrientation,
  { title, drawingType, viewpoint, scale, sheetNumber, fixtureCount }: SheetTitle,
): { content: Box; border: string } {
  const inner = page.width - 2 * edge;
  const height = settings.titleBlock ? blockHeight : 0;
  const top = page.height - edge - height;
  const content = { x: edge, y: edge, width: inner, height: top - edge };
  const outline = drawBox({ x: edge, y: edge, width: inner, height: page.height - 2 * edge }, ' class="outer-border"');
  if (!settings.titleBlock) return { content, border: `<g class="sheet-border">${outline}</g>` };

  const projectWidth = Math.min(78, 0.28 * inner);
  const project = edge + inner - 2 * column - projectWidth;
  const sheet = project + projectWidth;
  const logo = sheet + column;
  const own = { width: project - edge - 6 };
  const ofShow = { width: projectWidth - 5 };
  const { venue, company, designer, revision, paperSize } = settings;
  const people = [venue, company, designer && `Designer: ${designer}`].filter(Boolean).join(' | ');
  // "2027-01-31 18:05:09", by the clock on the wall. The time tells a corrected sheet from that of the afternoon.
  const [date, time] = new Date().toLocaleString('sv').split(' ');
  const paper = `${paperSize} ${orientation} | Scale 1:${scale} | ${counted(fixtureCount, 'fixture')}`;
  const parts = [
    drawBox({ x: edge, y: top, width: inner, height: blockHeight }, ' class="heavy-box"'),
    ...[project, sheet, logo].map((x) => drawLine(x, top, x, top + blockHeight, ' class="heavy-line"')),
    drawFittedText(9, top + 7, 'sheet-title', title, { ...own, fontSize: 5 }),
    drawFittedText(9, top + 12, 'drawing-type', drawingType, { ...own, fontSize: 2.8 }),
    viewpoint ? drawText(9, top + 16.8, 'viewpoint', viewpoint) : '',
    drawFittedText(9, top + (viewpoint ? 20.8 : 17), 'title-meta', people || 'Kestrane production drawing', {
      ...own,
      fontSize: 2.15,
    }),
    drawText(project + 3, top + 5, 'title-label', 'PROJECT'),
    drawFittedText(project + 3, top + 10, 'title-value', show.name, { ...ofShow, fontSize: 3 }),
    drawFittedText(project + 3, top + 15, 'title-meta', `${date} | Rev ${revision || '-'} | ${time?.slice(0, 5)}`, {
      ...ofShow,
      fontSize: 2.15,
    }),
    drawFittedText(project + 3, top + 20, 'title-meta', paper, { ...ofShow, fontSize: 2.15 }),
    drawText(sheet + 3, top + 5, 'title-label', 'SHEET'),
    drawText(sheet + 3, top + 15, 'sheet-number', twoDigits(sheetNumber)),
    drawText(sheet + 3, top + 20, 'title-meta', `OF ${twoDigits(show.patchLocations.length + 2)}`),
    `<image ${logoPlace} x="${mm(page.width - edge - column)}" y="${mm(top + 2)}" width="${column}" height="19"/>`,
  ];
  return { content, border: `<g class="sheet-border">${outline}${parts.join('')}</g>` };
}
