import { compareNumbered } from '../core/text';
import { type CatalogueTarget, searchTextOf, type TargetGroup } from './catalogue';

// How a target is found among all of a show's: by a piece of its name, or step by step.

const MOST_FOUND = 80;

/** The first targets whose path, label and id hold the text in one piece, or else its words: "playback 1 level". */
export function findTargets(groups: readonly TargetGroup[], text: string): CatalogueTarget[] {
  const wanted = text.toLowerCase();
  const found = findAll(groups, [wanted]);
  return found.length > 0 ? found : findAll(groups, wanted.split(/\s+/));
}

function findAll(groups: readonly TargetGroup[], pieces: readonly string[]): CatalogueTarget[] {
  const holdsAll = (searched: string) => pieces.every((piece) => searched.includes(piece));
  const found: CatalogueTarget[] = [];
  for (const group of groups) {
    if (!holdsAll(group.searchText)) continue;
    found.push(...group.options.filter((target) => holdsAll(searchTextOf(target))));
    if (found.length >= MOST_FOUND) break;
  }
  return found.slice(0, MOST_FOUND);
}

export interface PathRow {
  part: string;
  /** How many targets lie below it. */
  count: number;
  /** The target that it is itself. */
  target?: CatalogueTarget;
}

const MOST_COLUMNS = 8;

/** A column for each step of the path, and one for the next step. */
export function pathColumns(groups: readonly TargetGroup[], path: readonly string[]): PathRow[][] {
  const columns: PathRow[][] = [];
  for (let depth = 0; depth <= path.length && depth < MOST_COLUMNS; depth += 1) {
    const column = columnBelow(groups, path.slice(0, depth));
    if (column.length === 0) break;
    columns.push(column);
  }
  return columns;
}

function columnBelow(groups: readonly TargetGroup[], path: readonly string[]): PathRow[] {
  const rows = new Map<string, PathRow>();
  const rowOf = (part = '') => {
    const row = rows.get(part) ?? { part, count: 0 };
    rows.set(part, row);
    return row;
  };
  const depth = path.length;
  const isBelow = (way: readonly string[]) => path.every((part, place) => way[place] === part);
  for (const group of groups) {
    // Where all go the same way there is no need to ask each.
    if (group.path.length > depth) {
      if (isBelow(group.path)) rowOf(group.path[depth]).count += group.count;
      continue;
    }
    if (!group.path.every((part, place) => path[place] === part)) continue;
    for (const target of group.options) {
      if (target.path.length <= depth || !isBelow(target.path)) continue;
      const row = rowOf(target.path[depth]);
      if (target.path.length > depth + 1) row.count += 1;
      else row.target ??= target;
    }
  }
  return [...rows.values()].sort((a, b) => compareNumbered(a.part, b.part));
}
