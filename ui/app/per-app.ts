import { memoised } from '../../domain/core/identity';
import type { App } from './app';

/** What a subject remembers beside the stores, made when it is first needed. Each window has its own. */
export const perApp = <Value>(make: (app: App) => Value): ((app: App) => Value) => memoised(make);
