/*
 * Builds the patch list as one HTML string, which the browser then divides into pages by itself.
 * The column table drives headings, cells and column count alike, so the three cannot drift apart.
 * Text from the show is escaped while the string is made. After loading, the embedded script
 * measures the single long table, sets the column widths and clones the sheet once for each page.
 * It marks the body as print-ready last, since measuring and moving rows must be over before
 * anything prints.
 */
import { escapeXml } from '../../../domain/core/text';
import { type PatchSheetRow, patchSheetRows, savedAtText, showDisplayName } from '../../../domain/patch/patch-sheet';
import type { Show } from '../../../domain/records/show';
import { productLogoImage } from '../../shared/images';

interface SheetColumn {
  heading: string;
  /** As wide as its content; the others share what is left. */
  narrow?: boolean;
  /**
   * Returns plain text or a number. The caller turns it into a string and escapes it, so markup
   * returned here would show up as text.
   */
  cell(row: PatchSheetRow): string | number;
}

/**
 * The order here is the order on paper. A new entry also widens the colgroup and the colspan of
 * the empty row, as both use the length of this list.
 */
const columns: readonly SheetColumn[] = [
  { heading: 'No.', narrow: true, cell: (row) => row.number },
  { heading: 'Name', cell: (row) => row.name },
  { heading: 'Location', cell: (row) => row.location },
  { heading: 'Chord', narrow: true, cell: (row) => row.trussChord },
  { heading: 'Manufacturer', cell: (row) => row.manufacturer },
  { heading: 'Model', cell: (row) => row.model },
  { heading: 'Mode', cell: (row) => `${row.mode} (${row.footprint} ch)` },
  { heading: 'Universe', narrow: true, cell: (row) => row.universe },
  { heading: 'Address', narrow: true, cell: (row) => row.address },
  { heading: 'DMX Range', narrow: true, cell: (row) => row.dmxRange },
];

/**
 * The patch on A4 pages. The document lays out its pages itself and then says that it is complete; where no host prints
 * it, it also opens the print dialog.
 */
