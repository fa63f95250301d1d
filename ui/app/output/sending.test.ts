import { expect, it } from 'vitest';
import type { SenderMessage, SenderReport } from '../../../domain/output/sender-messages';
import { createTestApp, fakeBridge } from '../testing';
import { Sending } from './sending';

it('sends nothing before the show that a crash left behind is back, or refused', () => {
  const bridge = fakeBridge({ openPort: () => new MessageChannel().port1 });
  const app = createTestApp({ bridge });
  const frozen: boolean[] = [];
  let report = (_: { data: SenderReport }) => {};
  const worker = {
    postMessage(message: SenderMessage) {
      if (message.type === 'settings') frozen.push(message.settings.frozen);
    },
    addEventListener(_: string, listener: never) {
      report = listener;
    },
    terminate() {},
  };
  let calculated = () => {};
  const pictures = { afterPicture: (run: () => void) => (calculated = run), tickWithoutDisplay() {} };
  const told: string[] = [];
  const engine = { ...worker, postMessage: ({ type }: { type: string }) => told.push(type) };
  const sending = new Sending(app, bridge, worker, engine as never, pictures);
  // After a reload the host has the show, and nothing is to be recovered long before that is ready.
  app.window.setState({ recoveryCheckDone: true });
  app.clock.advance(60_000);
  calculated();
  app.window.setState({ sharedStateReady: true });
  app.clock.advance(60_000);
  expect(frozen).toEqual([true]);
  // Nor is any of it kept for the next page.
  expect(told).toEqual(['send-frames']);
  calculated();
  app.clock.advance(1000);
  expect(frozen).toEqual([true, false]);
  // Whatever moves waits until the first frame has left, however long that takes.
  expect(told).toEqual(['send-frames']);
  for (const status of ['Output sent 1/1', 'Output sent 0/1']) report({ data: { type: 'status', status, errors: [] } });
  expect(told).toEqual(['send-frames', 'lit']);
  sending.stop();
});
