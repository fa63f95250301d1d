import type { App } from '../app/app';
import { updateShow } from '../app/show-changes';

export function renameShow(app: App, name: string): void {
  updateShow(
    app,
    (show) => {
      show.name = name;
    },
    'Rename show',
  );
}
