import { AppProvider } from './app/context';
import { createApp } from './app/create-app';
import { pageSurroundings } from './app/page';
import { startApp } from './app/start';
import { Frame } from './frame/Frame';
import { mountRenderer, showPlatformFailure } from './start/mount';

mountRenderer(() => {
  const app = createApp(pageSurroundings());
  startApp(app);
  return (
    <AppProvider value={app}>
      <Frame />
    </AppProvider>
  );
}).catch(showPlatformFailure);
