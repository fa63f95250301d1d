import { groupBy } from '../core/maps';
import { invertMatrix, isMatrix, isSameMatrix, multiplyMatrices, mvrToSceneMatrix } from '../core/matrix';
import type { SceneObject } from '../records/scene';
import { givenName } from '../stage/objects';
import { type ExportedShow, type ExportFiles, safeName } from './export-files';
import { readGeometries, readSymbols, type Symbols } from './geometry';
import { mvrObjectTag } from './object-kind';
import { identityOf, wholeOfPiece } from './uuid';
import { parseKept } from './xml';

/** Something that goes back to the office in the shapes, and with the symbols, in which it came. */
export interface WholeElement {
  uuid: string;
  /** Of the element itself, in the scene. Those of its objects have the places of their models in them. */
  matrix: number[];
  objects: readonly SceneObject[];
}

/** An element of a plan is whole while all of its objects are there and lie to each other as they did. */
export function findWholeElements(show: ExportedShow, files: ExportFiles): Map<SceneObject, WholeElement> {
  const auxData = parseKept(show.mvrScene?.auxDataXml);
  const symbols = auxData ? readSymbols(auxData) : new Map();
  const ofPlan = show.sceneObjects.filter(({ preservedXml }) => preservedXml);
  const elements = groupBy(ofPlan, (object) => wholeOfPiece(object)?.uuid ?? identityOf(object));
  return new Map(
    [...elements].flatMap(([uuid, objects]) => {
      const matrix = matrixOfElement(objects, symbols, files);
      return matrix ? objects.map((object) => [object, { uuid, matrix, objects }] as const) : [];
    }),
  );
}

function matrixOfElement(objects: readonly SceneObject[], symbols: Symbols, files: ExportFiles): number[] | undefined {
  const [first] = objects;
  const element = parseKept(first?.preservedXml);
  if (!first || !element || element.localName !== mvrObjectTag(first)) return undefined;
  const geometries = readGeometries(element, symbols);
  if (geometries.length !== objects.length) return undefined;
  const isPart = (object: SceneObject, index: number) =>
    (objects.length === 1 || (wholeOfPiece(object)?.number === index + 1 && !object.properties)) &&
    object.preservedXml === first.preservedXml &&
    givenName(object) === givenName(first) &&
    (['parentId', 'layerId', 'classId', 'mvrTag'] as const).every((field) => object[field] === first[field]);
  if (!objects.every(isPart)) return undefined;
  const matrices = geometries.map(({ fileName, matrix }, index) => {
    const object = objects[index] as SceneObject;
    const written = files.modelName(object) ?? safeName(object.sourceFile ?? '');
    const wayBack = invertMatrix(mvrToSceneMatrix(matrix));
    const isSameFile = written.toLowerCase() === fileName.toLowerCase();
    return isSameFile && wayBack && isMatrix(object.matrix) ? multiplyMatrices(object.matrix, wayBack) : undefined;
  });
  const [own] = matrices;
  return own && matrices.every((matrix) => matrix && isSameMatrix(matrix, own)) ? own : undefined;
}
