/*
 * Gathers what phones see from the app's stores and gets it to the host. A change calls want,
 * which plans a turn on the app's clock. In that turn send reads the inputs, has the sender make
 * an order and posts it to the writer, whose callback done lets the next turn begin. The writer is
 * a worker where one can be started, and otherwise runs on the page.
 */
import { memoised } from '../../../domain/core/identity';
import { createRecord } from '../../../domain/core/maps';
import { messageOf } from '../../../domain/core/text';
import { unsentUniverses } from '../../../domain/output/unsent';
import type { ButtonDrawing } from '../../../domain/records/button-drawings';
import { RemoteStateSender } from '../../../domain/remote/state/state-sender';
import { RemoteStateWriter } from '../../../domain/remote/state/state-writer';
import { requests } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { watch } from '../../app/store';
import type { Workers } from '../../app/workers';
import { drawingUrl } from '../../shared/page/fit-drawing';
import { describeHeldLevels } from '../programmer/held-levels';
import { choosingPhone } from './chooser';
import { attributeFixtures } from './targets';

/** Milliseconds from one picture to the next. */
const PERIOD = 100;

/** After a failure everything is sent anew, and not at once. */
const REST = 1000;

/** Brings what phones see of the show to the host, as long as it runs: one picture at a time, and always the newest. */
export function showStateToPhones(app: App): () => void {
  let isStopped = false;
  // isWanted remembers a change that no order has picked up yet, isUnderWay holds back a second
  // order until done is called, and cancelTurn is set only while a turn is planned.
  let isWanted = false;
  let isUnderWay = false;
  let nextAt = 0;
  let cancelTurn: (() => void) | undefined;
  let sender = new RemoteStateSender();
  let writer = startWriter(app, done);

  function done(error?: string): void {
    // An answer may still arrive after the stop, and must not plan a turn or start a new writer.
    if (isStopped) return;
    isUnderWay = false;
    if (error) {
      console.warn('Phones did not get the state of the show:', error);
      writer.terminate();
      // The sender is replaced together with the writer, so neither builds on a picture that may
      // not have arrived.
      sender = new RemoteStateSender();
      writer = startWriter(app, done);
      nextAt = app.clock.monotonic() + REST;
      // Without this the failed picture would be repeated only after the next change.
      isWanted = true;
    }
    if (isWanted) want();
  }

  function want(): void {
    // Set also while an order is under way, so that done plans another turn and the change is not
    // lost. With the last order sent at 1000, nextAt is 1100: a change at 1030 waits 70 ms, and
    // one at 1500 does not wait.
    isWanted = true;
    // Several changes in one event make one picture.
    if (!isUnderWay) cancelTurn ??= app.clock.after(Math.max(0, nextAt - app.clock.monotonic()), send);
  }

  function send(): void {
    // Cleared first, as want plans nothing while a turn is still noted here.
    cancelTurn = undefined;
    isWanted = false;
    isUnderWay = true;
    nextAt = app.clock.monotonic() + PERIOD;
    // The inputs are read now and not when the change came, so one order covers all changes up to
    // this moment.
    const { order, transfer } = sender.order(readInputs(app));
    writer.postMessage(order, transfer);
  }

  const stops = [
    watch(app.show, ({ show }) => show, want),
    watch(app.programmer, ({ programmer }) => programmer, want),
    watch(app.programmer, ({ highlightedFixtureId }) => highlightedFixtureId, want),
    watch(app.programmer, ({ phoneLight }) => phoneLight.cleared, want),
    watch(app.programmer, ({ phoneLight }) => phoneLight.changed, want),
    watch(app.playback, ({ levels }) => levels, want),
    watch(app.playback, ({ activePageId }) => activePageId, want),
    watch(app.output, ({ displayed }) => displayed, want),
    watch(app.output, ({ sendStatus }) => sendStatus, want),
    watch(app.window, ({ locked }) => locked, want),
  ];
  // The first picture does not wait for a change.
  want();
  return () => {
    isStopped = true;
    for (const stop of stops) stop();
    cancelTurn?.();
    writer.terminate();
  };
}

/**
 * The time goes into each picture, but its passing alone does not ask for a new one.
 */
function readInputs(app: App) {
  const { show } = app.show.getState();
  const { programmer, highlightedFixtureId, phoneLight } = app.programmer.getState();
  const { levels, activePageId } = app.playback.getState();
  const { displayed, sendStatus: outputStatus } = app.output.getState();
  const { locked: interfaceLocked } = app.window.getState();
  const desk = {
    ...{ interfaceLocked, outputStatus, activePageId, highlightedFixtureId, now: app.clock.now() },
    unsentUniverses: unsentUniverses(show),
    choosingPhone: choosingPhone(app),
    clearedLight: phoneLight.cleared,
    changedLight: phoneLight.changed,
    heldLevels: describeHeldLevels(app, attributeFixtures(app), latestOutput(app)),
  };
  const { engine: output, beneathHighlight } = displayed;
  const light = beneathHighlight.visualiserEngine;
  return { show, programmer, levels, pictures: picturesOf(show.buttonDrawings), output, light, desk };
}

/**
 * Keyed by the id of the drawing. Drawings without a URL are left out.
 */
const picturesOf = memoised((drawings: readonly ButtonDrawing[]) =>
  createRecord(
    drawings.flatMap((drawing): [string, string][] => {
      const url = drawingUrl(drawing);
      return url ? [[drawing.id, url]] : [];
    }),
  ),
);

type Writer = Pick<Workers['remote-state'], 'postMessage' | 'terminate'>;

/** Calls back once for each order. */
function startWriter(app: App, done: (error?: string) => void): Writer {
  const worker = app.bridge && app.startWorker?.('remote-state');
  if (!app.bridge || !worker) return writeOnPage(app, done);
  worker.addEventListener('message', ({ data }) => done(data.error));
  worker.addEventListener('error', ({ message }) => done(message ?? 'The worker has failed'));
  // The worker gets its own port to the host. This is posted before the writer is handed out, so
  // it arrives ahead of the first order.
  worker.postMessage({ type: 'connect', channel: requests.updateMavrinState.channel }, [app.bridge.openPort()]);
  return worker;
}

function writeOnPage(app: App, done: (error?: string) => void): Writer {
  const writer = new RemoteStateWriter();
  return {
    async postMessage(order) {
      // Here the bridge is called directly, so there is nothing to connect and no callback is due.
      if (order.type === 'connect') return;
      // A failure in writing and one in sending both end in done. Without that call isUnderWay
      // would stay true and no further picture would go out.
      try {
        await app.bridge?.updateMavrinState(writer.write(order));
        done();
      } catch (error) {
        done(messageOf(error));
      }
    },
    terminate() {},
  };
}
