import { arraysEqual } from '../../../domain/core/identity';
import type { MavrinEvent } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { readSettings } from '../../app/storage/settings';
import { watch } from '../../app/store';
import { whilePrimary } from '../../app/window-context';
import { followChoices } from './chooser';
import { handleMavrinCommand } from './commands';
import { followChangedLight, forgetLight } from './phone-light';
import { configureRemote, remoteServer, remoteSettings, renewOldPairing, takeStatus } from './server';
import { showStateToPhones } from './show-state';

/** Phones work on the primary window. Another one that takes its place goes by what is stored. */
export function startRemote(app: App): (() => void) | undefined {
  const { bridge } = app;
  if (!bridge) return undefined;
  return whilePrimary(app, () => {
    app.services.setState(readSettings(app.storage).services);
    const stops = [
      bridge.onMavrinEvent((event) => handleMavrinEvent(app, event)),
      app.services.subscribe((state, before) => {
        const values = [state, before].map((services) => Object.values(remoteSettings(services)));
        if (!arraysEqual(values[0] ?? [], values[1] ?? [])) void configureRemote(app);
      }),
      // In another network the link for phones has another address.
      watch(
        app.output,
        ({ networkInterfaces }) => networkInterfaces,
        () => renewOldPairing(app),
      ),
      followPhones(app),
      followChoices(app),
      followChangedLight(app),
      forgetLight(app),
    ];
    void configureRemote(app);
    return () => {
      for (const stop of stops) stop();
    };
  });
}

function handleMavrinEvent(app: App, event: MavrinEvent): void {
  if (event.type === 'status-changed') takeStatus(app, event.status);
  else if (event.type === 'command') handleMavrinCommand(app, event.message, event.device.id);
  else if (event.type === 'device-connected') app.status.say(`Mavrin connected: ${event.device.name}`);
  else if (event.type === 'device-disconnected') app.status.say('Mavrin device disconnected');
  else {
    const { device } = event;
    remoteServer(app).setState(({ status }) => {
      const others = status?.pendingDevices.filter(({ id }) => id !== device.id) ?? [];
      return { status: status && { ...status, pendingDevices: [...others, device] } };
    });
    app.status.say(`Mavrin pairing request from ${device.name}`);
  }
}

/** The picture of the show is made only while a phone looks at it. The lock holds for the first command, too. */
function followPhones(app: App): () => void {
  let stopShowing: (() => void) | undefined;
  const tellLock = () => {
    if (stopShowing || !remoteServer(app).getState().status?.running) return;
    const { locked: interfaceLocked } = app.window.getState();
    app.bridge?.updateMavrinState({ interfaceLocked, json: null }).catch(() => {});
  };
  const follow = (isWatched: boolean) => {
    stopShowing?.();
    stopShowing = isWatched ? showStateToPhones(app) : undefined;
    tellLock();
  };
  const stops = [
    watch(remoteServer(app), ({ status }) => (status?.connectedCount ?? 0) > 0, follow),
    watch(remoteServer(app), ({ status }) => status?.running, tellLock),
    watch(app.window, ({ locked }) => locked, tellLock),
  ];
  return () => {
    for (const stop of stops) stop();
    stopShowing?.();
  };
}
