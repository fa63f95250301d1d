import type { DesktopPreferences } from '../bridge/channels';
import { writeInPlace } from '../files';
import { loadJsonConfig } from './json-config';

type Stored = { [Field in keyof DesktopPreferences]?: unknown };

/** The few settings that belong to the installation, not to a show or a window. */
export class DesktopPreferencesFile {
  private preferences: DesktopPreferences;
  private writing: Promise<unknown> = Promise.resolve();

  constructor(private readonly file: string) {
    this.preferences = normalisePreferences(loadJsonConfig<Stored>(file, {}));
  }

  get(): DesktopPreferences {
    return { ...this.preferences };
  }

  /** When it can't be written, the preferences before it stay in force and the failure goes to the caller. */
  update(patch: Stored): Promise<DesktopPreferences> {
    const update = this.writing.then(async () => {
      const changed = normalisePreferences({ ...this.preferences, ...patch });
      await writeInPlace(this.file, JSON.stringify(changed));
      this.preferences = changed;
      return this.get();
    });
    this.writing = update.catch(() => {});
    return update;
  }
}

function normalisePreferences({ launchFullscreen, undoHistoryEnabled, theme }: Stored): DesktopPreferences {
  return {
    launchFullscreen: Boolean(launchFullscreen),
    undoHistoryEnabled: undoHistoryEnabled !== false,
    theme: theme === 'light' ? 'light' : 'dark',
  };
}
