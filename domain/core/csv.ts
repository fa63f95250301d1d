/** A spreadsheet would run such a text as a formula. A number or a sign that stands alone is harmless. */
const formula = /^[=+\-@\t\r]/;
const harmless = /^[+-]?(\d+([.,]\d+)?)?$/;

/** Text and numbers as comma-separated values, which any spreadsheet reads back cell by cell. */
export function writeCsv(rows: readonly (readonly (string | number)[])[]): string {
  return rows.map((cells) => cells.map(csvCell).join(',')).join('\n');
}

function csvCell(value: string | number): string {
  const text = String(value);
  const safe = formula.test(text) && !harmless.test(text) ? `'${text}` : text;
  return /[",\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}
