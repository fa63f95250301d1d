import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { whilePrimary } from '../../app/window-context';
import { moveFadersAhead } from './ahead';
import { controllers, controllerTraffic } from './controllers';
import { followDesk } from './feedback';
import { midiLearn } from './learn';
import { closeMidi, connectMidi } from './midi';
import { followOsc } from './osc';

/** Controllers drive the desk through the primary window. */
export function startControllers(app: App): () => void {
  const drive = () => {
    const stopOsc = followOsc(app);
    void connectMidi(app, true);
    return stopOsc;
  };
  // Any window can learn, from a controller that may not have been opened there yet.
  const connectToLearn = (learns: boolean) => {
    if (learns && !controllers(app).getState().midiConnected) void connectMidi(app);
  };
  const stops = [
    whilePrimary(app, drive),
    watch(midiLearn(app), ({ active }) => active, connectToLearn),
    followDesk(app),
    moveFadersAhead(app),
    forgetDeletedMappings(app),
  ];
  return () => {
    for (const stop of stops) stop();
    closeMidi(app);
  };
}

/** One that comes back with undo begins anew. */
function forgetDeletedMappings(app: App): () => void {
  return watch(
    app.show,
    ({ show }) => show.midiMappings,
    (mappings) => {
      const ids = new Set(mappings.map(({ id }) => id));
      const { lastPressed, shown } = controllerTraffic(app);
      for (const known of [lastPressed, shown]) for (const id of known.keys()) if (!ids.has(id)) known.delete(id);
    },
  );
}