export function patchSheetDocument(show: Show, showPath: string, managedPrint: boolean): string {
  // Escaped once here, because the name goes into both the title and the page header.
  const name = escapeXml(showDisplayName(show, showPath));
  const rows = patchSheetRows(show).map(
    (row) => `<tr>${columns.map(({ cell }) => `<td>${escapeXml(String(cell(row)))}</td>`).join('')}</tr>`,
  );
  // This row also keeps the page alive when there are no fixtures. The script makes pages out of
  // table rows, so with no row at all it would replace the sheet with nothing; with this one it
  // makes a single page, "1 of 1".
  const empty = `<tr><td colspan="${columns.length}">No fixtures patched.</td></tr>`;
  // The script reads the data-narrow mark to tell the two kinds of column apart. Narrow ones keep
  // their measured width. If the others want 300, 200 and 100 px and 500 px are left, the limit
  // sinks from 300 to 200 and they get 200, 200 and 100. Headings go in unescaped, so they must
  // stay fixed text without markup.
  const headings = columns.map(({ heading, narrow }) => `<th${narrow ? ' data-narrow' : ''}>${heading}</th>`);
  // The order of the two scripts matters: load listeners run in the order they were added, so the
  // pages are made before the print dialog is asked for. An empty list of rows joins to an empty
  // string, which is what lets the fallback row in.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${name} Patch</title>
<style>${style}</style>
</head>
<body>
<section class="sheet">
<p class="page-number"></p>
<header>
<img src="${productLogoImage}" alt="Kestrane logo">
<h1>Kestrane Patch</h1>
<ul>
<li><b>Showfile</b> ${name}</li>
<li><b>Saved</b> ${escapeXml(savedAtText(show))}</li>
<li><b>Fixtures</b> ${show.fixtures.length}</li>
</ul>
</header>
<div class="frame">
<table>
<colgroup>${'<col>'.repeat(columns.length)}</colgroup>
<thead><tr>${headings.join('')}</tr></thead>
<tbody>${rows.join('\n') || empty}</tbody>
</table>
</div>
</section>
<script>${paginate}${managedPrint ? '' : printItself}</script>
</body>
</html>`;
}

/**
 * The script relies on some of these rules. The frame takes the height that the header leaves and
 * may shrink below its content, so its clientHeight is the room on the page and not the length of
 * the table. Cells don't wrap, so a row keeps its height when its column is cut. Rows beyond the
 * frame are clipped but still have measurable places.
 */
const style = `
@page { size: A4 landscape; margin: 0 }
* { box-sizing: border-box; margin: 0; print-color-adjust: exact }
body { color: #1a1d21; background: #fff; font: 9pt Arial, sans-serif }
.sheet { position: relative; display: flex; flex-direction: column; gap: 4mm; width: 297mm; height: 210mm; padding: 12mm; overflow: hidden; break-after: page }
.sheet:last-of-type { break-after: auto }
.page-number { position: absolute; top: 8mm; right: 12mm; font-size: 8pt; font-weight: bold }
header { display: grid; grid-template-columns: 15mm minmax(0, 1fr); column-gap: 4mm; align-items: center }
img { grid-row: span 2; width: 15mm; height: 15mm; object-fit: contain }
h1 { font-size: 18pt }
ul { display: flex; gap: 8mm; padding: 0; list-style: none; white-space: nowrap }
li:first-child { flex: 1; overflow: hidden; text-overflow: ellipsis }
.frame { flex: 1; min-height: 0; overflow: hidden }
table { width: 100%; border-collapse: collapse; font-size: 8.4pt }
th, td { padding: 1mm 1.5mm; overflow: hidden; border: 0.2mm solid #9aa1a9; text-align: left; text-overflow: ellipsis; white-space: nowrap }
th { background: #d9dde2 }
tbody tr:nth-child(even) { background: #f1f3f5 }
`;

/**
 * All rows begin on one sheet, where the columns get their widths. A column gives up room only when the rest would not
 * fit, and the widest one first. Then each sheet takes the rows that it can hold.
 */
const paginate = `
addEventListener('load', () => {
  const sheet = document.querySelector('.sheet');
  const frame = sheet.querySelector('.frame');
  const table = sheet.querySelector('table');
  const rows = [...table.tBodies[0].rows];
  const headings = [...table.tHead.rows[0].cells];

  table.style.width = 'auto';
  const widths = headings.map((cell) => cell.getBoundingClientRect().width + 1);
  const isNarrow = headings.map((cell) => 'narrow' in cell.dataset);
  const total = (list) => list.reduce((sum, width) => sum + width, 0);
  const wide = widths.filter((width, place) => !isNarrow[place]);
  const room = frame.clientWidth - total(widths.filter((width, place) => isNarrow[place]));
  const withLimit = (limit) => total(wide.map((width) => Math.min(width, limit)));
  let limit = Math.max(...wide);
  while (limit > 20 && withLimit(limit) > room) limit -= 1;
  const share = Math.max(0, room - withLimit(limit)) / wide.length;
  for (const [place, column] of [...table.querySelectorAll('col')].entries()) {
    column.style.width = (isNarrow[place] ? widths[place] : Math.min(widths[place], limit) + share) + 'px';
  }
  table.style.width = '';
  table.style.tableLayout = 'fixed';

  const height = frame.clientHeight - table.tHead.getBoundingClientRect().height;
  const places = rows.map((row) => row.getBoundingClientRect());
  const pages = [];
  let top = 0;
  for (const [place, row] of rows.entries()) {
    if (place === 0 || places[place].bottom - top > height) {
      pages.push([]);
      top = places[place].top;
    }
    pages.at(-1).push(row);
  }
  table.tBodies[0].replaceChildren();
  const sheets = pages.map((page, place) => {
    const next = sheet.cloneNode(true);
    next.querySelector('tbody').append(...page);
    next.querySelector('.page-number').textContent = (place + 1) + ' of ' + pages.length;
    return next;
  });
  sheet.replaceWith(...sheets);
  document.body.dataset.printReady = 'true';
});
`;

/**
 * Waits for an animation frame after loading, by which time the load listener that makes the pages
 * has run.
 */
const printItself = `
addEventListener('load', () => requestAnimationFrame(() => {
  focus();
  print();
}));
`;
