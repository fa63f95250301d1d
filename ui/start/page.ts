import type { Surroundings } from '../app/app';
import { pageClock } from '../app/clock';
import type { WrittenShow } from '../app/files/show-writer';
import { detectTouchInterface } from '../shared/page/touch';
import { showTheme } from '../theme/theme';
import { isTabletBuild } from './tablet/plugin';

/** The surroundings of a real window. */
export function pageSurroundings(): Surroundings {
  return {
    bridge: window.kestrane,
    storage: localStorage,
    clock: pageClock,
    // A tablet's host has no line of its own for a worker.
    startShowWriter: isTabletBuild()
      ? undefined
      : () => new Worker(new URL('../../workers/show-writer.ts', import.meta.url), { type: 'module' }),
    startOutputEngine: () => new Worker(new URL('../../workers/output-engine.ts', import.meta.url), { type: 'module' }),
    startSender: () => new Worker(new URL('../../workers/dmx-sender.ts', import.meta.url), { type: 'module' }),
    query: new URLSearchParams(location.search),
    page: {
      hasTouchScreen: detectTouchInterface(),
      isTablet: isTabletBuild(),
      // A window grows to its size only after its page has begun, and none is narrower than this then.
      width: innerWidth < 820 ? screen.availWidth : innerWidth,
      showTitle(title) {
        document.title = title;
      },
      showTheme,
      download,
      onStored(listener) {
        const receive = ({ key }: StorageEvent) => listener(key);
        addEventListener('storage', receive);
        return () => removeEventListener('storage', receive);
      },
    },
  };
}

function download(name: string, json: WrittenShow): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([json], { type: 'application/json' }));
  link.download = name;
  link.click();
  // The browser reads it a little later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
