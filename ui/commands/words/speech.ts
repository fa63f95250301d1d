import { messageOf } from '../../../domain/core/text';
import type { KestraneBridge, SpeechEvent } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore, watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import type { PageRecogniser, PageRecogniserResult } from '../../shared/page/speech';
import { runTypedCommand } from './run';

/** Gets the words of a dictation as they come; `isFinal` with the last ones. */
type SpeechReceiver = (words: string, isFinal: boolean) => void;

interface SpeechState {
  listening: boolean;
  /** What is being listened for. */
  purpose: string;
}

export const speech = perApp(() => createStore<SpeechState>(() => ({ listening: false, purpose: '' })));

/** One input from its start to its end. What comes later belongs to nobody: a dictation must never work the desk. */
interface SpeechInput {
  receiver: SpeechReceiver | undefined;
  recogniser?: PageRecogniser;
  /** The host has begun. Until then its words are those of an input before. */
  hasBegun?: boolean;
}

const inputs = perApp(() => ({ present: undefined as SpeechInput | undefined }));

/** Only the primary window listens: in the desktop application with a program of the host, elsewhere with the page. */
export function isSpeechSupported(app: App): boolean {
  return isPrimary(app) && (app.bridge ? app.page.hasDesktopSpeech : app.page.hasSpeech);
}

/** Begins to listen, or lets the present input finish. Without a receiver the words are a command. */
export async function toggleSpeechInput(
  app: App,
  receiver?: SpeechReceiver,
  purpose = 'lighting instruction',
): Promise<void> {
  const { bridge } = app;
  const { present } = inputs(app);
  if (present) {
    if (bridge) app.status.say('Finishing speech input');
    present.recogniser?.stop();
    await bridge?.stopSpeechRecognition().catch(() => {});
    return;
  }
  const input: SpeechInput = { receiver };
  inputs(app).present = input;
  speech(app).setState({ listening: true, purpose });
  if (bridge) await listenWithHost(app, input, bridge);
  else await listenWithPage(app, input);
}

/** Answers with the way to stop, for the window that no longer listens. */
export function followSpeech(app: App): (() => void) | undefined {
  const stopEvents = app.bridge?.onSpeechEvent((event) => receiveSpeechEvent(app, event));
  const stop = () => {
    const { present } = inputs(app);
    if (!present) return;
    present.recogniser?.abort();
    app.bridge?.stopSpeechRecognition().catch(() => {});
    end(app, present);
  };
  const stopWatching = watch(app.window, ({ context, locked }) => Boolean(context?.isPrimary) && !locked, stop);
  return () => {
    stop();
    stopWatching();
    stopEvents?.();
  };
}

function end(app: App, input: SpeechInput, reason?: string): void {
  if (inputs(app).present !== input) return;
  inputs(app).present = undefined;
  speech(app).setState({ listening: false });
  if (reason) app.status.say(reason);
}

/** Without a receiver only whole commands count. */
function hear(app: App, input: SpeechInput, words: string, isFinal: boolean): void {
  if (inputs(app).present !== input) return;
  if (input.receiver) input.receiver(words, isFinal);
  else if (isFinal) runTypedCommand(app, words);
}

const sayListening = (app: App) => app.status.say(`Listening for ${speech(app).getState().purpose}`);

async function listenWithHost(app: App, input: SpeechInput, bridge: KestraneBridge): Promise<void> {
  app.status.say('Starting microphone');
  const answer = await bridge.startSpeechRecognition().catch((error) => ({ ok: false, error: messageOf(error) }));
  input.hasBegun = answer.ok;
  if (!answer.ok) end(app, input, `Speech input error: ${answer.error || 'could not start the microphone'}`);
}

function receiveSpeechEvent(app: App, { type, transcript, message }: SpeechEvent): void {
  const { present } = inputs(app);
  if (!present?.hasBegun) return;
  if (type === 'ready') sayListening(app);
  if (type === 'error') end(app, present, `Speech input error: ${message || 'unknown error'}`);
  if (type === 'ended') end(app, present);
  if (!transcript) return;
  if (type === 'partial') hear(app, present, transcript, false);
  if (type === 'final') {
    hear(app, present, transcript, true);
    end(app, present);
  }
}

async function listenWithPage(app: App, input: SpeechInput): Promise<void> {
  const finish = (reason?: string) => end(app, input, reason);
  const recogniser = app.page.createRecogniser();
  if (!recogniser) return finish('Speech input is not available in this runtime');
  try {
    await app.page.askForMicrophone();
  } catch {
    return finish('Microphone permission denied');
  }
  if (inputs(app).present !== input) return;
  input.recogniser = recogniser;
  Object.assign(recogniser, { lang: 'en-GB', interimResults: false, maxAlternatives: 1 });
  recogniser.addEventListener('start', () => sayListening(app));
  recogniser.addEventListener('end', () => finish());
  recogniser.addEventListener('error', (event) => {
    const { error = 'unknown' } = event as { error?: string };
    console.error('Speech input error:', error);
    finish(error ? `Speech input error: ${error}` : 'Speech input stopped before a command was recognised');
  });
  recogniser.addEventListener('result', (event) => {
    const words = (event as PageRecogniserResult).results[0]?.[0]?.transcript.trim();
    if (words) hear(app, input, words, true);
    else app.status.say('Speech input did not capture a command');
  });
  try {
    recogniser.start();
  } catch {
    finish('Failed to start speech recognition');
  }
}
