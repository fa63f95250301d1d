import type { RigSheet } from '../../../domain/records/rig-drawings';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import { RigDrawingWorkerClient } from './worker-client';

interface DrawingDesk {
  generating: boolean;
  /** The sheet that the operator looks at; the first one while there is none of that id. */
  selectedSheetId: string;
}

/** What the workspace of the drawings has in hand. */
export const drawingDesk = perApp(() => createStore<DrawingDesk>(() => ({ generating: false, selectedSheetId: '' })));

/** The worker lives as long as somebody can see what it draws. */
const drawers = perApp((app) => {
  let users = 0;
  let client: RigDrawingWorkerClient | undefined;
  return {
    get client() {
      return client;
    },
    enter() {
      users += 1;
      client ??= new RigDrawingWorkerClient(app);
      return () => {
        users -= 1;
        if (users > 0) return;
        client?.dispose();
        client = undefined;
        drawingDesk(app).setState({ selectedSheetId: '' });
      };
    },
  };
});

/** For a workspace that is shown; answers with what to call when it goes away. */
export const enterDrawingDesk = (app: Parameters<typeof drawers>[0]): (() => void) => drawers(app).enter();

export const drawingClient = (app: Parameters<typeof drawers>[0]) => drawers(app).client;

export const selectedSheetOf = (sheets: readonly RigSheet[], selectedId: string): RigSheet | undefined =>
  sheets.find(({ id }) => id === selectedId) ?? sheets[0];
