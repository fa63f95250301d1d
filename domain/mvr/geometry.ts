import { multiplyMatrices } from '../core/matrix';
import { fileFormat } from '../core/paths';
import { childElements, descendantElements, type XmlElement } from '../core/xml';
import { parseMvrMatrix } from './coordinates';
import { deterministicMvrUuid } from './uuid';
import { childText, readUuid } from './xml';

/** A model in the space of what it belongs to. */
export interface Geometry {
  fileName: string;
  matrix: number[];
}

export type Symbols = ReadonlyMap<string, readonly Geometry[]>;

export const readMatrix = (element: XmlElement) => parseMvrMatrix(childText(element, 'Matrix'));

/** Of one thing. Symbols that double each other would come to any number. */
const mostModels = 10_000;

const symbolKey = (uuid: string | null | undefined) => (uuid ? deterministicMvrUuid(uuid) : '');

/** The shapes that a file defines once and uses in many places. They may consist of one another. */
export function readSymbols(auxData: XmlElement): Symbols {
  const definitions = new Map(
    [...descendantElements(auxData, 'Symdef')].map((definition) => [symbolKey(readUuid(definition)), definition]),
  );
  const symbols = new Map<string, readonly Geometry[]>();
  const find = (id: string): readonly Geometry[] => {
    const known = symbols.get(id);
    if (known) return known;
    // One that contains itself finds nothing there.
    symbols.set(id, []);
    const definition = definitions.get(id);
    const list = definition && childElements(definition, 'ChildList')[0];
    const geometries = list ? readModels(list, find) : [];
    symbols.set(id, geometries);
    return geometries;
  };
  for (const id of definitions.keys()) if (id) find(id);
  return symbols;
}

export function readGeometries(element: XmlElement, symbols: Symbols): Geometry[] {
  return childElements(element, 'Geometries').flatMap((list) => readModels(list, (id) => symbols.get(id) ?? []));
}

function readModels(list: XmlElement, findSymbol: (id: string) => readonly Geometry[]): Geometry[] {
  const models: Geometry[] = [];
  for (const child of childElements(list)) {
    if (child.localName === 'Geometry3D') {
      const given = (child.getAttribute('fileName') || child.getAttribute('FileName') || '').trim();
      if (given) models.push({ fileName: fileFormat(given) ? given : `${given}.3ds`, matrix: readMatrix(child) });
    } else if (child.localName === 'Symbol') {
      const outer = readMatrix(child);
      for (const { fileName, matrix } of findSymbol(symbolKey(child.getAttribute('symdef')))) {
        models.push({ fileName, matrix: multiplyMatrices(outer, matrix) });
      }
    }
    if (models.length > mostModels) return [];
  }
  return models;
}
