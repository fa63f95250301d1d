import type { ConsoleMessage } from './types';

/** What the listeners of each event get. */
export interface WindowEvents {
  close: { preventDefault(): void };
  console: ConsoleMessage;
  crashed: string;
  'load-failed': string;
  ready: undefined;
  closed: undefined;
  unresponsive: undefined;
  focus: undefined;
  blur: undefined;
  moved: undefined;
}

export interface ShellEvents {
  'displays-changed': undefined;
  'all-windows-closed': undefined;
  'quit-requested': undefined;
  'browser-died': undefined;
}

type Listener<T> = (value: T) => void;

/** Listeners by event name. Adding one returns its removal; what a listener throws stays with that listener. */
export class Events<Map extends object> {
  private readonly listeners = new globalThis.Map<keyof Map, Set<Listener<never>>>();

  on<K extends keyof Map>(event: K, listener: Listener<Map[K]>): () => void {
    const own: Listener<Map[K]> = (value) => listener(value);
    const set = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, set.add(own as Listener<never>));
    return () => void set.delete(own as Listener<never>);
  }

  emit<K extends keyof Map>(event: K, ...[value]: Map[K] extends undefined ? [] : [Map[K]]): void {
    for (const listener of [...(this.listeners.get(event) ?? [])]) {
      try {
        (listener as Listener<unknown>)(value);
      } catch (error) {
        console.error(`A listener of "${String(event)}" failed:`, error);
      }
    }
  }
}
