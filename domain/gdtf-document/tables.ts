import { checkChildKind } from './batches';
import { takenAttributes } from './editing';
import type { GdtfDocument, GdtfNode } from './records';
import { appendNodes, createGdtfNode } from './tree';

// Rows from a spreadsheet become nodes. A table with a fault adds nothing.

type Fields = Record<string, string>;

/** In such a cell there is no value: the node doesn't get the attribute. */
const noValue = '\\N';

/** Reads tab-separated rows under a line of attribute names. */
export function parseFieldTable(text: string): Fields[] {
  const [header = [], ...rows] = readRows(text);
  if (
    rows.length === 0 ||
    new Set(header).size < header.length ||
    !header.every((name) => /^[A-Za-z_][\w.-]*(:[A-Za-z_][\w.-]*)?$/.test(name)) ||
    rows.some(({ length }) => length !== header.length)
  ) {
    throw new Error('Use unique GDTF field names and the same number of tab-separated columns on each row.');
  }
  return rows.map((cells) =>
    Object.fromEntries(
      header.map((name, column) => [name, cells[column] ?? '']).filter(([, cell]) => cell !== noValue),
    ),
  );
}

function readRows(text: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let place = 0; place < text.length; place += 1) {
    const character = text[place];
    if (character === '"' && isQuoted && text[place + 1] === '"') {
      cell += '"';
      place += 1;
    } else if (character === '"' && (isQuoted || cell === '')) {
      isQuoted = !isQuoted;
    } else if (isQuoted || !/[\t\r\n]/.test(character ?? '')) {
      cell += character;
    } else if (character !== '\r') {
      row.push(cell);
      cell = '';
      if (character === '\n') {
        rows.push(row);
        row = [];
      }
    }
  }
  if (isQuoted) throw new Error('Close the quoted table cell.');
  if (cell !== '' || row.length > 0) rows.push([...row, cell]);
  return rows;
}

/** Adds a node of the kind for each row of the table, with exactly the attributes of the row. */
export function addObjectRows(document: GdtfDocument, parent: GdtfNode, kind: string, text: string): GdtfDocument {
  checkChildKind(parent, kind);
  return appendNodes(
    document,
    parent.id,
    parseFieldTable(text).map((fields) => createGdtfNode(kind, { ...takenAttributes(parent, kind), ...fields })),
  );
}

const pointFields = {
  Measurement: { kind: 'MeasurementPoint', columns: ['WaveLength', 'Energy'] },
  DMXProfile: { kind: 'Point', columns: ['DMXPercentage', 'CFC0', 'CFC1', 'CFC2', 'CFC3'] },
};

/** Adds measured points to a measurement or a DMX profile, one for each row of numbers. */
export function addCsvRows(document: GdtfDocument, parent: GdtfNode, text: string): GdtfDocument {
  const lines = text.trim().split(/\r?\n/);
  const rows = lines.filter(Boolean).map((line) => line.split(/[;,\t]/).map((value) => value.trim()));
  if (rows.length === 0 || !rows.flat().every((value) => value !== '' && Number.isFinite(Number(value)))) {
    throw new Error('Enter numeric rows separated by semicolons, commas or tabs.');
  }
  const { kind, columns } = pointFields[parent.tag === 'Measurement' ? 'Measurement' : 'DMXProfile'];
  if (rows.some(({ length }) => length !== columns.length)) {
    throw new Error(`Each row needs ${columns.length} values.`);
  }
  const points = rows.map((values) =>
    createGdtfNode(kind, Object.fromEntries(columns.map((name, column) => [name, values[column] ?? '']))),
  );
  return appendNodes(document, parent.id, points);
}
