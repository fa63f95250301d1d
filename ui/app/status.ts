import { createStore, type Store } from './store';

/** The one line in which the console answers. */
export interface Status {
  store: Store<{ text: string }>;
  say(text: string): void;
}

export function createStatus(): Status {
  const store = createStore<{ text: string }>(() => ({ text: 'Ready' }));
  return { store, say: (text) => store.setState({ text }) };
}
