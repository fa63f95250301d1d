import { letOthersIn } from '../domain/core/steps';
import type { ControllerMessage } from '../domain/engine-worker/faders-ahead';
import type { OutputEngineMessage } from '../domain/engine-worker/messages';
import { OutputWorkerHost } from '../domain/engine-worker/output-worker';
import { warmUpEngine } from '../domain/engine-worker/warm-up';
import type { UniverseBytes } from '../domain/output/sender';
import { keepLastLight } from '../ui/app/storage/last-light';
import { hearControllers } from './controllers';
import { keepLight, keptLight } from './kept-light';

warmUpEngine();
const host = new OutputWorkerHost();

/** The way to the worker that puts light on the wire: it does not pass through the page. */
let sender: MessagePort | undefined;
/** Only what the lamps show is kept: a page that goes before its show has come leaves the light of the one before. */
let isLit = false;

/** Milliseconds for which a moving light waits for the page to ask, and from one picture to the next without it. */
const patience = 60;
const period = 33;
let heardAt = 0;
let next: ReturnType<typeof setTimeout> | undefined;

/**
 * Milliseconds for which a page that crashes, or ends with the application, may take new light with it. What has just begun
 * is kept at once: without it the next page would not know where a fade came from.
 */
const keepingPeriod = 5000;
/**
 * Chases begin something all the time, and the light of a large rig takes a while to store: on average this pause lies
 * between two times. After a rest a few may follow at once, as a song often plays a cue right after its start.
 */
const keepingPause = 1000;
const keepingsAtOnce = 3;
/** Also light that rests is kept again and again: after a long scene it would count as too old to go on with. */
const renewalPeriod = 60_000;
/** The last time, or earlier while another may follow at once. */
let keptAt = Number.NEGATIVE_INFINITY;
let keeping: ReturnType<typeof setTimeout> | undefined;
let keepingAt = Number.POSITIVE_INFINITY;
/** Milliseconds by which light may go back after a crash. */
const momentPeriod = 100;
/** What the page before has left counts until this one has light of its own. */
let keptMoment: number | undefined = Number.NaN;
/** No light waits longer than that for what was before. The show may come much later. */
const longestStart = 500;
const begun = Promise.race([
  keptLight().then((light) => host.goOnWith(light)),
  new Promise((resolve) => setTimeout(resolve, longestStart)),
]);

/** Faders say more in a second than lamps can show. */
const levelsPeriod = 20;
/** The page gets so much time to hear the same: it has to answer only when it is late. */
const pagePatience = 20;
let calculatedAt = 0;
let isLevelDue = false;
let isPageAsked = false;

setInterval(keepMoment, momentPeriod);

/** A page that crashes has no time to say how far its light has come. */
function keepMoment(): void {
  if (!isLit) return;
  const last = host.lastLight();
  if (last?.time !== keptMoment) keepLastLight(last);
  keptMoment = last?.time;
}

addEventListener('message', async ({ data, ports }: MessageEvent<OutputEngineMessage>) => {
  await begun;
  if (data.type === 'send-frames') {
    sender = ports[0];
    // An answer that is on its way to the page has not passed here.
    send(host.beginSending());
    return;
  }
  if (data.type === 'lit') {
    isLit = true;
    keepWithin(keepingPeriod);
    host.light(data.effectTime);
    heardAt = performance.now();
    next = setTimeout(carryOn, patience);
    return;
  }
  if (data.type === 'leaving') {
    keepMoment();
    if (isLit) keepLight(host.handOver(true));
    return;
  }
  if (data.type === 'records') {
    host.take(data);
    return;
  }
  if (data.type === 'faders') {
    host.ahead.faders = data.faders;
    return;
  }
  if (data.type === 'hear') {
    if (ports[0]) hearControllers(data, ports[0], hear);
    return;
  }
  if (data.type === 'caught-up') {
    isPageAsked = false;
    host.catchUp(data.heard);
    askPage();
    showLevels();
    return;
  }
  clearTimeout(next);
  heardAt = performance.now();
  if (data.type === 'levels') {
    host.takeLevels(data);
    showLevels();
  } else {
    const { reply, transfer } = host.answer(data);
    calculatedAt = performance.now();
    if (sender) send(host.copyFrames(reply));
    if (data.show) keepWithin(momentPeriod);
    postMessage(reply, { transfer });
  }
  // Other windows only look, and this one's light stands until the lamps follow.
  if (isLit) next = setTimeout(carryOn, patience);
});

/** Faders move before the page has heard of it: it may be busy for long. */
function hear(message: ControllerMessage): void {
  const now = performance.now();
  if (!host.hear(message, isLit ? (now - heardAt) / 1000 : 0)) return;
  heardAt = now;
  clearTimeout(next);
  if (isLit) next = setTimeout(carryOn, patience);
  askPage();
  showLevels();
}

function askPage(): void {
  if (isPageAsked || !host.ahead.isAhead) return;
  isPageAsked = true;
  setTimeout(() => postMessage({ type: 'ahead', heard: host.ahead.heard }), pagePatience);
}

/**
 * Where a picture takes longer than the next levels, the lamps would fall ever further behind the hand: so whatever has
 * come meanwhile goes first. Windows that light no lamps have nothing to hurry for.
 */
function showLevels(): void {
  if (isLevelDue || !sender) return;
  isLevelDue = true;
  setTimeout(
    async () => {
      await letOthersIn();
      isLevelDue = false;
      // The page may have asked for a picture meanwhile.
      if (performance.now() < calculatedAt + levelsPeriod) return showLevels();
      send(host.calculateAhead());
      calculatedAt = performance.now();
    },
    Math.max(0, calculatedAt + levelsPeriod - performance.now()),
  );
}

/** A page that builds shaders or reads a large file is late, and a fade or an effect can't wait for it. */
function carryOn(): void {
  if (host.carryOn((performance.now() - heardAt) / 1000, send)) next = setTimeout(carryOn, period);
}

function send(frames: UniverseBytes | undefined): void {
  if (!frames || !sender) return;
  sender.postMessage(frames, [frames.channels.buffer]);
  keepWithin(keepingPeriod);
}

function keepWithin(milliseconds: number): void {
  const now = performance.now();
  const at = Math.max(now + milliseconds, keptAt + keepingPause);
  if (!isLit || at >= keepingAt) return;
  clearTimeout(keeping);
  keepingAt = at;
  keeping = setTimeout(() => {
    keepingAt = Number.POSITIVE_INFINITY;
    keptAt = Math.max(keptAt + keepingPause, performance.now() - (keepingsAtOnce - 1) * keepingPause);
    keepLight(host.handOver());
    keepWithin(renewalPeriod);
  }, at - now);
}
