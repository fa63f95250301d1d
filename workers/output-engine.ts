import { letOthersIn } from '../domain/core/steps';
import type { LevelsMessage, OutputEngineRequest, RecordsMessage } from '../domain/engine/wire/messages';
import { OutputWorkerHost } from '../domain/engine/wire/output-worker';
import { warmUpEngine } from '../domain/engine/wire/warm-up';
import type { UniverseBytes } from '../domain/output/sender';
import type { SendFramesMessage } from '../domain/output/sender-messages';

warmUpEngine();
const host = new OutputWorkerHost();

/** The way to the worker that puts light on the wire: it does not pass through the page. */
let sender: MessagePort | undefined;

/** Milliseconds for which a moving light waits for the page to ask, and from one picture to the next without it. */
const patience = 60;
const period = 33;
let heardAt = 0;
let next: ReturnType<typeof setTimeout> | undefined;

type Message = OutputEngineRequest | LevelsMessage | RecordsMessage | SendFramesMessage;

addEventListener('message', ({ data, ports }: MessageEvent<Message>) => {
  if (data.type === 'send-frames') {
    sender = ports[0];
    // An answer that is on its way to the page has not passed here.
    send(host.framesAgain());
    return;
  }
  if (data.type === 'records') {
    host.take(data);
    return;
  }
  clearTimeout(next);
  heardAt = performance.now();
  if (data.type === 'levels') {
    host.takeLevels(data);
    // Where a picture takes longer than the next levels, the lamps would fall ever further behind the hand: so whatever
    // has come meanwhile goes first. Windows that light no lamps have nothing to hurry for.
    if (sender) void letOthersIn().then(() => send(host.calculateAhead()));
  } else {
    const { reply, transfer } = host.answer(data);
    if (sender) send(host.copyFrames(reply));
    postMessage(reply, { transfer });
  }
  // Other windows only look.
  if (sender) next = setTimeout(carryOn, patience);
});

/** A page that builds shaders or reads a large file is late, and a fade or an effect can't wait for it. */
function carryOn(): void {
  if (host.carryOn((performance.now() - heardAt) / 1000, send)) next = setTimeout(carryOn, period);
}

function send(frames: UniverseBytes | undefined): void {
  if (frames) sender?.postMessage(frames, [frames.channels.buffer]);
}
