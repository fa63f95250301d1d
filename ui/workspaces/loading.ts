import { useEffect } from 'react';
import { asError } from '../../domain/core/text';
import { createStore, useSlice } from '../app/store';
import type { Workspace, WorkspaceParts } from './workspace';
import { workspaceOf, workspaces } from './workspaces';

type Loaded = WorkspaceParts | Error;

/** What the folders have brought. Each is loaded once for the page, so this belongs to no app. */
const loaded = createStore<ReadonlyMap<Workspace, Loaded>>(() => new Map());
const loading = new Map<Workspace, Promise<void>>();

export const partsOf = (row: Workspace): Loaded | undefined => loaded.getState().get(row);

/** Never fails: a folder that can't be loaded leaves the reason. */
export function loadWorkspace(row: Workspace): Promise<void> {
  const begun =
    loading.get(row) ??
    row
      .load()
      .then(({ workspace }) => workspace, asError)
      .then((parts) => keep(row, parts));
  loading.set(row, begun);
  return begun;
}

function keep(row: Workspace, parts: Loaded): void {
  loaded.setState(new Map(loaded.getState()).set(row, parts), true);
}

/** A folder that could not be loaded may be tried again. */
export function forgetFailure(row: Workspace): void {
  const others = new Map(loaded.getState());
  if (!(others.get(row) instanceof Error)) return;
  others.delete(row);
  loading.delete(row);
  loaded.setState(others, true);
}

/**
 * What a workspace brings, or why it can't; nothing yet while its folder loads. Unlike `lazy` this draws a workspace that
 * is loaded in the first picture already, and a new one as soon as it is there.
 */
export function useWorkspace(id: string): Loaded | undefined {
  const row = workspaceOf(id);
  const parts = useSlice(loaded, () => partsOf(row));
  useEffect(() => {
    loadWorkspace(row);
  }, [row]);
  return parts;
}

/** For what stands around the workspace, and is left out when there is none. */
export function useWorkspacePart<Name extends keyof WorkspaceParts>(
  id: string,
  name: Name,
): WorkspaceParts[Name] | undefined {
  const parts = useWorkspace(id);
  return parts instanceof Error ? undefined : parts?.[name];
}

/** All of them, so that a drawer or a view opens at once in the middle of a show. They come in one file. */
export async function loadWorkspaces(): Promise<void> {
  await Promise.all(Object.values(workspaces).map(loadWorkspace));
}
