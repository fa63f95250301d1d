import { bytesToBase64 } from '../core/bytes';
import { escapeXml } from '../core/text';
import type { RigSheet } from '../records/rig-drawings';
import { paperSizes } from './drawings';

type PrintedSheet = Pick<RigSheet, 'paperSize' | 'orientation' | 'svg'>;

/** In millimetres: browsers know the names of only half of the sizes. */
function paperOf({ paperSize, orientation }: PrintedSheet): { width: number; height: number } {
  const { width, height } = Object.hasOwn(paperSizes, paperSize) ? paperSizes[paperSize] : paperSizes.A3;
  return orientation === 'portrait' ? { width, height } : { width: height, height: width };
}

const sizeOf = ({ width, height }: { width: number; height: number }) => `${width}mm ${height}mm`;

/**
 * One page for each sheet, as large as the sheet. Sheets can come from a stranger's show: they stand there as pictures,
 * which run nothing and load nothing, and the document allows nothing else.
 */
export function buildRigDrawingsPrintHtml(showName: string, sheets: readonly PrintedSheet[]): string {
  const papers = sheets.map(paperOf);
  const pages = papers.map((paper, index) => `@page rig-sheet-${index}{size:${sizeOf(paper)};margin:0}`);
  const sections = sheets.map(({ svg }, index) => {
    const { width, height } = papers[index] ?? paperSizes.A3;
    // A hair lower than the page, or rounding would push out an empty one. The picture itself keeps its scale.
    const room = `page:rig-sheet-${index};width:${width}mm;height:${height - 0.2}mm`;
    const picture = `data:image/svg+xml;base64,${bytesToBase64(new TextEncoder().encode(svg))}`;
    return `<section class="sheet" style="${room}"><img alt="" style="width:${width}mm;height:${height}mm" src="${picture}"></section>`;
  });
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<title>${escapeXml(showName)} Rig Drawings</title>
<style>
@page{size:${papers[0] ? sizeOf(papers[0]) : 'A3 landscape'};margin:0}
${pages.join('\n')}
html,body{margin:0;background:#fff}
.sheet{overflow:hidden;break-after:page;print-color-adjust:exact}
.sheet:last-of-type{break-after:auto}
.sheet img{display:block}
</style>
</head>
<body data-print-ready="true">
${sections.join('\n')}
</body>
</html>`;
}
