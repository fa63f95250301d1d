import { useEffect } from 'react';
import { whenDraftFound } from '../domain/core/identity';
import type { App } from './app/app';
import { AppProvider } from './app/context';
import { createApp } from './app/create-app';
import type { LastLight } from './app/storage/last-light';
import { Frame } from './frame/Frame';
import { installPage } from './start/install';
import { mountRenderer, showPlatformFailure } from './start/mount';
import { pageSurroundings } from './start/page';
import { startApp } from './start/start';

// Once says it all.
whenDraftFound((mistake) => {
  console.warn(mistake);
  whenDraftFound(() => {});
});

/** One for the life of the window, however often it is drawn. */
let app: App | undefined;

/** Opens the app where a failure still finds somebody who shows it. */
function Console({ lastLight }: { lastLight: LastLight | undefined }) {
  if (!app) {
    app = createApp({ ...pageSurroundings(), lastLight });
    startApp(app);
  }
  useEffect(() => app && installPage(app), []);
  return (
    <AppProvider value={app}>
      <Frame />
    </AppProvider>
  );
}

mountRenderer((lastLight) => <Console lastLight={lastLight} />).catch(showPlatformFailure);
