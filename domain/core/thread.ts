/** A background thread as the page sees it: orders go there, and answers come back. */
export interface Thread<Order, Answer> {
  postMessage(order: Order, transfer?: Transferable[]): void;
  addEventListener(type: 'message', listener: (event: { data: Answer }) => void): void;
  /** There is no message when the thread could not even begin. */
  addEventListener(type: 'error', listener: (event: { message?: string; preventDefault?: () => void }) => void): void;
  terminate(): void;
}
