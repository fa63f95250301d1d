/*
 * Turns the method and path of a request into an action id with its input, which the server then
 * sends on. The server looks a route up first and calls its `action` afterwards, handing over a
 * function that reads the body: routes that don't call it leave the body unread.
 */
import { isRecord } from '../../../domain/core/maps';
import { decodePath } from '../../../domain/core/paths';
import type { Fields } from '../../../domain/core/read';

type Action = [actionId: string, input: Fields];

/** What other programs can have done. The id is the changing part of the path. */
interface ActionRoute {
  method: string;
  path: RegExp;
  status: number;
  action(id: string, readBody: () => Promise<Fields>): Action | Promise<Action>;
}

const actionRoutes: ActionRoute[] = [
  { method: 'GET', path: /^runs$/, status: 200, action: () => ['macro.runs.list', {}] },
  {
    method: 'POST',
    path: /^actions\/([^/]+):execute$/,
    status: 200,
    // `{"input":{"a":1}}` and `{"a":1}` both give the input `{a: 1}`.
    action: async (id, readBody) => {
      const body = await readBody();
      return [id, isRecord(body.input) ? body.input : body];
    },
  },
  {
    method: 'POST',
    path: /^macros$/,
    status: 201,
    action: async (_, readBody) => ['macro.create', { macro: await readBody() }],
  },
  {
    method: 'POST',
    path: /^macros\/([^/]+):run$/,
    status: 202,
    // Without `arguments`, the whole body serves as the arguments; an empty body gives `{}`.
    action: async (macroId, readBody) => {
      const body = await readBody();
      return ['macro.run', { macroId, arguments: body.arguments ?? body }];
    },
  },
  {
    method: 'PATCH',
    path: /^macros\/([^/]+)$/,
    status: 200,
    action: async (macroId, readBody) => ['macro.update', { macroId, patch: await readBody() }],
  },
  { method: 'DELETE', path: /^macros\/([^/]+)$/, status: 200, action: (macroId) => ['macro.delete', { macroId }] },
  { method: 'POST', path: /^runs\/([^/]+):cancel$/, status: 200, action: (runId) => ['macro.cancel', { runId }] },
];

/**
 * Patterns see the path before it is decoded: `macros/m1:run` gives the id `m1`. Routes without a
 * changing part get an empty id.
 */
export function findActionRoute(method: string | undefined, path: string) {
  for (const route of actionRoutes) {
    const match = route.method === method && route.path.exec(path);
    if (match) return { ...route, id: decodePath(match[1] ?? '') };
  }
  return undefined;
}
