import { JsonBytes } from '../shell/json-bytes';
import type { ShellWindow } from '../shell/types';
import {
  notices,
  ownNotices,
  type RequestAnswer,
  type RequestArguments,
  type RequestName,
  type RequestRow,
  requests,
  type SenderCheck,
} from './channels';

/** Documents reach the host as bytes. */
type Received<Argument> = unknown extends Argument ? Argument : Uint8Array extends Argument ? JsonBytes : Argument;
type ReceivedAll<Arguments extends unknown[]> = { [Index in keyof Arguments]: Received<Arguments[Index]> };
/** And may leave it as bytes: the page gets them parsed. */
type Sent<Answer> = Answer extends object ? { [Field in keyof Answer]: Answer[Field] | JsonBytes } : Answer;

type Serve<Name extends RequestName> = (
  sender: ShellWindow,
  ...args: ReceivedAll<RequestArguments<Name>>
) => Sent<RequestAnswer<Name>> | Promise<Sent<RequestAnswer<Name>>>;

/** A function, or with it what a refusal tells besides `ok` and the reason. */
export type RequestHandlers = {
  [Name in RequestName]: Serve<Name> | { serve: Serve<Name>; refused(reason?: string): Partial<RequestAnswer<Name>> };
};

const allNotices = { ...notices, ...ownNotices };
type Notices = typeof allNotices;

export type NoticeHandlers = {
  [Name in keyof Notices]: (sender: ShellWindow, ...args: Parameters<NonNullable<Notices[Name]['signature']>>) => void;
};

interface RequestRules {
  passes(sender: ShellWindow, check: SenderCheck): boolean;
  isShuttingDown(): boolean;
}

type AnyServe = (sender: ShellWindow, ...args: unknown[]) => unknown;
type AnyHandler = AnyServe | { serve: AnyServe; refused(reason?: string): object };

/** Answers the requests that have a handler, and the notices, of every page. */
export function createRequestHandler(
  handlers: Partial<RequestHandlers>,
  noticeHandlers: NoticeHandlers,
  rules: RequestRules,
) {
  const rows = new Map<string, { row: RequestRow; handler: AnyHandler }>();
  for (const [name, handler] of Object.entries(handlers)) {
    const row: RequestRow = requests[name as RequestName];
    rows.set(row.channel, { row, handler: handler as AnyHandler });
  }
  for (const [name, row] of Object.entries<RequestRow>(allNotices)) {
    rows.set(row.channel, { row, handler: noticeHandlers[name as keyof Notices] as AnyHandler });
  }

  return async (sender: ShellWindow, channel: string, received: unknown[]): Promise<unknown> => {
    const entry = rows.get(channel);
    if (!entry) throw new Error(`Kestrane has no request "${channel}"`);
    const { row, handler } = entry;
    const refuse = (error?: string) => ({
      ok: false,
      ...(error === undefined ? {} : { error }),
      ...(typeof handler === 'object' ? handler.refused(error) : {}),
    });
    if (row.refusedAtShutdown && rules.isShuttingDown()) return refuse('Kestrane is shutting down');
    if (!rules.passes(sender, row.check ?? 'any')) return refuse(row.refusal);

    // A missing argument arrives as null; handlers give both the same default.
    const args = received.map((argument) => argument ?? undefined);
    if (row.document) args[0] = asJson(args[0]);
    return typeof handler === 'object' ? handler.serve(sender, ...args) : handler(sender, ...args);
  };
}

export function asJson(value: unknown): JsonBytes {
  if (value instanceof JsonBytes) return value;
  return value instanceof Uint8Array ? new JsonBytes(value) : JsonBytes.of(value);
}
