import { createContext, useContext } from 'react';
import type { App } from './app';

const AppContext = createContext<App | null>(null);

export const AppProvider = AppContext.Provider;

/** The app of this window. It is the same object for the window's whole life; read its stores with `useSlice`. */
export function useApp(): App {
  const app = useContext(AppContext);
  if (!app) throw new Error('This piece of the console needs an app around it.');
  return app;
}
