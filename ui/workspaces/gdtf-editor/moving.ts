import { moveNode, placeAmongElements } from '../../../domain/gdtf-document/editing';
import { findGdtfNode } from '../../../domain/gdtf-document/tree';
import { commit, type EditorSession } from './session';

/** Makes a node the given one of its parent's elements, from 0. Blank text between them doesn't count. */
export function moveToPlace(session: EditorSession, parentId: string, id: string, place: number): void {
  const { document } = session.store.getState();
  const parent = findGdtfNode(document, parentId);
  if (parent) commit(session, moveNode(document, id, parentId, placeAmongElements(parent, id, place)));
}
