// What the page and the thread of a script say to each other. A script can send whatever it likes, so the page believes
// nothing of it.

export type ScriptOrder =
  | { type: 'run'; script: string; parameters: Readonly<Record<string, unknown>>; state: unknown }
  | { type: 'response'; id: number; ok: true; result: unknown }
  | { type: 'response'; id: number; ok: false; error: string };

/** Those with an id get a response. */
export type ScriptMessage =
  | { type: 'action'; id: number; actionId: string; input: unknown }
  | { type: 'state'; id: number }
  | { type: 'log'; message: string }
  | { type: 'done' }
  | { type: 'error'; error: string };

export const noScriptsHere = 'JavaScript macros require the desktop or browser Worker runtime';
