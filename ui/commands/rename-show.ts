import type { App } from '../app/app';
import { updateShow } from '../app/show-changes';

/** One without a name would not be opened again, not even after a crash. */
export function renameShow(app: App, name: string): void {
  if (!name.trim()) {
    app.status.say('Show name cannot be empty');
    return;
  }
  updateShow(
    app,
    (show) => {
      show.name = name;
    },
    'Rename show',
  );
}
